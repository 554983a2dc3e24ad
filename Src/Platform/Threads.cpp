/*
 * Provides the means by which threads wait for each other: events over an eventfd, a queue of
 * calls for the host's thread, and locks by name. Invoke and Post queue a call under the state's
 * lock, and Pump or WaitFor takes it out and runs it with that lock released. Invoke then waits on
 * a result of its own, which is completed either by the call or by Close. Named locks share one
 * mutex and one condition, and their entries are removed on the last release when nobody waits.
 */
#include "Platform/Threads.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <atomic>

#include "Platform/BusyLocks.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

using TClock = std::chrono::steady_clock;

int Remaining(TClock::time_point end, int milliseconds) {
  if (milliseconds == kForever) return -1;
  // Rounded up, since 0.4 ms cut down to 0 would end the wait too early.
  auto left = std::chrono::ceil<std::chrono::milliseconds>(end - TClock::now()).count();
  return left > 0 ? int(left) : 0;
}

}  // namespace

// The counter of the eventfd is the state: above 0 means set. Non-blocking, so that a read of an
// unset event fails at once instead of hanging in Reset or Take.
TEvent::TEvent(TKind kind, bool set) : FHandle(eventfd(set, EFD_CLOEXEC | EFD_NONBLOCK)), FKind(kind) {
  if (FHandle < 0) throw Exception("No event could be made: too many open files");
}

TEvent::~TEvent() { close(FHandle); }

// Several calls before a read add up in the counter, but one read clears it, so they count as a
// single signal.
void TEvent::Set() {
  uint64_t one = 1;
  while (write(FHandle, &one, sizeof one) < 0 && errno == EINTR) {
  }
}

void TEvent::Reset() {
  uint64_t value;
  while (read(FHandle, &value, sizeof value) < 0 && errno == EINTR) {
  }
}

bool TEvent::IsSet() const {
  pollfd p{FHandle, POLLIN, 0};
  return poll(&p, 1, 0) > 0;
}

// The read fetches and clears the counter in one step, so of several waiters on an auto-reset
// event just one succeeds.
bool TEvent::Take() {
  if (FKind == ManualReset) return IsSet();
  uint64_t value;
  return read(FHandle, &value, sizeof value) > 0;
}

bool TEvent::Wait(int milliseconds) {
  auto end = TClock::now() + std::chrono::milliseconds(std::max(milliseconds, 0));
  // Being woken is no proof of success, as another waiter may have taken the event first. Each
  // round tries again with the time that is left.
  while (true) {
    if (Take()) return true;
    int left = Remaining(end, milliseconds);
    if (left == 0) return false;
    pollfd p{FHandle, POLLIN, 0};
    poll(&p, 1, left);
  }
}

bool TEvent::Wait(const std::stop_token& stop, int milliseconds) {
  if (!stop.stop_possible()) return Wait(milliseconds);
  // Must be declared before the callback: destruction runs in reverse, so the callback is gone
  // before the handle it writes to is closed.
  TEvent stopped(ManualReset);
  std::stop_callback callback(stop, [&] { stopped.Set(); });
  auto end = TClock::now() + std::chrono::milliseconds(std::max(milliseconds, 0));
  while (true) {
    // Looked at before the event, so a stop wins when both have happened, and the event is left
    // untaken.
    if (stop.stop_requested()) return false;
    if (Take()) return true;
    int left = Remaining(end, milliseconds);
    if (left == 0) return false;
    pollfd p[2] = {{FHandle, POLLIN, 0}, {stopped.Handle(), POLLIN, 0}};
    poll(p, 2, left);
  }
}

