/*
 * Checks how threads wake, call and exclude one another through an event, calls handed to the main
 * thread and locks known by name. Each test starts a jthread, which joins when it leaves scope, so
 * the locals its lambda uses are declared before it.
 */
#include "Platform/Threads.h"

namespace Brantex {
namespace {

using namespace std::chrono_literals;

TEST(Event, AutoResetWakesOneWaiterAndAStopEndsEveryWait) {
  TEvent event;
  EXPECT_FALSE(event.Wait(0));
  event.Set();
  EXPECT_TRUE(event.Wait(0));
  EXPECT_FALSE(event.Wait(0));
  // Leaving the scope requests a stop and then joins, so the test ends only if the token ends this
  // wait.
  std::jthread waiter([&](std::stop_token stop) { EXPECT_FALSE(event.Wait(stop)); });
  std::this_thread::sleep_for(5ms);
}

TEST(MainThread, RunsCallsOfOtherThreadsWhileTheHostPumps) {
  MainThread::Adopt();
  MainThread::Open();
  std::atomic<bool> done = false;
  std::thread::id ran;
  std::jthread worker([&] {
    MainThread::Invoke([&] { ran = std::this_thread::get_id(); });
    EXPECT_THROW(MainThread::Invoke([] { throw EConvertError("x"); }), EConvertError);
    done = true;
    MainThread::Wake();
  });
  EXPECT_TRUE(MainThread::WaitFor([&] { return done.load(); }, 5000));
  EXPECT_EQ(ran, std::this_thread::get_id());
}

TEST(MainThread, ClosingFailsWaitingCallsInsteadOfHanging) {
  MainThread::Adopt();
  MainThread::Open();
  std::atomic<int> failed = 0;
  std::jthread worker([&] {
    for (int i = 0; i < 2; ++i) {
      try {
        MainThread::Invoke([] {});
      } catch (const EMainThreadClosed&) {
        ++failed;
      }
    }
  });
  // Nothing pumps here, so a call made before Close can only wait until Close fails it.
  std::this_thread::sleep_for(20ms);
  MainThread::Close();
  worker.join();
  EXPECT_EQ(failed, 2);
  MainThread::Open();
}

TEST(NamedLocks, AreRecursiveForTheirOwnerAndShutOthersOut) {
  NamedLocks::Acquire("A");
  NamedLocks::Acquire("a");
  std::atomic<bool> taken = false;
  TEvent refused;
  std::jthread other([&] {
    EXPECT_FALSE(NamedLocks::Acquire("A", {}, 5));
    NamedLocks::Release("A");  // not the owner: no effect
    refused.Set();
    NamedLocks::TGuard guard("A");
    taken = true;
  });
  // Otherwise the releases below could let the timed Acquire succeed.
  refused.Wait();
  NamedLocks::Release("A");
  std::this_thread::sleep_for(5ms);
  // "A" and "a" count as one lock taken twice, so one release still leaves it held.
  EXPECT_FALSE(taken);
  NamedLocks::Release("A");
  other.join();
  EXPECT_TRUE(taken);
}

}  // namespace
}  // namespace Brantex
