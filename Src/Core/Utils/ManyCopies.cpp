#include "Core/Utils/ManyCopies.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <atomic>

#include "Platform/Files.h"
#include "Platform/Threads.h"

namespace Brantex::FileOps {
namespace {

constexpr size_t kAhead = 32;        // so many files are read before their turn
constexpr size_t kWorthReading = 8;  // fewer are copied before anybody has read them
constexpr size_t kSmall = 64 << 10;  // greater ones are copied without a detour through our memory

bool IsEmpty(const std::string& folder) {
  std::error_code error;
  if (std::filesystem::is_empty(folder.empty() ? "." : folder, error) && !error) return true;
  RemoveUnfinishedFiles(folder);
  return false;
}

}  // namespace

// One of the files that are expected.
struct TManyCopies::TFile {
  enum TState { Waiting, Read, Left };  // left: what it takes to copy it is found in its turn
  std::string Name;
  std::atomic<TState> State = Waiting;
  struct stat Info {};
  std::unique_ptr<char[]> Content;
};

// From one folder to another.
struct TManyCopies::TWay {
  TWay(const std::string& from, const std::string& to, std::vector<std::string> names);
  size_t End() const { return std::min(Count, Turn + kAhead); }
  bool ReadNext();  // false when there is nothing to do for now
  bool Read(TFile& file) const;
  bool Write(const TFile& file) const;
  TFile* Find(const std::string& name);

  const std::string From, To, Unfinished;  // the last: the path of a copy until it is whole
  const bool IsEmpty;                      // the target, so that nobody need look for files of the same name
  const size_t Count;
  const std::unique_ptr<TFile[]> Files;  // in their order
  std::atomic<size_t> Next = 0;          // to be read
  std::atomic<size_t> Turn = 0;          // to be copied
};

TManyCopies::TWay::TWay(const std::string& from, const std::string& to, std::vector<std::string> names)
    : From(from), To(to), Unfinished(UnfinishedNameFor(to)), IsEmpty(FileOps::IsEmpty(to)), Count(names.size()), Files(new TFile[Count]) {
  for (size_t i = 0; i < Count; ++i) Files[i].Name = std::move(names[i]);
}

bool TManyCopies::TWay::ReadNext() {
  size_t next = Next;
  do {
    if (next >= End()) return false;
  } while (!Next.compare_exchange_weak(next, next + 1));
  TFile& file = Files[next];
  file.State = Read(file) ? TFile::Read : TFile::Left;
  file.State.notify_all();
  return true;
}

bool TManyCopies::TWay::Read(TFile& file) const {
  const TFileHandle source(open((From + file.Name).c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));  // a pipe must not hold the run up
  if (!source.IsOpen() || fstat(source.Get(), &file.Info) != 0 || !S_ISREG(file.Info.st_mode)) return false;
  const size_t size = size_t(file.Info.st_size);
  if (size > kSmall) return false;
  file.Content.reset(new (std::nothrow) char[size + 1]);  // some files of the system only say that they are empty
  return file.Content && read(source.Get(), file.Content.get(), size + 1) == file.Info.st_size;
}

// False when it can't be done, for whatever reason.
bool TManyCopies::TWay::Write(const TFile& file) const {
  const std::string path = To + file.Name;
  struct stat other {};
  if (!IsEmpty && lstat(path.c_str(), &other) == 0) return false;
  TFileHandle copy(open(Unfinished.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, file.Info.st_mode & 0777));
  if (!copy.IsOpen()) return false;
  try {
    const bool isWhole = write(copy.Get(), file.Content.get(), size_t(file.Info.st_size)) == file.Info.st_size;
    if (isWhole && SetLike(copy.Get(), file.Info) && close(copy.Release()) == 0) return RenameFile(Unfinished, path, false), true;
  } catch (const EOSError&) {  // somebody else has just taken the name
  }
  unlink(Unfinished.c_str());
  return false;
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
  const std::string name = NameOf(source);
  if (name != NameOf(target) || !IsBetween(FolderOf(source), FolderOf(target))) return false;
  TWay& way = *FWay;
  TFile* file = way.Find(name);
  if (!file) return false;
  if (way.Turn % (kAhead / 2) == 0) FChanged.notify_all();  // there is room ahead again
  while (file->State == TFile::Waiting) {
    if (!way.ReadNext()) file->State.wait(TFile::Waiting);
  }
  const bool isCopied = file->State == TFile::Read && way.Write(*file);
  file->Content.reset();
  FIsReadOnly = !(file->Info.st_mode & S_IWUSR);
  if (isCopied && transfer.Progress) transfer.Progress(file->Info.st_size, file->Info.st_size);
  return isCopied;
}

}  // namespace Brantex::FileOps
