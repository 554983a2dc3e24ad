#pragma once
#include "Platform/Exception.h"

namespace Brantex {

// A library that is missing or broken, by its name.
struct EModuleError : Exception {
  using Exception::Exception;
};
std::string LibraryPath(void* function);  // of the library that it lies in; empty for one of the program itself
// One of our own. Raises EModuleError, also when another version was installed since this process began: the two would not fit.
void* OpenLibrary(const std::string& path);
const void* LoadModule(const char* name);

// Large libraries of others would lengthen each start. What calls them lies in modules: libraries of our own beside the core library, each loaded when it
// is first asked for, and never closed. T is a struct of functions with the module's name, which the module defines as `CorvaneModule`. Raises
// EModuleError.
template <class T>
const T& Module() {
  static const T& module = *static_cast<const T*>(LoadModule(T::kName));
  return module;
}

}  // namespace Brantex
