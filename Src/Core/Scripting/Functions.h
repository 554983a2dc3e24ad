#pragma once
#include "Platform/ClassTable.h"

namespace Brantex {

// Registers the functions and constants of every script.
void RegisterScriptFunctions();
const TClass& ScriptFunctionsClass();   // whose methods they are
const TClass& ScriptFileReaderClass();  // of what CreateFileReader gives

}  // namespace Brantex
