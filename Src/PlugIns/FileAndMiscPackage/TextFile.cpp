#include "PlugIns/FileAndMiscPackage/TextFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "Platform/Files.h"
#include "Platform/Text.h"
#include "Platform/Threads.h"
#include "PlugIns/FileAndMiscPackage/FileOps.h"

namespace Brantex {
namespace {

[[noreturn]] void FailToWrite(const std::string& path, int error = errno) {
  throw EFCreateError("Cannot write file \"" + path + "\". " + SystemMessage(error), error);
}

void CheckWritable(const std::string& path) {
  if (FileOps::IsFile(path) && FileOps::IsReadOnly(path)) FailToWrite(path, EACCES);
}

std::string ReadBlock(int file, off_t from, size_t size) {
  std::string bytes(size, 0);
  const ssize_t count = pread(file, bytes.data(), size, from);
  bytes.resize(size_t(std::max<ssize_t>(count, 0)));
  return bytes;
}

// Only what is no plain ASCII tells the encodings without a mark apart; then the whole file must be looked at.
TEncoding EncodingForMore(const std::string& path, const std::string& start, const std::string& text) {
  std::optional<TEncoding> encoding;
  bool hasMark = false;
  DecodeText(start, encoding, &hasMark);
  const bool isAscii = std::all_of(text.begin(), text.end(), [](char c) { return !(c & 0x80); });
  return hasMark || isAscii ? *encoding : TTextFile::Read(path).Encoding;
}

void AppendBytes(int file, off_t size, std::string_view bytes) {
  off_t end = size;
  while (!bytes.empty()) {
    const ssize_t count = write(file, bytes.data(), bytes.size());
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) {
      const EOSError error(errno);
      struct stat info {};
      const bool isLast = fstat(file, &info) == 0 && info.st_size == end;  // nobody wrote behind it
      if (isLast) [[maybe_unused]]
        int cut = ftruncate(file, size);
      throw error;
    }
    end += count;
    bytes.remove_prefix(size_t(count));
  }
}

}  // namespace

TTextFile TTextFile::Read(const std::string& path) {
  const std::string bytes = ReadFile(path);
  TTextFile file;
  std::optional<TEncoding> encoding;
  file.Text = DecodeText(bytes, encoding, &file.HasMark);
  file.Encoding = *encoding == TEncoding::ASCII ? TEncoding::UTF8 : *encoding;  // which may get other characters and a mark
  const size_t mark = file.HasMark ? encoding->Preamble().size() : 0;
  const std::string_view content = std::string_view(bytes).substr(mark);
  file.FHoldsAll = content == file.Text || content == encoding->Encode(file.Text);
  return file;
}

void TTextFile::Write(const std::string& path) const {
  if (!FHoldsAll) throw Exception("The file holds bytes that are no text in its encoding: they would be lost.");
  CheckWritable(path);
  ReplaceFile(path, std::string(HasMark ? Encoding.Preamble() : "") + Encoding.EncodeWhole(Text));
}

void TTextFile::Append(const std::string& path, const std::string& text, TEncoding encoding) {
  CheckWritable(path);
  const int file = open(path.c_str(), O_RDWR | O_APPEND | O_CLOEXEC);
  if (file < 0) FailToWrite(path);
  TFinally closing([&] { close(file); });
  struct stat info {};
  fstat(file, &info);
  std::string addition = text;
  if (info.st_size > 0) {
    constexpr off_t kBlock = 65536;  // of whole UTF-16 units
    encoding = EncodingForMore(path, ReadBlock(file, 0, 4), text);
    const std::string end = ReadBlock(file, std::max<off_t>(info.st_size / 2 * 2 - kBlock, 0), kBlock + 1);
    addition = Text::Replace("\r\n" + text, "\r\n", LineBreakOf(encoding.Decode(end)));
  }
  try {
    AppendBytes(file, info.st_size, encoding.EncodeWhole(addition));
  } catch (const EOSError& e) {
    FailToWrite(path, e.Code);
  }
}

std::string LineBreakOf(std::string_view text) { return text.find('\n') != text.npos && text.find('\r') == text.npos ? "\n" : "\r\n"; }

}  // namespace Brantex
