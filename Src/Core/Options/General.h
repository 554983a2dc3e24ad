#pragma once
#include "Core/Options/Interfaces.h"

namespace Brantex {

enum class TMwVariableSenseListType {
  vsLocal,
  vsParameters,
  vsProject,
  vsSystem,
  vsEnvironment,
  vsPropertySet,
  vsFileSet,
  vsActionListParameters
};
CORVANE_ENUM(TMwVariableSenseListType, "vsLocal", "vsParameters", "vsProject", "vsSystem", "vsEnvironment", "vsPropertySet", "vsFileSet",
             "vsActionListParameters")
using TMwVariableSenseListTypes = TSet<TMwVariableSenseListType>;

// How an editor treats variables.
class TMwVariableOptions : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TMwVariableOptions)
  TMwVariableOptions() : TMwOptionsObject({.Name = "Variables", .Key = "Variables", .Type = TMwOptionType::ktUser}) {}

  int VariablesEditDlgProjectWidth = 0, VariablesEditDlgSystemWidth = 0, VariablesEditDlgCommentPos = 85;
  bool EnableVariableSense = true;  // expression completion, of the kinds of names that the list says
  TMwVariableSenseListTypes VariableSenseListTypes = {TMwVariableSenseListType::vsLocal,
                                                      TMwVariableSenseListType::vsProject,
                                                      TMwVariableSenseListType::vsSystem,
                                                      TMwVariableSenseListType::vsEnvironment,
                                                      TMwVariableSenseListType::vsPropertySet,
                                                      TMwVariableSenseListType::vsFileSet,
                                                      TMwVariableSenseListType::vsActionListParameters};
  bool ResetVarsOnRunSelected = true, ResetVarsOnRunSelectedAndChild = true, ResetVarsOnRunFromCurrent = true;
  bool ShowCurrentValueInToolTips = false;

 private:
  std::string ListTypesAsText() const;
  void SetListTypesAsText(const std::string& text);
};

// When an editor validates projects.
class TMwValidateOptions : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TMwValidateOptions)
  TMwValidateOptions() : TMwOptionsObject({.Name = "Validation", .Key = "Validation", .Type = TMwOptionType::ktUser}) {}

  bool AutoValidation = true, ValidateOnRun = true, ValidateOnRunSel = true;
  bool ValidateOnRunFrom = true;  // for this process only
};

class TMwScriptDebuggerOptions : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TMwScriptDebuggerOptions)
  TMwScriptDebuggerOptions()
      : TMwOptionsObject({.Name = "Script Options", .Key = "Scripting", .Type = TMwOptionType::ktUser, .OldKey = "Corvane_General"}) {}
  void LoadOptions(const TMwOptionsStore& reader) override;

  bool EnableScriptDebugging = true;
  bool OptionExplicit = false;  // every VBScript text must declare its variables
  std::string PythonLibraryDir;
  bool AddVariablesToGlobalScope = true;  // scripts reach project variables by their bare names
};

void RegisterGeneralOptions();

// The live objects; null in a host that has not registered them.
std::shared_ptr<TMwVariableOptions> VariableOptions();
std::shared_ptr<TMwValidateOptions> ValidateOptions();
std::shared_ptr<TMwScriptDebuggerOptions> ScriptOptions();

}  // namespace Brantex
