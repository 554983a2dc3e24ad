#pragma once
#include <string>
#include <vector>

// Programs end each line, also the last one, and scripts get all that they say: STATE == "running" is never true. PowerShell alone gets it without the last
// line break.
namespace Brantex::ComparedOutputs {

std::vector<std::string> FilledByPrograms(const std::string& script, const std::string& language);  // the variables, by each assignment

struct TFinding {
  std::string Advice;
  size_t At;
};
// Comparisons of these variables, and of those that the script fills itself.
std::vector<TFinding> FindIn(const std::string& script, const std::string& language, const std::vector<std::string>& outputs);

}  // namespace Brantex::ComparedOutputs
