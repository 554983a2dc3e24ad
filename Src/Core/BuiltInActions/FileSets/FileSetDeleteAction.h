#pragma once
#include "Core/BuiltInActions/FileSets/FileSetBaseAction.h"

namespace Brantex {

// Deletes the files of a file set. Links are deleted, never what they lead to.
class TMwFileSetDeleteAction : public TFileSetBaseAction {
 public:
  CORVANE_CLASS(TMwFileSetDeleteAction)

  bool IgnoreDeleteFailures = false, LogEachFileDelete = false;
  bool PurgeFolders = false;  // folders go with all that is in them, unless the file set leaves out some of it

 protected:
  bool DoFileSetOperation(IMwFileSet& fileSet) override;

 private:
  bool DeleteFiles(IMwFileSet& fileSet);
  // These raise EOSError.
  bool DeleteEntry(IMwFileSet& fileSet, const std::string& path);  // false when a folder stays for what it holds
  void DeleteContents(const FileOps::TOpenFolder& folder);
  void DeleteFolder(const FileOps::TOpenFolder& parent, const std::string& name);
  void LogDeletion(const std::string& text);
  bool IsPurged(const std::string& path) const;

  int FCount = 0;
  std::vector<std::string> FPurged;
  std::optional<FileOps::TOpenFolder> FFolder;  // of the last file: mostly the next one lies there, too
};

}  // namespace Brantex
