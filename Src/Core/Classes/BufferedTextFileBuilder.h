#pragma once
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>

#include "Platform/Encoding.h"

namespace Brantex {

// Writes a long text into a new file piece by piece; for a text that is there as a whole use TFileWriter. Sizes and positions are bytes. Every
// failure to write raises EFCreateError, at the latest from Close.
class TBufferedTextFileBuilder {
 public:
  // Replaces an existing file and begins with the encoding's byte-order mark.
  explicit TBufferedTextFileBuilder(std::string_view fileName, TEncoding encoding = TEncoding::UTF8, size_t bufferSize = 131072,
                                    bool deleteOnClose = false);
  TBufferedTextFileBuilder(const TBufferedTextFileBuilder&) = delete;
  TBufferedTextFileBuilder& operator=(const TBufferedTextFileBuilder&) = delete;
  ~TBufferedTextFileBuilder();

  void Append(std::string_view text);
  void AppendLine(std::string_view text);                                                 // and CR LF
  bool IsEmpty() const { return GetPosition() == int64_t(FEncoding.Preamble().size()); }  // nothing but the mark
  const std::string& GetFileName() const { return FFileName; }
  int64_t GetSize() const { return FSize; }
  int64_t GetPosition() const;  // raises "File is Closed!", as the next
  void SetPosition(int64_t position);
  void Flush();
  void Close();

 private:
  void Check(bool done) const;
  FILE* Open() const;
  void Write(std::string_view bytes);
  std::string FFileName;
  TEncoding FEncoding;
  bool FDeleteOnClose;
  std::unique_ptr<char[]> FBuffer;
  FILE* FFile;
  int64_t FPosition = 0, FSize = 0;
};

}  // namespace Brantex
