#include "PlugIns/FileAndMiscPackage/MwLogVariableValues.h"

namespace Brantex {

bool TMwLogVariablesAction::Execute() {
  if (LogAllVariables) LogAll();
  else if (!LogSelected()) return false;
  LogSuccess("Success");
  return true;
}

void TMwLogVariablesAction::LogAll() {
  LogInfo("All variable values : ");
  TStrings names;
  GetVariablesList(names, true);
  names.Sort();
  for (const std::string& name : names) {
    std::string text = "(Cannot be represented as a string)";
    try {
      text = ValueForLog(name, GetVariableAsString(name));
    } catch (const Exception&) {
    }
    LogInfo(name + " = " + text);
  }
}

bool TMwLogVariablesAction::LogSelected() {
  LogInfo("Current variable values : ");
  for (const std::string& entry : *VariablesToLog) {
    std::string name;
    if (!Expand("Variable to Log", entry, name, MayBeEmpty)) return false;
    if (name.empty()) continue;
    if (!IsVariableDefined(name)) {
      SendMessage("Variable " + name + " not defined.", FailIfNotDefined ? TStatusTag::Error : TStatusTag::Warning);
      if (FailIfNotDefined) return false;
      continue;
    }
    const PVariable variable = GetVariableNameSpace()->ResolveVariable(name);
    LogInfo(name + " = " +
            (variable->CanConvertToString() ? ValueForLog(name, variable->GetWritten()) : "(Cannot be represented as string)"));
  }
  return true;
}

void TMwLogVariablesAction::RenameVariableReference(const TStrings& renames) {
  RenameVariables(*VariablesToLog, renames);
  if (Text::Same(GetDescription(), GetFormattedDescription())) InternalSetDescription({});
}

std::string TMwLogVariablesAction::GetFormattedDescription() {
  return GetActionName() + (LogAllVariables ? " [All Variables]" : " [Variables: " + VariablesToLog->GetCommaText() + "]");
}

// clang-format off
const TClass& TMwLogVariablesAction::Class() {
  using T = TMwLogVariablesAction;
  static const TClass& info = Describe<T, TMwAction>("TMwLogVariablesAction")
      .Title("Log Variable Values").HelpPage(6170, "Plugins\\LogVariableValues.html")
      .StoredAs("tmwlogvariablesaction")
      .Summary("Writes the values of variables into the log.")
      .Sample(R"(tmwlogvariablesaction
begin
  variablestolog = "NAME" +
                   "VALUE"
end)")
      .Published<&T::GetVariableStorageString, &T::SetVariableStorageString>("VariableStorageString").Hidden()
      .Section("Log Variable Values")
      .Published<&T::VariablesToLog>("VariablesToLog").NotStored().Caption("Variables To Log")
          .Help("The variables, one name in each line, without %")
      .Published<&T::FailIfNotDefined>("FailIfNotDefined").Caption("Fail If Not Defined")
          .Help("Fail the action if a selected variable isn't defined when the action runs")
      .Published<&T::LogAllVariables>("LogAllVariables").Caption("Log All Variables")
          .Help("Log all variables that exist when the action runs");
  return info;
}

}  // namespace Brantex
