#pragma once
#include "Core/BuiltInActions/FlowControl/FlowControlBase.h"

namespace Brantex {

// Leaves the running action list. The runner carries it out, as it does for Stop Run, through the Finally parts on the way.
class TMwExitActionListAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwExitActionListAction)
  bool Execute() override;
  void GetNextActionSource(TMwNextActionSourceState, TMwNextAction& next) override { next = TMwNextAction::naNone; }
  TMwActionType GetActionType() override { return TMwActionType::atExitActionListAction; }
};

// Ends the whole run with a chosen result.
class TMwStopBuildAction : public TMwFlowControlAction {
 public:
  CORVANE_CLASS(TMwStopBuildAction)
  bool Execute() override;
  bool GetIsErrorFatal() override { return false; }
  void GetNextActionSource(TMwNextActionSourceState, TMwNextAction& next) override { next = TMwNextAction::naNone; }
  std::string GetFormattedDescription() override { return GetActionName() + (BuildResult ? " [Success]" : " [Failure]"); }
  TMwActionType GetActionType() override { return TMwActionType::atStopAction; }

  bool BuildResult = false;
};

}  // namespace Brantex
