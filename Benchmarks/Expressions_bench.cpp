/*
 * Times the expansion of expressions in texts, and the setting and resetting of variables, against
 * a chain of namespaces like the one in a run. Each benchmark builds its own chain ahead of its
 * loop and then works from the group or the project, so that names are looked up through parents.
 * The plain megabyte is to be read beside the plain copy of the same size, which gives the
 * yardstick for a text without variables.
 */
#include <benchmark/benchmark.h>

#include "Core/Messaging/Channel.h"
#include "Core/Variables/ExpressionExpander.h"
#include "Core/Variables/GlobalNamespaceManager.h"
#include "Core/Variables/Namespace.h"

// A text with two variables should take at most 2 microseconds, and one without an expression no more than its copy.
namespace Brantex {
namespace {

// The levels above an action in a run: a group's variables, the project's, the system's and the environment.
struct TLevels {
  // Links group to project to system to environment. The two global levels are cloned, so giving
  // the system a parent here changes the clone and not the namespace that the service holds.
  TLevels() {
    Environment = TCoreGlobalVariableNamespaceManager::Service().GetEnvironmentVariableNamespace()->ThreadSafeClone();
    System = TCoreGlobalVariableNamespaceManager::Service().GetSystemVariableNamespace()->ThreadSafeClone();
    System->SetParentNamespace(Environment);
    Project->SetName("Project");
    Project->SetParentNamespace(System);
    Group->SetParentNamespace(Project);
    for (int i = 0; i < 50; ++i) Add("SETTING" + std::to_string(i), "value");
    Add("SOURCE", "/home/build/source");
    Add("TARGET", "/home/build/output/release");
  }
  void Add(const std::string& name, const std::string& value) {
    Project->AddVariable(name, "", TVariableType::btString, "", value, false, false, false);
  }
  // Project and Group exist before the constructor's body runs; Environment and System are filled
  // in by it and have to be there before they are linked.
  PVariableNameSpace Environment, System, Project = New<TVariableNamespace>(), Group = New<TVariableNamespace>();
};

void TwoVariables(benchmark::State& state) {
  TLevels levels;
  std::string text = "copy %SOURCE%/a.txt to %TARGET%/b.txt";
  for (auto _ : state) benchmark::DoNotOptimize(TExpressionExpander::ExpandExpression(nullptr, levels.Group, text, true));
}
// Runs with 1, 2 and 4 threads. Each thread enters the function by itself and so has its own
// levels; what they share is the global service and whatever the expander keeps.
BENCHMARK(TwoVariables)->ThreadRange(1, 4);

void CallWithArguments(benchmark::State& state) {
  TLevels levels;
  std::string text = "%SOURCE.SubString(1, 5)%";
  for (auto _ : state) benchmark::DoNotOptimize(TExpressionExpander::ExpandExpression(nullptr, levels.Group, text, true));
}
BENCHMARK(CallWithArguments);

void PlainMegabyte(benchmark::State& state) {
  TLevels levels;
  std::string text(1 << 20, 'x');
  // The text is moved in and the result moved back, so the benchmark adds no copy of its own. With
  // no percent sign in it, the text is fit for the next pass.
  for (auto _ : state) benchmark::DoNotOptimize(text = TExpressionExpander::ExpandExpression(nullptr, levels.Group, std::move(text), true));
}
BENCHMARK(PlainMegabyte);

void CopyOfAMegabyte(benchmark::State& state) {
  std::string text(1 << 20, 'x');
  for (auto _ : state) {
    std::string copy = text;
    // Handing out the pointer keeps the compiler from dropping a copy that nobody reads.
    benchmark::DoNotOptimize(copy.data());
  }
}
BENCHMARK(CopyOfAMegabyte);

void SetVariable(benchmark::State& state) {
  TLevels levels;
  levels.Group->SetMessageChannel(TMessageChannelFactory::CreateChannel());
  // SOURCE was added to the project, one level above the group that is asked to set it, and the
  // value is the one it already has.
  for (auto _ : state) levels.Group->SetVariableValue("SOURCE", "/home/build/source");
}
BENCHMARK(SetVariable);

void ResetProject(benchmark::State& state) {
  TLevels levels;
  levels.Add("ALL", "%SOURCE% %TARGET%");
  // The time includes finding the variable by name, not just its reset.
  for (auto _ : state) levels.Project->ResolveVariable("ALL")->Reset();
}
BENCHMARK(ResetProject);

}  // namespace
}  // namespace Brantex
