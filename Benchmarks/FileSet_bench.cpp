/*
 * Compares the refresh of a file set with the command `find` over one and the same tree of files.
 * The tree is built at its first use and shared by all the benchmarks here, so its creation falls
 * ahead of their loops. The set gets its patterns, filter and sorting once, and the loop then
 * repeats nothing but the refresh, with an action that logs nowhere and never stops it.
 */
#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>

#include "Core/Init.h"
#include "Core/ProjectObjects/FileSets/Objects.h"

// A set over 100,000 files, with patterns, a filter and sorting, should take at most twice the time that `find` needs to list them; where
// dates count, `find` looks at them too.
namespace Brantex {
namespace {

namespace fs = std::filesystem;

struct TTree {
  TTree() {
    // mkdtemp writes the real name over the X's, so it needs a string that it may change.
    std::string name = (fs::temp_directory_path() / "corvane-benchmark-XXXXXX").string();
    Path = mkdtemp(name.data());
    for (int folder = 0; folder < 500; ++folder) {
      // 500 folders of 200 files make 100,000, spread over 20 modules: folder 23 becomes "module
      // 3/23". The blank in the name also puts paths with spaces to the test.
      const fs::path path = Path / ("module " + std::to_string(folder % 20)) / std::to_string(folder);
      fs::create_directories(path);
      for (int i = 0; i < 200; ++i) std::ofstream(path / ("file" + std::to_string(i) + (i % 2 ? ".txt" : ".cpp"))) << i;
    }
  }
  ~TTree() { fs::remove_all(Path); }
  fs::path Path;
};

const fs::path& Tree() {
  // A static, so the destructor removes the files when the program ends and not between
  // benchmarks.
  static const TTree tree;
  return tree.Path;
}

// The least that a refresh needs from an action: expressions come back as they were given, and
// messages are dropped, so neither expansion nor logging is measured.
struct TSilentAction : IMwActionInternal {
  bool TryExpandExpression(const std::string&, const std::string& value, std::string& result, bool) override {
    return result = value, true;
  }
  void LogInfo(const std::string&) override {}
  void LogSuccess(const std::string&) override {}
  void LogWarning(const std::string&) override {}
  void LogError(const std::string&) override {}
  void LogDebug(const std::string&) override {}
  bool IsStopSignalled() override { return false; }
  TVariant GetVariableValue(const std::string&) override { return {}; }
};

void Find(benchmark::State& state, const std::string& test) {
  // The quotes keep the path whole in the shell, and the output is thrown away so that no terminal
  // slows the listing.
  const std::string command = "find '" + Tree().string() + "' " + test + " > /dev/null";
  for (auto _ : state) benchmark::DoNotOptimize(std::system(command.c_str()));
}
BENCHMARK_CAPTURE(Find, All, "")->UseRealTime()->Unit(benchmark::kMillisecond);
// Asking for the age makes `find` read the dates. Files just written are younger than 1000
// minutes, so they still match.
BENCHMARK_CAPTURE(Find, ByDate, "-mmin -1000")->UseRealTime()->Unit(benchmark::kMillisecond);

void FileSet(benchmark::State& state, TFileSetSorting sorting) {
  InitCore();
  auto set = New<TMwFileSetObject>();
  set->SetBaseDirectory(Tree().string());
  set->SortBy = sorting;
  const auto add = [](TMwFileSetPatternList& list, const char* item) {
    auto pattern = list.AddPattern();
    pattern->Item = item;
    pattern->Recurse = true;
    pattern->IncludedAttributes = TIncludedAttributes::FilesOnly;
  };
  add(*set->GetPatternList(), "*.*");
  // The files end in .cpp or .txt and no folder is called obj, so the exclusions cost their
  // comparisons without taking anything out.
  add(*set->GetExcludePatternList(), "*.bak");
  add(*set->GetExcludePatternList(), "obj\\");
  auto filter = New<TMwFileSetFilterPathContains>();
  filter->CompareText = "FILE";
  set->GetFilterList()->Add(filter);
  TSilentAction action;
  for (auto _ : state) set->RefreshFileSet(action);
  // Shown beside the time, to tell whether the set really held the whole tree after the last
  // refresh.
  state.counters["files"] = set->GetCount();
}
BENCHMARK_CAPTURE(FileSet, Unsorted, TFileSetSorting::fsNone)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FileSet, ByName, TFileSetSorting::fsNameASCII)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FileSet, Naturally, TFileSetSorting::fsNameNatural)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FileSet, ByDate, TFileSetSorting::fsDate)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Brantex
