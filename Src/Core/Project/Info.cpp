#include "Core/Project/Info.h"

#include "Core/Utils/Crypto.h"
#include "Core/Utils/IniFile.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/XmlTexts.h"
#include "Platform/Strings.h"

namespace Brantex {
namespace {

template <class T>
auto FindByName(T& items, const std::string& name) {
  return std::find_if(items.begin(), items.end(), [&](const auto& item) { return Text::Same(item.first, name); });
}

bool HoldsCData(const TXmlNode& node) { return node.FirstChild().Kind() == TXmlKind::CData; }

}  // namespace

const TMwProjectInfo::TValues* TMwProjectInfo::Find(const TSections& sections, const std::string& section) {
  auto it = FindByName(sections, section);
  return it == sections.end() ? nullptr : &it->second;
}

void TMwProjectInfo::Persist(TSections& sections, const std::string& section, const std::string& name, const std::string& value) {
  auto it = FindByName(sections, section);
  TValues& values = it == sections.end() ? sections.emplace_back(section, TValues()).second : it->second;
  auto old = FindByName(values, name);
  if (old == values.end()) values.emplace_back(name, value);
  else old->second = value;
  FModified = true;
}

std::string TMwProjectInfo::Retrieve(const TSections& sections, const std::string& section, const std::string& name) {
  const TValues* values = Find(sections, section);
  if (!values) return {};
  auto it = FindByName(*values, name);
  return it == values->end() ? std::string() : it->second;
}

void TMwProjectInfo::Remove(TSections& sections, const std::string& section) {
  std::erase_if(sections, [&](const auto& item) { return Text::Same(item.first, section); });
  FModified = true;
}

void TMwProjectInfo::PropertySetGetNames(const std::string& setName, TStrings& names) const {
  names.Clear();
  const TValues* values = Find(FPropertySets, setName);
  if (!values) return;
  for (const auto& [name, value] : *values) names.Add(name);
}

void TMwProjectInfo::GetWatchesList(TStrings& list) const { list.Lines() = FWatches; }

void TMwProjectInfo::SetWatchesList(const TStrings& list) {
  FWatches = list.Lines();
  FModified = true;
}

void TMwProjectInfo::GetCollapsedNodeStates(TStrings& list) const { list.SetCommaText(FCollapsedNodes); }

void TMwProjectInfo::SetCollapsedNodeStates(const TStrings& list) {
  FCollapsedNodes = list.GetCommaText();
  FModified = true;
}

void TMwProjectInfo::ApplyProjectProperties(const std::string& author, const std::string& notes, TDateTime lastBuildStart,
                                            TDateTime lastBuildRun, bool lastBuildState) {
  FAuthor = author;
  FNotes = notes;
  FLastBuildStart = lastBuildStart;
  FLastBuildRun = lastBuildRun;
  FLastBuildState = lastBuildState;
  FModified = true;
}

// ---- Persistent variables --------------------------------------------------------------------------------------------------------------

void TMwProjectInfo::SavePersistentVariables(TCryptoAlgorithm algorithm, IVariableNameSpace& variables) {
  FVariables.clear();
  FModified = true;
  UpdatePersistentVariables(algorithm, variables);
}

void TMwProjectInfo::UpdatePersistentVariables(TCryptoAlgorithm algorithm, IVariableNameSpace& variables) {
  for (const PVariable& variable : variables.Variables()) {
    if (!variable->GetIsPersistent() || variable->GetIsProxy() || !variable->CanConvertToString())
      continue;  // a proxy is another project's
    TKeptValue value;
    try {
      value.Text = variable->GetAsVariant().ToText();  // as it is, without the variable's format
    } catch (const Exception&) {                       // a macro that has no value now
      continue;
    }
    value.IsLiteral = variable->GetIsLiteral();
    if (variable->GetIsPassword()) value.Text = TCryptoUtils::EncryptString(algorithm, value.Text);
    auto [stored, isNew] = FVariables.try_emplace(variable->GetName());
    if (!isNew && stored->second == value) continue;
    stored->second = std::move(value);
    FModified = true;
  }
}

void TMwProjectInfo::LoadPersistentVariables(TCryptoAlgorithm algorithm, IVariableNameSpace& variables) const {
  for (const PVariable& variable : variables.Variables()) {
    if (variable->GetVariableScope() != TVariableScope::vtProject || !variable->GetIsPersistent() || variable->GetIsProxy()) continue;
    auto stored = FVariables.find(variable->GetName());
    if (stored == FVariables.end()) continue;
    try {
      const auto& [text, isLiteral] = stored->second;
      variable->SetAsString(variable->GetIsPassword() ? TCryptoUtils::DecryptString(algorithm, text) : text, isLiteral);
    } catch (const Exception&) {
      // Its type or the cipher has changed since: the variable starts from its default again.
    }
  }
}

// ---- The file --------------------------------------------------------------------------------------------------------------------------

void TMwProjectInfo::ReadVariables(const TXmlNode& parent) {
  for (const TXmlNode& node : parent.Elements()) {
    if (HoldsCData(node)) FVariables[node.Name()] = {UnEscapeForXML(node.Value(), true), node.Attribute("literal") == "true"};
  }
}

void TMwProjectInfo::Load(bool attemptToUpgrade) {
  auto document = FFile.Load();
  if (!document) {
    if (attemptToUpgrade && !FFile.GetFileName().empty()) ImportOlderFiles();
    return;
  }
  TXmlNode project = document->Root();
  FWatches.clear();
  for (const TXmlNode& node : project.Child("watches").Elements("watch")) FWatches.push_back(node.Value());
  FCollapsedNodes = project.ChildValue("collapsedNodes");
  for (const TXmlNode& action : project.Child("actions").Elements("action")) {
    for (const TXmlNode& node : action.Elements()) Persist(FActions, action.Attribute("id"), node.Name(), node.Value());
  }
  for (const TXmlNode& set : project.Child("propertysets").Elements("propertyset")) {
    for (const TXmlNode& node : set.Elements()) Persist(FPropertySets, set.Attribute("name"), node.Name(), node.Value());
  }
  ReadVariables(project.Child("variables"));
  TXmlNode properties = project.Child("properties"), notes = properties.Child("Notes");
  FAuthor = properties.ChildValue("Author");
  if (HoldsCData(notes)) FNotes = UnEscapeForXML(notes.Value());
  FLastBuildRun = TryStrToDateTime(properties.ChildValue("LastBuildRun")).value_or(TDateTime());
  FLastBuildStart = TryStrToDateTime(properties.ChildValue("LastBuildStart")).value_or(TDateTime());
  FLastBuildState = TryStrToBool(properties.ChildValue("LastBuildState")).value_or(true);
  FModified = false;
}

// Earlier versions kept the variables and the other values in two files. What can't be read is left behind.
void TMwProjectInfo::ImportOlderFiles() {
  std::string variables = FFile.GetSibling(".mwv"), values = FFile.GetSibling(".mwd");
  try {
    if (TPathUtils::FileExists(variables)) {
      ReadVariables(TXmlDocument::FromFile(variables).Root());
      FModified = true;
    }
  } catch (const Exception&) {
  }
  if (!TPathUtils::FileExists(values)) return;
  try {
    TBrantexIniFile ini(values);
    for (const std::string& section : ini.ReadSections()) {
      for (const std::string& name : ini.ReadSection(section)) {
        Persist(section.starts_with('{') ? FActions : FPropertySets, section, name, ini.ReadString(section, name, {}));
      }
    }
  } catch (const Exception&) {
  }
}

TXmlDocument TMwProjectInfo::ToXml() const {
  TXmlDocument document;
  TXmlNode project = document.SetRoot("project");
  TXmlNode watches = project.AddElement("watches");
  for (const std::string& watch : FWatches) watches.AddElement("watch", watch);
  project.AddElement("collapsedNodes", FCollapsedNodes);
  auto addSections = [&](const char* group, const char* kind, const char* key, const TSections& sections) {
    TXmlNode parent = project.AddElement(group);
    for (const auto& [section, values] : sections) {
      TXmlNode node = parent.AddElement(kind);
      node.SetAttribute(key, section);
      for (const auto& [name, value] : values) node.AddElement(name, value);
    }
  };
  addSections("actions", "action", "id", FActions);
  addSections("propertysets", "propertyset", "name", FPropertySets);
  TXmlNode variables = project.AddElement("variables");
  for (const auto& [name, value] : FVariables) {
    TXmlNode node = variables.AddElement(name);
    if (value.IsLiteral) node.SetAttribute("literal", "true");  // a text from outside, which is no expression in the next run either
    node.AddCData(EscapeWithLineEnds(value.Text));
  }
  TXmlNode properties = project.AddElement("properties");
  properties.AddElement("Author", FAuthor);
  properties.AddElement("Notes").AddCData(EscapeForXML(FNotes, false));
  properties.AddElement("LastBuildRun", FormatDateTime("hh:nn:ss", FLastBuildRun));
  properties.AddElement("LastBuildStart", DateTimeToStr(FLastBuildStart));
  properties.AddElement("LastBuildState", FLastBuildState ? "True" : "False");
  return document;
}

void TMwProjectInfo::Save() {
  if (FFile.GetFileName().empty()) return;
  FFile.Save(ToXml());
  FModified = false;
}

}  // namespace Brantex
