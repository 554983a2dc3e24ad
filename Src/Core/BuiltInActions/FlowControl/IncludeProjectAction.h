#pragma once
#include "Core/Actions/Base.h"
#include "Core/BuiltInActions/FlowControl/IncludeProjectParameters.h"

namespace Brantex {

// Runs an action list of another project as one action of this run. The two projects have variables of their own, or the included one sees those of
// the host in place of its own.
class TIncludeProjectAction : public TMwAction, public IActionSearchInternals, public IActionRenameVariableReferences {
 public:
  CORVANE_CLASS(TIncludeProjectAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  void GetChildren(const TSerializeChildProc& proc) override;
  void AddChildObject(const TSerializable& child) override;
  void Loaded() override;
  std::string GetErrors() override;  // of the included run, when that failed
  std::string GetErrorActionDescription() override;
  std::string GetFormattedDescription() override;
  TMwActionType GetActionType() override { return TMwActionType::atIncludeProjectAction; }

  std::shared_ptr<TStrings> GetParameters();  // older form of Params, a line "name=value" for each
  void DoInternalSearch(const TSearchTestStringFunc& test, const TSearchRegisterResultProc& registerResult) override;
  void DoInternalReplace(const std::string& propertyPath, const std::string& searchText, const std::string& replaceText,
                         bool ignoreCase) override;
  void RenameVariableReference(const TStrings& renames) override;
  // The action lists of such a project file. None where only the run may know it: a variable is still empty, or the file isn't there yet.
  std::vector<std::string> ListsOf(const std::string& projectFile);

  TFileName ProjectFile;
  std::string RunActionList;  // empty: the project's start list
  bool ShareHostVariableNameSpace = true;
  bool FailIfUndefinedVars = false;
  bool LogParameters = false;
  std::shared_ptr<TProjectParameterCollection> Params = New<TProjectParameterCollection>();

 private:
  struct TInclusion;
  bool Open(TInclusion& included);
  void Close(TInclusion& included);
  bool FindList(TInclusion& included);
  bool Prepare(TInclusion& included);
  void ShareVariables(TInclusion& included);
  bool GetIncludedProjectParameters(TInclusion& included);
  void FollowGiven(TInclusion& included, std::vector<PVariable> candidates);
  bool HoldsItsDefault(IVariable& variable);
  bool SetParameterVariables(TInclusion& included);
  void SetStateVariables(TInclusion& included);
  bool Run(TInclusion& included);
  PVariable CopyForHost(TInclusion& included, const std::string& name);
  bool TakeBack(TInclusion& included);
  bool UpdateOutputVariables(TInclusion& included);
  std::string UpdateOutputVariable(TInclusion& included, TProjectParameter& parameter);
  void SetParameters(const TStrings& lines);

  std::shared_ptr<TStrings> FParameters = New<TStrings>();
  std::string FIncludedErrors, FIncludedErrorAction;
};

}  // namespace Brantex
