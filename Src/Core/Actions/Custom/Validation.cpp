#include "Core/Actions/ActionScripts.h"
#include "Core/Actions/Custom/Types.h"

// What is wrong with a package, one line for each problem. Nothing here raises.
namespace Brantex {
namespace {

using TErrors = std::vector<std::string>;

template <class T>
std::vector<std::string> NamesOf(const std::vector<T>& items) {
  std::vector<std::string> names;
  for (const T& item : items) names.push_back(item.Name);
  return names;
}

// Once for each later one of exactly the same name.
void CheckUnique(const std::vector<std::string>& names, size_t index, const char* what, TErrors& errors) {
  for (size_t i = index + 1; i < names.size(); ++i) {
    if (names[i] == names[index]) errors.push_back(std::string("Duplicate ") + what + " name: " + names[index]);
  }
}

void CheckNames(const std::vector<std::string>& names, const char* duplicate, const char* what, TErrors& errors) {
  for (size_t i = 0; i < names.size(); ++i) {
    CheckUnique(names, i, duplicate, errors);
    if (names[i].empty()) errors.push_back(std::string(what) + " name is blank");
    if (names[i].find(' ') != std::string::npos) errors.push_back(std::string(what) + " names cannot contain spaces");
  }
}

void CheckScript(const TMwUserScriptDef& script, const std::string& language, TErrors& errors) {
  if (Text::IsBlank(script.Script) || !ActionScripts()) return;
  try {
    const std::string error =
        ActionScripts()->CheckSyntax(*script.ToBuildScript(language), script.ScriptType == TMwScriptType::stStandalone).Error;
    if (!error.empty()) errors.push_back(error);
  } catch (const std::exception& e) {
    errors.push_back(e.what());
  }
}

void CheckPages(const std::vector<TMwUserActionPropertyPageDef>& pages, const char* what, const std::string& language, TErrors& errors) {
  const auto names = NamesOf(pages);
  for (size_t i = 0; i < pages.size(); ++i) {
    const TMwUserActionPropertyPageDef& page = pages[i];
    CheckUnique(names, i, what, errors);
    if (page.Kind == TMwUserActionPropertyPageDef::SharedPageProxy) continue;
    if (Text::IsBlank(page.Name)) errors.push_back("Property Page name is blank");
    const std::string& own = page.Kind == TMwUserActionPropertyPageDef::OfAction ? language : page.ScriptLanguage;
    for (const TMwUserScriptDef* script : {&page.ReadDataScript, &page.WriteDataScript, &page.ValidateScript})
      CheckScript(*script, own, errors);
    for (const TMwUserActionControlEventDef& event : page.ControlEvents) {
      TMwUserScriptDef script{event.ControlName + event.Name, event.Script, {}, TMwScriptType::stProcedure};
      for (const std::string& name : event.Parameters) script.Params.push_back({name});
      if (own != "PowerShell") CheckScript(script, own, errors);
    }
  }
}

// Every name between braces is that of a property.
void CheckFormat(const TMwUserActionDef& action, TErrors& errors) {
  const std::string& format = action.DescriptionFormat;
  for (size_t at = format.find('{'); at != format.npos; at = format.find('{', at)) {
    if (format.substr(++at, 1) == "?") continue;
    const size_t end = format.find('}', at);
    if (end == format.npos) return errors.push_back("Unterminated property name in Format string : " + format.substr(at));
    const std::string name = format.substr(at, end - at);
    const bool known =
        Text::Same(name, "Action Name") || std::ranges::any_of(action.Properties, [&](const auto& p) { return Text::Same(p.Name, name); });
    if (!known) errors.push_back("Property not found from format string : " + name);
    at = end + 1;
  }
}

}  // namespace

std::string TMwUserActionDef::WhyUndecided() const {
  const TMwUserScriptDef* script = BaseType == TMwUserActionBaseType::DecisionAction && IsScripted() ? FindScript("OnExecute") : nullptr;
  if (!script || Text::IsBlank(script->Script) || !ActionScripts()) return {};
  const std::string answer = ActionScripts()->AnswerOf(script->Name, ScriptLanguage);
  const bool isGiven = Text::ContainsNoCase(script->Script, answer.substr(0, answer.find(' ')));
  return isGiven ? "" : "OnExecute never says whether the actions below run: " + answer + " does";
}

void TMwUserActionDef::Validate(TErrors& errors) const {
  if (Text::IsBlank(ActionName)) errors.push_back("Action name is blank");
  if (ActionID.empty()) errors.push_back("Action ID is blank");
  CheckNames(NamesOf(Properties), "property", "Property", errors);
  CheckNames(NamesOf(Events), "event", "Event", errors);
  if (ActionImplType == TMwUserActionImplType::atDotNet && !PropertyPageFactory.empty() && !PropertyPages.empty()) {
    errors.push_back("Property pages cannot be loaded from both a Property Page Factory Class and also from Forgebench.");
  }
  for (const char* name : {"Variable", "FailIfNoIterations"}) {
    const bool isMissing = BaseType == TMwUserActionBaseType::IteratorAction &&
                           std::ranges::none_of(Properties, [&](const auto& property) { return Text::Same(property.Name, name); });
    if (isMissing) errors.push_back(std::string("A loop needs the property \"") + name + "\"");
  }
  CheckFormat(*this, errors);
  CheckPages(PropertyPages, "property page", GetUIScriptLanguage(), errors);
  for (const TMwUserScriptDef& script : Scripts) CheckScript(script, ScriptLanguage, errors);
  if (const std::string why = WhyUndecided(); !why.empty()) errors.push_back(why);
}

void TMwUserOptionsDef::Validate(TErrors& errors) const {
  CheckPages(OptionPages, "option page", {}, errors);
  CheckNames(NamesOf(Properties), "option property", "Property", errors);
  if (OptionPages.empty()) return;
  if (Text::IsBlank(OptionTitle)) errors.push_back("Options title is blank");
  if (Text::IsBlank(Category)) errors.push_back("Options category is blank");
  if (Text::IsBlank(OptionsKeyName)) errors.push_back("Options Key Name is blank");
}

void TMwUserPropertySetDef::Validate(TErrors& errors) const {
  if (Text::IsBlank(TypeName)) errors.push_back("PropertySet type name is blank");
  if (ID.empty()) errors.push_back("PropertySet ID is blank");
  CheckNames(NamesOf(Properties), "property", "Property", errors);
}

void TMwUserActionPackageDef::Validate(TErrors& errors) const {
  if (Name.empty()) errors.push_back("Package name is blank");
  Options.Validate(errors);
  for (const auto& [language, text] : CommonScripts) CheckScript({"CommonScript", text, {}, TMwScriptType::stStandalone}, language, errors);
  CheckPages(PropertyPages, "shared property page", {}, errors);
  std::set<std::string, Text::LessNoCase> storedNames;
  for (const auto& action : Actions) {
    if (action->SerializeAs.empty()) errors.push_back(action->ActionName + ": Serialize A cannot be empty");
    else if (!storedNames.insert(action->SerializeAs).second)
      errors.push_back(action->ActionName + ": Serialize as is not unique : " + action->SerializeAs);
    TErrors own;
    action->Validate(own);
    for (const std::string& error : own) errors.push_back(action->ActionName + ": " + error);
  }
}

}  // namespace Brantex
