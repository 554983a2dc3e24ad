#include "Platform/Module.h"

#include <dlfcn.h>
#include <link.h>

#include <fstream>

namespace Brantex {

std::string LibraryPath(void* function) {
  dl_find_object library{};  // dladdr goes through all symbols
  return _dl_find_object(function, &library) == 0 ? library.dlfo_link_map->l_name : "";
}

namespace {

// Whether the file of this code was replaced or deleted after it was loaded.
bool IsReplaced() {
  const auto here = reinterpret_cast<uintptr_t>(&IsReplaced);
  std::ifstream maps("/proc/self/maps");
  for (std::string line; std::getline(maps, line);) {
    char* end = nullptr;
    const uintptr_t from = std::strtoul(line.c_str(), &end, 16), to = std::strtoul(end + 1, nullptr, 16);
    if (here >= from && here < to) return line.ends_with(" (deleted)");
  }
  return false;
}

}  // namespace

void* OpenLibrary(const std::string& path) {
  if (IsReplaced()) throw EModuleError("Corvane has been installed anew since this process began: start it again to use " + path);
  void* library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!library) throw EModuleError(dlerror());
  return library;
}

const void* LoadModule(const char* name) {
  std::string path = LibraryPath(reinterpret_cast<void*>(&LoadModule));
  path.replace(path.rfind('/') + 1, path.npos, std::string("libBrantex.") + name + ".so");
  const void* module = dlsym(OpenLibrary(path), "CorvaneModule");
  if (!module) throw EModuleError("A library can't be used: " + path);
  return module;
}

}  // namespace Brantex
