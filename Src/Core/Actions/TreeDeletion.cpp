#include "Core/Actions/TreeDeletion.h"

#include "Core/Utils/FileOps.h"

namespace Brantex {

// Where that is refused, what can't be deleted in the folder says so.
static void MakeWritable(const std::string& folder) {
  try {
    FileOps::SetReadOnly(folder, false);
  } catch (const EOSError&) {
  }
}

bool IsRootFolder(const std::string& folder) { return FileOps::IsSame(folder, "/"); }

void TTreeDeletion::DeleteContents(const std::string& folder) {
  const std::string pattern = folder + (folder.ends_with('/') ? "*.*" : "/*.*");
  for (const FileOps::TEntry& entry : FileOps::Find(pattern, FileOps::AllToDelete)) {
    if (FAction.IsEnding()) throw EOSError(ECANCELED);
    if (!entry.IsFolder || entry.IsLink) {
      DeleteFile(entry.Path);
      continue;
    }
    if (LogEach) FAction.LogInfo("Recursing directory " + entry.Path + "/*.*...");
    if (ReadOnlyToo) MakeWritable(entry.Path);
    DeleteContents(entry.Path);
    if (LogEach) FAction.LogInfo("Removing directory " + entry.Path);
    if (EnableDelay) FPause(100);
    if (!DeleteFolder(entry.Path, 1000)) FPause(100);
  }
}

void TTreeDeletion::DeleteFile(const std::string& path) {
  if (LogEach) FAction.LogInfo("Deleting " + path + "...");
  try {
    FileOps::Delete(path, ReadOnlyToo);
  } catch (const EOSError& e) {
    if (e.Code != ENOENT) throw EFailedDeletion(path, e);  // somebody else was faster
  }
}

bool TTreeDeletion::DeleteFolder(const std::string& folder, int pauseMilliseconds) {
  if (TryDeleteFolder(folder)) return true;
  FAction.LogWarning(FLastError + " : Retrying..");
  FPause(pauseMilliseconds);
  return TryDeleteFolder(folder);
}

bool TTreeDeletion::TryDeleteFolder(const std::string& folder) {
  try {
    FileOps::DeleteFolder(folder);
  } catch (const EOSError& e) {
    FLastError = e.what();
    return e.Code == ENOENT;
  }
  return true;
}

}  // namespace Brantex
