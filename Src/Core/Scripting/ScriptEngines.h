#pragma once
#include "Core/Scripting/Interfaces.h"
#include "Core/Scripting/ScriptRuntime.h"

namespace Brantex {

// VBScript, and JavaScript and Python, whose interpreters are loaded with their first engines. PowerShell is known, but never to be had.
void RegScriptEngines();

// An interpreter is large: it lies in a module, which makes a new runtime for an engine of ours, or an engine of its own.
struct TJavaScriptModule {
  static constexpr const char* kName = "JavaScript";
  IScriptRuntime* (*NewRuntime)();
};
struct TPythonModule {
  static constexpr const char* kName = "Python";
  TMwScriptEngine* (*NewEngine)();
};

}  // namespace Brantex
