#include "Core/Logging/Utils.h"

#include "Core/Logging/BuildHistory.h"

namespace Brantex {
namespace {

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

std::string Sanitise(const std::string& fileName, std::u16string_view alsoAllowed) {
  TNameParts parts(fileName);
  std::u16string base = Text::ToUtf16(parts.Base);
  for (char16_t& c : base) {
    bool plain = (c >= u'0' && c <= u'9') || (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z') || c == u'_';
    if (!plain && alsoAllowed.find(c) == alsoAllowed.npos) c = u'_';
  }
  return parts.Folder + Text::FromUtf16(base);
}

}  // namespace

std::string SanitiseText(const std::string& fileName) { return Sanitise(fileName, u" -"); }
std::string SanitiseTextOld(const std::string& fileName) { return Sanitise(fileName, u""); }
std::string SanitiseLogFileName(const std::string& fileName) { return SanitiseText(fileName) + TNameParts(fileName).Extension; }

bool IsMwLogArchiveDB(const std::string& fileName) {
  std::string extension = TNameParts(fileName).Extension;
  return Text::Same(extension, ".log5") || Text::Same(extension, ".log4");
}

}  // namespace Brantex
