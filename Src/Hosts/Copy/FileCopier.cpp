#include "Hosts/Copy/FileCopier.h"

#include <sys/stat.h>
#include <unistd.h>

namespace Brantex {

void TFileCopier::Copy(const std::string& source, const std::string& target) const {
  struct stat info {};
  if (KeepOwner && lstat(source.c_str(), &info) != 0) throw EOSError(errno);
  if (Move)
    FileOps::Move(source, target, Transfer);
  else
    FileOps::Copy(source, target, Transfer);
  if (KeepOwner && lchown(target.c_str(), info.st_uid, info.st_gid) != 0) throw EOSError(errno);
  if (!KeepReadOnly) FileOps::SetReadOnly(target, false);
  if (!KeepTime) FileOps::SetLastWriteTime(target, Now());
}

}  // namespace Brantex
