// The smallest action package, for tests of how packages are loaded.
#include <stdexcept>

#include "Core/Packages/LoadContext.h"

void MwRegister(Brantex::IPackageLoadContext& context) {
  if (context.IsSystemVariableDefined("FromTestPackage")) throw std::runtime_error("registered twice");
  context.AddSystemVariable("FromTestPackage", "here", "");
}
