#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Asks a program to end and, after a time limit, ends it.
class TMwCloseProcessAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwCloseProcessAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;

  std::string ProcessID;
  uint32_t ProcessIDInt = 0;  // as last executed
  bool Timeout = false;
  int TimeoutLimit = 3;  // seconds
  bool SendWMClose = false;

 private:
  bool Signal(int process, int signal);
  bool EndAfterTimeout(int process);
  bool HasEndedWithin(int process, int64_t milliseconds);
  int FGroup = 0;  // of a program that this run has started: all that belongs to it ends, too
};

}  // namespace Brantex
