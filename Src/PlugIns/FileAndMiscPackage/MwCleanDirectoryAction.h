#pragma once
#include "Core/Actions/Helpers.h"

namespace Brantex {

// Deletes everything in a folder, read-only files too, and keeps the folder.
class TCleanDirectoryAction : public TMwAction {
 public:
  CORVANE_CLASS(TCleanDirectoryAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return "Clean Directory [ " + Directory + " ]"; }

  TFolderName Directory;
  bool FailIfNoDirectory = true;
  bool EnableDelay = false;
};

}  // namespace Brantex
