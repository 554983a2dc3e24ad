#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Runs its children when a variable of that name is visible, or with Invert when none is.
class TMwIfVariableDefined : public TMwAction, public IDecisionAction {
 public:
  CORVANE_CLASS(TMwIfVariableDefined)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  bool TestResult() override { return FDefined != Invert; }
  void GetNextActionSource(TMwNextActionSourceState state, TMwNextAction& next) override;
  std::string GetFormattedDescription() override { return GetActionName() + " [" + MwVariable + "]"; }
  TMwActionType GetActionType() override { return TMwActionType::atIfThenAction; }

  TVariableName MwVariable;
  bool FailIfNotDefined = false;  // with Invert: fail if it is defined
  bool Invert = false;

 private:
  bool FDefined = false;
};

}  // namespace Brantex
