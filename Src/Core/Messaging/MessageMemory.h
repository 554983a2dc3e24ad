#pragma once
#include <cstddef>
#include <new>

#include "Platform/BusyLocks.h"

namespace Brantex {

// Memory for messages, as an allocator. Each thread keeps that of its spent messages for its next ones. What a message is written to was last read by
// other threads, and to get it back takes as long as to build the message: so the memory of the next one is asked for ahead.
template <class T>
class TMessageMemory {
 public:
  using value_type = T;
  TMessageMemory() = default;
  template <class U>
  TMessageMemory(const TMessageMemory<U>&) {}
  template <class U>
  bool operator==(const TMessageMemory<U>&) const {
    return true;
  }

  T* allocate(size_t) {
    TSpare& spare = tSpare;
    if (!spare.First) return static_cast<T*>(::operator new(sizeof(T)));
    TBlock* block = spare.First;
    spare.First = block->Next;
    --spare.Count;
    for (size_t at = 0; spare.First && at < sizeof(T); at += kLine) PrepareWrite(reinterpret_cast<char*>(spare.First) + at);
    return reinterpret_cast<T*>(block);
  }

  void deallocate(T* memory, size_t) {
    TSpare& spare = tSpare;
    if (spare.Count == kMost) return ::operator delete(memory);
    [[maybe_unused]] thread_local const TCleaner cleaner;  // from now on
    spare.First = new (memory) TBlock{spare.First};
    ++spare.Count;
  }

 private:
  static constexpr size_t kLine = 64, kMost = 500;
  struct TBlock {
    TBlock* Next;
  };
  struct TSpare {
    TBlock* First = nullptr;
    size_t Count = 0;
  };
  struct TCleaner {
    ~TCleaner() {
      while (TBlock* block = tSpare.First) {
        tSpare.First = block->Next;
        ::operator delete(block);
      }
      tSpare.Count = kMost;  // the thread ends: it keeps no more
    }
  };
  static inline constinit thread_local TSpare tSpare;
};

}  // namespace Brantex
