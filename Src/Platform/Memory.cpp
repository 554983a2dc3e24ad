#include "Platform/Memory.h"

#include <malloc.h>
#include <sys/mman.h>

#include <cstdint>
#include <cstdlib>

namespace Brantex {

void PrepareMemory(size_t bytes) {
  mallopt(M_TRIM_THRESHOLD, -1);
  mallopt(M_MMAP_MAX, 0);  // the block is to become the free end of the heap
  char* const block = static_cast<char*>(std::malloc(bytes));
  mallopt(M_MMAP_MAX, 65536);
  mallopt(M_MMAP_THRESHOLD, 32 << 20);  // where it would get to by itself, had nobody touched these settings
  if (!block) return;
  constexpr uintptr_t kPage = 2 << 20;
  char* const first = block + (kPage - reinterpret_cast<uintptr_t>(block) % kPage);
  if (first < block + bytes) madvise(first, size_t(block + bytes - first), MADV_HUGEPAGE);
  std::free(block);
}

void ReturnFreeMemory() { malloc_trim(0); }

}  // namespace Brantex
