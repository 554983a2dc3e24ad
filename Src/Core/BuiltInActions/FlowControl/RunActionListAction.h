#pragma once
#include "Core/Actions/Base.h"
#include "Core/Variables/TargetParamValues.h"

namespace Brantex {

// Calls another action list of the project like a procedure: with values for its parameters, and with variables that take their values afterwards.
class TRunActionListAction : public TMwAction, public IActionSearchInternals, public IActionRenameVariableReferences {
 public:
  CORVANE_CLASS(TRunActionListAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  void GetChildren(const TSerializeChildProc& proc) override;
  void AddChildObject(const TSerializable& child) override;
  void Loaded() override;
  std::string GetErrors() override;  // of the list, when that failed
  std::string GetErrorActionDescription() override;
  std::shared_ptr<TStrings> GetDefinedVariables() override;
  std::string GetFormattedDescription() override;
  TMwActionType GetActionType() override { return TMwActionType::atRunActionListAction; }

  void SetActionListByName(const std::string& name);  // for scripts
  // Older form of the values, a line "name=value" for each.
  std::shared_ptr<TStrings> GetParameters() const { return FParameters; }
  void SetParameters(const std::shared_ptr<TStrings>& value);

  void DoInternalSearch(const TSearchTestStringFunc& test, const TSearchRegisterResultProc& registerResult) override;
  void DoInternalReplace(const std::string& propertyPath, const std::string& searchText, const std::string& replaceText,
                         bool ignoreCase) override;
  void RenameVariableReference(const TStrings& renames) override;

  std::string ActionListID;  // its target ID
  bool FailIfActionListEmpty = false;
  bool ResetDependencyChain = false;  // the lists that it depends on run again, also when they ran earlier in the run
  std::shared_ptr<TTargetParamValueList> ParamValues = New<TTargetParamValueList>();

 private:
  bool Run(const PTarget& list);
  std::shared_ptr<TStrings> FParameters = New<TStrings>();
  std::string FListErrors, FListErrorAction;
};

}  // namespace Brantex
