#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

enum class TAppendSeparator { sepNone, sepCRLF, sepTab };
CORVANE_ENUM(TAppendSeparator, "sepNone: Nothing", "sepCRLF: Line break", "sepTab: Tab")

// Adds a text at the end of a variable's value.
class TAppendToVariableAction : public TMwAction {
 public:
  CORVANE_CLASS(TAppendToVariableAction)
  bool Execute() override;
  void Loaded() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return GetActionName() + "[" + VariableName + "]"; }
  void GetHiddenProperties(TStrings& list) override;

  TVariableName VariableName;
  TContentText NewValue;
  bool ExpandVariables = true;
  TAppendSeparator Separator = TAppendSeparator::sepNone;
  bool SeparateWithCRLF = false, SeparateWithTAB = false;  // what older projects have for the separator

 private:
  void Append();
  bool IsSecret() { return GetVariableType(VariableName) == TVariableType::btPassword; }
};

}  // namespace Brantex
