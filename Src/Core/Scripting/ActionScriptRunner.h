#pragma once
#include "Core/Actions/ActionScripts.h"

namespace Brantex {

// Runs the scripts of actions with the engines of the script engine provider.
std::shared_ptr<IActionScripts> NewActionScriptRunner();

}  // namespace Brantex
