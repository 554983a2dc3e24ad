#include "Platform/Module.h"

#include <dlfcn.h>

namespace Brantex {

const void* LoadModule(const char* name) {
  Dl_info core{};
  dladdr(reinterpret_cast<void*>(&LoadModule), &core);
  std::string path(core.dli_fname);
  path.replace(path.rfind('/') + 1, path.npos, std::string("libBrantex.") + name + ".so");
  void* library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  const void* module = library ? dlsym(library, "CorvaneModule") : nullptr;
  if (!module) throw EModuleError(std::string("A library can't be loaded: ") + dlerror());
  return module;
}

}  // namespace Brantex
