#pragma once
#include <unistd.h>

#include <utility>

namespace Brantex {

// An open file, pipe or other descriptor of the system, closed with the object.
class TFileHandle {
 public:
  TFileHandle() = default;
  explicit TFileHandle(int handle) : FHandle(handle) {}
  TFileHandle(TFileHandle&& other) noexcept : FHandle(std::exchange(other.FHandle, -1)) {}
  TFileHandle& operator=(TFileHandle&& other) noexcept { return std::swap(FHandle, other.FHandle), *this; }
  ~TFileHandle() { Close(); }
  void Close() {
    if (FHandle >= 0) close(std::exchange(FHandle, -1));
  }
  int Get() const { return FHandle; }
  int Release() { return std::exchange(FHandle, -1); }  // somebody else closes it
  bool IsOpen() const { return FHandle >= 0; }

 private:
  int FHandle = -1;
};

}  // namespace Brantex
