#pragma once
#include <sys/types.h>

#include <string>
#include <string_view>

#include "Platform/FileHandle.h"

namespace Brantex {

// Keeps other processes, and other objects in this one, away from a file while it is read and written back. It locks the file's name, not the file,
// so that the file can be replaced meanwhile; the end of a process frees what it held. Only who may write the file can hold its lock: others find it
// whole at any time and need none. Where no lock can be made, the file itself is locked: it may then be replaced once, at the end. For one thread.
class TFileMutex {
 public:
  enum TUse { ToChange, ToRead };  // the latter locks only what somebody might write over, not put a new file in its place

  TFileMutex() = default;
  // Holds the lock at once.
  explicit TFileMutex(std::string_view fileName, int timeOut = 40000) : TimeOut(timeOut) { Acquire(fileName); }
  TFileMutex(std::string_view fileName, TUse use) { Acquire(fileName, use); }
  ~TFileMutex() { Release(); }
  TFileMutex(const TFileMutex&) = delete;
  TFileMutex& operator=(const TFileMutex&) = delete;

  void Acquire(std::string_view fileName, TUse use = ToChange);  // raises when the time is over
  void Release();

  int TimeOut = 40000;  // milliseconds

 private:
  TFileHandle FHandle;
  std::string FLock;  // the lock's own file
};

// What the locks of all users of the machine have in common: they lie in one folder, where everybody may make files and nobody can remove another's.
namespace SharedLocks {
std::string PathOf(std::string_view name);
// Makes the file as one that is locked from its first moment. Not open when it can't be made (EEXIST: there is one).
TFileHandle Make(const std::string& path, mode_t mode, uid_t user = uid_t(-1), gid_t group = gid_t(-1));
}  // namespace SharedLocks

}  // namespace Brantex
