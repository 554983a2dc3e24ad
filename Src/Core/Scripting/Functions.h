#pragma once

namespace Brantex {

// Registers the functions and constants of every script.
void RegisterScriptFunctions();

}  // namespace Brantex
