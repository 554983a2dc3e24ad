#include "Platform/Module.h"

#include <dlfcn.h>
#include <link.h>

namespace Brantex {

std::string LibraryPath(void* function) {
  dl_find_object library{};  // dladdr goes through all symbols
  return _dl_find_object(function, &library) == 0 ? library.dlfo_link_map->l_name : "";
}

const void* LoadModule(const char* name) {
  std::string path = LibraryPath(reinterpret_cast<void*>(&LoadModule));
  path.replace(path.rfind('/') + 1, path.npos, std::string("libBrantex.") + name + ".so");
  void* library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  const void* module = library ? dlsym(library, "CorvaneModule") : nullptr;
  if (!module) throw EModuleError(std::string("A library can't be loaded: ") + dlerror());
  return module;
}

}  // namespace Brantex
