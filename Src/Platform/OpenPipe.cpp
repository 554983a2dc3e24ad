#include "Platform/OpenPipe.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "Platform/StopScope.h"
#include "Platform/Threads.h"

namespace Brantex {
namespace {

// Also one that has gone again. Nothing is read for it.
bool HasHadWriter(int pipe, int scratch) {
  pollfd state{pipe, POLLIN, 0};
  return poll(&state, 1, 0) > 0 || tee(pipe, scratch, 1, SPLICE_F_NONBLOCK) != 0;
}

}  // namespace

TFileHandle OpenFileOrPipe(const std::string& path, int flags, int mode) {
  struct stat info {};
  const bool isPipe = stat(path.c_str(), &info) == 0 && S_ISFIFO(info.st_mode) && (flags & O_ACCMODE) != O_RDWR;
  if (!isPipe) return TFileHandle(open(path.c_str(), flags | O_CLOEXEC, mode));
  int ends[2];
  if (pipe2(ends, O_CLOEXEC) != 0) return {};
  const TFileHandle unused(ends[0]), scratch(ends[1]);
  const bool reads = (flags & O_ACCMODE) == O_RDONLY;
  TEvent never;
  TFileHandle file;
  while (true) {
    if (!file.IsOpen()) file = TFileHandle(open(path.c_str(), flags | O_CLOEXEC | O_NONBLOCK));
    if (!file.IsOpen() && errno != ENXIO) return file;
    if (file.IsOpen() && (!reads || HasHadWriter(file.Get(), scratch.Get()))) break;
    never.Wait(TStopScope::Current(), 20);
    if (TStopScope::Current().stop_requested()) throw EStopped();
  }
  fcntl(file.Get(), F_SETFL, flags & ~(O_CREAT | O_TRUNC | O_EXCL));
  return file;
}

}  // namespace Brantex
