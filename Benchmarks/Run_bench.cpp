/*
 * Times the runner itself with actions that do hardly more than log: many short steps in a loop,
 * with and without a log, and many lines from one action while passwords are known to the project.
 * A small helper sets up an instance with an empty project and its runner; the benchmarks hang
 * their actions under its root and then run it again and again. A run counts as over when the
 * runner has completed and the message channel is flushed.
 */
#include <benchmark/benchmark.h>

#include "Core/Application.h"
#include "Core/Init.h"
#include "Core/Messaging/Channel.h"
#include "Core/Project/Root.h"
#include "Core/Project/Target.h"
#include "Core/Stepping/ProjectRunner.h"

// A run should take 30,000 steps a second while its log is written, and 100,000 lines of output should take less than half a second,
// however many passwords are to be kept out of them.
namespace Brantex {
namespace {

struct TLogLine : TMwAction {
  bool Execute() override { return LogInfo("One line of output"), true; }
  std::string GetFormattedDescription() override { return "Log a line"; }
};
// Runs its children Passes times by naming itself as the next action. With Passes = 3 it executes,
// Pass becomes 1, the children run, and so on; after the third time next is left as it was and the
// run goes on.
struct TRepeat : TMwAction {
  int Passes = 0, Pass = 0;
  bool Execute() override { return ++Pass, true; }
  void GetNextActionSource(TMwNextActionSourceState state, TMwNextAction& next) override {
    if (state == TMwNextActionSourceState::nsAfterChildren && Pass < Passes) next = TMwNextAction::naSelf;
  }
};

struct TLogLines : TMwAction {
  static constexpr int cLines = 100000;
  bool Execute() override {
    for (int i = 0; i < cLines; ++i) LogInfo("One line of output, as programs write them while they work on a file");
    return true;
  }
};

class TRun {
 public:
  explicit TRun(bool withLog) {
    MainThread::Adopt();
    InitCore();
    Instance = NewApplicationInstance(withLog);
    Instance->NewProject();
    Root = Instance->GetProject()->GetActionLists()->GetStartActionList()->GetRootAction();
    FRunner.SetProject(Instance, Instance->GetProject());
  }
  // Ties an action to the project before it gets its place in the tree.
  void Add(const PAction& action, const PAction& parent) {
    action->SetRootObject(Instance->GetProject()->AsSerializable());
    action->SetParent(parent);
  }
  void Run() {
    FRunner.Run();
    FRunner.WaitForCompletion();
    // Within the timed part, so messages can't be put off until after the clock has stopped.
    Instance->GetActionMessageChannel()->Flush();
  }
  PApplicationInstance Instance;
  PAction Root;

 private:
  // Last of the members and so the first to be destroyed, while the instance and the root still
  // exist.
  TProjectRunner FRunner;
};

void Steps(benchmark::State& state) {
  TRun run(state.range(0) != 0);
  auto repeat = New<TRepeat>();
  repeat->Passes = 1000;
  run.Add(repeat, run.Root);
  for (int i = 0; i < 20; ++i) run.Add(New<TLogLine>(), repeat);
  for (auto _ : state) {
    // Without this the counter would stay at 1000, and each further run would go through the
    // children just once.
    repeat->Pass = 0;
    run.Run();
  }
  // The loop action and its 20 children make 21 steps a pass, 21,000 in a run.
  state.SetItemsProcessed(state.iterations() * repeat->Passes * 21);
}
BENCHMARK(Steps)->ArgName("log")->Arg(0)->Arg(1)->UseRealTime()->Unit(benchmark::kMillisecond);

void Lines(benchmark::State& state) {
  TRun run(false);
  // The values, such as "a secret 0", don't occur in the logged line, so what is measured is the
  // search for them and not the masking.
  for (int i = 0; i < state.range(0); ++i) {
    const std::string number = std::to_string(i);
    run.Instance->GetProject()->GetVariables()->AddVariable("PW" + number, {}, TVariableType::btPassword, {}, "a secret " + number, false,
                                                            false, false);
  }
  run.Add(New<TLogLines>(), run.Root);
  for (auto _ : state) run.Run();
  state.SetItemsProcessed(state.iterations() * TLogLines::cLines);
}
BENCHMARK(Lines)->ArgName("passwords")->Arg(0)->Arg(1)->Arg(30)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace Brantex
