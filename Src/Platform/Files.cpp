#include "Platform/Files.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <mutex>
#include <set>
#include <vector>

#include "Platform/Place.h"
#include "Platform/StopScope.h"
#include "Platform/Threads.h"

namespace Brantex {
namespace {

// Says it when a path leads to a drive or a share, of which there is none here; else empty.
std::string MissingPlace(const std::string& path) {
  const bool hasDrive =
      path.size() > 1 && isalpha(static_cast<unsigned char>(path[0])) && path[1] == ':' && (path.size() == 2 || path[2] == '/');
  if (hasDrive) return "There is no drive " + path.substr(0, 2) + " on this machine: name a folder instead of " + path;
  if (!path.starts_with("//") || path.size() < 3 || path[2] == '/') return {};
  const std::string share = path.substr(0, path.find('/', std::min(path.find('/', 2), path.size() - 1) + 1));
  std::error_code none;
  return std::filesystem::is_directory(share, none) ? "" : "There is no share " + share + ": mount it and name its folder";
}

template <class E>
[[noreturn]] void Fail(const char* what, const std::string& path, int error = errno) {
  const std::string place = error == ENOENT ? MissingPlace(path) : "";
  throw E(what + (" file \"" + path) + "\". " + (place.empty() ? SystemMessage(error) : place), error);
}

// Where a chain of symbolic links ends, also when nothing is there yet.
std::string LinkTarget(const std::string& path) {
  std::filesystem::path target = path;
  std::error_code none;
  for (int i = 0; i < 40 && std::filesystem::is_symlink(target, none); ++i)
    target = target.parent_path() / std::filesystem::read_symlink(target, none);
  return target.string();
}

// Never waits for somebody at the other end of a pipe.
int OpenAtOnce(const std::string& path, int flags) {
  const int file = open(path.c_str(), flags | O_CLOEXEC | O_NONBLOCK);
  if (file >= 0) fcntl(file, F_SETFL, flags);
  return file;
}

bool WriteAll(int file, std::string_view bytes) {
  while (!bytes.empty()) {
    ssize_t written = write(file, bytes.data(), bytes.size());
    if (written < 0 && errno != EINTR) return false;
    if (written > 0) bytes.remove_prefix(size_t(written));
  }
  return true;
}

// This start of the system, and the container in which this process lives: elsewhere its number means another one.
const std::string& Home() {
  static const std::string home = [] {
    std::error_code none;
    const std::string container = std::filesystem::read_symlink("/proc/self/ns/pid", none).string();
    const int boot = open("/proc/sys/kernel/random/boot_id", O_RDONLY | O_CLOEXEC);
    char id[64];
    const ssize_t size = boot < 0 ? 0 : read(boot, id, sizeof id);
    if (boot >= 0) close(boot);
    return std::to_string(std::hash<std::string>()(container + std::string(id, size_t(std::max<ssize_t>(size, 0)))));
  }();
  return home;
}

// Whether nobody writes an unfinished file any more. One from elsewhere is given a day.
bool IsLeftBehind(const std::string& path, const std::string& name) {
  int process = 0;
  unsigned number = 0;
  char home[32] = "";
  std::sscanf(name.c_str(), ".corvane-%d-%u-%31[0-9]", &process, &number, home);
  if (process > 0 && home == Home()) return kill(process, 0) != 0 && errno == ESRCH;
  struct stat info {};
  return lstat(path.c_str(), &info) == 0 && info.st_mtime < time(nullptr) - 24 * 60 * 60;
}

// A new file in the folder of `path`, opened for writing.
int OpenTemporary(const std::string& path, unsigned mode, std::string& name) {
  RemoveUnfinishedFiles(std::filesystem::path(path).parent_path());
  for (;;) {
    name = UnfinishedNameFor(path);
    int file = open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
    if (file >= 0) return file;
    if (errno != EEXIST) Fail<EFCreateError>("Cannot create", path);
  }
}

// A folder for temporary files that nobody else may look into.
std::string MakePrivateFolder(const std::string& path) {
  std::string name = (std::filesystem::temp_directory_path() / "corvane-XXXXXX").string();
  if (!mkdtemp(name.data())) Fail<EFCreateError>("Cannot create", path);
  return name;
}

void CopyBytes(const std::string& from, const std::string& to, int flags) {
  const int file = open(to.c_str(), O_WRONLY | O_CLOEXEC | flags, 0600);
  if (file < 0) Fail<EFCreateError>("Cannot write", to);
  TFinally closing([&] { close(file); });
  ReadBlocks(from, {}, [&](std::string_view block) {
    if (!WriteAll(file, block)) Fail<EFCreateError>("Cannot write", to);
  });
  if (fdatasync(file) != 0) Fail<EFCreateError>("Cannot write", to);
}

}  // namespace

bool IsUnfinishedFile(std::string_view name) { return name.starts_with(".corvane-") && name.ends_with(".tmp"); }

std::string UnfinishedNameFor(const std::string& path) {
  static std::atomic<unsigned> next = 0;
  return path.substr(0, path.rfind('/') + 1) + ".corvane-" + std::to_string(getpid()) + "-" + std::to_string(next++) + "-" + Home() +
         ".tmp";
}

void RemoveUnfinishedFiles(const std::string& folder) {
  static std::mutex guard;
  static std::set<std::string> seen;
  {
    std::lock_guard lock(guard);
    if (seen.size() > 10000) seen.clear();
    if (!seen.insert(folder).second) return;
  }
  std::error_code error;
  for (std::filesystem::directory_iterator entry(folder.empty() ? "." : folder.c_str(), error), end; !error && entry != end;
       entry.increment(error)) {
    const std::string path = entry->path().string(), name = entry->path().filename().string();
    if (IsUnfinishedFile(name) && IsLeftBehind(path, name)) unlink(path.c_str());
  }
}

std::string ReadFile(const std::string& path) {
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);  // a pipe's other end may keep silent
  if (file < 0) Fail<EFOpenError>("Cannot open", path);
  TFinally closing([&] { close(file); });
  struct stat info {};
  std::string bytes;
  if (fstat(file, &info) == 0 && info.st_size > 0) bytes.reserve(size_t(info.st_size) + 1);
  const std::stop_token& stop = TStopScope::Current();
  char block[65536];
  for (;;) {
    ssize_t count = read(file, block, sizeof block);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0 && errno == EAGAIN && !stop.stop_requested()) {
      pollfd ready{file, POLLIN, 0};
      poll(&ready, 1, 100);
      continue;
    }
    if (count < 0) Fail<EFOpenError>("Cannot read", path);
    if (count == 0) return bytes;
    bytes.append(block, size_t(count));
    constexpr size_t kLarge = 1 << 24;  // what is smaller is read to its end
    if (bytes.size() > kLarge && stop.stop_requested()) Fail<EFOpenError>("Cannot read", path, ECANCELED);
  }
}

