#include "Hosts/Copy/FileCopier.h"

#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <thread>

namespace Brantex {
namespace {

std::atomic<bool> Stopped = false;

}  // namespace

void StopOnSignals() {
  for (int signal : {SIGTERM, SIGINT, SIGHUP}) ::signal(signal, [](int) { Stopped = true; });
}

void CheckStopped() {
  if (Stopped) throw TStopped();
}

void Pause(int64_t milliseconds) {
  for (; milliseconds > 0 && !Stopped; milliseconds -= 100) {
    std::this_thread::sleep_for(std::chrono::milliseconds(std::min<int64_t>(milliseconds, 100)));
  }
}

void TFileCopier::Expect(const std::string& folder, const std::string& targetFolder, std::vector<std::string> names) {
  if (Move || names.empty()) return;
  try {
    FileOps::MakeFolderLike(targetFolder, folder);
    FCopies.Expect(folder, targetFolder, std::move(names));
  } catch (const EOSError&) {  // it comes again with each file
  }
}

void TFileCopier::Copy(const std::string& source, const std::string& target) {
  CheckStopped();
  Transfer.Cancelled = [] { return Stopped.load(); };
  struct stat info {};
  if (KeepOwner && lstat(source.c_str(), &info) != 0) throw EOSError(errno);
  const std::string folder = FileOps::FolderOf(source), targetFolder = FileOps::FolderOf(target);
  if (!FCopies.IsBetween(folder, targetFolder)) FileOps::MakeFolderLike(targetFolder, folder);
  bool isNew = false;
  try {
    isNew = !Move && FCopies.CopyNew(source, target, Transfer);
    if (!isNew) (Move ? FileOps::Move : FileOps::Copy)(source, target, Transfer);
  } catch (const EOSError&) {
    CheckStopped();
    throw;
  }
  if (KeepOwner && lchown(target.c_str(), info.st_uid, info.st_gid) != 0) throw EOSError(errno);
  if (!KeepReadOnly && !(isNew && !FCopies.IsReadOnly())) FileOps::SetReadOnly(target, false);
  if (!KeepTime) FileOps::SetLastWriteTime(target, Now());
}

}  // namespace Brantex
