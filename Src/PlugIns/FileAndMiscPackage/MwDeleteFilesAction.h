#pragma once
#include "Core/Actions/Helpers.h"
#include "Core/Actions/FileSpec.h"

namespace Brantex {

// Deletes the files that match a specification, which must name a folder. The first that can't be deleted ends the action.
class TDeleteFilesAction : public TMwAction {
 public:
  CORVANE_CLASS(TDeleteFilesAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return "Delete File(s) [ " + FileSpec + " ]"; }

  TFileName FileSpec;
  bool DeleteReadOnly = false;
  bool DeleteHidden = false;  // also by the mask "*" alone; other masks always take them
  bool FailIfNoFile = true;
  bool LogFilesDeleted = false;

 private:
  bool DeleteMatching(const TFileSpec& spec, int& count);
  void LeaveHidden(std::vector<FileOps::TEntry>& files);
  bool DeleteFile(const FileOps::TOpenFolder& folder, const FileOps::TEntry& file);
};

}  // namespace Brantex
