#pragma once
#include "Core/Actions/Helpers.h"

namespace Brantex {

// Deletes everything in a folder, read-only files too, and keeps the folder.
class TCleanDirectoryAction : public TMwAction {
 public:
  CORVANE_CLASS(TCleanDirectoryAction)
  bool Execute() override;
  std::string GetActionName() const override { return "Clean Directory"; }
  std::string GetActionKeywords() const override { return "Folder Directory Clean"; }
  std::string GetFormattedDescription() override { return "Clean Directory [ " + Directory + " ]"; }
  int GetHelpTopicID() override { return 5531; }

  std::string Directory;
  bool FailIfNoDirectory = true;
  bool EnableDelay = false;
};

}  // namespace Brantex
