#pragma once
#include "Core/Actions/Helpers.h"

namespace Brantex {

// Gives a folder a new path on the same disk, where nothing may be yet.
class TMwMoveDirectoryAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwMoveDirectoryAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetActionName() const override { return "Move Directory"; }
  std::string GetActionKeywords() const override { return "Folder"; }
  std::string GetFormattedDescription() override { return GetActionName() + " [" + Directory + " -> " + DestinationDirectory + "]"; }
  std::string GetQuickHelpFilename() override { return "Plugins\\MoveDirectory.html"; }
  int GetHelpTopicID() override { return 3110; }

  std::string Directory, DestinationDirectory;
};

// Gives a folder a new name, or a file a new name or path on the same disk.
class TRenameDirAction : public TMwAction {
 public:
  CORVANE_CLASS(TRenameDirAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetActionName() const override { return "Rename File or Directory"; }
  std::string GetFormattedDescription() override;
  std::string GetQuickHelpFilename() override { return "Plugins\\RenameDirectory.html"; }
  int GetHelpTopicID() override { return 2460; }

  std::string SourceDirectory, SourceFile, NewDirName;
  bool RenameDir = true;
  bool OverWriteExisting = false;  // files only
};

}  // namespace Brantex
