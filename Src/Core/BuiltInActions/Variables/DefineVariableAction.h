#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Adds a variable to the project while it runs. Older projects use it; newer ones define theirs in the project.
class TMwDefineVariableAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwDefineVariableAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return GetActionName() + " [ Project : " + MwVariable + "]"; }
  void GetHiddenProperties(TStrings& list) override;

  std::string MwVariable, FormatString;
  TContentText DefaultValue;
  bool EnvironmentVariable = false, Macro = false, Persistent = false;
  bool FailIfAlreadyDefined = false;
  bool SetDefaultIfUndefined = true;  // of a variable that is defined already, whatever the name says
  bool SetOptionsIfDefined = false;
  bool ExpandExpressionBeforeSetting = false;
  TVariableType BasicType = TVariableType::btVariant;

 private:
  bool Define(const std::string& name, const TVariableValue& value);
  void AddNew(const std::string& name, const TVariableValue& value);
  static std::string DefaultOf(TVariableType type, const TVariableValue& value);
  void ChangeDefault(const std::string& name, const TVariableValue& value);
  void ChangeOptions(const std::string& name);
  bool HoldsDefault(const std::string& name);
};

}  // namespace Brantex
