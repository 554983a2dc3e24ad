#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "Platform/ClassTable.h"
#include "Platform/DateTime.h"
#include "Platform/Encoding.h"
#include "Platform/Strings.h"

// Text files and what the file system knows about a file. Names may come from a project: "\" is a separator too.
namespace Brantex {

// Stored by ordinal, with this spelling.
enum class TEncodingType { ANSI, UTF8, UTF16, UFT16BE };
CORVANE_ENUM(TEncodingType, "ANSI", "UTF8", "UTF16", "UFT16BE")
TEncoding EncodingOf(TEncodingType type);

namespace TFileReader {
std::string LoadFromFile(std::string_view fileName);  // raises EFOpenError, as the next
// Without an encoding it is detected and handed back, see DecodeText.
std::string LoadFromFile(std::string_view fileName, std::optional<TEncoding>& encoding, bool* hasByteOrderMark = nullptr);
}  // namespace TFileReader

namespace TFileWriter {
// Replaces the file whole, see ReplaceFile. Raises EFCreateError.
void SaveToFile(std::string_view fileName, std::string_view text, bool writeBOM, TEncoding encoding = TEncoding::UTF16);
}  // namespace TFileWriter

enum TFileTimes { ftCreated, ftModified, ftAccessed };

// All times are local; false when the file can't be reached.
bool GetFileTimes(std::string_view fileName, TDateTime& created, TDateTime& modified, TDateTime& accessed);
bool GetFileTimes(std::string_view fileName, TDateTime& value, TFileTimes kind);
// No file system lets a program set the time of creation: it stays, and setting only that one answers false.
bool SetFileTimes(std::string_view fileName, TDateTime created, TDateTime modified, TDateTime accessed);
bool SetFileTimes(std::string_view fileName, TFileTimes kind, TDateTime value);

namespace TFileInfo {
TDateTime GetFileDateTime(std::string_view fileName);  // last written; 0 when it can't be read
// False for a folder and for what doesn't exist; the times are in steps of two seconds.
bool GetFileInfo(std::string_view fileName, TDateTime& created, TDateTime& modified, int64_t& size);
// A new empty file that only the user can read; in the temporary folder when none is given.
std::string GetTemporaryFileName(std::string_view prefix, std::string_view folder = {});
// As above with a plain name: prefix, a number when the name is taken, extension. Empty when no file can be made.
std::string GetUniqueTempFile(std::string_view prefix, std::string_view extension);
bool IsFileSameExceptExt(std::string_view file1, std::string_view file2);
// CRC-32 as "$" and 8 hexadecimal digits. The reading ends when `isStopped` says so, as a failure.
std::string GetFileCRC(std::string_view fileName, const std::function<bool()>& isStopped = {});
}  // namespace TFileInfo

// The lines of a text file that is written back as it was read: same encoding, same line breaks, and a last line break only where there was one.
class TBrantexStringList : public TStrings {
 public:
  std::string GetText() const override;
  void SetText(std::string_view text) override;  // a text that ends in a line break has an empty last line
  void LoadFromFile(std::string_view fileName);
  void SaveToFile(std::string_view fileName) const;                // raises for a character that the encoding lacks
  void SaveToFile(std::string_view fileName, TEncoding encoding);  // with its byte-order mark; remembers the encoding

  TEncoding Encoding = TEncoding::UTF8;
  bool HasBOM = false;
};

}  // namespace Brantex
