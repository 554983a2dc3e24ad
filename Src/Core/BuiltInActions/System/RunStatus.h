#pragma once
#include <cstdint>
#include <string>

#include "Core/Interfaces.h"

namespace Brantex {

// What a run says of itself to those who watch it.
struct TRunStatusMessage {
  static constexpr uint32_t MsgID = 5200;
  std::string Text;
  int Colour = -1;  // with red in its lowest byte; -1: that of other texts
  bool IsBold = false;
};
// What a step says of itself when it has ended, also a loop before each pass: "Iteration 2 of 5". Only in runs that an editor has begun.
struct TStepStatusMessage {
  static constexpr uint32_t MsgID = 5202;
  std::string ActionID, Text;
  TMwActionStatus Status = TMwActionStatus::bsReady;
};
struct TRunTotalMessage {
  static constexpr uint32_t MsgID = 5201;
  int Steps = 0;  // that the run is going to take
};

// From now on these come with the messages of this run. With null nobody watches.
void WatchRunStatus(const PApplicationInstance& instance);

}  // namespace Brantex
