#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Gives a variable its default again.
class TMwResetVariableAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwResetVariableAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return "Reset variable " + MwVariable + " to default"; }

  TVariableName MwVariable;
};

}  // namespace Brantex
