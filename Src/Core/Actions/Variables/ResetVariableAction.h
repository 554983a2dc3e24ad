#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Gives a variable its default again.
class TMwResetVariableAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwResetVariableAction)
  bool Execute() override;
  std::string GetActionName() const override { return "Reset Variable to Default"; }
  std::string GetFormattedDescription() override { return "Reset variable " + MwVariable + " to default"; }
  std::string GetQuickHelpFilename() override { return "ResetVariable.html"; }
  int GetHelpTopicID() override { return 5250; }

  TVariableName MwVariable;
};

}  // namespace Brantex
