#pragma once
#include <string>

namespace Brantex {

class TMwAction;

// Saves the project in which the action runs, or a copy of it. The log says how it went.
bool SaveRunningProject(TMwAction& action, const std::string& copy = {});

}  // namespace Brantex
