#pragma once
#include <optional>
#include <string>
#include <vector>

namespace Brantex {

// What the command line asks for.
struct TArguments {
  std::string ProjectFile;
  std::vector<std::string> Lists;                           // by name, in the order to run
  std::vector<std::pair<std::string, std::string>> Values;  // of project variables
  std::string LogXML, LogText, LogHTML;
  std::string CIContext, TriggerFile;
  bool Quiet = false;
};

// Nothing when there is nothing to run: the usage was asked for, or the arguments are wrong. Then the usage is on the screen.
std::optional<TArguments> ReadArguments(const std::vector<std::string>& arguments, int& exitCode);

}  // namespace Brantex
