#pragma once
#include <set>

#include "Core/Actions/Base.h"
#include "Platform/Text.h"

namespace Brantex {

using TVariableSet = std::set<std::string, Text::LessNoCase>;  // by their names

// The project's variables that nothing in it names. What a program, another project or a script that puts names together may use counts as used.
TVariableSet UnusedVariables(const PProject& project);

// Those that actions name, with what lies in them, and those that the values of these name.
TVariableSet UsedVariables(const PProject& project, const std::vector<PAction>& actions);

}  // namespace Brantex
