/*
 * Compares the find and replace action with `sed -i` over the same kind of source files. The
 * action takes its files from a set that is registered in the project and found by its name, and
 * it runs through a project runner, with or without a log. Both sides change the files in place
 * and exchange the two names after each pass, so that there is something to replace every time.
 */
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "Core/Application.h"
#include "Core/Init.h"
#include "Core/Project/Root.h"
#include "Core/Project/Target.h"
#include "Core/ProjectObjects/FileSets/Objects.h"
#include "Core/ProjectObjects/Service.h"
#include "Core/Stepping/ProjectRunner.h"
#include "PlugIns/FileAndMiscPackage/MwTextFind.h"

// Find and replace over 1,000 source files should take at most 3 times what sed takes.
namespace Brantex {
namespace {

struct TSources {
  TSources() {
    std::filesystem::create_directories(Folder);
    std::string text;
    // Every tenth line has the name: 20 of 200 in a file, 20,000 over all files. Its comment has
    // letters outside ASCII, so the files aren't plain in their encoding either.
    for (int i = 0; i < 200; ++i) text += i % 10 ? "  if (condition) DoSomething(with, these);\n" : "  int count = old_name;  // größer\n";
    for (int i = 0; i < 1000; ++i) std::ofstream(Folder / (std::to_string(i) + ".cpp")) << text;
  }
  ~TSources() { std::filesystem::remove_all(Folder); }
  // Both benchmarks use this same name; the first removes its folder on return, before the next
  // one fills it again.
  std::filesystem::path Folder = std::filesystem::temp_directory_path() / ("corvane-bench-" + std::to_string(getpid()));
};

void ReplaceInFiles(benchmark::State& state) {
  MainThread::Adopt();
  InitCore();
  TSources sources;
  PApplicationInstance instance = NewApplicationInstance(state.range(0) != 0);
  instance->NewProject();
  auto files = New<TMwFileSetObject>();
  files->SetName("Sources");
  files->SetBaseDirectory(sources.Folder);
  files->GetPatternList()->AddPattern()->Item = "*.cpp";
  // Has to come after the files are written, as the set reads the folder here.
  files->Refresh();
  instance->GetProject()->GetProjectObjectService()->RegisterObject(files);
  auto replace = New<TMwTextFindAction>();
  replace->UseFileSet = true;
  // The link to the set above: this must be the name that it was registered under.
  replace->FileSetName = "Sources";
  replace->SearchString = "old_name";
  replace->ReplacementText = "new_name";
  replace->ReplacementMode = TMwReplaceMode::trOriginalFile;
  replace->TextFindBehaviour = TTextFindBehaviour::tfFailOnLess;
  replace->SetRootObject(instance->GetProject()->AsSerializable());
  replace->SetParent(instance->GetProject()->GetActionLists()->GetStartActionList()->GetRootAction());
  TProjectRunner runner;
  runner.SetProject(instance, instance->GetProject());
  for (auto _ : state) {
    runner.Run();
    runner.WaitForCompletion();
    // Looks at the run's result as well as at the size of the set, since a set with too few files
    // would make the run look fast.
    if (!runner.GetRunResult() || files->GetCount() != 1000) state.SkipWithError("not every file was changed");
    // The next pass turns new_name back into old_name. Both have eight letters, so the files keep
    // their size and the passes stay alike.
    std::swap(replace->SearchString, replace->ReplacementText);
  }
}
BENCHMARK(ReplaceInFiles)->ArgName("log")->Arg(0)->Arg(1)->UseRealTime()->Unit(benchmark::kMillisecond);

void ReplaceInFilesWithSed(benchmark::State& state) {
  TSources sources;
  std::string from = "old_name", to = "new_name";
  for (auto _ : state) {
    // The names go into the pattern as they are, which works because they have no characters with
    // a meaning to sed or the shell.
    if (std::system(("sed -i s/" + from + "/" + to + "/g " + sources.Folder.string() + "/*").c_str()) != 0)
      state.SkipWithError("sed failed");
    std::swap(from, to);
  }
}
BENCHMARK(ReplaceInFilesWithSed)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Brantex
