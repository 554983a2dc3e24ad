#pragma once
#include "Core/Actions/Helpers.h"

namespace Brantex {

// Gives a folder a new path on the same disk, where nothing may be yet.
class TMwMoveDirectoryAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwMoveDirectoryAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return GetActionName() + " [" + Directory + " -> " + DestinationDirectory + "]"; }

  TFolderName Directory, DestinationDirectory;

 private:
  void MoveToOtherDisk(const std::string& source, const std::string& target);
};

// Gives a folder a new name, or a file a new name or path on the same disk.
class TRenameDirAction : public TMwAction {
 public:
  CORVANE_CLASS(TRenameDirAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;

  TFolderName SourceDirectory;
  TFileName SourceFile;
  TPathText NewDirName;
  bool RenameDir = true;
  bool OverWriteExisting = false;  // files only
};

}  // namespace Brantex
