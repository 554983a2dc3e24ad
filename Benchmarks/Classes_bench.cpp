/*
 * Times two things about a .NET class that lives in a Mono process: the questions it puts back to
 * the run while it works, and the start of a host up to its first call. A small C# class is
 * compiled once into a temporary folder, and both benchmarks create it from there by number. What
 * the class does is read a count as often as it is told, so the number of questions is known and
 * the time can be divided by it.
 */
#include <benchmark/benchmark.h>

#include "Core/Init.h"
#include "Core/Scripting/DotNet/Host.h"
#include "Core/Utils/Path.h"
#include "Platform/Strings.h"

// What .NET classes cost that do the work of actions. One that asks the run for something should have the answer within 100 microseconds, and the first
// class of a run should be there within half a second.
namespace Brantex {
namespace {

const std::string& Folder() {
  static const std::string folder = [] {
    InitCore();
    const std::string made = std::filesystem::temp_directory_path() / "corvane-classes/";
    std::filesystem::create_directories(made);
    std::ofstream(made + "Asks.cs") << "public class Asks { public int Ask(Corvane.CustomActions.IStringsObject lines, int times) {"
                                       "int sum = 0; for (int i = 0; i < times; ++i) sum += lines.Count; return sum; } }";
    const std::string compile = "mcs -target:library -r:" + TPathUtils::GetAppPath() + "Corvane.CustomActions.dll " + made + "Asks.cs";
    // A failed compilation leaves an empty name. The static keeps either outcome, so the compiler
    // runs once in a process.
    return std::system(compile.c_str()) == 0 ? made : std::string();
  }();
  return folder;
}

struct TMono : DotNet::THost {
  TMono()
      : THost({.Name = "Mono",
               .Arguments = {"mono", TPathUtils::GetAppPath() + "Corvane.Host.exe"},
               .ReasonIn = [](const std::string& said) { return said; }}) {}
};

int NewAsks(DotNet::THost& host) {
  DotNet::TCall call{.Method = "Create", .Arguments = {TVariant::Array({Folder()}), "Asks", "Asks"}};
  // The first item of the answer is the number that later calls pass as their Instance.
  return host.Call(call).ToArray()->Items.at(0).ToInt();
}

void Ask(DotNet::THost& host, int asks, int times) {
  DotNet::TCall call{.Instance = asks, .Method = "Ask", .Arguments = {New<TStrings>(), times}};
  host.Call(call);
}

void AskTheRun(benchmark::State& state) {
  constexpr int kTimes = 1000;
  Folder();
  TMono host;
  const int asks = NewAsks(host);
  for (auto _ : state) Ask(host, asks, kTimes);
  // Inverted, the rate becomes seconds for one question: a call of 50 ms is shown as 50 ms / 1000
  // = 50 microseconds, with the call's own cost spread over the thousand.
  state.counters["question"] = benchmark::Counter(kTimes, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(AskTheRun)->UseRealTime()->Unit(benchmark::kMillisecond);

void FirstClass(benchmark::State& state) {
  // Compiles ahead of the loop; otherwise the first pass would include the C# compiler.
  Folder();
  for (auto _ : state) {
    // Made and destroyed in each pass, so the end of the host is timed along with its start.
    TMono host;
    Ask(host, NewAsks(host), 1);
  }
}
BENCHMARK(FirstClass)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Brantex
