#include "Core/Utils/FileMutex.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include "Core/Utils/Hash.h"
#include "Core/Utils/Path.h"
#include "Platform/Environment.h"
#include "Platform/StopScope.h"

namespace Brantex {
namespace {

[[noreturn]] void Fail(int error) { throw EOSError("Cannot Create Mutex : " + SystemMessage(error), error); }

// Everybody can list the folder of the locks, but not every folder of a file; a name may even hold a password.
std::string LockName(std::string_view fileName) {
  return "file-" + THash::GetHashString(TPathUtils::ExpandRelativePath(fileName), TFileHashAlgorithm::SHA256);
}

TFileHandle OpenLock(const std::string& name) {
  const TFileHandle lockFolder = OpenLockFolder();
  const int folder = lockFolder.Get();
  for (;;) {
    // The system may refuse O_CREAT on another user's file in a shared folder, even when the file is there.
    TFileHandle lock(openat(folder, name.c_str(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC));
    if (lock.IsOpen()) return lock;
    if (errno != ENOENT) Fail(errno);
    lock = TFileHandle(openat(folder, name.c_str(), O_RDONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0444));
    if (lock.IsOpen()) fchmod(lock.Get(), 0444);
    if (lock.IsOpen()) return lock;
    if (errno != EEXIST) Fail(errno);
  }
}

}  // namespace

TFileHandle OpenLockFolder() {
  std::string folder = Environment::Get("CORVANE_LOCKS");
  if (folder.empty()) folder = "/tmp/corvane-locks";
  if (mkdir(folder.c_str(), 0700) == 0) chmod(folder.c_str(), 01777);
  TFileHandle handle(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
  if (!handle.IsOpen()) Fail(errno);
  return handle;
}

void TFileMutex::Acquire(std::string_view fileName) {
  Release();
  FHandle = OpenLock(LockName(fileName));
  auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(TimeOut);
  for (int pause = 1; flock(FHandle.Get(), LOCK_EX | LOCK_NB) != 0; pause = std::min(pause * 2, 50)) {
    int error = errno;
    if (error == EINTR) continue;
    const bool isStopped = TStopScope::Current().stop_requested();
    if (error == EWOULDBLOCK && !isStopped && std::chrono::steady_clock::now() < end) {
      std::this_thread::sleep_for(std::chrono::milliseconds(pause));
      continue;
    }
    Release();
    if (error != EWOULDBLOCK) throw EOSError(error);
    if (isStopped) throw EStopped("Stopped while waiting for the lock on file " + std::string(fileName));
    throw Exception("Timed out waiting " + std::to_string(TimeOut) + "ms for lock on file " + std::string(fileName));
  }
}

void TFileMutex::Release() {
  if (FHandle.IsOpen()) flock(FHandle.Get(), LOCK_UN);  // a child that a script forked meanwhile holds the same open file
  FHandle.Close();
}

}  // namespace Brantex
