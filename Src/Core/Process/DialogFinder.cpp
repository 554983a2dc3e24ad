#include "Core/Process/DialogFinder.h"

#include "Core/Process/Dialogs/Module.h"
#include "Platform/Environment.h"
#include "Platform/Module.h"

namespace Brantex {

std::unique_ptr<IDialogFinder> NewDialogFinder() {
  const std::string display = Environment::Get("DISPLAY");
  return display.empty() ? nullptr : Module<TDialogsModule>().Connect(display);
}

}  // namespace Brantex
