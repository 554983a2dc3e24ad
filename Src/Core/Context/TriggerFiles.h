#pragma once
#include <memory>
#include <string>
#include <vector>

#include "Core/Context/DravelinContext.h"

// The files whose change started the run, as the host was told. Scripts and expressions read them as "MwTriggerFiles".
namespace Brantex {

class TMwTriggerFileInfo : public TScriptObject {
 public:
  CORVANE_CLASS(TMwTriggerFileInfo)
  std::string FileName, Version, UserName, Action, Comment;

  std::string ToString() const { return FileName + "|" + Action + "|" + UserName + "|" + Comment; }
  std::string ToXMLString() const;  // as one element of a trigger file

 private:
  std::string GetFileName() { return FileName; }
  std::string GetVersion() { return Version; }
  std::string GetUserName() { return UserName; }
  std::string GetAction() { return Action; }
  std::string GetComment() { return Comment; }
};
using PTriggerFileInfo = std::shared_ptr<TMwTriggerFileInfo>;

// Filled before a run starts, only read afterwards.
class TMwTriggerFiles : public TScriptObject {
 public:
  CORVANE_CLASS(TMwTriggerFiles)

  int GetCount() { return int(FItems.size()); }
  PTriggerFileInfo GetItem(int index);             // null when there is none
  std::string GetFileName() { return FFileName; }  // of the trigger file
  std::string GetTriggerName() { return FTriggerName; }
  std::string ToString();
  void Clear() { FItems.clear(); }
  void Add(const std::string& fileName, const std::string& version, const std::string& userName, const std::string& action,
           const std::string& comment);
  // Replaces the entries. False when there is no such file, and with an empty list when it is no XML.
  bool LoadFromFile(const std::string& fileName);
  void LoadFromDravelinContext(TMwDravelinContext& context);  // the files of all change sets of the build

 private:
  std::vector<PTriggerFileInfo> FItems;
  std::string FFileName, FTriggerName;
};

const std::shared_ptr<TMwTriggerFiles>& TriggerFiles();  // those of this process

}  // namespace Brantex
