#include "Core/Actions/Base.h"
#include "Core/Actions/Custom/BaseUserAction.h"
#include "Core/Serialization/Problems.h"

namespace Brantex {

// ---- Event scripts ---------------------------------------------------------------------------------------------------------------------

// Nearly all scripts of a project are blank: they are made for the first who asks for one.
std::vector<std::shared_ptr<TBuildScript>>& TMwAction::Scripts() const {
  auto& self = const_cast<TMwAction&>(*this);
  if (!std::exchange(self.FHasScripts, true)) self.AddActionScripts();
  return self.FScripts;
}

void TMwAction::AddActionScripts() {
  AddScript("Condition");
  if (IsComment()) return;
  for (const char* name : {"BeforeAction", "AfterAction", "OnStatusMessage", "OnRetry"}) DeclareStandardParams(*AddScript(name), false);
}

namespace {

// `typed`: a script that was read from a file declares the type of each parameter that it may change.
template <bool typed>
void AddStandardParams(TBuildScript& script) {
  TScriptParams& params = script.GetParams();
  params.Clear();
  params.AddNamedParam("Action", TScriptParamType::ptConst);
  const std::string boolean = typed ? "Boolean" : "";
  if (Text::Same(script.GetName(), "BeforeAction")) {
    params.AddNamedParam("SkipAction", TScriptParamType::ptVar, boolean);
  } else if (Text::Same(script.GetName(), "AfterAction")) {
    params.AddNamedParam("ActionResult", TScriptParamType::ptVar, boolean);
    params.AddNamedParam("Continue", TScriptParamType::ptVar, "Boolean");
  } else if (Text::Same(script.GetName(), "OnStatusMessage")) {
    params.AddNamedParam("StatusMessage", TScriptParamType::ptConst, "TActionStatusMessageScriptImpl");
  } else {
    params.AddNamedParam("CurrentRetry", TScriptParamType::ptConst);
    params.AddNamedParam("AllowRetry", TScriptParamType::ptVar, boolean);
  }
}

}  // namespace

void TMwAction::DeclareStandardParams(TBuildScript& script, bool typed) {
  script.DeclareParams(typed ? AddStandardParams<true> : AddStandardParams<false>);
}

std::shared_ptr<TBuildScript> TMwAction::AddScript(const std::string& name) {
  if (auto script = GetScriptByName(name)) return script;
  auto script = New<TBuildScript>();
  script->SetName(name);
  return Scripts().emplace_back(script);
}

// Nobody runs the script then. What a missing package defines can't be known.
static void WarnOfUnknownEvent(const TMwAction& action, const std::string& name) {
  const auto* custom = dynamic_cast<const TMwBaseUserAction*>(&action);
  if (!TReadingProblems::WantsMore() || (custom && !custom->GetActionDef())) return;
  std::vector<std::string> known;
  for (int i = 0; i < action.GetScriptCount(); ++i) known.push_back(action.GetScript(i)->GetName());
  TReadingProblems::AddWarning(GetSerializeName(action) + " never runs a script" + QuotedWithGuess(name, known));
}

void TMwAction::AddChildScript(const std::shared_ptr<TBuildScript>& script) {
  if (IsComment()) return;
  auto& scripts = Scripts();
  auto same = std::find_if(scripts.begin(), scripts.end(), [&](auto& s) { return Text::Same(s->GetName(), script->GetName()); });
  if (same == scripts.end()) {
    WarnOfUnknownEvent(*this, script->GetName());
    scripts.push_back(script);
  } else if ((*same)->IsBlank() || (*same)->GetName() == script->GetName()) {  // of two that differ in letters the usual name counts
    *same = script;
  }
  bool standard = false;
  for (const char* name : {"BeforeAction", "AfterAction", "OnStatusMessage", "OnRetry"}) standard |= Text::Same(script->GetName(), name);
  if (standard) DeclareStandardParams(*script, true);
  else InitialiseScriptParams(*script);
}

std::shared_ptr<TBuildScript> TMwAction::GetScript(int index) const {
  return index >= 0 && index < GetScriptCount() ? Scripts()[size_t(index)] : nullptr;
}

std::shared_ptr<TBuildScript> TMwAction::GetScriptByName(std::string_view name) const {
  for (const auto& script : Scripts()) {
    if (Text::Same(script->GetName(), name)) return script;
  }
  return nullptr;
}

std::shared_ptr<TBuildScript> TMwAction::GetScriptToRun(std::string_view name) const {
  for (const auto& script : FScripts) {
    if (Text::Same(script->GetName(), name)) return script->IsBlank() ? nullptr : script;
  }
  return nullptr;
}

void TMwAction::ClearScripts() {
  FScripts.clear();
  FHasScripts = false;
}

void TMwAction::SetDefaultScriptLang(const std::string& language) {
  for (auto& script : Scripts()) script->SetScriptLanguage(language);
}

bool TMwAction::ActionHasScript() const {
  return std::any_of(FScripts.begin(), FScripts.end(), [](auto& s) { return !Text::Same(s->GetName(), "Condition") && !s->IsBlank(); });
}

bool TMwAction::ActionHasCondition() const { return GetScriptToRun("Condition") != nullptr; }

bool TMwAction::ExecuteScript(const std::string& name, TVariant& result) {
  return FContext && FContext->ExecuteScript(*this, name, result);
}

}  // namespace Brantex
