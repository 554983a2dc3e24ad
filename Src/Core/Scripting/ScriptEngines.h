#pragma once
#include "Core/Scripting/ScriptRuntime.h"

namespace Brantex {

// VBScript, and JavaScript, whose interpreter is loaded with its first engine.
void RegScriptEngines();

// What the library of an interpreter exports under kNewRuntime.
using TNewRuntime = IScriptRuntime* (*)();
constexpr const char* kNewRuntime = "CorvaneNewScriptRuntime";

}  // namespace Brantex
