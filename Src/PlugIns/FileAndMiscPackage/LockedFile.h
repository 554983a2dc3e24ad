#pragma once
#include <memory>
#include <string>

#include "Platform/FileHandle.h"

namespace Brantex {

// A file that one holder at a time keeps locked, in any process: by this class or by others that lock it with flock. Given back with the
// object, or with the process.
class TLockedFile {
 public:
  enum TPlace { Own, Shared };  // a shared one lies in the folder of all users' locks
  TLockedFile(std::string path, bool canCreate, bool deleteOnUnlock, TPlace place = Own);
  ~TLockedFile();
  TLockedFile(const TLockedFile&) = delete;
  TLockedFile& operator=(const TLockedFile&) = delete;

  bool TryLock();  // false while somebody else holds it; raises EOSError for a file that can't be opened
  int Handle() const { return FFile.Get(); }
  bool CanCreate;

 private:
  TFileHandle Open() const;
  TFileHandle OpenShared() const;

  const std::string FPath;
  const bool FDeleteOnUnlock;
  const TPlace FPlace;
  TFileHandle FFile;  // open while it is locked
};

// A lock by name, shared by all programs of the machine. It exists while somebody holds it. Made as a shared object.
class TGlobalMutex : public std::enable_shared_from_this<TGlobalMutex> {
 public:
  TGlobalMutex(const std::string& name, bool canCreate);
  ~TGlobalMutex();
  // The one of this name that this thread holds: having it again does as well as a lock. None when it holds none.
  static std::shared_ptr<TGlobalMutex> OfThisThread(const std::string& name);
  bool TryLock();                                      // as TLockedFile
  bool WasAbandoned() const { return FWasAbandoned; }  // the last holder ended without giving it back

 private:
  const std::string FName;
  TLockedFile FFile;
  bool FWasAbandoned = false;
};

}  // namespace Brantex
