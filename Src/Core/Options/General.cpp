#include "Core/Options/General.h"

#include "Core/Options/Service.h"

namespace Brantex {

void RegisterGeneralOptions() {
  OptionsService().RegisterOptions<TMwVariableOptions>();
  OptionsService().RegisterOptions<TMwValidateOptions>();
  OptionsService().RegisterOptions<TMwScriptDebuggerOptions>();
}

std::shared_ptr<TMwVariableOptions> VariableOptions() { return OptionsService().Find<TMwVariableOptions>(); }
std::shared_ptr<TMwValidateOptions> ValidateOptions() { return OptionsService().Find<TMwValidateOptions>(); }
std::shared_ptr<TMwScriptDebuggerOptions> ScriptOptions() { return OptionsService().Find<TMwScriptDebuggerOptions>(); }

void TMwScriptDebuggerOptions::LoadOptions(const TMwOptionsStore& reader) {
  EnableScriptDebugging = reader.ReadBool("DebugDisplayScriptError", true);  // its older name
  TMwOptionsObject::LoadOptions(reader);
}

std::string TMwVariableOptions::ListTypesAsText() const {
  return SetToString(EnumInfoOf<TMwVariableSenseListType>(), VariableSenseListTypes.Mask);
}

void TMwVariableOptions::SetListTypesAsText(const std::string& text) {
  std::string present = Text::Replace(Text::Replace(text, "vsUser,", ""), "vsUser", "");  // a kind that is no more
  VariableSenseListTypes = TMwVariableSenseListTypes::FromMask(StringToSet(EnumInfoOf<TMwVariableSenseListType>(), present));
}

// clang-format off
const TClass& TMwVariableOptions::Class() {
  using T = TMwVariableOptions;
  static const TClass& info = Describe<T, TMwOptionsObject>("TMwVariableOptions")
      .Published<&T::ResetVarsOnRunSelected>("ResetVarsOnRunSelected").Caption("Run the list: from the first values of the variables")
          .Help("Whether such a run begins with the variables' first values. If not, it goes on with those that the last run has left")
      .Published<&T::ResetVarsOnRunSelectedAndChild>("ResetVarsOnRunSelectedAndChild").Caption("Run the selected actions: from the first values")
          .Help("Whether such a run begins with the variables' first values. If not, it goes on with those that the last run has left")
      .Published<&T::ResetVarsOnRunFromCurrent>("ResetVarsOnRunFromCurrent").Caption("Run from the selected action: from the first values")
          .Help("Whether such a run begins with the variables' first values. If not, it goes on with those that the last run has left")
      .Published<&T::ShowCurrentValueInToolTips>("ShowCurrentValueInToolTips").Hidden()
      .Published<&T::VariablesEditDlgProjectWidth>("VariablesEditDlgProjectWidth").Hidden()
      .Published<&T::VariablesEditDlgSystemWidth>("VariablesEditDlgSystemWidth").Hidden()
      .Published<&T::VariablesEditDlgCommentPos>("VariablesEditDlgCommentPos").Hidden()
      .Published<&T::EnableVariableSense>("EnableVariableSense").Caption("Offer names while somebody writes").Help("Ctrl+Space and the button in a field show them also when this is off")
      .Published<&T::ListTypesAsText, &T::SetListTypesAsText>("VariableSenseListTypes").Hidden();
  return info;
}

const TClass& TMwValidateOptions::Class() {
  using T = TMwValidateOptions;
  static const TClass& info = Describe<T, TMwOptionsObject>("TMwValidateOptions")
      .Published<&T::AutoValidation>("AutoValidation").Hidden()
      .Published<&T::ValidateOnRun>("ValidateOnRun").Caption("Ask before a run that is bound to fail")
          .Help("All steps are looked at before the first one runs")
      .Published<&T::ValidateOnRunSel>("ValidateOnRunSel").Caption("Ask before selected actions run that are bound to fail");
  return info;
}

const TClass& TMwScriptDebuggerOptions::Class() {
  using T = TMwScriptDebuggerOptions;
  static const TClass& info = Describe<T, TMwOptionsObject>("TMwScriptDebuggerOptions")
      .Published<&T::EnableScriptDebugging>("EnableScriptDebugging").Hidden()
      .Published<&T::OptionExplicit>("OptionExplicit").Caption("VBScript must declare its variables")
      .Published<&T::PythonLibraryDir>("PythonLibraryDir").Caption("Folder with the library of Python")
      .Published<&T::AddVariablesToGlobalScope>("AddVariablesToGlobalScope").Caption("Scripts know the variables of the project by their names");
  return info;
}

}  // namespace Brantex
