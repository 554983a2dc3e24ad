#include "Platform/Memory.h"

#include <malloc.h>
#include <sys/mman.h>

#include <cstdint>
#include <cstdlib>

namespace Brantex {
namespace {

constexpr uintptr_t kPage = 2 << 20;
// Larger blocks go back to the system at once. The limit would get here by itself, had nobody touched these settings.
constexpr int kMostKept = 32 << 20;

void UseLargePages(char* begin, char* end) {
  char* const first = begin + (kPage - reinterpret_cast<uintptr_t>(begin) % kPage);
  if (first < end) madvise(first, size_t(end - first), MADV_HUGEPAGE);
}

}  // namespace

void PrepareMemory(size_t bytes) {
  mallopt(M_TRIM_THRESHOLD, -1);
  mallopt(M_MMAP_MAX, 0);  // the block is to become the free end of the heap
  char* const block = static_cast<char*>(std::malloc(bytes));
  mallopt(M_MMAP_MAX, 65536);
  mallopt(M_MMAP_THRESHOLD, kMostKept);
  if (!block) return;
  UseLargePages(block, block + bytes);
  std::free(block);
}

void KeepFreedMemory() {
  mallopt(M_TRIM_THRESHOLD, kMostKept);
  mallopt(M_MMAP_THRESHOLD, kMostKept);
}

void ReserveText(std::string& text, size_t size) {
  text.reserve(size);
  if (size > 2 * kPage) UseLargePages(text.data(), text.data() + size);
}

void ReturnFreeMemory() { malloc_trim(0); }

}  // namespace Brantex
