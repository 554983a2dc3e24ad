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
  const char* Help;
};
constexpr auto F = TMwScriptType::stFunction, P = TMwScriptType::stProcedure;
// clang-format off
constexpr TEventRow kValidate = {"OnValidate", F, "Context", "Says what is wrong, also before each run: Context.AddError(\"Folder\", \"is missing\")"};
constexpr TEventRow kLast[] = {
    {"OnLoaded", P, "Context", "Runs when a project is opened"},
    {"OnPropertiesChanged", P, "Context", "Runs when somebody has changed the action in the editor"},
    {"OnRenameVariables", P, "Properties,List", "Runs when variables have got other names: each line of List is old=new"}};
constexpr TEventRow kStandard[] = {{"OnExecute", F, "Context", "Does the work, and answers whether it has succeeded"}, kValidate};
constexpr TEventRow kDecision[] = {{"OnExecute", F, "Context", "Answers whether the actions below run"}, kValidate};
constexpr TEventRow kProgram[] = {
    kValidate,
    {"GetExecutablePath", F, "Context", "Answers the program: a path, or a name that is looked up in PATH"},
    {"GetStartDir", F, "Context", "Answers the folder in which it starts; empty: its own"},
    {"GetEnvironmentBlock", F, "Context,EnvironmentBlock", "Changes its variables: EnvironmentBlock.AddOrSet(name, value), RemoveVariable(name), Clear()"},
    {"GetCommandLine", F, "Context,CommandLine", "Adds its arguments: CommandLine.AddArgument(name, value, qtDouble)"},
    {"BeforeExecute", F, "Context,CommandLine,*RedirectStdOut,*RedirectStdErr,*LiveCapture,*HideWindow,*WaitForCompletion",
     "Changes how it runs: with LiveCapture its output comes while it works, without WaitForCompletion nobody waits for its end"},
    {"OnInterpretResult", F, "Context,iRes", "Answers whether the return code iRes is a success; OnSuccess or OnFailure follows"},
    {"OnSuccess", F, "Context,iRes", "Answers whether the action succeeds"},
    {"OnFailure", F, "Context,iRes", "Answers whether the action succeeds all the same"},
    {"OnStdOut", P, "Context,Data", "Gets all that it has written, its errors, too. With LiveCapture: each line at once, but none of its errors and warnings"},
    {"OnStdErr", P, "Context,Data", "Gets these with LiveCapture, line by line"}};
constexpr TEventRow kIterator[] = {
    kValidate,
    {"OnInitialiseIterator", F, "Context,IteratorList", "Adds the items: IteratorList.Add(text)"},
    {"OnGetCurrentValue", F, "Context,IteratorList,CurrentIteration", "Answers what the variable gets in this pass; that of the first is 1"},
    {"IsVariableCompulsory", F, "Context", "Answers whether the loop fails without a variable"}};
// clang-format on

std::vector<TEventRow> EventsOf(TMwUserActionBaseType type) {
  std::vector<TEventRow> rows;
  auto add = [&](const auto& more) { rows.insert(rows.end(), std::begin(more), std::end(more)); };
  switch (type) {
    case TMwUserActionBaseType::ExecuteProgramAction: add(kProgram); break;
    case TMwUserActionBaseType::IteratorAction: add(kIterator); break;
    case TMwUserActionBaseType::DecisionAction: add(kDecision); break;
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
    Scripts.push_back({event.Name, std::move(*text), ParamsOf(event.Params), event.Type, event.Help});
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
