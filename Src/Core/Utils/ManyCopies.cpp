#include "Core/Utils/ManyCopies.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <atomic>

#include "Platform/Files.h"
#include "Platform/Threads.h"

namespace Brantex::FileOps {
namespace {

constexpr size_t kAhead = 32;         // so many files are read before their turn
constexpr size_t kWorthReading = 8;   // fewer are copied before anybody has read them
constexpr int64_t kSmall = 64 << 10;  // greater ones are copied without a detour through our memory

TFileHandle OpenFolder(const std::string& path) {
  return TFileHandle(open(path.empty() ? "." : path.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
}

// Not open when it is no file with a content.
TFileHandle OpenFile(int folder, const std::string& name, struct stat& info) {
  TFileHandle file(openat(folder, name.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));  // a pipe must not hold the run up
  if (file.IsOpen() && (fstat(file.Get(), &info) != 0 || !S_ISREG(info.st_mode))) file.Close();
  return file;
}

bool IsEmpty(const std::string& folder) {
  std::error_code error;
  if (std::filesystem::is_empty(folder.empty() ? "." : folder, error) && !error) return true;
  RemoveUnfinishedFiles(folder);
  return false;
}

void WriteAll(int file, std::string_view bytes) {
  while (!bytes.empty()) {
    const ssize_t written = write(file, bytes.data(), bytes.size());
    if (written < 0 && errno != EINTR) throw EOSError(errno);
    if (written > 0) bytes.remove_prefix(size_t(written));
  }
}

}  // namespace

// One of the files that are expected. Whoever makes it busy reads it.
struct TManyCopies::TFile {
  enum TState { Waiting, Busy, Read, Left };  // left: what it takes to copy it is found in its turn
  std::string Name;
  std::atomic<TState> State = Waiting;
  struct stat Info {};
  std::unique_ptr<char[]> Content;

  bool Take() {
    TState waiting = Waiting;
    return State.compare_exchange_strong(waiting, Busy);
  }
};

// From one open folder to another.
struct TManyCopies::TWay {
  TWay(const std::string& from, const std::string& to, std::vector<std::string> names);
  size_t End() const { return std::min(Count, Turn + kAhead); }
  bool ReadNext();  // false when there is nothing to do for now
  bool Read(TFile& file) const;
  TFile* Find(const std::string& name);

  const std::string From, To;
  const TFileHandle Source, Target;
  TNewFiles Copies;
  const size_t Count;
  const std::unique_ptr<TFile[]> Files;  // in their order
  std::atomic<size_t> Next = 0;          // to be read
  std::atomic<size_t> Turn = 0;          // to be copied
};

TManyCopies::TWay::TWay(const std::string& from, const std::string& to, std::vector<std::string> names)
    : From(from),
      To(to),
      Source(OpenFolder(from)),
      Target(OpenFolder(to)),
      Copies(Target.Get(), "", IsEmpty(to)),
      Count(names.size()),
      Files(new TFile[Count]) {
  for (size_t i = 0; i < Count; ++i) Files[i].Name = std::move(names[i]);
}

bool TManyCopies::TWay::ReadNext() {
  const size_t next = Next;
  if (next >= End()) return false;
  Next = next + 1;
  TFile& file = Files[next];
  if (!file.Take()) return true;
  file.State = Read(file) ? TFile::Read : TFile::Left;
  file.State.notify_all();
  return true;
}

bool TManyCopies::TWay::Read(TFile& file) const {
  const TFileHandle source = OpenFile(Source.Get(), file.Name, file.Info);
  const int64_t size = file.Info.st_size;
  const bool hasHoles = file.Info.st_blocks * 512 < size;
  if (!source.IsOpen() || size > kSmall || hasHoles) return false;
  const size_t room = size_t(std::max<int64_t>(size, 1));  // some files of the system only say that they are empty
  file.Content.reset(new (std::nothrow) char[room]);
  return file.Content && read(source.Get(), file.Content.get(), room) == size;
}

// Some may be passed over, none comes back.
TManyCopies::TFile* TManyCopies::TWay::Find(const std::string& name) {
  size_t at = Turn;
  while (at < Count && Files[at].Name != name) ++at;
  if (at == Count) return nullptr;
  Turn = at + 1;
  return &Files[at];
}

TManyCopies::TManyCopies() = default;
TManyCopies::~TManyCopies() = default;

bool TManyCopies::IsBetween(const std::string& source, const std::string& target) const {
  return FWay && FWay->From == source && FWay->To == target;
}

bool TManyCopies::HasRead(const std::string& source) const {
  if (!FWay || FWay->Turn == FWay->Count) return false;
  const TFile& next = FWay->Files[FWay->Turn];
  return next.State == TFile::Read && next.Name == NameOf(source) && FWay->From == FolderOf(source);
}

void TManyCopies::Expect(const std::string& source, const std::string& target, std::vector<std::string> names) {
  auto way = std::make_shared<TWay>(source, target, std::move(names));
  const bool isWorthReading = way->Count >= kWorthReading;
  {
    std::lock_guard lock(FLock);
    FWay.swap(way);
  }
  if (!isWorthReading) return;
  if (FReader.joinable()) FChanged.notify_all();
  else FReader = std::jthread([this](const std::stop_token& stop) { ReadAhead(stop); });
}

void TManyCopies::ReadAhead(const std::stop_token& stop) {
  SetThreadName("Reading ahead");
  const auto hasWork = [this] { return FWay && FWay->Next < FWay->End(); };
  std::unique_lock lock(FLock);
  while (FChanged.wait(lock, stop, hasWork) && !stop.stop_requested()) {
    // More mostly comes at once. To wake a thread for it would take the copier longer than a file.
    for (int idle = 0; idle < 20 && !stop.stop_requested(); ++idle) {
      const std::shared_ptr<TWay> way = FWay;
      lock.unlock();
      while (way && !stop.stop_requested() && way->ReadNext()) idle = 0;
      std::this_thread::sleep_for(std::chrono::microseconds(50));
      lock.lock();
    }
  }
}

bool TManyCopies::CopyNew(const std::string& source, const std::string& target, const TTransfer& transfer) {
  if (const std::string from = FolderOf(source), to = FolderOf(target); !IsBetween(from, to)) Expect(from, to, {});
  const std::string name = NameOf(target), sourceName = NameOf(source);
  TWay& way = *FWay;
  if (!way.Source.IsOpen() || !way.Target.IsOpen() || name.empty()) return false;
  TFile* file = way.Find(sourceName);
  if (file && way.Turn % (kAhead / 2) == 0) FChanged.notify_all();  // there is room ahead again
  try {
    if (file && !file->Take()) file->State.wait(TFile::Busy);
    if (file && file->State == TFile::Read) {
      const std::unique_ptr<char[]> content = std::move(file->Content);
      const int64_t size = file->Info.st_size;
      FIsReadOnly = !(file->Info.st_mode & S_IWUSR);
      if (!way.Copies.Add(
              name, file->Info,
              [&](int to) {
                WriteAll(to, {content.get(), size_t(size)});
              },
              transfer))
        return false;
      if (transfer.Progress) transfer.Progress(size, size);
      return true;
    }
    struct stat info {};
    const TFileHandle from = OpenFile(way.Source.Get(), sourceName, info);
    FIsReadOnly = !(info.st_mode & S_IWUSR);
    return from.IsOpen() && way.Copies.Add(
                                name, info, [&](int to) { CopyContent(from.Get(), to, transfer); }, transfer);
  } catch (const EOSError& e) {
    if (e.Code != ENOENT) throw;
    std::lock_guard lock(FLock);
    FWay = nullptr;  // somebody has put another folder in the place of this one
    return false;
  }
}

}  // namespace Brantex::FileOps
