#pragma once
#include "Core/Actions/Helpers.h"

namespace Brantex {

// Logs the values of chosen variables, or of all that the action sees.
class TMwLogVariablesAction : public TMwAction, public IActionRenameVariableReferences {
 public:
  CORVANE_CLASS(TMwLogVariablesAction)
  bool Execute() override;
  std::string GetFormattedDescription() override;
  void RenameVariableReference(const TStrings& renames) override;

  std::string GetVariableStorageString() const { return VariablesToLog->GetText(); }
  void SetVariableStorageString(const std::string& value) { VariablesToLog->SetText(value); }

  std::shared_ptr<TStrings> VariablesToLog = New<TStrings>();  // names, or expressions that give names
  bool FailIfNotDefined = true, LogAllVariables = false;

 private:
  void LogAll();
  bool LogSelected();
};

}  // namespace Brantex
