#pragma once
#include "Core/Actions/Helpers.h"

namespace Brantex {

// Base of the actions on one folder.
class TFileOrDirectoryAction : public TMwAction {
 public:
  CORVANE_CLASS(TFileOrDirectoryAction)

  TFolderName FileOrDirectory;
  bool Force = false;
};

// Makes a folder; one that is there already will do.
class TCreateDirectoryAction : public TFileOrDirectoryAction {
 public:
  CORVANE_CLASS(TCreateDirectoryAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return "Create Directory [ " + FileOrDirectory + " ]"; }
};

// Deletes an empty folder, or one with all that is in it. The root of the file system is refused.
class TDeleteDirectoryAction : public TFileOrDirectoryAction {
 public:
  CORVANE_CLASS(TDeleteDirectoryAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;

  bool DeleteTree = false;
  bool DeleteReadOnly = false;
  bool DeleteHidden = false;  // of no effect: a hidden folder is deleted like any other
  bool LogDeletedFiles = false;
  bool EnableDelay = false;
  bool FailIfNoDirectory = false;

 private:
  void DeleteDirectory(const struct TFileSpec& spec);
};

}  // namespace Brantex
