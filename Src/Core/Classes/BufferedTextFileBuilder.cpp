#include "Core/Classes/BufferedTextFileBuilder.h"

#include <unistd.h>

#include "Core/Utils/Path.h"
#include "Platform/Files.h"

namespace Brantex {

TBufferedTextFileBuilder::TBufferedTextFileBuilder(std::string_view fileName, TEncoding encoding, size_t bufferSize, bool deleteOnClose)
    : FFileName(TPathUtils::Native(fileName)),
      FEncoding(encoding),
      FDeleteOnClose(deleteOnClose),
      FBuffer(new char[bufferSize]),
      FFile(fopen(FFileName.c_str(), "w+e")) {
  if (!FFile) throw EFCreateError("Cannot create file \"" + FFileName + "\". " + SystemMessage(errno), errno);
  setvbuf(FFile, FBuffer.get(), _IOFBF, bufferSize);
  Write(FEncoding.Preamble());
}

TBufferedTextFileBuilder::~TBufferedTextFileBuilder() {
  if (FFile) fclose(FFile);
  if (FDeleteOnClose) unlink(FFileName.c_str());
}

void TBufferedTextFileBuilder::Check(bool done) const {
  if (!done) throw EFCreateError("Cannot write file \"" + FFileName + "\". " + SystemMessage(errno), errno);
}

FILE* TBufferedTextFileBuilder::Open() const {
  if (!FFile) throw Exception("File is Closed!");
  return FFile;
}

void TBufferedTextFileBuilder::Write(std::string_view bytes) {
  Check(fwrite(bytes.data(), 1, bytes.size(), Open()) == bytes.size());
  FPosition += int64_t(bytes.size());
  FSize = std::max(FSize, FPosition);
}

void TBufferedTextFileBuilder::Append(std::string_view text) { Write(FEncoding.Encode(text)); }

void TBufferedTextFileBuilder::AppendLine(std::string_view text) { Append(std::string(text) + "\r\n"); }

int64_t TBufferedTextFileBuilder::GetPosition() const { return Open(), FPosition; }

void TBufferedTextFileBuilder::SetPosition(int64_t position) {
  Check(fseeko(Open(), position, SEEK_SET) == 0);
  FPosition = position;
}

void TBufferedTextFileBuilder::Flush() {
  if (FFile) Check(fflush(FFile) == 0);
}

void TBufferedTextFileBuilder::Close() {
  if (!FFile) return;
  FILE* file = std::exchange(FFile, nullptr);
  Check(fclose(file) == 0);
}

}  // namespace Brantex
