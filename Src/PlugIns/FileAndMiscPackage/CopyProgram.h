#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// What the copy programs say, as lines of the log; what they warn of is a warning there.
void LogCopyProgram(TMwAction& action, const std::string& output);

}  // namespace Brantex
