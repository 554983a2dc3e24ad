#include "Core/BuiltInActions/FileSets/FileSetDeleteAction.h"

namespace Brantex {

bool TMwFileSetDeleteAction::DoFileSetOperation(IMwFileSet& fileSet) {
  if (!MayTakeAway(fileSet)) return false;
  WarnOfLoop(*this, fileSet);
  FCount = 0;
  FPurged.clear();
  StartMessageGroup("Files deleted", TMessageGroupType::gtMessages);
  const bool result = DeleteFiles(fileSet);
  FFolder.reset();
  EndMessageGroup();
  if (result) LogSuccess("Deleted " + std::to_string(FCount) + " files.");
  return result;
}

bool TMwFileSetDeleteAction::DeleteFiles(IMwFileSet& fileSet) {
  for (const std::string& path : fileSet.GetFileList()) {
    if (GetStopSignalled()) return false;
    if (IsPurged(path) || IsSpared(fileSet, path)) continue;
    try {
      if (DeleteEntry(fileSet, path)) LogDeletion("Deleted: " + path);
    } catch (const EOSError& e) {
      if (e.Code == ENOENT) {
        LogDeletion("Somebody else has deleted it: " + path);
        continue;
      }
      SendMessage("Delete failed (" + e.Message() + ") : " + path, IgnoreDeleteFailures ? TStatusTag::Information : TStatusTag::Error);
      if (!IgnoreDeleteFailures) return false;
    }
  }
  return true;
}

void TMwFileSetDeleteAction::LogDeletion(const std::string& text) {
  if (LogEachFileDelete) LogInfo(text);
}

// What went with its folder has been counted there.
bool TMwFileSetDeleteAction::IsPurged(const std::string& path) const {
  return std::any_of(FPurged.begin(), FPurged.end(), [&](const std::string& folder) { return path.starts_with(folder); });
}

bool TMwFileSetDeleteAction::DeleteEntry(IMwFileSet& fileSet, const std::string& path) {
  if (!FFolder || FFolder->Path() != FileOps::FolderOf(path)) FFolder = OpenFolderOf(fileSet, path);
  const std::string name = FileOps::NameOf(path);
  if (const std::string left = fileSet.FindUntaken(path); !left.empty() && (PurgeFolders || !FFolder->IsFolder(name)))
    return LogInfo("What no copy, upload or mail has taken stays: " + left + ". A FileSet Refresh before this action lets it go"), false;
  if (PurgeFolders && FFolder->IsFolder(name)) {
    if (const std::string kept = fileSet.FindLeftOut(path); !kept.empty()) {
      LogInfo("The folder stays: " + path + ", since the file set leaves out " + kept);
      return false;
    }
    DeleteContents(FFolder->Enter(name, true));
    DeleteFolder(*FFolder, name);
    FPurged.push_back(path + "/");
    return true;
  }
  FFolder->Delete(name);
  ++FCount;
  return true;
}

void TMwFileSetDeleteAction::DeleteContents(const FileOps::TOpenFolder& folder) {
  for (const FileOps::TEntry& entry : folder.Entries()) {
    if (GetStopSignalled()) throw EOSError(ECANCELED);
    if (!entry.IsFolder) {
      folder.Delete(entry.Name, true);
      LogDeletion("Deleted: " + entry.Path);
      ++FCount;
      continue;
    }
    LogDeletion("Recursing directory [" + entry.Path + "]");
    DeleteContents(folder.Enter(entry.Name, true));
    LogDeletion("Removing directory [" + entry.Path + "]");
    DeleteFolder(folder, entry.Name);
  }
}

void TMwFileSetDeleteAction::DeleteFolder(const FileOps::TOpenFolder& parent, const std::string& name) {
  try {
    return parent.DeleteFolder(name);
  } catch (const EOSError& e) {
    LogWarning(std::string(e.what()) + " : Retrying...");
  }
  Sleep(1000);
  parent.DeleteFolder(name);
}

// clang-format off
const TClass& TMwFileSetDeleteAction::Class() {
  using T = TMwFileSetDeleteAction;
  static const TClass& info = Describe<T, TFileSetBaseAction>("TMwFileSetDeleteAction").Deletes()
      .Title("FileSet Delete Files", "outdated old older remove purge cleanup").HelpPage(7570)
      .StoredAs("action.fileset.deletefiles")
      .Summary("Deletes the files of a file set. What a copy, an upload or a mail of the set was to take, and none has taken, stays. "
               "A FileSet Refresh before this action lets it go, as in a Finally that cleans up after failures, too.")
      .Published<&T::PurgeFolders>("PurgeFolders")
          .Help("Whether folders of the set go with all that lies in them; off: such a folder is a failure. A folder stays while an exclusion or a filter of the set leaves out something in it. So it does while a hidden folder in it is passed over, unless a pattern names it without wildcards. Folders that become empty stay")
      .Published<&T::IgnoreDeleteFailures>("IgnoreDeleteFailures").Caption("Ignore delete failures")
          .Help("Do not fail the action or stop deleting files if a file fails to be deleted")
      .Published<&T::LogEachFileDelete>("LogEachFileDelete").Caption("Log each file deleted")
          .Help("Write the filename to the log for each file as it's being deleted")
      .Redeclare("FileSetName").Caption("FileSet name").Help("The set that a FileSet define before this one makes. There stands which files belong to it, such as those older than 30 days");
  return info;
}

}  // namespace Brantex
