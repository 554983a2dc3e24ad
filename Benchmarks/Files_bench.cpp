/*
 * Copies a folder of small files with the copy action, run as part of a project, and with `cp -r`
 * for comparison. Both work on a tree of the same make and take the old copy away before each pass
 * with the clock stopped. The action is put into the project's start list and run by a project
 * runner, so its time includes the start and end of a run.
 */
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "Core/Application.h"
#include "Core/Init.h"
#include "Core/Project/Root.h"
#include "Core/Project/Target.h"
#include "Core/Stepping/ProjectRunner.h"
#include "PlugIns/FileAndMiscPackage/MwCopyMove.h"

// Many small files should be copied in 1.5 times what cp takes at most.
namespace Brantex {
namespace {

struct TTree {
  TTree() {
    std::filesystem::create_directories(Source);
    const std::string content(4096, 'x');
    // 10,000 files of 4096 bytes, about 41 MB: enough files that opening and creating them counts,
    // not just moving bytes.
    for (int i = 0; i < 10000; ++i) std::ofstream(Source / std::to_string(i)) << content;
  }
  ~TTree() { std::filesystem::remove_all(Folder); }
  void RemoveCopy(benchmark::State& state) const {
    state.PauseTiming();
    std::filesystem::remove_all(Target);
    state.ResumeTiming();
  }
  // The process number keeps two runs of the benchmarks apart. Folder has to stay ahead of Source
  // and Target, which are initialised from it.
  std::filesystem::path Folder = std::filesystem::temp_directory_path() / ("corvane-bench-" + std::to_string(getpid()));
  std::filesystem::path Source = Folder / "source", Target = Folder / "target";
};

void CopyFiles(benchmark::State& state) {
  MainThread::Adopt();
  InitCore();
  // Declared before the instance and the runner, so the files are removed after both are gone.
  TTree tree;
  PApplicationInstance instance = NewApplicationInstance(false);
  instance->NewProject();
  auto copy = New<TCopyFilesAction>();
  copy->SetFileSpec(tree.Source / "*");
  copy->Target = tree.Target;
  copy->Force = true;
  copy->LogFilesAffected = false;
  copy->SetRootObject(instance->GetProject()->AsSerializable());
  copy->SetParent(instance->GetProject()->GetActionLists()->GetStartActionList()->GetRootAction());
  TProjectRunner runner;
  runner.SetProject(instance, instance->GetProject());
  for (auto _ : state) {
    tree.RemoveCopy(state);
    runner.Run();
    runner.WaitForCompletion();
  }
  // The count has to be that of a single run, however many passes were made.
  if (copy->GetFilesAffected() != 10000) state.SkipWithError("not all files were copied");
}
BENCHMARK(CopyFiles)->UseRealTime()->Unit(benchmark::kMillisecond);

void CopyFilesWithCp(benchmark::State& state) {
  TTree tree;
  const std::string command = "cp -r " + tree.Source.string() + " " + tree.Target.string();
  for (auto _ : state) {
    // Needed for more than fairness: with the target still there, `cp -r` would copy into
    // target/source instead.
    tree.RemoveCopy(state);
    if (std::system(command.c_str()) != 0) state.SkipWithError("cp failed");
  }
}
BENCHMARK(CopyFilesWithCp)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Brantex
