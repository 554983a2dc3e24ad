#pragma once
#include "Core/Actions/FileSets/FileSetBaseAction.h"

namespace Brantex {

// Deletes the files of a file set. Links are deleted, never what they lead to.
class TMwFileSetDeleteAction : public TFileSetBaseAction {
 public:
  CORVANE_CLASS(TMwFileSetDeleteAction)

  bool IgnoreDeleteFailures = false, LogEachFileDelete = false;
  bool PurgeFolders = false;  // folders go with all that is in them

 protected:
  bool DoFileSetOperation(IMwFileSet& fileSet) override;

 private:
  bool DeleteFiles(const std::vector<std::string>& files);
  // These raise EOSError.
  void DeleteEntry(const std::string& path);
  void DeleteContents(const std::string& folder);
  void DeleteFolder(const std::string& folder);
  void LogDeletion(const std::string& text);
  bool IsPurged(const std::string& path) const;

  int FCount = 0;
  std::vector<std::string> FPurged;
};

}  // namespace Brantex
