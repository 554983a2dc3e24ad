/*
 * Compares a project that starts a thousand programs with a makefile that does the same. Each side
 * writes its input file into a temporary folder and then runs the whole command through the shell,
 * so the start of the tool itself is included. The program does nothing, which leaves the cost of
 * starting it.
 */
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "Core/Utils/Path.h"

// A run that starts many programs should take 1.5 times what make takes at most, its log included.
namespace Brantex {
namespace {

constexpr int kPrograms = 1000;

struct TFolder {
  TFolder() { std::filesystem::create_directories(Path); }
  ~TFolder() { std::filesystem::remove_all(Path); }
  std::filesystem::path Path = std::filesystem::temp_directory_path() / ("corvane-bench-" + std::to_string(getpid()));
};

void Measure(benchmark::State& state, const std::string& command) {
  for (auto _ : state) {
    // The output is dropped but the exit code is checked; a run that failed early would otherwise
    // look fast.
    if (std::system((command + " >/dev/null").c_str()) != 0) state.SkipWithError("a program failed");
  }
}

void RunPrograms(benchmark::State& state) {
  const TFolder folder;
  const std::string project = folder.Path / "project.cvp5";
  std::ofstream out(project);
  out << "project\nbegin\nname = Many\ntarget\nbegin\nname = Default\nrootaction\nbegin\n";
  for (int i = 0; i < kPrograms; ++i) out << "trunprogramaction\nbegin\nprogramname = /bin/true\nend\n";
  out << "end\nend\nend\n";
  // Closed by hand, since the command reads the file while the stream is still in scope and might
  // hold back its last part.
  out.close();
  Measure(state, TPathUtils::GetAppPath() + "corvane run " + project);
}
BENCHMARK(RunPrograms)->UseRealTime()->Unit(benchmark::kMillisecond);

void RunProgramsWithMake(benchmark::State& state) {
  const TFolder folder;
  std::ofstream out(folder.Path / "Makefile");
  out << "all:";
  for (int i = 0; i < kPrograms; ++i) out << " t" << i;
  // One pattern rule serves t0 to t999. No such files are ever made, so make runs the program for
  // all of them in every pass.
  out << "\nt%:\n\t/bin/true\n";
  out.close();
  Measure(state, "make -C " + folder.Path.string());
}
BENCHMARK(RunProgramsWithMake)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Brantex
