#include "Core/IPC.h"

#include "Core/Process/TimeoutMonitorThread.h"
#include "Platform/Environment.h"

namespace Brantex {
namespace {

TEST(InstanceMessages, ReachEveryInstanceAndNameTheirProject) {
  TTempDir runtime;
  chmod(runtime.Path.c_str(), 0700);
  Environment::Set("XDG_RUNTIME_DIR", runtime.Path.string());
  MainThread::Adopt();
  MainThread::Open();
  std::vector<TInstanceMessage> one, two;
  TInstanceListener first([&](const TInstanceMessage& m) { one.push_back(m); });
  {
    TInstanceListener gone([](const TInstanceMessage&) {});
  }
  TInstanceListener second([&](const TInstanceMessage& m) { two.push_back(m); });
  MwSendBroadcastCloseRequest("/builds/A.cvp5", true, 7);
  MwSendReloadPackagesMessage();
  ASSERT_TRUE(MainThread::WaitFor([&] { return one.size() == 2 && two.size() == 2; }, 5000));
  using enum TMwCloseMessageType;
  EXPECT_EQ(MwCheckForCloseStonemillRequest(one[0], "/BUILDS/x/../a.CVP5", 1), mwForceCloseMessage);
  EXPECT_EQ(MwCheckForCloseStonemillRequest(one[0], "/builds/A.cvp5", 7), mwNotCloseMessage);  // its own
  EXPECT_EQ(MwCheckForCloseStonemillRequest(one[0], "/builds/B.cvp5", 1), mwNotCloseMessage);
  EXPECT_TRUE(MwMessageIsPackageReloadRequest(two[1]));
}

struct TTarget1 : IMwTimeoutTarget {
  explicit TTarget1(int minutes) : Minutes(minutes) {}
  int GetTimeoutMinutes() override { return Minutes; }
  void DoTimeout() override {
    Fired.Set();
    throw Exception("nobody catches it");
  }
  int Minutes;
  TEvent Fired;
};

TEST(TimeoutMonitor, FiresInTimeAndNeverAfterItsEnd) {
  TTarget1 now(0), later(1);
  {
    TTimeoutMonitorThread monitor(now), other(later);
    EXPECT_TRUE(now.Fired.Wait(5000));
  }
  EXPECT_FALSE(later.Fired.IsSet());
}

}  // namespace
}  // namespace Brantex
