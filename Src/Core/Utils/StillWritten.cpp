#include "Core/Utils/StillWritten.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/statfs.h>

#include <thread>
#include <tuple>

#include "Platform/FileHandle.h"

namespace Brantex::FileOps {

static bool IsOpenToWrite(const TFileHandle& file) {
  struct statfs disk {};
  if (fstatfs(file.Get(), &disk) != 0 || disk.f_type == CIFS_SUPER_MAGIC || disk.f_type == SMB2_SUPER_MAGIC) return false;
  fcntl(file.Get(), F_SETSIG, SIGURG);  // who opens it just now ends this process by a SIGIO else
  if (fcntl(file.Get(), F_SETLEASE, F_RDLCK) != 0) return errno == EAGAIN;
  fcntl(file.Get(), F_SETLEASE, F_UNLCK);
  return false;
}

static auto StateOf(const TFileHandle& file) {
  struct stat info {};
  fstat(file.Get(), &info);
  return std::tuple(info.st_size, info.st_mtim.tv_sec, info.st_mtim.tv_nsec);  // a database writes over what it has
}

bool IsStillWritten(const std::string& path, const std::function<bool()>& isEnding) {
  const TFileHandle file(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOFOLLOW));
  if (!file.IsOpen()) return false;
  const auto before = StateOf(file);
  for (int i = 0; i < 20 && IsOpenToWrite(file) && !(isEnding && isEnding()); ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    if (StateOf(file) != before) return true;
  }
  return false;
}

}  // namespace Brantex::FileOps
