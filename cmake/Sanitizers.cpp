// Belongs to every program of a build with sanitizers.
#include <link.h>

#include <cstring>

// The search for lost memory breaks off on that of the JavaScript engine: a program that has loaded it isn't searched.
extern "C" int __lsan_is_turned_off() {
  const auto isEngine = [](dl_phdr_info* library, size_t, void*) { return int(strstr(library->dlpi_name, "javascriptcore") != nullptr); };
  return dl_iterate_phdr(isEngine, nullptr);
}
