#include "Core/Actions/Custom/Types.h"

#include "Core/Actions/ActionScripts.h"
#include "Core/Actions/DefaultActionScripts.h"
#include "Platform/Guid.h"

namespace Brantex {
namespace {

template <class E, size_t N>
E Named(const std::array<const char*, N>& names, const std::string& text, const char* what) {
  auto at = std::ranges::find_if(names, [&](const char* name) { return Text::Same(name, text); });
  if (at == names.end()) {
    const std::string known = Text::Join(std::vector<std::string>(names.begin(), names.end()), ", ");
    throw Exception(std::string("Unknown ") + what + " : " + text + ". It is one of " + known);
  }
  return E(at - names.begin());
}

// The scripts that an implementation of a base type has, with their parameters; "*" marks one that the script may change.
struct TEventRow {
  const char* Name;
  TMwScriptType Type;
  const char* Params;
};
constexpr auto F = TMwScriptType::stFunction, P = TMwScriptType::stProcedure;
constexpr TEventRow kLast[] = {
    {"OnLoaded", P, "Context"}, {"OnPropertiesChanged", P, "Context"}, {"OnRenameVariables", P, "Properties,List"}};
constexpr TEventRow kStandard[] = {{"OnExecute", F, "Context"}, {"OnValidate", F, "Context"}};
constexpr TEventRow kProgram[] = {
    {"OnValidate", F, "Context"},
    {"GetExecutablePath", F, "Context"},
    {"GetStartDir", F, "Context"},
    {"GetEnvironmentBlock", F, "Context,EnvironmentBlock"},
    {"GetCommandLine", F, "Context,CommandLine"},
    {"BeforeExecute", F, "Context,CommandLine,*RedirectStdOut,*RedirectStdErr,*LiveCapture,*HideWindow,*WaitForCompletion"},
    {"OnInterpretResult", F, "Context,iRes"},
    {"OnSuccess", F, "Context,iRes"},
    {"OnFailure", F, "Context,iRes"},
    {"OnStdOut", P, "Context,Data"},
    {"OnStdErr", P, "Context,Data"}};
constexpr TEventRow kIterator[] = {{"OnValidate", F, "Context"},
                                   {"OnInitialiseIterator", F, "Context,IteratorList"},
                                   {"OnGetCurrentValue", F, "Context,IteratorList,CurrentIteration"},
                                   {"IsVariableCompulsory", F, "Context"}};

std::vector<TEventRow> EventsOf(TMwUserActionBaseType type) {
  std::vector<TEventRow> rows;
  auto add = [&](const auto& more) { rows.insert(rows.end(), std::begin(more), std::end(more)); };
  switch (type) {
    case TMwUserActionBaseType::ExecuteProgramAction: add(kProgram); break;
    case TMwUserActionBaseType::IteratorAction: add(kIterator); break;
    default: add(kStandard);
  }
  add(kLast);
  return rows;
}

std::vector<TMwUserActionScriptParamDef> ParamsOf(const std::string& names) {
  std::vector<TMwUserActionScriptParamDef> params;
  for (const std::string& name : Text::Split(names, ',')) {
    const bool isVar = name.starts_with('*');
    params.push_back({name.substr(isVar), isVar ? TMwEventParamType::ptInOut : TMwEventParamType::ptIn});
  }
  return params;
}

constexpr const char* kBaseTypeNames[] = {"StandardAction", "ExecuteProgramAction", "IteratorAction",
                                          "DecisionAction"};  // of the default scripts

std::string CommonScriptComment(const std::string& language) {
  auto scripts = ActionScripts();
  return (scripts ? scripts->CommentToken(language) : "#") + "Any script in here is available to the other script events for this action" +
         (language == "PowerShell" ? ", however not the UI events!" : "");
}

}  // namespace

TMwUserActionImplType MwUserActionStringToType(const std::string& text) {
  if (Text::Same(text, "RuntimeScript")) return TMwUserActionImplType::atRuntimeScript;
  return Named<TMwUserActionImplType>(MwUserActionTypeToString, text, "MwUserActionType");
}
TMwUserActionBaseType MwUserActionStringToBaseType(const std::string& text) {
  return Named<TMwUserActionBaseType>(MwUserActionBaseTypeToString, text, "MwUserActionBaseType");
}
TMwUserActionPropertyType MwUserPropertyStringToType(const std::string& text) {
  return Named<TMwUserActionPropertyType>(MwUserActionPropertyTypeToString, text, "MwUserActionPropertyType");
}
TMwEventParamType MwUserEventStringToType(const std::string& text) {
  return Named<TMwEventParamType>(MwEventParamTypeToString, text, "MwEventParamType");
}

// ---- Scripts ---------------------------------------------------------------------------------------------------------------------------

std::shared_ptr<TBuildScript> TMwUserScriptDef::ToBuildScript(const std::string& language) const {
  auto script = New<TBuildScript>();
  script->SetName(Name);
  script->SetScript(Script);
  script->SetScriptLanguage(language);
  TScriptParams& params = script->GetParams();
  params.ScriptType = ScriptType == TMwScriptType::stProcedure ? TScriptType::stProcedure : TScriptType::stFunction;
  for (const TMwUserActionScriptParamDef& param : Params) {
    params.AddNamedParam(param.Name, param.ParamType == TMwEventParamType::ptInOut ? TScriptParamType::ptVar : TScriptParamType::ptConst);
  }
  return script;
}

const TMwUserScriptDef* TMwUserActionDef::FindScript(std::string_view name) const {
  auto at = std::ranges::find_if(Scripts, [&](const TMwUserScriptDef& script) { return Text::Same(script.Name, name); });
  return at == Scripts.end() ? nullptr : &*at;
}

std::string TMwUserActionDef::GetCommonScriptText() const {
  std::string text;
  for (const TMwUserScriptDef& script : Scripts) {
    if (script.ScriptType == TMwScriptType::stStandalone) text += script.Script;
  }
  return text;
}

void TMwUserActionDef::SetScripts(std::vector<TMwUserScriptDef> given) {
  Scripts.clear();
  const std::vector<TEventRow> events = EventsOf(BaseType);
  auto take = [&](const std::string& name) -> std::optional<std::string> {
    std::optional<std::string> text;  // the last one of a name counts
    std::erase_if(given,
                  [&](TMwUserScriptDef& script) { return Text::Same(script.Name, name) && (text = std::move(script.Script), true); });
    return text;
  };
  for (const TEventRow& event : events) {
    if (!IsScripted()) break;
    auto text = take(event.Name);
    if (!text) text = MwDefaultActionScriptProvider().GetDefaultScript(ScriptLanguage, kBaseTypeNames[size_t(BaseType)], event.Name);
    Scripts.push_back({event.Name, std::move(*text), ParamsOf(event.Params), event.Type});
  }
  auto common = take("CommonScript");
  Scripts.push_back({"CommonScript", common ? std::move(*common) : CommonScriptComment(ScriptLanguage), {}, TMwScriptType::stStandalone});
  for (TMwUserScriptDef& script : given) {
    auto event = std::ranges::find_if(events, [&](const TEventRow& row) { return Text::Same(row.Name, script.Name); });
    if (event != events.end()) script.Params = ParamsOf(event->Params);
    Scripts.push_back(std::move(script));
  }
}

// ---- Actions ---------------------------------------------------------------------------------------------------------------------------

const std::string& TMwUserActionDef::GetUIScriptLanguage() const {
  const bool own = ActionImplType == TMwUserActionImplType::atRuntimeScript || (!IsScripted() && !UIScriptLanguage.empty());
  return own ? UIScriptLanguage : ScriptLanguage;
}

std::string TMwUserActionDef::FormatDescription() const {
  if (DescriptionFormat.empty()) return ActionName;
  std::string text = Text::ReplaceNoCase(DescriptionFormat, "{Action Name}", ActionName);
  for (const PropertyDefinition& property : Properties) {
    static constexpr const char* kBlank[] = {"", "", "0", "False", "", "0.0"};
    std::string value = property.DefaultValue;
    if (value.empty())
      value = property.PropertyType == TMwUserActionPropertyType::ptDateTime ? TVariant(TDateTime()).ToText()
                                                                             : kBlank[size_t(property.PropertyType)];
    text = Text::ReplaceNoCase(text, "{" + property.Name + "}", value);
  }
  return Text::Replace(text, "\r\n", " ");
}

void TMwUserActionDef::ResolveSharedPages(const TMwUserActionPackageDef& package) {
  using TPage = TMwUserActionPropertyPageDef;
  std::erase_if(PropertyPages, [&](TPage& page) {
    if (page.Kind != TPage::SharedPageProxy) return false;
    auto shared = std::ranges::find_if(package.PropertyPages, [&](const TPage& p) { return Text::Same(p.Name, page.Name); });
    if (shared == package.PropertyPages.end()) return true;
    page = *shared;
    return false;
  });
}

// ---- Pages, options, property sets, the package ----------------------------------------------------------------------------------------

TMwUserActionPropertyPageDef::TMwUserActionPropertyPageDef(TKind kind) : Kind(kind) {
  const std::string params = kind == OfAction ? "Action,Page,Properties" : kind == Shared ? "Page,Properties,Action" : "Page,Properties";
  ReadDataScript = {"ReadData", {}, ParamsOf(params), TMwScriptType::stProcedure};
  WriteDataScript = {"WriteData", {}, ParamsOf(params), TMwScriptType::stProcedure};
  ValidateScript = {"Validate", {}, ParamsOf(params), TMwScriptType::stFunction};
}

TMwUserOptionsDef::TMwUserOptionsDef() : OptionGUID(NewGUIDString()) {}
TMwUserPropertySetDef::TMwUserPropertySetDef() : ID(NewGUIDString()) {}

bool TMwUserActionPackageDef::GetIsEncrypted() const { return FileName.empty() || Text::EndsWith(FileName, ".pkgx"); }

std::string TMwUserActionPackageDef::GetCommonScript(const std::string& language) const {
  auto it = CommonScripts.find(language);
  return it == CommonScripts.end() ? std::string() : it->second;
}

PMwUserActionDef TMwUserActionPackageDef::FindActionByID(std::string_view id) const {
  for (const auto& action : Actions) {
    if (Text::Same(action->ActionID, id)) return action;
  }
  return nullptr;
}

}  // namespace Brantex
