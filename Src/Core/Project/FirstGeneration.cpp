#include "Core/Project/FirstGeneration.h"

#include "Core/Serialization/Properties.h"
#include "Core/Utils/RegularExpressions.h"
#include "Platform/Guid.h"
#include "Platform/Text.h"
#include "Platform/Xml.h"

namespace Brantex {
namespace {

// Whatever schema it names.
constexpr const char* kNamespace = "\\s+xmlns:brantex\\s*=\\s*(\"[^\"]*\"|'[^']*')";

std::string Rewrite(std::string text) {
  text = Text::ReplaceNoCase(text, "<?xml version=\"1.0\"?>", "<?xml version=\"1.0\" encoding=\"ISO-8859-1\" ?>");
  text = RegEx::Replace(text, kNamespace, "", {RegExOption::IgnoreCase});
  static constexpr std::pair<const char*, const char*> changes[] = {{"\"TExportFormat\">XML<", "\"TExportFormat\">efXML<"},
                                                                    {"\"TExportFormat\">HTML<", "\"TExportFormat\">efHTML<"},
                                                                    {"\"TExportFormat\">Text<", "\"TExportFormat\">efText<"},
                                                                    {"brantex:PropertyType", "type"},
                                                                    {"brantex:PropertyName", "name"},
                                                                    {"brantex:", ""},
                                                                    {"TBxDotNetBuildAction", "TMwXX"},  // holds the next name
                                                                    {"TBuildAction", "TMwAction"},
                                                                    {"TMwXX", "TBxDotNetBuildAction"},
                                                                    {"ExpandExpression", "Action.ExpandExpression"},
                                                                    {"SetLogTitle", "Action.SetLogTitle"},
                                                                    {"SetRunTitle", "Action.SetLogTitle"},
                                                                    {"ExportLogFile", "'- ExportLogFile not available in Mw2"},
                                                                    {"ExportLogRunFile", "'- ExportLogRunFile not available in Mw2"}};
  for (const auto& [from, to] : changes) text = Text::ReplaceNoCase(text, from, to);
  return text;
}

TXmlNode AddObject(TXmlNode parent, const char* className, const std::string& id = NewGUIDString()) {
  TXmlNode object = parent.AddElement("Object");
  object.SetAttribute("Class", className);
  object.SetAttribute("XMLID", id);
  return object;
}

void AddProperty(TXmlNode object, const char* name, const char* type, const std::string& value) {
  TXmlNode property = object.AddElement("Property", value);
  if (std::string_view(type) != "Boolean") property.SetAttribute("MultiValue", "0");
  property.SetAttribute("name", name);
  property.SetAttribute("type", type);
}

void CopyInto(const TXmlNode& source, TXmlNode parent, int depth = 1) {
  CheckNesting(depth);
  TXmlNode copy = parent.AddElement(source.Name());
  for (const auto& [name, value] : source.Attributes()) copy.SetAttribute(name, value);
  for (const TXmlNode& child : source.Children()) {
    if (child.IsElement()) CopyInto(child, copy, depth + 1);
    else if (child.Kind() == TXmlKind::CData) copy.AddCData(child.Value());
    else if (child.Kind() == TXmlKind::Text) copy.AddText(child.Value());
  }
}

void AddList(TXmlNode lists, const char* name, bool isMain, const std::string& id, const TXmlNode& action) {
  TXmlNode list = AddObject(lists, "TTarget", id);
  AddProperty(list, "IsFailure", "Boolean", isMain ? "False" : "True");
  AddProperty(list, "IsMain", "Boolean", isMain ? "True" : "False");
  AddProperty(list, "ListID", "String", NewGUIDString());
  AddProperty(list, "Name", "String", name);
  CopyInto(action, list);
}

}  // namespace

bool IsMw1Project(std::string_view source) { return RegEx::IsMatch(source, kNamespace, {RegExOption::IgnoreCase}); }

std::string ConvertMw1Project(const std::string& source) {
  if (!IsMw1Project(source)) throw Exception("Not a stonemill 1 project file");
  TXmlDocument old;
  try {
    old = TXmlDocument::FromText(Rewrite(source));
  } catch (const EXmlError&) {
    return {};
  }
  for (TXmlNode object : old.Select("//Object")) object.SetAttribute("XMLID", NewGUIDString());
  std::vector<TXmlNode> actions = old.Select("//BXXML/Object[@Class='TMwAction']");
  if (actions.empty()) return {};

  TXmlDocument converted;
  TXmlNode project = AddObject(converted.SetRoot("BXXML"), "TMwProject");
  AddProperty(project, "Name", "String", "Imported Mw1 Project");
  AddProperty(project, "ProjectID", "String", "");
  TXmlNode lists = AddObject(project, "TTargetCollection");
  AddList(lists, "Main", true, NewGUIDString(), actions[0]);
  if (actions.size() > 1) AddList(lists, "OnFailure", false, "999996", actions[1]);
  TXmlNode variables = AddObject(project, "TMwVariablesCollection");
  int id = 999994;
  for (const TXmlNode& old1 : old.Select("//BXXML/projectvariable")) {
    TXmlNode variable = AddObject(variables, "TMwVariable", std::to_string(id--));
    AddProperty(variable, "DefaultValue", "String", old1.Attribute("defaultvalue"));
    AddProperty(variable, "IsMacro", "Boolean", "False");
    AddProperty(variable, "MakeEnv", "Boolean", old1.Attribute("makeenv") == "0" ? "False" : "True");
    AddProperty(variable, "Name", "String", old1.Attribute("name"));
    AddProperty(variable, "VariableType", "TVariableScope", "vtProject");
  }
  return converted.ToText();
}

}  // namespace Brantex
