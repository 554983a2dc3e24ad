#pragma once
#include "Core/Process/DialogFinder.h"

namespace Brantex {

// What calls libxcb.
struct TDialogsModule {
  static constexpr const char* kName = "Dialogs";
  std::unique_ptr<IDialogFinder> (*Connect)(const std::string& display);  // none when there is no such server
};

}  // namespace Brantex
