#include "Core/Project/LegacyReader.h"

#include "Core/Project/FirstGeneration.h"
#include "Core/Project/Root.h"
#include "Core/Project/Target.h"
#include "Core/Serialization/BxXML.h"

namespace Brantex {
namespace {

// The scope of a variable once stood under the name of what is its type today.
void RenameScopes(const TXmlDocument& document) {
  for (TXmlNode property : document.Select("//Property[@name='VariableType'][not(../Property[@name='VariableScope'])]")) {
    property.SetAttribute("name", "VariableScope");
    property.SetAttribute("type", "TMwVariableScope");
  }
}

// The scripts of the whole project were properties of it.
void MakeGlobalScripts(const TXmlDocument& document) {
  for (auto [name, language] : {std::pair("GlobalJScript", "JavaScript"), std::pair("GlobalVBScript", "VBScript")}) {
    for (TXmlNode property : document.Select("/BXXML/Object/Property[@name='" + std::string(name) + "']")) {
      TXmlNode project = property.Parent(), text = property.FirstChild();
      if (text.Kind() == TXmlKind::CData || text.Kind() == TXmlKind::Text) {
        TXmlNode object = project.AddElement("Object");
        object.SetAttribute("Class", "TMwProjectGlobalScript");
        auto add = [&](const char* propertyName) {
          TXmlNode added = object.AddElement("Property");
          added.SetAttribute("name", propertyName);
          added.SetAttribute("type", "string");
          return added;
        };
        add("Script").AddCData(text.Value());
        add("ScriptLanguage").AddText(language);
      }
      property.Remove();
    }
  }
}

// Adds actions below a parent by their class names.
struct TActionMaker {
  TSerializable Root;
  PAction Add(const PAction& parent, const char* className, const std::string& actionListID = {}) const {
    const TClass* type = TSerializationRegistry::FindClassByClassName(className);
    auto action = type ? Supports<TMwAction>(type->Create()) : nullptr;
    if (!action) throw Exception("The project needs an action that is not registered: " + std::string(className));
    action->SetRootObject(Root);
    action->SetParent(parent);
    if (!actionListID.empty()) SetPropAsString(*action, *type->FindProperty("ActionListID"), actionListID);
    return action;
  }
};

void UpgradeActionLists(const PProject& project) {
  TTargetCollection& lists = *project->GetActionLists();
  PTarget main = lists.GetListByName("Main"), onFailure = lists.GetListByName("OnFailure");
  if (!main) {  // it has the structure of today
    if (!lists.GetStartActionList()) lists.AddNewActionList("Default")->SetIsMain(true);
    return;
  }
  if (PTarget old = lists.GetListByName("Default")) old->SetListName("Default_");
  main->SetIsMain(false);
  if (!onFailure || !onFailure->GetRootAction()->GetHasChildActions()) {
    if (onFailure) lists.RemoveActionList(onFailure);
    main->SetListName("Default");
    return;
  }
  PTarget start = New<TTarget>();
  start->SetIsMain(true);
  start->SetListName("Default");
  lists.Insert(start, 0);
  PAction root = start->GetRootAction();
  TActionMaker maker{project->AsSerializable()};
  maker.Add(maker.Add(root, "TMwTryAction"), "TRunActionListAction", main->GetTargetID());
  PAction block = maker.Add(root, "TMwExceptAction");
  maker.Add(block, "TRunActionListAction", onFailure->GetTargetID())->SetEnabled(onFailure->HasActions());
  maker.Add(block, "TMwStopBuildAction");
  maker.Add(root, "TMwEndBlockAction");
}

}  // namespace

PProject TBxXMLProjectReader::LoadFromStream(std::string_view bytes) {
  if (FVersion < TProjectFileVersion::cv1 || FVersion > TProjectFileVersion::cv4)
    throw Exception("Cannot load CV5 project using TBxXMLProjectReader");
  TXmlDocument document = FVersion == TProjectFileVersion::cv1 && IsMw1Project(bytes)
                              ? TXmlDocument::FromText(ConvertMw1Project(Text::FromBytes(bytes)))
                              : LoadProjectXml(bytes);
  if (FVersion <= TProjectFileVersion::cv3) RenameScopes(document);
  if (FVersion <= TProjectFileVersion::cv2) MakeGlobalScripts(document);
  // The list that every new project has would stand beside those of the file.
  auto dropEmptyList = [](const TSerializable& object) {
    if (auto project = Supports<IMwProject>(object))
      project->GetActionLists()->RemoveActionList(project->GetActionLists()->GetStartActionList());
  };
  auto project = Supports<IMwProject>(TBxXMLReader::ReadRootObject(document, dropEmptyList, bytes));
  if (!project) throw Exception("Invalid project file");
  UpgradeActionLists(project);
  return project;
}

}  // namespace Brantex
