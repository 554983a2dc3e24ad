#pragma once
#include <chrono>

#include "Core/Actions/Base.h"

namespace Brantex {

// Shows how far a message is on its way to its server, twice a second.
class TUploadProgress {
 public:
  explicit TUploadProgress(TMwAction& action) : FAction(action) {}
  void Report(int64_t sent, int64_t total);

 private:
  using TClock = std::chrono::steady_clock;
  TMwAction& FAction;
  const TClock::time_point FStart = TClock::now();
  TClock::time_point FNext = FStart;
};

}  // namespace Brantex
