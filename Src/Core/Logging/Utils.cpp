#include "Core/Logging/Utils.h"

#include "Platform/Database.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

constexpr const char* kBeside = " - parallel ";

struct TNameParts {
  std::string Folder, Base, Extension;
  explicit TNameParts(const std::string& fileName) {
    size_t name = fileName.find_last_of("/\\") + 1;  // 0 when there is no separator
    size_t dot = fileName.rfind('.');
    if (dot == std::string::npos || dot < name) dot = fileName.size();
    Folder = fileName.substr(0, name);
    Base = fileName.substr(name, dot - name);
    Extension = fileName.substr(dot);
  }
};

std::string Sanitise(const std::string& fileName, bool (*isAllowed)(char16_t)) {
  TNameParts parts(fileName);
  std::u16string base = Text::ToUtf16(parts.Base);
  for (char16_t& c : base) {
    const bool isPlain = (c >= u'0' && c <= u'9') || (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z');
    if (!isPlain && !isAllowed(c)) c = u'_';
  }
  return parts.Folder + Text::FromUtf16(base);
}

}  // namespace

// Letters of other alphabets stay: else all names of one length would be the same.
std::string SanitiseText(const std::string& fileName) {
  return Sanitise(fileName, [](char16_t c) { return c == u' ' || c == u'-' || c > 0xA0; });
}
std::string SanitiseTextOld(const std::string& fileName) {
  return Sanitise(fileName, [](char16_t) { return false; });
}
std::string SanitiseLogFileName(const std::string& fileName) { return SanitiseText(fileName) + TNameParts(fileName).Extension; }

std::string LogBeside(const std::string& fileName, int number) {
  const TNameParts parts(fileName);
  return parts.Folder + parts.Base + kBeside + std::to_string(number) + parts.Extension;
}
bool IsLogBeside(const std::string& fileName) { return TNameParts(fileName).Base.find(kBeside) != std::string::npos; }

bool IsMwLogArchiveDB(const std::string& fileName) {
  std::string extension = TNameParts(fileName).Extension;
  return Text::Same(extension, ".log5") || Text::Same(extension, ".log4");
}

void CheckLogFileExtension(const std::string& fileName) {
  if (!IsMwLogArchiveDB(fileName)) throw Exception("Log files must have extension : .log5");
}

bool IsLogFileReadOnly(const std::string& fileName) {
  using std::filesystem::perms;
  std::error_code missing;
  perms mode = std::filesystem::status(fileName, missing).permissions();  // not access(): the administrator may write any file
  return !missing && mode != perms::unknown && (mode & (perms::owner_write | perms::group_write | perms::others_write)) == perms::none;
}

bool IsLogFileWritable(const std::string& fileName, std::string& errorMessage) {
  errorMessage.clear();
  if (fileName.empty() || !std::filesystem::exists(fileName)) return true;
  if (IsLogFileReadOnly(fileName)) {
    errorMessage = "Log file is read only: " + fileName;
    return false;
  }
  try {
    TDatabase(fileName, TDatabase::Exclusive);
  } catch (const EDatabaseError& e) {
    if (e.Kind == EDatabaseError::Damaged) return true;  // opening it repairs that
    errorMessage = e.Kind == EDatabaseError::Locked ? cLogFileLocked : e.Message();
    return false;
  }
  return true;
}

}  // namespace Brantex
