#include "PlugIns/FileAndMiscPackage/LockedFile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include "Core/Utils/FileMutex.h"
#include "Core/Utils/Hash.h"

namespace Brantex {

TLockedFile::TLockedFile(std::string path, bool canCreate, bool deleteOnUnlock, TFileHandle folder)
    : CanCreate(canCreate), FPath(std::move(path)), FDeleteOnUnlock(deleteOnUnlock), FFolder(std::move(folder)) {}

TLockedFile::~TLockedFile() {
  if (FFile.IsOpen() && FDeleteOnUnlock) unlinkat(Folder(), FPath.c_str(), 0);  // while it is locked, so that nobody else's goes
}

int TLockedFile::Folder() const { return FFolder.IsOpen() ? FFolder.Get() : AT_FDCWD; }

TFileHandle TLockedFile::Open() const {
  constexpr int kFlags = O_RDWR | O_CLOEXEC | O_NOCTTY | O_NONBLOCK;
  const int noLinks = FFolder.IsOpen() ? O_NOFOLLOW : 0;  // in a folder that others write too
  for (;;) {
    // In a shared folder the system refuses O_CREAT for another user's file, even when the file is there.
    TFileHandle file(openat(Folder(), FPath.c_str(), kFlags | noLinks));
    if (file.IsOpen()) return file;
    if (errno != ENOENT || !CanCreate) throw EOSError(errno);
    file = TFileHandle(openat(Folder(), FPath.c_str(), kFlags | O_CREAT | O_EXCL, 0666));
    if (file.IsOpen()) return file;
    if (errno != EEXIST) throw EOSError(errno);
  }
}

bool TLockedFile::TryLock() {
  TFileHandle file = Open();
  if (flock(file.Get(), LOCK_EX | LOCK_NB) != 0) {
    if (errno == EWOULDBLOCK) return false;
    throw EOSError(errno);
  }
  // The last holder may have deleted it between the two calls; then the name is somebody else's.
  struct stat locked {
  }, named{};
  if (fstat(file.Get(), &locked) != 0 || fstatat(Folder(), FPath.c_str(), &named, 0) != 0) return false;
  if (locked.st_ino != named.st_ino || locked.st_dev != named.st_dev) return false;
  FFile = std::move(file);
  return true;
}

// ---- Global mutex: a file with a mark in it while it is held ---------------------------------------------------------------------------

namespace {

std::mutex HeldLock;
std::map<std::string, std::pair<std::thread::id, std::weak_ptr<TGlobalMutex>>> Held;

}  // namespace

TGlobalMutex::TGlobalMutex(const std::string& name, bool canCreate)
    : FName(name), FFile("mutex-" + THash::GetHashString(name, TFileHashAlgorithm::SHA256), canCreate, true, OpenLockFolder()) {}

TGlobalMutex::~TGlobalMutex() {
  if (FFile.Handle() >= 0 && ftruncate(FFile.Handle(), 0) != 0) return;  // another user's file may stay
}

std::shared_ptr<TGlobalMutex> TGlobalMutex::OfThisThread(const std::string& name) {
  std::lock_guard lock(HeldLock);
  auto held = Held.find(name);
  return held != Held.end() && held->second.first == std::this_thread::get_id() ? held->second.second.lock() : nullptr;
}

bool TGlobalMutex::TryLock() {
  if (!FFile.TryLock()) {
    FFile.CanCreate = true;  // it does exist; its holder takes it away when he is done
    return false;
  }
  fchmod(FFile.Handle(), 0666);  // whatever this process's mask says, other users share it
  struct stat info {};
  FWasAbandoned = fstat(FFile.Handle(), &info) == 0 && info.st_size > 0;
  if (pwrite(FFile.Handle(), "1", 1, 0) != 1) throw EOSError(errno);
  std::lock_guard lock(HeldLock);
  Held[FName] = {std::this_thread::get_id(), weak_from_this()};
  return true;
}

}  // namespace Brantex
