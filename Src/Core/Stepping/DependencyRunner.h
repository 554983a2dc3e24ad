#pragma once
#include "Core/Project/Target.h"
#include "Core/Stepping/TargetRunner.h"

namespace Brantex {

// See NewTargetDependencyRunner. All lists of the call run one after another on the same target runner, which takes the requests of other threads.
class TTargetDependencyRunner final : public ITargetDependencyRunner {
 public:
  explicit TTargetDependencyRunner(TActionListCall call);
  TRunOutcome ProcessCommands(TSteppingMode mode, const PAction& firstAction) override;
  void UpdateRunState(const TRunOutcome& nested) override { FTargetRunner->UpdateRunState(nested); }
  TTargetRunnerState& GetStepState() override { return FTargetRunner->GetStepState(); }
  bool CanTerminateAction() override { return FTargetRunner->CanTerminateAction(); }
  void InterruptWithStop() override { FTargetRunner->InterruptWithStop(); }
  void InterruptWithTerminateAction() override { FTargetRunner->InterruptWithTerminateAction(); }
  void InterruptWithSkipPauseInterval() override { FTargetRunner->InterruptWithSkipPauseInterval(); }

 private:
  std::vector<std::shared_ptr<TTargetDependency>> ResolveDependencies();
  TRunOutcome StepTargetDependency(TSteppingMode mode, const TTargetDependency& dependency);
  TRunOutcome StepTarget(TSteppingMode mode, const PTarget& target, const TTargetParamValueList* params, const PAction& firstAction);
  std::string CallerOf(const TTarget& list) const;
  void FillParams(TTarget& target, const TTargetParamValueList* params);
  void WarnOfUnknownValues(const TTarget& target, const TTargetParamValueList& params);
  bool SetParameter(TTargetParameter& parameter, const TVariableValue& given);
  std::string UpdateOutParams(TTarget& target, const TTargetParamValueList& params);  // what went wrong, or nothing
  std::string UpdateOutParam(TTarget& target, const std::string& parameter, const std::string& outVariable);
  void Log(const std::string& text,
           TStatusTag tag);  // as a message of the calling action; without one only errors are logged, as the list's

  TActionListCall FCall;
  std::shared_ptr<TTargetRunner> FTargetRunner;
};

}  // namespace Brantex
