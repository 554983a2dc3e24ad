#include <benchmark/benchmark.h>

#include "Core/Actions/Root.h"
#include "Core/Init.h"
#include "Core/Messaging/Channel.h"
#include "Core/Stepping/ProjectRunner.h"

// A run should take 30,000 steps a second while its log is written.
namespace Brantex {
namespace {

struct TLogLine : TMwAction {
  bool Execute() override { return LogInfo("One line of output"), true; }
  std::string GetFormattedDescription() override { return "Log a line"; }
};
struct TRepeat : TMwAction {
  int Passes = 0, Pass = 0;
  bool Execute() override { return ++Pass, true; }
  void GetNextActionSource(TMwNextActionSourceState state, TMwNextAction& next) override {
    if (state == TMwNextActionSourceState::nsAfterChildren && Pass < Passes) next = TMwNextAction::naSelf;
  }
};

void Steps(benchmark::State& state) {
  MainThread::Adopt();
  InitCore();
  const bool withLog = state.range(0) != 0;
  PApplicationInstance instance = NewApplicationInstance(withLog);
  instance->NewProject();
  auto root = instance->GetProject()->GetActionLists()->GetStartActionList()->GetRootAction();
  auto add = [&](const PAction& action, const PAction& parent) {
    action->SetRootObject(instance->GetProject()->AsSerializable());
    action->SetParent(parent);
  };
  auto repeat = New<TRepeat>();
  repeat->Passes = 1000;
  add(repeat, root);
  for (int i = 0; i < 20; ++i) add(New<TLogLine>(), repeat);
  TProjectRunner runner;
  runner.SetProject(instance, instance->GetProject());
  for (auto _ : state) {
    repeat->Pass = 0;
    runner.Run();
    runner.WaitForCompletion();
    instance->GetActionMessageChannel()->Flush();
  }
  state.SetItemsProcessed(state.iterations() * repeat->Passes * 21);
}
BENCHMARK(Steps)->ArgName("log")->Arg(0)->Arg(1)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Brantex
