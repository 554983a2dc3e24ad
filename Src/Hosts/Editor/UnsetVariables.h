#pragma once
#include "Core/Interfaces.h"
#include "Core/Project/Target.h"

namespace Brantex {

// The variables that may lack the value of a whole run when only these actions run, or all from the first one on: other steps set them.
// "rm -r %DIR%/%NAME%" by itself deletes all of DIR, or the folder of the default.
std::vector<std::string> UnsetVariables(const PProject& project, const std::vector<PAction>& actions, bool goesOn,
                                        bool isAlone = false);  // without their children

}  // namespace Brantex
