#pragma once
#include <string>
#include <string_view>

#include "Platform/FileHandle.h"

namespace Brantex {

// Keeps other processes, and other objects in this one, away from a file while it is read and written back. It locks the file's name, not the file,
// so that the file can be replaced meanwhile; the end of a process frees what it held. For one thread.
class TFileMutex {
 public:
  TFileMutex() = default;
  // Holds the lock at once.
  explicit TFileMutex(std::string_view fileName, int timeOut = 40000) : TimeOut(timeOut) { Acquire(fileName); }
  ~TFileMutex() { Release(); }
  TFileMutex(const TFileMutex&) = delete;
  TFileMutex& operator=(const TFileMutex&) = delete;

  void Acquire(std::string_view fileName);  // raises when the time is over
  void Release();

  int TimeOut = 40000;  // milliseconds

 private:
  TFileHandle FHandle;
};

// The folder of the locks that all users of the machine share; nobody can remove another's. Raises EOSError.
TFileHandle OpenLockFolder();

}  // namespace Brantex
