#include "Core/Project/DebuggingInfo.h"

#include "Core/Utils/XmlTexts.h"

namespace Brantex {

void TProjectDebuggingInfo::SetProjectFilename(const std::string& projectFileName) {
  if (!projectFileName.empty()) FFile.SetProjectFilename(projectFileName);
}

void TProjectDebuggingInfo::SetBreakpoints(const TActionBreakPointList& list) {
  TActionBreakPointList copy = list;
  *FBreakPoints = copy;
  FModified = true;
}

void TProjectDebuggingInfo::Load() {
  auto document = FFile.Load();
  if (!document) return;
  FBreakPoints->Clear();
  for (const TXmlNode& node : document->Select("/project/breakpoints/breakpoint")) {
    auto breakPoint = FBreakPoints->AddNewBreakPoint();
    breakPoint->ActionID = node.ChildValue("actionid");
    breakPoint->Enabled = TryStrToBool(node.ChildValue("enabled")).value_or(true);
    breakPoint->SetCondition(UnEscapeForXML(node.ChildValue("condition")));
    breakPoint->SetConditionLang(UnEscapeForXML(node.ChildValue("language")));
    breakPoint->PassCount = uint32_t(TryStrToInt(node.ChildValue("passcount")).value_or(0));
  }
  FModified = false;
}

void TProjectDebuggingInfo::Save() {
  if (FFile.GetFileName().empty()) return;
  TXmlDocument document;
  TXmlNode list = document.SetRoot("project").AddElement("breakpoints");
  for (int i = 0; i < FBreakPoints->GetCount(); ++i) {
    auto breakPoint = FBreakPoints->GetByIndex(i);
    TXmlNode node = list.AddElement("breakpoint");
    node.AddElement("actionid", breakPoint->ActionID);
    node.AddElement("enabled", breakPoint->Enabled ? "-1" : "0");
    node.AddElement("condition", EscapeForXML(breakPoint->GetCondition(), true));
    node.AddElement("language", EscapeForXML(breakPoint->GetConditionLang(), true));
    node.AddElement("passcount", std::to_string(breakPoint->PassCount));
  }
  FFile.Save(document);
  FModified = false;
}

}  // namespace Brantex
