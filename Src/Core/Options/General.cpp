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

std::string TMwVariableOptions::ListTypesAsText() const { return SetToString(EnumInfoOf<TMwVariableSenseListType>(), VariableSenseListTypes.Mask); }

void TMwVariableOptions::SetListTypesAsText(const std::string& text) {
  std::string present = Text::Replace(Text::Replace(text, "vsUser,", ""), "vsUser", "");  // a kind that is no more
  VariableSenseListTypes = TMwVariableSenseListTypes::FromMask(StringToSet(EnumInfoOf<TMwVariableSenseListType>(), present));
}

const TClass& TMwVariableOptions::Class() {
  using T = TMwVariableOptions;
  static const TClass& info = Describe<T, TMwOptionsObject>("TMwVariableOptions")
      .Published<&T::ResetVarsOnRunSelected>("ResetVarsOnRunSelected")
      .Published<&T::ResetVarsOnRunSelectedAndChild>("ResetVarsOnRunSelectedAndChild")
      .Published<&T::ResetVarsOnRunFromCurrent>("ResetVarsOnRunFromCurrent")
      .Published<&T::ShowCurrentValueInToolTips>("ShowCurrentValueInToolTips")
      .Published<&T::VariablesEditDlgProjectWidth>("VariablesEditDlgProjectWidth")
      .Published<&T::VariablesEditDlgSystemWidth>("VariablesEditDlgSystemWidth")
      .Published<&T::VariablesEditDlgCommentPos>("VariablesEditDlgCommentPos")
      .Published<&T::EnableVariableSense>("EnableVariableSense")
      .Published<&T::ListTypesAsText, &T::SetListTypesAsText>("VariableSenseListTypes");
  return info;
}

const TClass& TMwValidateOptions::Class() {
  using T = TMwValidateOptions;
  static const TClass& info = Describe<T, TMwOptionsObject>("TMwValidateOptions")
      .Published<&T::AutoValidation>("AutoValidation")
      .Published<&T::ValidateOnRun>("ValidateOnRun")
      .Published<&T::ValidateOnRunSel>("ValidateOnRunSel");
  return info;
}

const TClass& TMwScriptDebuggerOptions::Class() {
  using T = TMwScriptDebuggerOptions;
  static const TClass& info = Describe<T, TMwOptionsObject>("TMwScriptDebuggerOptions")
      .Published<&T::EnableScriptDebugging>("EnableScriptDebugging")
      .Published<&T::OptionExplicit>("OptionExplicit")
      .Published<&T::PythonLibraryDir>("PythonLibraryDir")
      .Published<&T::AddVariablesToGlobalScope>("AddVariablesToGlobalScope");
  return info;
}

}  // namespace Brantex
