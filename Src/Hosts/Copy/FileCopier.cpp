#include "Hosts/Copy/FileCopier.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <thread>

#include "Core/Utils/WindowsAttributes.h"
#include "Platform/Environment.h"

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

static bool IsSameTime(const timespec& one, const timespec& other) { return one.tv_sec == other.tv_sec && one.tv_nsec == other.tv_nsec; }

static void CheckCopy(const std::string& source, const std::string& target, const FileOps::TTransfer& transfer) {
  const TFileHandle from = FileOps::OpenSource(source, true), to = FileOps::OpenSource(target);
  struct stat before {
  }, after{};
  fstat(from.Get(), &before);
  if (fdatasync(to.Get()) != 0) throw EOSError(errno);
  posix_fadvise(to.Get(), 0, 0, POSIX_FADV_DONTNEED);  // from the disk, not from memory
  const bool isSame = FileOps::HaveSameContent(from.Get(), to.Get(), transfer);
  fstat(from.Get(), &after);
  if (!isSame && IsSameTime(before.st_mtim, after.st_mtim)) throw EOSError("The copy is not like its source", EIO);
}

TFileCopier::TFileCopier() {
  if (const std::string named = Environment::Get("CORVANE_NAMED_SOURCE"); !named.empty()) NamedSource = named;
  if (const std::string named = Environment::Get("CORVANE_NAMED_TARGET"); !named.empty()) NamedTarget = named;
}

std::string TFileCopier::Enter(const std::string& folder, const std::string& targetFolder, bool isWhole) {
  if (FFolders && FFolders->AreBetween(folder, targetFolder)) return {};
  const FileOps::TCopyFolders::TEnd source{folder, Move ? std::nullopt : NamedSource}, target{targetFolder, NamedTarget};
  FFolders = std::make_shared<FileOps::TCopyFolders>(source, target, true, isWhole);
  return FFolders->Hint();
}

void TFileCopier::Expect(const std::string& folder, const std::string& targetFolder, std::vector<std::string> names) {
  if (Move || ClearsArchive || names.empty()) return;  // what is written ahead may change before its turn
  try {
    Enter(folder, targetFolder);
    FCopies.Expect(FFolders, std::move(names), KeepOwner);
  } catch (const EOSError&) {  // it comes again with each file
  }
}

void TFileCopier::Copy(const std::string& sourceName, const std::string& targetName) {
  CheckStopped();
  Enter(FileOps::FolderOf(sourceName), FileOps::FolderOf(targetName));
  const std::string name = FileOps::NameOf(sourceName), target = FFolders->Target() + FileOps::NameOf(targetName);
  std::string source = FFolders->Source() + name;
  Transfer.Cancelled = [] { return Stopped.load(); };
  Transfer.KeepOwner = KeepOwner;
  Transfer.JudgesLinks = NamedTarget.has_value();
  bool isNew = false, isProtected = false;
  if (ClearsArchive) stat(source.c_str(), &FCopied);
  try {
    isNew = !Move && FCopies.CopyNew(source, target, Transfer);
    if (!isNew) {
      source = FFolders->SourceOf(name, KeepOwner);
      isProtected = !Move && !Transfer.ReplaceReadOnly && FileOps::IsReadOnly(target);
      (Move ? FileOps::Move : FileOps::Copy)(source, target, Transfer);
    }
    if (isProtected) return;  // it has this content already: any other would have failed
    if (Verify && !Move && !(FileOps::IsLink(source) && !FileOps::IsFile(source))) CheckCopy(source, target, Transfer);
  } catch (const EOSError&) {
    CheckStopped();
    throw;
  }
  if (!KeepReadOnly && !(isNew && !FCopies.IsReadOnly())) FileOps::SetReadOnly(target, false);
  if (!KeepTime) FileOps::SetLastWriteTime(target, Now());
}

// Who writes to the file from now on sets it again by that.
std::string TFileCopier::ClearArchive(const std::string& source) const {
  if (!ClearsArchive || Move) return {};
  try {
    if (!FileOps::ChangeWindowsAttributes(source, 0, FileOps::MarkedArchive)) return {};
    struct stat now {};
    const bool isSame = stat(source.c_str(), &now) == 0 && now.st_size == FCopied.st_size && IsSameTime(now.st_mtim, FCopied.st_mtim);
    if (!isSame) FileOps::ChangeWindowsAttributes(source, FileOps::MarkedArchive, 0);
    return {};
  } catch (const EOSError& e) {
    return "Files that keep the archive attribute are copied again: " + source + ", " + e.what();
  }
}

}  // namespace Brantex
