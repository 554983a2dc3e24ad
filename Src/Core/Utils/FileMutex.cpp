#include "Core/Utils/FileMutex.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include "Core/Utils/Hash.h"
#include "Core/Utils/Path.h"
#include "Platform/Environment.h"
#include "Platform/StopScope.h"

namespace Brantex {
namespace {

enum class TTaken { Yes, No, CannotSay };

bool IsForAll(const struct stat& folder) { return (folder.st_mode & S_IWOTH) && (folder.st_mode & S_ISVTX); }

// Whether two names, or a name and an open file, mean one file.
bool IsSame(const struct stat& a, const struct stat& b) { return a.st_ino == b.st_ino && a.st_dev == b.st_dev; }

// A file whose readers and writers take turns.
class TGuardedFile {
 public:
  explicit TGuardedFile(std::string_view fileName) {
    const std::filesystem::path path = TPathUtils::ExpandRelativePath(fileName);
    std::error_code error;
    const std::filesystem::path folder = std::filesystem::canonical(path.parent_path(), error);
    if (error || stat(folder.c_str(), &FFolder) != 0) return;
    FPath = (folder / path.filename()).string();
    FExists = stat(FPath.c_str(), &FFile) == 0;
    const std::string& written = FExists ? FPath : folder.native();
    const uid_t owner = FExists ? FFile.st_uid : FFolder.st_uid;
    FIsWritable = access(written.c_str(), W_OK) == 0 || (errno == EACCES && owner == geteuid());
  }

  const std::string& Path() const { return FPath; }
  bool IsWritable() const { return FIsWritable; }

  // Whether each writer puts a new file in its place, and no one ever writes over it.
  bool IsAlwaysWhole() const {
    const auto isMineAlone = [](const struct stat& what) {
      const bool isForGroup = (what.st_mode & S_IWGRP) && what.st_gid != what.st_uid;  // most systems give each user a group of his own
      return what.st_uid == geteuid() && (what.st_mode & S_IWUSR) && !isForGroup && !(what.st_mode & S_IWOTH);
    };
    struct stat named {};
    return FExists && isMineAlone(FFile) && isMineAlone(FFolder) && lstat(FPath.c_str(), &named) == 0 && IsSame(named, FFile) &&
           FFile.st_dev == FFolder.st_dev;  // not mounted there by itself
  }

  TFileHandle MakeLock(const std::string& lock) const {
    const bool isMine = !FExists && IsForAll(FFolder);  // whoever makes a file there is the only one who may replace it
    const struct stat& like = FExists ? FFile : FFolder;
    if (isMine) return SharedLocks::Make(lock, S_IWUSR);
    return SharedLocks::Make(lock, (like.st_mode & (S_IWGRP | S_IWOTH)) | S_IWUSR, like.st_uid, like.st_gid);
  }

  // Whether a lock was made by somebody who may write the file.
  bool IsLock(const struct stat& lock) const {
    const auto mayWrite = [&](const struct stat& what) {
      return lock.st_uid == what.st_uid || (what.st_mode & S_IWOTH) || ((what.st_mode & S_IWGRP) && lock.st_gid == what.st_gid);
    };
    if (!S_ISREG(lock.st_mode)) return false;
    // One that more people may write is another lock, such as a Mutex, which any of them could link here and hold.
    const auto mayAllWrite = [&](const struct stat& what) {
      return (what.st_mode & S_IWOTH) || (!(lock.st_mode & S_IWOTH) && (what.st_mode & S_IWGRP) && lock.st_gid == what.st_gid);
    };
    const bool isShared = lock.st_mode & (S_IWGRP | S_IWOTH);
    if (isShared && !(FExists && mayAllWrite(FFile)) && (IsForAll(FFolder) || !mayAllWrite(FFolder))) return false;
    if (lock.st_uid == 0 || lock.st_uid == FFolder.st_uid || (FExists && mayWrite(FFile))) return true;
    return IsForAll(FFolder) ? !FExists && lock.st_uid == geteuid() : mayWrite(FFolder);
  }

