#include "Core/Actions/Register.h"

#include <utility>

#include "Core/Actions/Service.h"

namespace Brantex {

void RegisterCoreActions() {
  static bool registered = false;
  if (std::exchange(registered, true)) return;
}

}  // namespace Brantex
