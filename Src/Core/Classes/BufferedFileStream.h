#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/FileHandle.h"

namespace Brantex {

// Reads and writes here and there in an open file, one page of which is kept in memory, so that accesses close to each other cost few calls
// of the system. For one thread; nobody else may write to the file meanwhile. Failures raise EOSError.
class TpsBufferedHandleStream {
 public:
  enum TOrigin { Beginning, Current, End };
  TpsBufferedHandleStream(int handle, size_t bufferSize);  // the handle stays the caller's
  TpsBufferedHandleStream(const TpsBufferedHandleStream&) = delete;
  TpsBufferedHandleStream& operator=(const TpsBufferedHandleStream&) = delete;
  ~TpsBufferedHandleStream();  // commits; a failure is lost then

  size_t Read(void* buffer, size_t count);  // less than `count` only at the end of the file
  void Write(const void* buffer, size_t count);
  int64_t Seek(int64_t offset, TOrigin origin);  // the new position; raises for one outside the file
  int64_t GetSize() const { return FSize; }
  void SetSize(int64_t size);
  void Commit();  // what was written is on the disk afterwards

  bool MustFlush = false;  // also after each page

 private:
  void GoToPage();
  void WritePage();
  size_t PlaceInPage() const { return size_t(FPosition - FPageStart); }

  int FHandle;
  std::vector<char> FPage;
  int64_t FPageStart = 0, FPosition = 0, FSize;
  size_t FByteCount = 0;  // how much of the page is there; 0: it was not read yet
  bool FDirty = false;
};

// The same for a file of its own.
class TpsBufferedFileStream : TFileHandle, public TpsBufferedHandleStream {
 public:
  enum TMode { OpenRead, OpenReadWrite, Create };  // Create empties a file that is there
  TpsBufferedFileStream(std::string_view fileName, TMode mode, size_t bufferSize);
};

}  // namespace Brantex
