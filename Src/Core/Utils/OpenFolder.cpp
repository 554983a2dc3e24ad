#include "Core/Utils/OpenFolder.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

#include "Platform/Text.h"
#include "Platform/Threads.h"

namespace Brantex::FileOps {
namespace {

constexpr int kFolder = O_RDONLY | O_DIRECTORY | O_CLOEXEC;

void Check(int result) {
  if (result < 0) throw EOSError(errno);
}

struct stat InfoOf(int folder, const std::string& name) {
  struct stat info {};
  Check(fstatat(folder, name.c_str(), &info, AT_SYMLINK_NOFOLLOW));
  return info;
}

}  // namespace

TOpenFolder::TOpenFolder(std::string path, TFileHandle handle) : FPath(std::move(path)), FHandle(std::move(handle)) {
  if (!FHandle.IsOpen()) Fail();
}

TOpenFolder::TOpenFolder(const std::string& path)
    : TOpenFolder(AsFolder(path), TFileHandle(open(path.empty() ? "." : path.c_str(), kFolder))) {}

TOpenFolder::TOpenFolder(const std::string& top, std::string_view way) : TOpenFolder(top) {
  for (const std::string& name : Text::Split(way, '/')) {
    if (!name.empty() && name != ".") *this = Enter(name);
  }
}

TOpenFolder TOpenFolder::Enter(const std::string& name, bool makeWritable) const {
  if (makeWritable) {
    const TFileHandle folder(openat(FHandle.Get(), name.c_str(), O_PATH | O_NOFOLLOW | O_DIRECTORY | O_CLOEXEC));
    struct stat info {};
    // Where that is refused, what can't be deleted in it says so.
    if (folder.IsOpen() && fstat(folder.Get(), &info) == 0 && (info.st_mode & S_IRWXU) != S_IRWXU)
      chmod(("/proc/self/fd/" + std::to_string(folder.Get())).c_str(), (info.st_mode & 07777) | S_IRWXU);
  }
  return TOpenFolder(FPath + name + "/", TFileHandle(openat(FHandle.Get(), name.c_str(), kFolder | O_NOFOLLOW)));
}

TOpenFolder TOpenFolder::EnterLinked(const std::string& name) const {
  const TFileHandle link(openat(FHandle.Get(), name.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC));
  struct stat info {
  }, own{};
  if (!link.IsOpen() || fstat(link.Get(), &info) != 0 || !S_ISLNK(info.st_mode)) return Enter(name);
  if (info.st_uid != 0 && info.st_uid != geteuid() && (fstat(FHandle.Get(), &own) != 0 || info.st_uid != own.st_uid))
    throw EOSError(FPath + name + " is a link, which belongs neither to this user nor to the owner of its folder", EPERM);
  std::string way(PATH_MAX, 0);
  const ssize_t size = readlinkat(link.Get(), "", way.data(), way.size());
  way.resize(size_t(std::max<ssize_t>(size, 0)));
  return TOpenFolder(FPath + name + "/", TFileHandle(openat(FHandle.Get(), way.c_str(), kFolder)));
}

void TOpenFolder::Fail() const {
  const int code = errno;
  throw EOSError("Cannot read folder " + FPath + ": " + SystemMessage(code), code);
}

std::vector<TEntry> TOpenFolder::Entries() const {
  std::vector<TEntry> entries;
  TFileHandle handle(openat(FHandle.Get(), ".", kFolder));
  DIR* folder = handle.IsOpen() ? fdopendir(handle.Get()) : nullptr;
  if (!folder) Fail();
  handle.Release();
  TFinally closing([&] { closedir(folder); });
  while (errno = 0, true) {
    const dirent* item = readdir(folder);
    if (!item && errno) Fail();
    if (!item) break;
    const std::string name = item->d_name;
    if (name == "." || name == "..") continue;
    struct stat info {};
    const bool isKnown = item->d_type != DT_UNKNOWN || fstatat(FHandle.Get(), item->d_name, &info, AT_SYMLINK_NOFOLLOW) != 0;
    const unsigned type = isKnown ? item->d_type : IFTODT(info.st_mode);
    entries.push_back({FPath + name, name, type == DT_DIR, type == DT_LNK, type != DT_DIR && type != DT_LNK && type != DT_REG});
  }
  std::sort(entries.begin(), entries.end(), [](const TEntry& a, const TEntry& b) { return a.Name < b.Name; });
  return entries;
}

bool TOpenFolder::IsFolder(const std::string& name) const { return S_ISDIR(InfoOf(FHandle.Get(), name).st_mode); }

void TOpenFolder::Delete(const std::string& name, bool readOnlyToo) const {
  if (!readOnlyToo) {
    const struct stat info = InfoOf(FHandle.Get(), name);
    if (S_ISREG(info.st_mode) && !(info.st_mode & S_IWUSR)) throw EOSError(EACCES);
  }
  Check(unlinkat(FHandle.Get(), name.c_str(), 0));
}

void TOpenFolder::DeleteFolder(const std::string& name) const {
  if (!(InfoOf(FHandle.Get(), name).st_mode & S_IWUSR)) throw EOSError(EACCES);
  Check(unlinkat(FHandle.Get(), name.c_str(), AT_REMOVEDIR));
}

}  // namespace Brantex::FileOps
