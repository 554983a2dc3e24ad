#pragma once
#include <stop_token>

#include "Platform/Exception.h"

namespace Brantex {

struct EStopped : Exception {
  EStopped() : Exception("Stopped") {}
  using Exception::Exception;
};

// What ends the waits of the calling thread while the object lives: for those in layers that know nothing of actions and runs.
class TStopScope {
 public:
  explicit TStopScope(std::stop_token stop);
  ~TStopScope();
  TStopScope(const TStopScope&) = delete;
  TStopScope& operator=(const TStopScope&) = delete;
  static const std::stop_token& Current();  // one that is never requested where there is none

 private:
  std::stop_token FBefore;
};

}  // namespace Brantex