 private:
  std::string FPath;
  struct stat FFile {
  }, FFolder{};
  bool FExists = false, FIsWritable = false;
};

TTaken TakeLock(const TGuardedFile& file, const std::string& path, TFileHandle& lock) {
  constexpr int kTries = 100;  // each time somebody else was quicker
  for (int i = 0; i < kTries; ++i) {
    lock = TFileHandle(open(path.c_str(), O_WRONLY | O_NOFOLLOW | O_NONBLOCK | O_NOCTTY | O_CLOEXEC));
    if (!lock.IsOpen() && errno == ENOENT) {
      lock = file.MakeLock(path);
      if (lock.IsOpen()) return TTaken::Yes;
      if (errno != EEXIST) return TTaken::CannotSay;
      continue;
    }
    struct stat opened {
    }, named{};
    if (lstat(path.c_str(), &named) != 0) continue;
    if (!file.IsLock(named)) {  // anybody can compute the name, and lie in wait there
      if (geteuid() != 0 || unlink(path.c_str()) != 0) return TTaken::CannotSay;
      continue;
    }
    if (!lock.IsOpen()) return TTaken::CannotSay;
    if (flock(lock.Get(), LOCK_EX | LOCK_NB) != 0) return errno == EWOULDBLOCK ? TTaken::No : TTaken::CannotSay;
    // The last holder has removed it meanwhile, or the name is somebody else's by now.
    if (fstat(lock.Get(), &opened) == 0 && lstat(path.c_str(), &named) == 0 && IsSame(opened, named)) return TTaken::Yes;
  }
  return TTaken::CannotSay;
}

bool SetLock(int file, short type, int command = F_OFD_SETLK, short* found = nullptr) {
  struct flock lock {};
  lock.l_type = type;
  const bool isDone = fcntl(file, command, &lock) == 0;
  if (found) *found = lock.l_type;
  return isDone;
}

// A lock for writing, which only those get who may write the file.
TTaken TakeFile(const std::string& path, TFileHandle& file) {
  file = TFileHandle(open(path.c_str(), O_WRONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC));
  if (!file.IsOpen())
    return errno == EMFILE || errno == ENFILE ? TTaken::CannotSay : TTaken::Yes;  // there is nothing yet that could get lost
  if (!SetLock(file.Get(), F_WRLCK)) {
    short other = F_UNLCK;
    const bool isWriter = (errno == EAGAIN || errno == EACCES) && SetLock(file.Get(), F_WRLCK, F_OFD_GETLK, &other) && other != F_RDLCK;
    return isWriter ? TTaken::No : TTaken::Yes;  // some file systems know no locks, and somebody who may only read keeps nobody out
  }
  struct stat opened {
  }, named{};
  const bool isReplaced = fstat(file.Get(), &opened) == 0 && stat(path.c_str(), &named) == 0 && !IsSame(opened, named);
  return isReplaced ? TTaken::No : TTaken::Yes;
}

std::string LockFolder() {
  std::string folder = Environment::Get("CORVANE_LOCKS");
  if (!folder.empty()) {
    if (mkdir(folder.c_str(), 0700) == 0) chmod(folder.c_str(), 01777);
    return folder;
  }
  // One place for services with a /tmp of their own, too. What the folder is decides, not who asks, so that all come to the same one.
  struct stat info {};
  struct statvfs system {};
  const char* const common = "/run/lock";
  const bool isCommon = stat(common, &info) == 0 && S_ISDIR(info.st_mode) && IsForAll(info) && statvfs(common, &system) == 0;
  return isCommon && !(system.f_flag & ST_RDONLY) ? common : "/tmp";
}

}  // namespace

std::string SharedLocks::PathOf(std::string_view name) { return LockFolder() + "/corvane-" + std::string(name); }

TFileHandle SharedLocks::Make(const std::string& path, mode_t mode, uid_t user, gid_t group) {
  std::string temporary = path + "-XXXXXX";
  TFileHandle file(mkostemp(temporary.data(), O_CLOEXEC));
  if (!file.IsOpen()) return file;
  if (fchown(file.Get(), geteuid() == 0 ? user : uid_t(-1), group) != 0)
    mode &= ~mode_t(S_IWGRP);  // only a group of one's own can be given
  const bool isMade =
      fchmod(file.Get(), mode) == 0 && flock(file.Get(), LOCK_EX | LOCK_NB) == 0 && link(temporary.c_str(), path.c_str()) == 0;
  const int error = errno;
  unlink(temporary.c_str());
  if (!isMade) file.Close();
  errno = error;
  return file;
}

void TFileMutex::Acquire(std::string_view fileName, TUse use) {
  Release();
  const TGuardedFile file(fileName);
  if (!file.IsWritable() || (use == ToRead && file.IsAlwaysWhole())) return;
  // Everybody can list the folder of the locks, but not every folder of a file; a name may even hold a password.
  FLock = SharedLocks::PathOf("file-" + THash::GetHashString(file.Path(), TFileHashAlgorithm::SHA256));
  const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(TimeOut);
  for (int pause = 1;; pause = std::min(pause * 2, 50)) {
    TTaken taken = FLock.empty() ? TTaken::CannotSay : TakeLock(file, FLock, FHandle);
    if (taken == TTaken::CannotSay) {
      FLock.clear();
      taken = TakeFile(file.Path(), FHandle);
    }
    if (taken == TTaken::Yes) return;
    const int error = errno;
    const bool isStopped = TStopScope::Current().stop_requested();
    if (taken == TTaken::No && !isStopped && std::chrono::steady_clock::now() < end) {
      std::this_thread::sleep_for(std::chrono::milliseconds(pause));
      continue;
    }
    FHandle.Close();
    FLock.clear();
    if (taken == TTaken::CannotSay) throw EOSError("Cannot Create Mutex : " + SystemMessage(error), error);
    if (isStopped) throw EStopped("Stopped while waiting for the lock on file " + std::string(fileName));
    throw Exception("Timed out waiting " + std::to_string(TimeOut) + "ms for lock on file " + std::string(fileName));
  }
}

void TFileMutex::Release() {
  if (!FHandle.IsOpen()) return;
  // A child that a script forked meanwhile holds the same open file. Another user's lock may stay: it is free.
  if (FLock.empty()) SetLock(FHandle.Get(), F_UNLCK);
  else if (unlink(FLock.c_str()) != 0) flock(FHandle.Get(), LOCK_UN);
  FHandle.Close();
  FLock.clear();
}

}  // namespace Brantex