namespace MainThread {
namespace {

struct TCall {
  std::function<void()> Run;
  std::function<void()> Drop;  // told when the call will never run
};
struct TState {
  std::mutex Lock;
  std::condition_variable Changed;
  std::deque<TCall> Calls;
  std::thread::id Owner;
  bool Closed = false;
  bool Woken = false;
};
TState& State() {
  static auto* state = new TState;  // outlives every thread
  return *state;
}

// Waits for a call or a wake-up, then runs all that is queued.
bool RunQueued(TClock::time_point end, int milliseconds) {
  TState& s = State();
  std::unique_lock lock(s.Lock);
  auto ready = [&] { return !s.Calls.empty() || s.Woken; };
  if (milliseconds == kForever) s.Changed.wait(lock, ready);
  else s.Changed.wait_until(lock, end, ready);
  s.Woken = false;
  bool ran = false;
  while (!s.Calls.empty()) {
    TCall call = std::move(s.Calls.front());
    s.Calls.pop_front();
    // Released during the call, which may itself post or pump. Calls added meanwhile are run by
    // this same loop.
    lock.unlock();
    call.Run();
    ran = true;
    lock.lock();
  }
  return ran;
}

}  // namespace

void Adopt() {
  std::lock_guard lock(State().Lock);
  State().Owner = std::this_thread::get_id();
}

bool IsCurrent() {
  std::lock_guard lock(State().Lock);
  return State().Owner == std::this_thread::get_id();
}

void Invoke(const std::function<void()>& call) {
  bool inlineCall;
  {
    std::lock_guard lock(State().Lock);
    // An empty id means that no thread was adopted, so nobody might ever pump and the call runs
    // here.
    inlineCall = State().Owner == std::this_thread::get_id() || State().Owner == std::thread::id();
  }
  if (inlineCall) return call();
  struct TResult {
    std::mutex Lock;
    std::condition_variable Done;
    bool Finished = false;
    std::exception_ptr Error;
  };
  // Shared by the waiter and the queued call: the waiter may return while the other thread is
  // still leaving `finish`, and the mutex must outlive both.
  auto result = std::make_shared<TResult>();
  auto finish = [result](std::exception_ptr error) {
    std::lock_guard lock(result->Lock);
    result->Error = error;
    result->Finished = true;
    result->Done.notify_all();
  };
  auto closed = std::make_exception_ptr(EMainThreadClosed("The host's thread takes no more calls"));
  {
    TState& s = State();
    std::lock_guard lock(s.Lock);
    // Checked under the same lock as the push. A call is thus either refused or in the queue that
    // Close empties, and its caller cannot be left waiting.
    if (s.Closed) std::rethrow_exception(closed);
    s.Calls.push_back({[call, finish] {
                         try {
                           call();
                           finish(nullptr);
                         } catch (...) {
                           finish(std::current_exception());
                         }
                       },
                       [finish, closed] { finish(closed); }});
    s.Changed.notify_all();
  }
  std::unique_lock lock(result->Lock);
  result->Done.wait(lock, [&] { return result->Finished; });
  if (result->Error) std::rethrow_exception(result->Error);
}

// Dropped silently after Close, since nobody waits for a result; for the same reason its Drop does
// nothing.
void Post(std::function<void()> call) {
  TState& s = State();
  std::lock_guard lock(s.Lock);
  if (s.Closed) return;
  s.Calls.push_back({std::move(call), [] {}});
  s.Changed.notify_all();
}

bool Pump(int milliseconds) { return RunQueued(TClock::now() + std::chrono::milliseconds(std::max(milliseconds, 0)), milliseconds); }

bool WaitFor(const std::function<bool()>& condition, int milliseconds) {
  auto end = TClock::now() + std::chrono::milliseconds(std::max(milliseconds, 0));
  while (!condition()) {
    // One last look, as the condition may have come true just as the time ran out.
    if (milliseconds != kForever && TClock::now() >= end) return condition();
    RunQueued(end, milliseconds);
  }
  return true;
}

void Wake() {
  TState& s = State();
  std::lock_guard lock(s.Lock);
  // Kept as a flag, so a Wake between a look at the condition and the wait that follows is not
  // lost: RunQueued finds it set and returns at once.
  s.Woken = true;
  s.Changed.notify_all();
}

void Close() {
  TState& s = State();
  std::deque<TCall> dropped;
  {
    std::lock_guard lock(s.Lock);
    s.Closed = true;
    dropped.swap(s.Calls);
  }
  // Run outside the lock, because each Drop takes the lock of its own result and wakes the thread
  // in Invoke.
  for (auto& call : dropped) call.Drop();
}

void Open() {
  std::lock_guard lock(State().Lock);
  State().Closed = false;
}

}  // namespace MainThread

namespace NamedLocks {
namespace {

struct TLock {
  std::thread::id Owner;
  int Depth = 0;
  int Waiting = 0;
};
struct TState {
  std::mutex Lock;
  // The _any kind is needed for waits that take a stop token.
  std::condition_variable_any Released;
  std::map<std::string, TLock, Text::LessNoCase> Locks;
};
TState& State() {
  static auto* state = new TState;
  return *state;
}

}  // namespace

bool Acquire(const std::string& name, const std::stop_token& stop, int milliseconds) {
  TState& s = State();
  std::unique_lock guard = LockSoon(s.Lock);
  // Creates the entry if there is none. A map does not move its elements, so the reference stays
  // good while other names come and go.
  TLock& lock = s.Locks[name];
  if (lock.Depth > 0 && lock.Owner == std::this_thread::get_id()) return ++lock.Depth, true;
  // Keeps Release from erasing the entry while this thread waits with the mutex released.
  ++lock.Waiting;
  auto free = [&] { return lock.Depth == 0; };
  // A free lock is taken even when a stop has already been requested; the token matters only for a
  // wait.
  bool taken = free()                     ? true
               : milliseconds == kForever ? s.Released.wait(guard, stop, free)
                                          : s.Released.wait_for(guard, stop, std::chrono::milliseconds(milliseconds), free);
  --lock.Waiting;
  if (taken) {
    lock.Owner = std::this_thread::get_id();
    lock.Depth = 1;
  } else if (lock.Depth == 0 && lock.Waiting == 0) {
    s.Locks.erase(name);
  }
  return taken;
}

void Release(const std::string& name) {
  TState& s = State();
  const auto guard = LockSoon(s.Lock);
  auto it = s.Locks.find(name);
  if (it == s.Locks.end() || it->second.Owner != std::this_thread::get_id() || it->second.Depth == 0) return;
  // Each Acquire needs its own Release: two of each take Depth through 1, 2, 1 and 0, and only the
  // last frees the lock.
  if (--it->second.Depth > 0) return;
  it->second.Owner = {};
  if (it->second.Waiting == 0) s.Locks.erase(it);
  else s.Released.notify_all();
}

}  // namespace NamedLocks

// Names the calling thread only; Linux cuts the name after 15 bytes.
void SetThreadName(const char* name) { prctl(PR_SET_NAME, name); }

}  // namespace Brantex
