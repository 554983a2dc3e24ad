#include "Core/Scripting/HostMethods.h"

namespace Brantex {

TScriptHostMethods& ScriptHostMethods() {
  static TScriptHostMethods methods;
  return methods;
}

}  // namespace Brantex
