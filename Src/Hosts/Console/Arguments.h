#pragma once
#include <optional>
#include <string>
#include <vector>

#include "Core/Logging/HistoryItem.h"
#include "Core/Options/Logging.h"

namespace Brantex {

// What the command line asks for.
struct TArguments {
  std::string Command;  // "run", "check", ...
  std::string ProjectFile;
  std::vector<std::string> Lists;                                          // by name, in the order to run
  std::vector<std::pair<std::string, std::optional<std::string>>> Values;  // of project variables; none: that of the environment variable
  std::vector<std::pair<TExportFormat, std::string>> Logs;                 // to write, each with its file
  std::string CIContext, TriggerFile;
  bool Quiet = false;
  std::vector<std::string> Words;  // of what to look for
  std::string Property;            // "type.property"
  int Run = 0;                     // its number in the log, 1: the last one; 0: not said
  std::string RunID;               // in place of its number
  bool IsOneRun() const { return Run || !RunID.empty(); }
  bool OnlyFailed = false, Delete = false, IsSure = false, AsJson = false;
  std::string Find, History;  // what to look for in the log; the page to write
  std::optional<TBuildStatsType> CountBy;
};

bool AsksForHelp(const std::string& word);

// Nothing when there is nothing to do any more: the usage was asked for, or the arguments are wrong. Then the usage is on the screen.
std::optional<TArguments> ReadArguments(const std::vector<std::string>& arguments, int& exitCode);

}  // namespace Brantex
