#include "Core/Actions/FileSets/FileSetDeleteAction.h"

#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

namespace fs = std::filesystem;

namespace Brantex {
namespace {

void Check(int result) {
  if (result != 0) throw EOSError(errno);
}

struct stat InfoOf(const std::string& path) {
  struct stat info {};
  Check(lstat(path.c_str(), &info));
  return info;
}

std::vector<std::string> EntriesOf(const std::string& folder) {
  std::vector<std::string> paths;
  std::error_code error;
  for (fs::directory_iterator it(folder, error), end; !error && it != end; it.increment(error)) paths.push_back(it->path().native());
  if (error) throw EOSError(error.value());
  return paths;
}

bool IsReadOnly(const struct stat& info) { return !S_ISLNK(info.st_mode) && !(info.st_mode & S_IWUSR); }

}  // namespace

bool TMwFileSetDeleteAction::DoFileSetOperation(IMwFileSet& fileSet) {
  FCount = 0;
  FPurged.clear();
  StartMessageGroup("Files deleted", TMessageGroupType::gtMessages);
  const bool result = DeleteFiles(fileSet.GetFileList());
  EndMessageGroup();
  if (result) LogSuccess("Deleted " + std::to_string(FCount) + " files.");
  return result;
}

bool TMwFileSetDeleteAction::DeleteFiles(const std::vector<std::string>& files) {
  for (const std::string& path : files) {
    if (GetStopSignalled()) return false;
    if (IsPurged(path)) continue;
    try {
      DeleteEntry(path);
      LogDeletion("Deleted: " + path);
    } catch (const EOSError& e) {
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

void TMwFileSetDeleteAction::DeleteEntry(const std::string& path) {
  const struct stat info = InfoOf(path);
  if (PurgeFolders && S_ISDIR(info.st_mode)) {
    DeleteContents(path);
    Check(rmdir(path.c_str()));
    FPurged.push_back(path + "/");
    return;
  }
  if (IsReadOnly(info)) throw EOSError(EACCES);
  Check(unlink(path.c_str()));
  ++FCount;
}

void TMwFileSetDeleteAction::DeleteContents(const std::string& folder) {
  if (IsReadOnly(InfoOf(folder))) chmod(folder.c_str(), 0700);
  for (const std::string& path : EntriesOf(folder)) {
    if (GetStopSignalled()) throw EOSError(ECANCELED);
    if (!S_ISDIR(InfoOf(path).st_mode)) {
      Check(unlink(path.c_str()));
      LogDeletion("Deleted: " + path);
      ++FCount;
      continue;
    }
    LogDeletion("Recursing directory [" + path + "]");
    DeleteContents(path);
    LogDeletion("Removing directory [" + path + "]");
    DeleteFolder(path);
  }
}

void TMwFileSetDeleteAction::DeleteFolder(const std::string& folder) {
  if (rmdir(folder.c_str()) == 0) return;
  LogWarning(SystemMessage(errno) + " : Retrying...");
  Sleep(1000);
  Check(rmdir(folder.c_str()));
}

// clang-format off
const TClass& TMwFileSetDeleteAction::Class() {
  using T = TMwFileSetDeleteAction;
  static const TClass& info = Describe<T, TFileSetBaseAction>("TMwFileSetDeleteAction")
      .Title("FileSet Delete Files").HelpPage(7570)
      .StoredAs("action.fileset.deletefiles")
      .Summary("Deletes the files of a file set.")
      .Published<&T::PurgeFolders>("PurgeFolders")
          .Help("Whether folders that the set names go with all that lies in them; off: such a folder is a failure. Folders that become "
                "empty stay")
      .Published<&T::IgnoreDeleteFailures>("IgnoreDeleteFailures").Caption("Ignore delete failures")
          .Help("Do not fail the action or stop deleting files if a file fails to be deleted")
      .Published<&T::LogEachFileDelete>("LogEachFileDelete").Caption("Log each file deleted")
          .Help("Write the filename to the log for each file as it's being deleted")
      .Redeclare("FileSetName").Caption("FileSet name").Help("The name of the FileSet to use");
  return info;
}

}  // namespace Brantex
