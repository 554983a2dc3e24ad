#pragma once
#include <cstddef>
#include <string>

namespace Brantex {

constexpr size_t kLargeFile = 1'000'000;  // for one of this size both are worth it: the objects made of a text take many times as much

// For a process that is about to make very many small objects, some `bytes` in all, and that leaves when its work is done. Their memory comes in large
// pages, since the first touch of each small one takes longer than making what lies there; what is freed later stays with the process.
void PrepareMemory(size_t bytes);

// For a process whose steps take and free memory again and again: up to 32 MB stay with it, since the system asks time for each piece that comes and goes.
void KeepFreedMemory();

// Room for a text. A long one gets large pages, too.
void ReserveText(std::string& text, size_t size);

// For a process that has freed very many small objects and goes on.
void ReturnFreeMemory();

}  // namespace Brantex
