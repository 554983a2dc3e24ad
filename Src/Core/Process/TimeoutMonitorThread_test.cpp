#include "Core/Process/TimeoutMonitorThread.h"

namespace Brantex {
namespace {

struct TEndedTarget : IMwTimeoutTarget {
  explicit TEndedTarget(int minutes) : Minutes(minutes) {}
  int GetTimeoutMinutes() override { return Minutes; }
  void DoTimeout() override {
    Fired.Set();
    throw Exception("nobody catches it");
  }
  int Minutes;
  TEvent Fired;
};

TEST(TimeoutMonitor, FiresInTimeAndNeverAfterItsEnd) {
  TEndedTarget now(0), later(1);
  {
    TTimeoutMonitorThread monitor(now), other(later);
    EXPECT_TRUE(now.Fired.Wait(5000));
  }
  EXPECT_FALSE(later.Fired.IsSet());
}

}  // namespace
}  // namespace Brantex
