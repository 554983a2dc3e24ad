#include <sched.h>

#include "Core/Project/Target.h"
#include "Core/ProjectObjects/List.h"
#include "Core/Stepping/TargetRunner.h"
#include "Platform/Guid.h"

namespace Brantex {
namespace {

class TTargetRunnerThread final : public ITargetRunnerThread {
 public:
  TTargetRunnerThread(IMwActionContext& context, const PTarget& target, const PVariableNameSpace& variableNameSpace,
                      std::function<void()> onTerminate)
      : FCaller(dynamic_cast<TTargetRunner*>(&context)),
        FStopWithRun(context.GetStopToken(), [this] { FStop.request_stop(); }),
        FStepper(std::make_shared<TStepper>(*Supports<TStepper>(context.GetStepper()), FStop.get_token())),
        FTargetRunner(std::make_shared<TTargetRunner>(TActionListCall{.Application = context.GetApplicationInstance(),
                                                                      .Project = context.GetProject(),
                                                                      .Target = target,
                                                                      .VariableNameSpace = variableNameSpace,
                                                                      .Stepper = FStepper,
                                                                      .RunningList = context.GetRunningList(),
                                                                      .DependencyChain = context.GetDependencyChain(),
                                                                      .CallDepth = context.GetCallDepth(),
                                                                      .IsAsync = true,
                                                                      .EnableBreakPoints = false,
                                                                      .IsRunFailing = context.GetExceptionOccurred()})),
        FOnTerminate(std::move(onTerminate)),
        FSecondStop(FStepper->GetSecondStop(), [this] { FStepper->HandleCommand(TSteppingCommand::Stop); }),
        FThread([this] { Execute(); }) {}
  ~TTargetRunnerThread() override { SignalStop(); }

  void Start() override { FStart.Set(); }
  void SignalStop() override {
    if (FIsStopTold.exchange(true)) return;  // what runs since then are Finally blocks
    FStop.request_stop();                    // also between two actions
    FStepper->HandleCommand(TSteppingCommand::Stop);
  }
  void Terminate() override { SignalStop(); }  // a stop ends the running action too
  bool GetFinished() override { return FFinished; }
  const TRunOutcome& WaitFor() override {
    if (FThread.joinable()) FThread.join();
    return FOutcome;
  }

 private:
  void Execute() {
    SetThreadName("Branch");
    const TObjectPlace place(TObjectPlace::TKind::Branch, NewGUIDString(), FGroupPlace);
    [[maybe_unused]] const int alone = unshare(CLONE_FS);  // one branch may change its current folder, others work in theirs
    try {                                                  // also around the wait: the system may have no more descriptors for it
      if (FStart.Wait(FStop.get_token())) FOutcome = FStepper->ProcessCommands(FTargetRunner, TSteppingMode::None);
    } catch (const std::exception& e) {
      FOutcome = {.RunResult = false, .Errors = e.what()};
    }
    if (FCaller) FCaller->KeepInnerFailure(FOutcome, true);
    FFinished = true;
    if (FOnTerminate) FOnTerminate();
  }

  const TObjectPlace* const FGroupPlace = TObjectPlace::Current();
  TTargetRunner* const FCaller;
  std::stop_source FStop;
  const std::stop_callback<std::function<void()>> FStopWithRun;
  const std::shared_ptr<TStepper> FStepper;
  const std::shared_ptr<TTargetRunner> FTargetRunner;
  const std::function<void()> FOnTerminate;
  const std::stop_callback<std::function<void()>> FSecondStop;
  TEvent FStart{TEvent::ManualReset};
  std::atomic<bool> FFinished = false, FIsStopTold = false;
  TRunOutcome FOutcome;
  std::jthread FThread;  // last: it uses all the others
};

}  // namespace

PTarget NewPseudoTarget(const std::string& targetID, const PVariableNameSpace& variableNameSpace) {
  return TTarget::CreatePseudoTarget(targetID, variableNameSpace);
}

std::unique_ptr<ITargetRunnerThread> NewTargetRunnerThread(IMwActionContext& context, const PTarget& target,
                                                           const PVariableNameSpace& variableNameSpace, std::function<void()> onTerminate) {
  return std::make_unique<TTargetRunnerThread>(context, target, variableNameSpace, std::move(onTerminate));
}

}  // namespace Brantex
