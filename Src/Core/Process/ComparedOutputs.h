#pragma once
#include "Core/Process/FromWindows.h"

// Programs end each line, also the last one, and scripts get all that they say: STATE == "running" is never true. PowerShell alone gets it without the last
// line break.
namespace Brantex::ComparedOutputs {

std::vector<std::string> FilledByPrograms(const std::string& script);  // the variables, by each assignment

// Comparisons of these variables, and of those that the script fills itself, unless it gives them something else, too.
std::vector<FromWindows::TFinding> FindIn(const std::string& script, const std::string& language, const std::vector<std::string>& outputs);

}  // namespace Brantex::ComparedOutputs
