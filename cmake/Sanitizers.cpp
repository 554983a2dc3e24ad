// Belongs to every program of a build with sanitizers.
#include <link.h>

#include <cstring>

// The search for lost memory breaks off on that of the JavaScript engine: a program that has loaded it isn't searched.
extern "C" int __lsan_is_turned_off() {
  const auto isEngine = [](dl_phdr_info* library, size_t, void*) { return int(strstr(library->dlpi_name, "javascriptcore") != nullptr); };
  return dl_iterate_phdr(isEngine, nullptr);
}

// What lies in libraries of others: locks and signals of the JavaScript engine, and what Python keeps until the end. "race:" would also hide what scripts
// call of ours.
extern "C" const char* __tsan_default_suppressions() {
  return "called_from_lib:libjavascriptcoregtk\ncalled_from_lib:libglib-2.0.so\nsignal:libjavascriptcoregtk\n";
}
extern "C" const char* __lsan_default_suppressions() { return "leak:libpython\n"; }
