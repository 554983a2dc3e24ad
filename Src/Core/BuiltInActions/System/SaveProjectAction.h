#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Saves the running project, or a copy of it under another name.
class TMwSaveProjectAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwSaveProjectAction)
  bool Execute() override;
  bool CanRunUnderAsync() override { return false; }
  std::string GetFormattedDescription() override { return SaveAs ? "Save copy of project as " + TargetPath : GetActionName(); }

  bool SaveAs = false;
  TFileName TargetPath;  // of the copy
};

}  // namespace Brantex
