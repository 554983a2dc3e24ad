#pragma once
#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <thread>

#include "Platform/Exception.h"

// Three rules keep the program free of deadlocks: the host's thread never blocks except in a wait that pumps; no lock of ours is held over a
// virtual call, a script, a post to a channel or a join; every wait ends on a stop.
namespace Brantex {

constexpr int kForever = -1;

// A signal over an eventfd, so that one poll can wait for it together with children, pipes and time limits.
class TEvent {
 public:
  enum TKind { AutoReset, ManualReset };
  explicit TEvent(TKind kind = AutoReset, bool set = false);
  TEvent(const TEvent&) = delete;
  TEvent& operator=(const TEvent&) = delete;
  ~TEvent();

  void Set();
  void Reset();
  bool IsSet() const;
  // True when the event was set within the time; an auto-reset event is taken by the one waiter that sees it.
  bool Wait(int milliseconds = kForever);
  // As above; false also when a stop is requested.
  bool Wait(const std::stop_token& stop, int milliseconds = kForever);
  // Readable while the event is set. A caller that polls it calls Wait(0) to take an auto-reset event.
  int Handle() const { return FHandle; }

 private:
  bool Take();
  int FHandle;
  TKind FKind;
};

// First in, first out. Pop returns nothing when a stop is requested, the time is over, or the queue is closed and empty.
template <class T>
class TMessageQueue {
 public:
  void Push(T item) {
    {
      std::lock_guard lock(FLock);
      if (FClosed) return;
      FItems.push_back(std::move(item));
      FIsReady = true;
    }
    FChanged.notify_one();
  }
  std::optional<T> Pop(const std::stop_token& stop = {}, int milliseconds = kForever) {
    if (milliseconds == kForever) WaitAwake();
    const std::stop_callback wake(stop, [this] {
      { std::lock_guard lock(FLock); }  // whoever has just seen that there was no stop is asleep now
      FChanged.notify_all();
    });
    std::unique_lock lock(FLock);
    auto ready = [&] { return FIsReady || stop.stop_requested(); };
    if (milliseconds == kForever) FChanged.wait(lock, ready);
    else FChanged.wait_for(lock, std::chrono::milliseconds(milliseconds), ready);
    if (FItems.empty()) return {};
    T item = std::move(FItems.front());
    FItems.pop_front();
    FIsReady = FClosed || !FItems.empty();
    return item;
  }
  void Clear() {
    std::lock_guard lock(FLock);
    FItems.clear();
    FIsReady = FClosed;
  }
  void Close() {
    {
      std::lock_guard lock(FLock);
      FIsReady = FClosed = true;
    }
    FChanged.notify_all();
  }
  size_t Count() const {
    std::lock_guard lock(FLock);
    return FItems.size();
  }

 private:
  // A script and its run answer each other within microseconds. To fall asleep and be woken would take longer than to let others go first.
  void WaitAwake() const {
    const auto end = std::chrono::steady_clock::now() + std::chrono::microseconds(50);
    while (!FIsReady && std::chrono::steady_clock::now() < end) std::this_thread::yield();
  }

  mutable std::mutex FLock;
  std::condition_variable FChanged;
  std::deque<T> FItems;
  bool FClosed = false;
  std::atomic<bool> FIsReady = false;  // there are items, or none will come
};

struct EMainThreadClosed : Exception {
  using Exception::Exception;
};

// Runs calls on the host's thread while the host pumps. The thread that called Adopt is the host's.
namespace MainThread {
void Adopt();
bool IsCurrent();
// Runs the function on the host's thread and returns after it; its exception reaches the caller. Inline on the host's own thread and where no thread was adopted.
// Raises EMainThreadClosed once the host has stopped pumping.
void Invoke(const std::function<void()>& call);
void Post(std::function<void()> call);  // returns at once
// Runs what waits in the queue; with a time it waits for the first call at most so long. True when something ran.
bool Pump(int milliseconds = 0);
// Pumps until the condition holds or the time is over; the only way in which the host's thread may block.
bool WaitFor(const std::function<bool()>& condition, int milliseconds = kForever);
void Wake();   // makes a WaitFor look at its condition again
void Close();  // pending and later calls fail instead of hanging
void Open();
}  // namespace MainThread

// Process-wide locks by name, without regard to case; recursive for the thread that holds one.
namespace NamedLocks {
bool Acquire(const std::string& name, const std::stop_token& stop = {}, int milliseconds = kForever);  // false: stopped or time over
void Release(const std::string& name);  // ignored on a thread that does not hold it
class TGuard {
 public:
  explicit TGuard(std::string name) : FName(std::move(name)) { Acquire(FName); }
  ~TGuard() { Release(FName); }
  TGuard(const TGuard&) = delete;
  TGuard& operator=(const TGuard&) = delete;

 private:
  std::string FName;
};
}  // namespace NamedLocks

// Runs a function when the scope is left, however it is left.
template <class F>
class TFinally {
 public:
  explicit TFinally(F f) : FAction(std::move(f)) {}
  ~TFinally() { FAction(); }
  TFinally(const TFinally&) = delete;
  TFinally& operator=(const TFinally&) = delete;

 private:
  F FAction;
};

// Name shown by debuggers and process lists.
void SetThreadName(const char* name);

}  // namespace Brantex
