#pragma once
#include <set>

#include "Core/Interfaces.h"
#include "Platform/Text.h"

namespace Brantex {

// The project's variables that nothing in it names. What a program, another project or a script that puts names together may use counts as used.
std::set<std::string, Text::LessNoCase> UnusedVariables(const PProject& project);

}  // namespace Brantex
