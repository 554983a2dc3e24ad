#pragma once
#include <chrono>
#include <thread>

#include "Platform/Threads.h"

namespace Brantex {

class IMwTimeoutTarget {
 public:
  virtual ~IMwTimeoutTarget() = default;
  virtual int GetTimeoutMinutes() = 0;
  virtual void DoTimeout() = 0;  // called on the monitor's thread; must interrupt the operation from there
};

// Ends a long operation of its target after some minutes, unless it is gone before: make one on the stack around the operation.
class TTimeoutMonitorThread {
 public:
  explicit TTimeoutMonitorThread(IMwTimeoutTarget& target)
      : FThread([&target](std::stop_token stop) {
          TEvent never;
          int64_t time = int64_t(target.GetTimeoutMinutes()) * 60000;
          never.Wait(stop, int(std::min<int64_t>(time, INT32_MAX)));
          try {
            if (!stop.stop_requested()) target.DoTimeout();
          } catch (const std::exception&) {
            // The operation goes on; an exception that left the thread would end the program.
          }
        }) {}

 private:
  std::jthread FThread;  // its destructor stops the wait and joins
};

}  // namespace Brantex
