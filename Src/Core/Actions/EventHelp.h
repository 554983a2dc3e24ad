#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// For who writes an event script of the action: when it runs, and what follows from what it changes. Empty for an event that nobody knows.
std::string HelpOfEvent(TMwAction& action, std::string_view event);

}  // namespace Brantex
