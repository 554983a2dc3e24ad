#pragma once
#include <string>

#include "Core/Actions/Base.h"

namespace Brantex {

// Turns what our logger says inside MSBuild into the log of an action. The logger writes each event as a line "|TAG|text"; a tag opens or
// closes a group, or marks a warning or an error. Used on the thread that reads the output.
class TMwMSBuildStructuredOutputHelper {
 public:
  explicit TMwMSBuildStructuredOutputHelper(TMwAction& action) : FAction(action) {}
  void Start() { WarningCount = ErrorCount = 0, FNeedsSDK = false; }
  void ProcessLine(const std::string& line);
  void CheckForErrorsAndWarnings(const std::string& line);  // counts those of a summary, which is all that MSBuild's own output tells

  int WarningCount = 0, ErrorCount = 0;

 private:
  TMwAction& FAction;
  bool FNeedsSDK = false;
};

}  // namespace Brantex
