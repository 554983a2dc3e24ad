#pragma once
#include <array>
#include <atomic>
#include <chrono>
#include <mutex>
#include <thread>

// Locks for what many threads need all the time, each for a moment only.
namespace Brantex {

inline void PauseProcessor() {
#ifdef __x86_64__
  __builtin_ia32_pause();
#endif
}

// Gets memory that other threads have read ready to be written, while this one does something else.
inline void PrepareWrite(const void* memory) {
#ifdef __x86_64__
  asm volatile("prefetchw %0" : : "m"(*static_cast<const char*>(memory)));  // the compiler's own way only prepares it for reading
#else
  __builtin_prefetch(memory, 1);
#endif
}

// For a few instructions that never wait, such as a copy of a text. It costs half as much as a mutex.
class TMomentLock {
 public:
  bool try_lock() { return !FTaken.exchange(true, std::memory_order_acquire); }
  void lock() {
    constexpr int kTries = 100;
    for (int tries = 0; !try_lock(); ++tries) {
      if (tries < kTries) PauseProcessor();
      else std::this_thread::sleep_for(std::chrono::microseconds(50));  // whoever holds it has lost its processor
    }
  }
  void unlock() { FTaken.store(false, std::memory_order_release); }

 private:
  std::atomic<bool> FTaken = false;
};

// For what hardly ever changes: `std::shared_lock` to read, `std::lock_guard` to change. Readers don't write to the same memory, so that any number
// of them run at full speed side by side. A reader must not take the lock once more, nor hold it over anything that waits.
class TReadersLock {
 public:
  void lock_shared() { Own().lock(); }
  void unlock_shared() { Own().unlock(); }
  void lock() {
    for (TPlace& place : FPlaces) place.Lock.lock();
  }
  void unlock() {
    for (TPlace& place : FPlaces) place.Lock.unlock();
  }

 private:
  static constexpr size_t kPlaces = 16;
  struct alignas(64) TPlace {
    TMomentLock Lock;
  };
  TMomentLock& Own() {
    static std::atomic<size_t> threads = 0;
    static constinit thread_local size_t number = 0;
    if (number == 0) number = ++threads;
    return FPlaces[number % kPlaces].Lock;
  }
  std::array<TPlace, kPlaces> FPlaces;
};

// Takes a lock that is never held for long: to fall asleep and be woken would cost both sides more than to try again.
template <class T>
std::unique_lock<T> LockSoon(T& mutex) {
  constexpr int kTries = 100;
  for (int i = 0; i < kTries; ++i) {
    if (mutex.try_lock()) return std::unique_lock(mutex, std::adopt_lock);
    PauseProcessor();
  }
  return std::unique_lock(mutex);
}

}  // namespace Brantex
