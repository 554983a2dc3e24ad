#include "PlugIns/FileAndMiscPackage/FileOps.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "Core/Utils/Masks.h"
#include "Platform/Files.h"
#include "Platform/Text.h"
#include "Platform/Threads.h"

namespace fs = std::filesystem;

namespace Brantex::FileOps {
namespace {

[[noreturn]] void Fail(int code = errno) { throw EOSError(code); }
[[noreturn]] void FailWithoutContent() { throw EOSError("A pipe, a socket or a device is no file with a content", EINVAL); }

using TIdentity = std::pair<dev_t, ino_t>;

std::optional<struct stat> Info(const std::string& path) {
  struct stat info {};
  if (stat(path.empty() ? "." : path.c_str(), &info) != 0) return {};
  return info;
}

std::string WithoutLastSeparator(const std::string& path) {
  return path.size() > 1 && path.back() == '/' ? path.substr(0, path.size() - 1) : path;
}

// Of a link itself, also when its name ends in a separator.
std::optional<struct stat> LinkInfo(const std::string& path) {
  struct stat info {};
  if (lstat(WithoutLastSeparator(path).c_str(), &info) != 0) return {};
  return info;
}

TIdentity IdentityOf(const struct stat& info) { return {info.st_dev, info.st_ino}; }
bool IsMarkedReadOnly(const struct stat& info) { return !(info.st_mode & S_IWUSR); }

TEntry Entry(const std::string& folder, const std::string& name, unsigned char type) {
  TEntry entry{folder + name, name};
  if (type == DT_UNKNOWN) {
    type = DT_REG;
    if (auto info = LinkInfo(entry.Path)) type = static_cast<unsigned char>(IFTODT(info->st_mode));
  }
  entry.IsLink = type == DT_LNK;
  entry.IsSpecial = type != DT_LNK && type != DT_DIR && type != DT_REG;
  entry.IsFolder = type == DT_DIR || (entry.IsLink && IsFolder(entry.Path));
  return entry;
}

bool IsIncluded(const TEntry& entry, TIncluded included) {
  if (entry.IsFolder && !(included & Folders)) return false;
  return entry.Name[0] != '.' || included & Hidden;
}

std::vector<TEntry> ReadFolder(const std::string& folder) {
  std::vector<TEntry> entries;
  DIR* dir = opendir(folder.empty() ? "." : folder.c_str());
  if (!dir && (errno == ENOENT || errno == ENOTDIR)) return entries;
  auto fail = [&] { throw EOSError("Cannot read folder " + folder + ": " + SystemMessage(errno), errno); };
  if (!dir) fail();
  TFinally closing([&] { closedir(dir); });
  while (errno = 0, true) {
    const dirent* item = readdir(dir);
    if (!item && errno) fail();
    if (!item) break;
    std::string name = item->d_name;
    if (name != "." && name != "..") entries.push_back(Entry(folder, name, item->d_type));
  }
  std::sort(entries.begin(), entries.end(), [](const TEntry& a, const TEntry& b) { return a.Name < b.Name; });
  return entries;
}

using TVisit = std::function<bool(const std::string& folder)>;

void Walk(const std::string& folder, const TWalk& walk, std::vector<TIdentity>& way, const TVisit& visit, bool& goesOn) {
  auto info = Info(folder);
  if (!info && way.empty()) goesOn = visit(folder);
  if (!info || std::find(way.begin(), way.end(), IdentityOf(*info)) != way.end()) return;
  if (!walk.Except.empty() && !way.empty() && IsSame(folder, walk.Except)) return;
  // Listed before the visit, which may make folders here.
  std::vector<TEntry> below;
  try {
    if (walk.Recurse) below = ReadFolder(folder);
  } catch (const EOSError& e) {
    if (!walk.Unreadable) throw;
    return walk.Unreadable(e);
  }
  std::erase_if(below, [&](const TEntry& entry) {
    return !entry.IsFolder || !IsIncluded(entry, TIncluded(walk.Included | Folders)) || (walk.Skip && walk.Skip(entry));
  });
  goesOn = visit(folder);
  way.push_back(IdentityOf(*info));
  for (size_t i = 0; i < below.size() && goesOn; ++i) Walk(below[i].Path + "/", walk, way, visit, goesOn);
  way.pop_back();
}

ssize_t CopyBlock(int from, int to, std::unique_ptr<char[]>& block) {
  constexpr size_t kSize = 128 << 10;
  if (!block) block = std::make_unique_for_overwrite<char[]>(kSize);
  const ssize_t count = read(from, block.get(), kSize);
  for (ssize_t written = 0; written < count;) {
    ssize_t step = write(to, block.get() + written, size_t(count - written));
    if (step < 0 && errno != EINTR) return step;
    written += std::max<ssize_t>(step, 0);
  }
  return count;
}

int64_t CopyContent(int from, int to, int64_t size, const TTransfer& transfer) {
  constexpr size_t kStep = 16 << 20;  // between two looks at a stop
  std::unique_ptr<char[]> block;
  bool inKernel = true;
  for (int64_t done = 0;;) {
    if (transfer.Cancelled && transfer.Cancelled()) Fail(ECANCELED);
    ssize_t count = inKernel ? copy_file_range(from, nullptr, to, nullptr, kStep, 0) : CopyBlock(from, to, block);
    if (count < 0 && errno == EINTR) continue;
    if (inKernel && done == 0 && (count == 0 || (count < 0 && errno != ENOSPC && errno != EIO && errno != EDQUOT))) {
      inKernel = false;  // not between these file systems, or content that is made while it is read
      continue;
    }
    if (count < 0) Fail();
    if (count == 0) return done;
    done += count;
    if (transfer.Progress) transfer.Progress(done, size);
  }
}

void CopyLink(const std::string& source, const std::string& target, bool replace) {
  const std::string temporary = target + "." + std::to_string(getpid()) + ".tmp";
  std::error_code error;
  fs::copy_symlink(source, temporary, error);
  if (error) Fail(error.value());
  try {
    RenameFile(temporary, target, replace);
  } catch (const EOSError&) {
    unlink(temporary.c_str());
    throw;
  }
}

void CopyAll(int from, const struct stat& info, int to, const TTransfer& transfer) {
  CopyContent(from, to, info.st_size, transfer);
  const timespec times[] = {{0, UTIME_NOW}, info.st_mtim};
  futimens(to, times);
  if (fchmod(to, info.st_mode & 0777) != 0 && errno != EPERM) Fail();
}

// False when the name is taken.
bool CopyToNewFile(int from, const struct stat& info, const std::string& target, const TTransfer& transfer) {
  int to = open(target.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  if (to < 0 && errno == EEXIST) return false;
  if (to < 0) Fail();
  try {
    CopyAll(from, info, to, transfer);
    if (close(std::exchange(to, -1)) != 0) Fail();
  } catch (const EOSError&) {
    if (to >= 0) close(to);
    unlink(target.c_str());
    throw;
  }
  return true;
}

void CopyByReplacing(int from, const struct stat& info, const std::string& target, const TTransfer& transfer) {
  try {
    TFileReplacement to(target, 0600);
    CopyAll(from, info, to.Handle(), transfer);
    to.Finish(transfer.Replace);
  } catch (const EFCreateError& e) {
    Fail(e.Code);
  }
}

void CopyOverOldFile(int from, const struct stat& info, const std::string& target, const struct stat& old, const TTransfer& transfer) {
  if (IdentityOf(info) == IdentityOf(old)) throw EOSError("Source and destination are the same file", EEXIST);
  if (S_ISDIR(old.st_mode)) Fail(EISDIR);
  if (!S_ISREG(old.st_mode)) FailWithoutContent();
  if (!transfer.Replace) Fail(EEXIST);
  if (!IsMarkedReadOnly(old)) return CopyByReplacing(from, info, target, transfer);
  if (!transfer.ReplaceReadOnly) Fail(EACCES);
  if (chmod(target.c_str(), (old.st_mode & 07777) | S_IWUSR) != 0) Fail();
  try {
    CopyByReplacing(from, info, target, transfer);
  } catch (const EOSError&) {
    chmod(target.c_str(), old.st_mode & 07777);
    throw;
  }
}

}  // namespace

// ---- Looking ---------------------------------------------------------------------------------------------------------------------------

bool HasWildcards(std::string_view spec) { return spec.find_first_of("*?") != spec.npos; }
std::string FolderOf(std::string_view path) { return std::string(path.substr(0, path.rfind('/') + 1)); }
std::string NameOf(std::string_view path) { return std::string(path.substr(path.rfind('/') + 1)); }

std::vector<TEntry> Find(const std::string& spec, TIncluded included) {
  const std::string folder = FolderOf(spec), mask = NameOf(spec);
  std::vector<TEntry> found;
  if (HasWildcards(mask)) {
    found = ReadFolder(folder);
    const TWildcard wanted(mask);
    std::erase_if(found, [&](const TEntry& entry) { return !wanted.Matches(entry.Name); });
  } else if (!mask.empty() && mask != "." && mask != ".." && Exists(spec)) {
    found.push_back(Entry(folder, mask, DT_UNKNOWN));
  }
  std::erase_if(found, [&](const TEntry& entry) { return !IsIncluded(entry, included); });
  return found;
}

bool ForEachFolder(const std::string& top, const TWalk& walk, const std::function<bool(const std::string& folder)>& visit) {
  std::vector<TIdentity> way;
  bool goesOn = true;
  Walk(top, walk, way, visit, goesOn);
  return goesOn;
}

bool Exists(const std::string& path) { return LinkInfo(path).has_value(); }

bool IsFolder(const std::string& path) {
  auto info = path.empty() ? std::nullopt : Info(path);
  return info && S_ISDIR(info->st_mode);
}

bool IsFile(const std::string& path) {
  auto info = path.empty() ? std::nullopt : Info(path);
  return info && !S_ISDIR(info->st_mode);
}

bool IsLink(const std::string& path) {
  auto info = LinkInfo(path);
  return info && S_ISLNK(info->st_mode);
}

bool IsReadOnly(const std::string& path) {
  auto info = Info(path);
  return info && IsMarkedReadOnly(*info);
}

bool IsSame(const std::string& path1, const std::string& path2) {
  auto one = Info(path1), two = Info(path2);
  return one && two && IdentityOf(*one) == IdentityOf(*two);
}

void SetReadOnly(const std::string& path, bool value) {
  auto info = LinkInfo(path);
  if (!info) Fail();
  if (S_ISLNK(info->st_mode) || IsMarkedReadOnly(*info) == value) return;
  mode_t mode = info->st_mode & 07777;
  if (chmod(path.c_str(), value ? mode & ~0222u : mode | S_IWUSR) != 0) Fail();
}

int64_t SizeOf(const std::string& path) {
  auto info = Info(path);
  return info ? info->st_size : 0;
}

TDateTime LastWriteTime(const std::string& path) {
  auto info = Info(path);
  if (!info) Fail();
  return FromUnixTime(double(info->st_mtim.tv_sec) + double(info->st_mtim.tv_nsec) / 1e9);
}

void SetLastWriteTime(const std::string& path, TDateTime value) {
  const double seconds = std::round(ToUnixTime(value) * 1000) / 1000, whole = std::floor(seconds);
  const timespec times[] = {{0, UTIME_OMIT}, {time_t(whole), long((seconds - whole) * 1e9)}};
  if (utimensat(AT_FDCWD, path.c_str(), times, 0) != 0) Fail();
}

// ---- Copy and move ---------------------------------------------------------------------------------------------------------------------

void Copy(const std::string& source, const std::string& target, const TTransfer& transfer) {
  constexpr int64_t kSmall = 1 << 20;
  const int from = open(source.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);  // a pipe must not hold the run up
  if (from < 0 && errno == ENOENT && IsLink(source)) return CopyLink(source, target, transfer.Replace);
  if (from < 0) Fail();
  TFinally closing([&] { close(from); });
  struct stat info {};
  if (fstat(from, &info) != 0) Fail();
  if (S_ISDIR(info.st_mode)) Fail(EISDIR);
  if (!S_ISREG(info.st_mode)) FailWithoutContent();
  // Small new files are written in place: a rename for each of many would double their time.
  if (info.st_size < kSmall && CopyToNewFile(from, info, target, transfer)) return;
  if (auto old = Info(target))
    CopyOverOldFile(from, info, target, *old, transfer);
  else
    CopyByReplacing(from, info, target, transfer);
}

int64_t CopyContent(const std::string& source, int target, const TTransfer& transfer) {
  int from = open(source.c_str(), O_RDONLY | O_CLOEXEC);
  if (from < 0) Fail();
  TFinally closing([&] { close(from); });
  struct stat info {};
  if (fstat(from, &info) != 0) Fail();
  return CopyContent(from, target, info.st_size, transfer);
}

void Rename(const std::string& source, const std::string& target, const TTransfer& transfer) {
  auto from = LinkInfo(source), to = LinkInfo(target);
  if (!from) Fail(ENOENT);
  if (to && IdentityOf(*from) == IdentityOf(*to)) {
    const bool isSameName = NameOf(source) == NameOf(target) && IsSame(FolderOf(source), FolderOf(target));
    const bool hasTwoNames = !S_ISDIR(from->st_mode) && from->st_nlink > 1;
    if (isSameName) return;
    if (!hasTwoNames) return RenameFile(source, target, true);  // only the case of a letter changes, where the disk ignores it
    if (!transfer.Replace) Fail(EEXIST);
    if (unlink(source.c_str()) != 0) Fail();  // the system's own rename would keep both names
    return;
  }
  if (to && transfer.Replace && !transfer.ReplaceReadOnly && S_ISREG(to->st_mode) && IsMarkedReadOnly(*to)) Fail(EACCES);
  RenameFile(source, target, transfer.Replace);
}

void Move(const std::string& source, const std::string& target, const TTransfer& transfer) {
  try {
    return Rename(source, target, transfer);
  } catch (const EOSError& e) {
    if (e.Code != EXDEV) throw;
  }
  if (IsLink(source))
    CopyLink(source, target, transfer.Replace);
  else
    Copy(source, target, transfer);
  if (unlink(source.c_str()) != 0) Fail();
}

// ---- Folders and deletion --------------------------------------------------------------------------------------------------------------

void MakeFolder(const std::string& path) {
  if (mkdir(path.c_str(), 0777) != 0) Fail();
}

void Delete(const std::string& path) {
  auto info = LinkInfo(path);
  if (!info) Fail();
  if (S_ISREG(info->st_mode) && IsMarkedReadOnly(*info)) Fail(EACCES);
  if (unlink(path.c_str()) != 0) Fail();
}

void DeleteFolder(const std::string& path) {
  auto info = LinkInfo(path);
  if (!info) Fail();
  const bool isLink = S_ISLNK(info->st_mode);
  if (!isLink && IsMarkedReadOnly(*info)) Fail(EACCES);
  if ((isLink ? unlink(WithoutLastSeparator(path).c_str()) : rmdir(path.c_str())) != 0) Fail();
}

}  // namespace Brantex::FileOps
