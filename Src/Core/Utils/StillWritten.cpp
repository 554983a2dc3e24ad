#include "Core/Utils/StillWritten.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/statfs.h>

#include <thread>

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

bool IsStillWritten(const std::string& path, const std::function<bool()>& isEnding) {
  const TFileHandle file(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOFOLLOW));
  struct stat before {
  }, now{};
  if (!file.IsOpen() || fstat(file.Get(), &before) != 0) return false;
  for (int i = 0; i < 20 && IsOpenToWrite(file) && !(isEnding && isEnding()); ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    if (fstat(file.Get(), &now) == 0 && now.st_size != before.st_size) return true;
  }
  return false;
}

}  // namespace Brantex::FileOps
