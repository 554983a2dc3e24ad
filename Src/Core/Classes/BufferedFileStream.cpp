#include "Core/Classes/BufferedFileStream.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "Core/Utils/Path.h"

namespace Brantex {
namespace {

constexpr size_t cUnit = 1024, cLargest = 32768;

void Check(bool done) {
  if (!done) throw EOSError(errno);
}

int64_t SizeOf(int handle) {
  struct stat info {};
  Check(fstat(handle, &info) == 0);
  return info.st_size;
}

int Open(std::string_view fileName, TpsBufferedFileStream::TMode mode) {
  constexpr int flags[] = {O_RDONLY, O_RDWR, O_RDWR | O_CREAT | O_TRUNC};
  const int handle = open(TPathUtils::Native(fileName).c_str(), flags[mode] | O_CLOEXEC, 0666);
  Check(handle >= 0);
  return handle;
}

}  // namespace

TpsBufferedHandleStream::TpsBufferedHandleStream(int handle, size_t bufferSize)
    : FHandle(handle), FPage(std::clamp((bufferSize + cUnit - 1) / cUnit * cUnit, cUnit, cLargest)), FSize(SizeOf(handle)) {}

TpsBufferedHandleStream::~TpsBufferedHandleStream() {
  try {
    Commit();
  } catch (const EOSError&) {
    // The writer had its chance to commit and hear of it.
  }
}

// Makes the page that holds the position the current one and reads what the file has of it.
void TpsBufferedHandleStream::GoToPage() {
  const int64_t start = FPosition - FPosition % int64_t(FPage.size());
  if (start != FPageStart) {
    WritePage();
    FPageStart = start;
    FByteCount = 0;
  }
  const size_t wanted = size_t(std::clamp<int64_t>(FSize - FPageStart, 0, int64_t(FPage.size())));
  while (FByteCount < wanted) {
    const ssize_t count = pread(FHandle, FPage.data() + FByteCount, wanted - FByteCount, FPageStart + int64_t(FByteCount));
    if (count == 0) throw EOSError(EIO);  // somebody has cut the file
    Check(count > 0 || errno == EINTR);
    FByteCount += size_t(std::max<ssize_t>(count, 0));
  }
}

void TpsBufferedHandleStream::WritePage() {
  for (size_t done = 0; FDirty && done < FByteCount;) {
    const ssize_t count = pwrite(FHandle, FPage.data() + done, FByteCount - done, FPageStart + int64_t(done));
    Check(count > 0 || errno == EINTR);
    done += size_t(std::max<ssize_t>(count, 0));
  }
  if (std::exchange(FDirty, false) && MustFlush) Check(fsync(FHandle) == 0);
}

size_t TpsBufferedHandleStream::Read(void* buffer, size_t count) {
  size_t done = 0;
  for (count = std::min(count, size_t(FSize - FPosition)); done < count;) {
    GoToPage();
    const size_t part = std::min(count - done, FByteCount - PlaceInPage());
    std::memcpy(static_cast<char*>(buffer) + done, FPage.data() + PlaceInPage(), part);
    done += part;
    FPosition += int64_t(part);
  }
  return done;
}

void TpsBufferedHandleStream::Write(const void* buffer, size_t count) {
  for (size_t done = 0; done < count;) {
    GoToPage();
    const size_t part = std::min(count - done, FPage.size() - PlaceInPage());
    std::memcpy(FPage.data() + PlaceInPage(), static_cast<const char*>(buffer) + done, part);
    FDirty = true;
    FByteCount = std::max(FByteCount, PlaceInPage() + part);
    done += part;
    FPosition += int64_t(part);
    FSize = std::max(FSize, FPosition);
  }
}

int64_t TpsBufferedHandleStream::Seek(int64_t offset, TOrigin origin) {
  const int64_t position = offset + (origin == Beginning ? 0 : origin == Current ? FPosition : FSize);
  if (position < 0 || position > FSize) throw EOSError(EINVAL);
  return FPosition = position;
}

void TpsBufferedHandleStream::SetSize(int64_t size) {
  WritePage();
  Check(ftruncate(FHandle, size) == 0);
  FByteCount = 0;  // read it anew
  FSize = size;
  FPosition = std::min(FPosition, size);
}

void TpsBufferedHandleStream::Commit() {
  if (!FDirty) return;
  WritePage();
  Check(fsync(FHandle) == 0);
}

TpsBufferedFileStream::TpsBufferedFileStream(std::string_view fileName, TMode mode, size_t bufferSize)
    : TFileHandle(Open(fileName, mode)), TpsBufferedHandleStream(Get(), bufferSize) {}

}  // namespace Brantex