void ReadBlocks(const std::string& path, const std::function<bool()>& isStopped, const std::function<void(std::string_view)>& use) {
  const int file = OpenAtOnce(path, O_RDONLY);
  if (file < 0) Fail<EFOpenError>("Cannot open", path);
  TFinally closing([&] { close(file); });
  struct stat info {};
  if (fstat(file, &info) == 0 && S_ISFIFO(info.st_mode)) Fail<EFOpenError>("Cannot read", path, ESPIPE);
  std::vector<char> block(1 << 18);
  while (const ssize_t count = read(file, block.data(), block.size())) {
    if (count < 0 && errno != EINTR) Fail<EFOpenError>("Cannot read", path);
    if (isStopped && isStopped()) Fail<EFOpenError>("Cannot read", path, ECANCELED);
    if (count > 0) use({block.data(), size_t(count)});
  }
}

TFileReplacement::TFileReplacement(const std::string& path, unsigned mode, bool readOnlyToo) : FPath(path), FTarget(LinkTarget(path)) {
  CheckPlace(path);
  struct stat old {};
  bool exists = stat(path.c_str(), &old) == 0;
  const int given = path == "/dev/stdout" ? STDOUT_FILENO : path == "/dev/stderr" ? STDERR_FILENO : -1;
  if (given >= 0 || (exists && !S_ISREG(old.st_mode))) {
    FFile = given >= 0 ? fcntl(given, F_DUPFD_CLOEXEC, 3) : OpenAtOnce(path, O_WRONLY);
    if (FFile < 0) Fail<EFCreateError>("Cannot create", path);
    return;
  }
  const bool mayWrite = !exists || access(FTarget.c_str(), W_OK) == 0 || (readOnlyToo && old.st_uid == geteuid());
  if (!mayWrite) Fail<EFCreateError>("Cannot create", path);  // a rename would not ask
  try {
    FFile = OpenTemporary(FTarget, exists ? 0600 : mode, FTemporary);
  } catch (const EFCreateError& e) {
    if (!exists || (e.Code != EACCES && e.Code != EROFS)) throw;
    FPrivateFolder = MakePrivateFolder(path);
    FFile = OpenTemporary(FPrivateFolder + "/", 0600, FTemporary);
  }
  if (!exists) return;
  struct stat made {};
  const bool isLikeOld = fstat(FFile, &made) == 0 && made.st_uid == old.st_uid && made.st_gid == old.st_gid;
  // Only the administrator may; before fchmod, which it would undo.
  [[maybe_unused]] const int kept = isLikeOld ? 0 : fchown(FFile, old.st_uid, old.st_gid);
  fchmod(FFile, old.st_mode & 07777);
}

