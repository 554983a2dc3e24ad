#include "Core/Context/TriggerFiles.h"

#include "Core/Utils/Path.h"
#include "Core/Utils/XmlTexts.h"
#include "Platform/Files.h"

namespace Brantex {

std::string TMwTriggerFileInfo::ToXMLString() const {
  std::string values;
  for (auto& [type, value] :
       {std::pair("Version", &Version), std::pair("Action", &Action), std::pair("User", &UserName), std::pair("Comment", &Comment)}) {
    if (!value->empty()) values.append("<value type=\"").append(type).append("\">").append(EscapeForXML(*value, false)).append("</value>");
  }
  return "<FileModificationItem name=\"" + EscapeForXML(FileName, true) + "\"><values>" + values + "</values></FileModificationItem>";
}

// clang-format off
const TClass& TMwTriggerFileInfo::Class() {
  static const TClass& info = Describe<TMwTriggerFileInfo>("TMwTriggerFileInfo")
      .Summary("A file whose change has started the run.")
      .Published<&TMwTriggerFileInfo::GetFileName>("FileName")
          .Help("Its path")
      .Published<&TMwTriggerFileInfo::GetVersion>("Version")
          .Help("Its version in the repository")
      .Published<&TMwTriggerFileInfo::GetUserName>("UserName")
          .Help("Who has changed it")
      .Published<&TMwTriggerFileInfo::GetComment>("Comment")
          .Help("What was said of the change")
      .Published<&TMwTriggerFileInfo::GetAction>("Action")
          .Help("What was done with it")
      .Method<&TMwTriggerFileInfo::ToString>("ToString(): All of this in one text");
  return info;
}
// clang-format on

PTriggerFileInfo TMwTriggerFiles::GetItem(int index) { return index >= 0 && index < GetCount() ? FItems[size_t(index)] : nullptr; }

std::string TMwTriggerFiles::ToString() {
  std::string text;
  for (const PTriggerFileInfo& item : FItems) text += item->ToString() + "\r\n";
  return text;
}

void TMwTriggerFiles::Add(const std::string& fileName, const std::string& version, const std::string& userName, const std::string& action,
                          const std::string& comment) {
  auto item = New<TMwTriggerFileInfo>();
  item->FileName = fileName;
  item->Version = version;
  item->UserName = userName;
  item->Action = action;
  item->Comment = comment;
  FItems.push_back(item);
}

bool TMwTriggerFiles::LoadFromFile(const std::string& fileName) {
  std::string path = TPathUtils::Native(fileName);
  if (!TPathUtils::FileExists(path)) return false;
  Clear();
  try {
    TXmlDocument document = TXmlDocument::FromFile(path);
    FFileName = fileName;
    FTriggerName = document.Root().Attribute("TriggerName", FTriggerName);
    for (const TXmlNode& item : document.Select("/TriggerOutput/ArrayOfModifications/FileModificationItem")) {
      auto value = [&](const std::string& type) { return item.SelectFirst("values/value[@type='" + type + "']").Value(); };
      Add(item.Attribute("name"), value("Version"), value("User"), value("Action"), value("Comment"));
    }
    return true;
  } catch (const EXmlError&) {
    return false;
  } catch (const EFOpenError&) {
    return false;
  }
}

void TMwTriggerFiles::LoadFromDravelinContext(TMwDravelinContext& context) {
  Clear();
  for (const PDravelinContextNode& set : context.GetBuild()->Part("changesets")->Items()) {
    PDravelinContextNode user = set->Part("user");
    std::string userName = user->Text("fullname").empty() ? user->Text("name") : user->Text("fullname");
    for (const PDravelinContextNode& file : set->Part("files")->Items()) {
      Add(file->Text("relativepathtofile"), set->Text("repochangesetid"), userName, file->Text("actionname"), set->Text("comment"));
    }
  }
}

// clang-format off
const TClass& TMwTriggerFiles::Class() {
  static const TClass& info = Describe<TMwTriggerFiles>("TMwTriggerFiles")
      .Summary("The files whose change has started the run, when a build server tells them.")
      .Published<&TMwTriggerFiles::GetCount>("Count")
          .Help("How many there are")
      .Published<&TMwTriggerFiles::GetFileName>("FileName")
          .Help("The file in which the build server names them")
      .Published<&TMwTriggerFiles::GetTriggerName>("TriggerName")
          .Help("What has started the build")
      .Method<&TMwTriggerFiles::GetItem>("Item(index): One of them; the first is 0")
      .Method<&TMwTriggerFiles::ToString>("ToString(): All in one text, a line for each");
  return info;
}
// clang-format on

const std::shared_ptr<TMwTriggerFiles>& TriggerFiles() {
  static auto* files = new std::shared_ptr<TMwTriggerFiles>(New<TMwTriggerFiles>());
  return *files;
}

}  // namespace Brantex
