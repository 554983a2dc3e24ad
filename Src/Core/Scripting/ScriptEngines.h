#pragma once
#include "Core/Scripting/Interfaces.h"
#include "Core/Scripting/ScriptRuntime.h"

namespace Brantex {

// VBScript, and JavaScript and Python, whose interpreters are loaded with their first engines. PowerShell is known, but never to be had.
void RegScriptEngines();

// What the library of an interpreter exports: a new runtime for an engine of ours, or an engine of its own.
using TNewRuntime = IScriptRuntime* (*)();
constexpr const char* kNewRuntime = "CorvaneNewScriptRuntime";
using TNewEngine = TMwScriptEngine* (*)();
constexpr const char* kNewEngine = "CorvaneNewScriptEngine";

}  // namespace Brantex