TFileReplacement::~TFileReplacement() {
  if (FFile >= 0) close(FFile);
  if (!FTemporary.empty()) unlink(FTemporary.c_str());
  if (!FPrivateFolder.empty()) rmdir(FPrivateFolder.c_str());
}

void TFileReplacement::Write(std::string_view bytes) {
  if (!WriteAll(FFile, bytes)) Fail<EFCreateError>("Cannot write", FPath);
}

void TFileReplacement::Finish(bool replace) {
  if (close(std::exchange(FFile, -1)) != 0) Fail<EFCreateError>("Cannot write", FPath);
  if (FTemporary.empty()) return;
  if (!FPrivateFolder.empty()) return replace ? WriteOver() : Fail<EFCreateError>("Cannot write", FPath, EEXIST);
  try {
    RenameFile(FTemporary, FTarget, replace);
  } catch (const EOSError& e) {
    if (e.Code == EBUSY && replace) return WriteOver();
    Fail<EFCreateError>("Cannot write", FPath, e.Code);
  }
  FTemporary.clear();
}

void TFileReplacement::WriteOver() {
  const std::string old = FTemporary + ".old";
  CopyBytes(FTarget, old, O_CREAT | O_EXCL);
  try {
    CopyBytes(FTemporary, FTarget, O_TRUNC);
  } catch (const EOSError& e) {
    try {
      CopyBytes(old, FTarget, O_TRUNC);
    } catch (const EOSError&) {
      throw EFCreateError("Cannot write file \"" + FPath + "\". Its old content is kept in \"" + old + '"', e.Code);
    }
    unlink(old.c_str());
    throw;
  }
  unlink(old.c_str());
  // As after a rename, the file has the mode and the time of the new one. Only its owner may set them, and the content is there.
  struct stat info {};
  if (stat(FTemporary.c_str(), &info) != 0) return;
  const timespec times[] = {{0, UTIME_OMIT}, info.st_mtim};
  utimensat(AT_FDCWD, FTarget.c_str(), times, 0);
  [[maybe_unused]] const int changed = chmod(FTarget.c_str(), info.st_mode & 07777);
}

void RenameFile(const std::string& from, const std::string& to, bool replace) {
  auto rename = [&](unsigned flags) { return renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), flags); };
  int result = rename(replace ? 0 : RENAME_NOREPLACE);
  if (result != 0 && errno == EINVAL && !replace) {  // a file system that can't refuse by itself
    struct stat taken {};
    if (lstat(to.c_str(), &taken) == 0) throw EOSError(EEXIST);
    result = rename(0);
  }
  if (result != 0) throw EOSError(errno);
}

void ReplaceFile(const std::string& path, std::string_view bytes, unsigned mode) {
  TFileReplacement file(path, mode);
  file.Write(bytes);
  file.Finish();
}

void SaveFile(const std::string& path, std::string_view bytes, unsigned mode) {
  TFileReplacement file(path, mode);
  file.Write(bytes);
  if (fdatasync(file.Handle()) != 0 && errno != EINVAL)
    Fail<EFCreateError>("Cannot write", path);  // a device or a pipe has nothing to sync
  file.Finish();
}

bool CreateNewFile(const std::string& path, unsigned mode) {
  int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
  if (file < 0 && errno == EEXIST) return false;
  if (file < 0) Fail<EFCreateError>("Cannot create", path);
  close(file);
  return true;
}

void CheckPlace(const std::string& path) {
  if (const std::string place = MissingPlace(path); !place.empty()) throw EFCreateError(place, ENOENT);
}

void ForceDirectories(const std::string& path) {
  CheckPlace(path);
  std::error_code error;
  std::filesystem::create_directories(path, error);
  std::error_code none;
  if (error && !std::filesystem::is_directory(path, none))
    throw EFCreateError("Cannot create folder \"" + path + "\". " + error.message(), error.value());
}

}  // namespace Brantex
