#include "Core/Scripting/TextStream.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "Core/Scripting/RuntimeObjects.h"
#include "Platform/Files.h"
#include "Platform/OpenPipe.h"

namespace Brantex {

using namespace ScriptErrors;

void TTextStream::Count(std::string_view text) {
  size_t last = text.rfind('\n');
  if (last != text.npos) FLine += int(std::count(text.begin(), text.end(), '\n')), FColumn = 1;
  FColumn += int(Text::Length(text.substr(last == text.npos ? 0 : last + 1)));
}

std::string TTextStream::Take(size_t bytes) {
  std::string taken(Rest().substr(0, bytes));
  Count(taken);
  FStart += taken.size();
  if (FStart > FText.size() / 2) {
    FText.erase(0, FStart);
    FStart = 0;
  }
  return Text::Repair(taken);
}

bool TTextStream::IsAtEnd() { return Rest().empty() && !ReadMore(); }
bool TTextStream::IsAtLineEnd() { return IsAtEnd() || Rest().starts_with("\r\n") || Rest().starts_with('\n'); }

std::string TTextStream::Read(int count) {
  if (count < 0) FailScript(InvalidCall);
  if (count > 0 && IsAtEnd()) FailScript(InputPastEnd);
  constexpr size_t kMostBytes = 3;  // of a unit
  while (Rest().size() < kMostBytes * size_t(count) && Text::Length(Rest()) < size_t(count) && ReadMore()) {
  }
  size_t bytes = 0;
  for (int units = 0; units < count && bytes < Rest().size();) {
    auto first = static_cast<unsigned char>(Rest()[bytes]);
    units += first < 0xF0 ? 1 : 2;
    bytes += first < 0xC0 ? 1 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : 4;
  }
  return Take(bytes);
}

std::string TTextStream::ReadLine() {
  if (IsAtEnd()) FailScript(InputPastEnd);
  size_t end;
  for (size_t searched = 0; (end = Rest().find('\n', searched)) == std::string_view::npos;) {
    searched = Rest().size();
    if (!ReadMore()) break;
  }
  std::string line = Take(end == std::string_view::npos ? Rest().size() : end + 1);
  if (line.ends_with('\n')) line.pop_back();
  if (line.ends_with('\r')) line.pop_back();
  return line;
}

std::string TTextStream::ReadAll() {
  while (ReadMore()) {
  }
  return Take(Rest().size());
}

void TTextStream::Put(std::string_view) { FailScript(BadFileMode); }

void TTextStream::Write(std::string text) {
  Put(text);
  Count(text);
}

void TTextStream::WriteLine(std::vector<TVariant>& arguments) { Write(TScriptArguments(arguments, 0, 1).Text(0) + FBreak); }

void TTextStream::WriteBlankLines(int count) {
  for (int i = 0; i < count; ++i) Write(FBreak);
}

// clang-format off
const TClass& TTextStream::Class() {
  static const TClass& info = Describe<TTextStream>("TextStream")
      .Summary("A text that is read or written piece by piece.")
      .Abstract()
      .Published<&TTextStream::IsAtEnd>("AtEndOfStream")
          .Help("Whether all is read")
      .Published<&TTextStream::IsAtLineEnd>("AtEndOfLine")
          .Help("Whether the line is read to its end")
      .Published<&TTextStream::GetLine>("Line")
          .Help("The number of the present line, from 1")
      .Published<&TTextStream::GetColumn>("Column")
          .Help("The number of the present character in its line, from 1")
      .Method<&TTextStream::Read>("Read(count): The next characters; fails at the end")
      .Method<&TTextStream::ReadLine>("ReadLine(): The next line, without its break; fails at the end: ask AtEndOfStream first")
      .Method<&TTextStream::ReadAll>("ReadAll(): All that is left")
      .Method<&TTextStream::Skip>("Skip(count): Passes over characters")
      .Method<&TTextStream::SkipLine>("SkipLine(): Passes over a line")
      .Method<&TTextStream::Write>("Write(text): Writes a text, without a line break")
      .ScriptMethod<&TTextStream::WriteLine>("WriteLine([text]): Writes a text and a line break")
      .Method<&TTextStream::WriteBlankLines>("WriteBlankLines(count): Writes line breaks")
      .Method<&TTextStream::Close>("Close(): Ends the work with it");
  return info;
}
// clang-format on

TFileStream::TFileStream(const std::string& path, int mode, bool create, int format, bool mustBeNew) : FPath(path) {
  if (mode == ForReading) {
    Load(format == TristateTrue, create);
    return;
  }
  if (mode != ForWriting && mode != ForAppending) FailScript(InvalidCall);
  if (!mustBeNew) LearnFrom(path);
  int flags = O_CLOEXEC | O_WRONLY | (create ? O_CREAT : 0) | (mode == ForWriting ? O_TRUNC : O_APPEND) | (mustBeNew ? O_EXCL : 0);
  FFile = OpenFileOrPipe(path, flags);
  if (!FFile.IsOpen()) FailFile(errno == ENOENT && create ? ENOTDIR : errno, path);
  struct stat state {};
  FIsOwn = FIsEmpty = fstat(FFile.Get(), &state) == 0 && state.st_size == 0;
  if (!FIsEmpty) return;
  const bool isWide = FEncoding == TEncoding::UTF16 || FEncoding == TEncoding::UTF16BE;
  if (format == TristateTrue && !isWide) FEncoding = TEncoding::UTF16;
  if (format == TristateFalse && isWide) FEncoding = TEncoding::UTF8, FHasMark = false;
  if (FHasMark || format == TristateTrue) PutBytes(FEncoding.Preamble());
}

// Logs grow by one line at a time: of a long file the first and the last block tell enough.
void TFileStream::LearnFrom(const std::string& path) {
  struct stat state {};
  if (stat(path.c_str(), &state) != 0 || !S_ISREG(state.st_mode) || state.st_size == 0) return;
  const TFileHandle file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
  if (!file.IsOpen()) return;
  constexpr off_t kBlock = 1 << 16;
  auto read = [&](off_t from) {
    std::string bytes(size_t(kBlock), 0);
    bytes.resize(size_t(std::max<ssize_t>(pread(file.Get(), bytes.data(), bytes.size(), from), 0)));
    return bytes;
  };
  std::optional<TEncoding> encoding;
  std::string bytes = read(0);
  for (bool isWhole = state.st_size <= kBlock; !isWhole && !bytes.empty() && bytes.back() & 0x80; bytes.pop_back())
    isWhole = bytes.back() & 0x40;  // the last character may be cut
  const std::string text = DecodeText(bytes, encoding, &FHasMark);
  if (*encoding == TEncoding::ASCII && state.st_size > kBlock) {
    std::string end = read(std::max(kBlock, state.st_size - kBlock));
    end.erase(0,
              std::min(end.size(), size_t(std::find_if(end.begin(), end.end(), [](char c) { return (c & 0xC0) != 0x80; }) - end.begin())));
    encoding.reset();
    DecodeText(end, encoding);
  }
  FEncoding = *encoding == TEncoding::ASCII ? TEncoding::UTF8 : *encoding;
  const size_t end = text.find('\n');
  if (end != text.npos) FBreak = end > 0 && text[end - 1] == '\r' ? "\r\n" : "\n";
}

void TFileStream::Load(bool isWide, bool create) {
  try {
    if (create) CreateNewFile(FPath, 0666);
    std::string bytes = ReadFile(FPath);
    std::optional<TEncoding> encoding;
    if (isWide && !bytes.starts_with("\xFE\xFF")) encoding = TEncoding::UTF16;
    FText = DecodeText(bytes, encoding);
  } catch (const EOSError& e) {
    FailFile(e.Code, FPath);
  }
}

void TFileStream::Put(std::string_view text) {
  if (!FFile.IsOpen()) FailScript(BadFileMode);
  if (text.empty()) return;
  FIsProgram = FIsProgram || (FIsEmpty && text.starts_with("#!"));
  FIsEmpty = false;
  if (FIsProgram) FBreak = "\n";
  const std::string lines = FIsProgram ? Text::Replace(text, "\r\n", "\n") : std::string(text);
  try {
    PutBytes(FEncoding.EncodeWhole(lines));
  } catch (const EConvertError&) {
    if (!FIsOwn) FailScript(InvalidCall, FPath + " has an encoding without these characters");
    TurnIntoUtf8();
    PutBytes(lines);
  }
}

// The encoding of the old content doesn't have all characters of the new one.
void TFileStream::TurnIntoUtf8() {
  const std::string text = FEncoding.Decode(ReadFile(FPath));
  if (ftruncate(FFile.Get(), 0) != 0 || lseek(FFile.Get(), 0, SEEK_SET) != 0) FailFile(errno, FPath);
  FEncoding = TEncoding::UTF8;
  PutBytes(text);
}

void TFileStream::PutBytes(std::string_view bytes) {
  while (!bytes.empty()) {
    const ssize_t count = write(FFile.Get(), bytes.data(), bytes.size());
    if (count < 0 && errno != EINTR) FailFile(errno, FPath);
    if (count > 0) bytes.remove_prefix(size_t(count));
  }
}

void TFileStream::Close() {
  const TFileHandle file = std::move(FFile);
  FText.clear();
  FStart = 0;
  try {
    if (file.IsOpen()) CheckWritten(file.Get());
  } catch (const EOSError& e) {
    FailFile(e.Code, FPath);
  }
}

}  // namespace Brantex
