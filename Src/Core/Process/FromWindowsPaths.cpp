#include <unistd.h>

#include <filesystem>

#include "Core/Process/CommandText.h"
#include "Core/Process/FromWindows.h"
#include "Core/Utils/RegularExpressions.h"
#include "Platform/Place.h"
#include "Platform/Text.h"

namespace Brantex::FromWindows {

std::string WhyNoPlace(std::string_view path) {
  const bool hasDrive = path.size() > 2 && std::isalpha(uint8_t(path[0])) && path[1] == ':' && (path[2] == '\\' || path[2] == '/');
  const bool mayBeAway = hasDrive && path.size() == 3 && std::toupper(path[0]) != 'C';
  if (mayBeAway) return "names a drive, of which there is none here (where a disk may be away, /etc/fstab must name its folder)";
  if (hasDrive) return "names a drive, of which there is none here";
  const bool isShare = path.starts_with("\\\\") || path.starts_with("//");
  return isShare && !MissingPlace(Text::Replace(path, "\\", "/")).empty() ? "names a share, which isn't mounted here" : "";
}

std::string NoPlace(const std::string& written) {
  const std::string path(Text::Trim(written)), why = WhyNoPlace(path);
  return path + (why.empty() ? " is " + Text::Replace(path, "\\", "/") + " here" : " " + why + ": name a folder");
}

std::string WhyOtherName(const std::string& path, const std::string& folder) {
  const size_t letter = path.find('\\');
  if (letter == path.npos || letter == 0 || path[letter - 1] == '/' || IsControlSign(path, letter)) return {};
  const std::filesystem::path whole = std::filesystem::path(folder) / path, before = std::filesystem::path(folder) / path.substr(0, letter);
  std::error_code none;
  const bool isOther = access(whole.c_str(), F_OK) != 0 && std::filesystem::is_directory(before, none);
  return isOther ? "\"\\\" is a letter in a name here: write " + Text::Replace(path, "\\", "/") : "";
}

std::string WithPathsOfHere(std::string command) {
  static const TRegularExpression filter(R"(\b(?:[ef]?grep|awk|perl|sed)\b)");  // to which "\b" means something
  static const TRegularExpression name(R"(^(?:[\w*?.~@#%-]| +["'/-]))"), nameInPattern(R"(^\w[\w.-])");
  size_t path = command.npos;  // the last one in which a folder was found
  for (size_t at = command.find('\\', 1); at != command.npos; at = command.find('\\', at + 1)) {
    const std::string next = command.substr(at + 1, 2);
    for (const char* signs : {"\"'", "\"' \t\n=<>"}) {  // between quotes names have blanks
      size_t start = command.find_last_of(signs, at - 1) + 1;
      const char before = start > 0 ? command[start - 1] : ' ';
      const bool isEscaped = start > 1 && command[start - 2] == '\\';  // "{\"path\": \"/srv\"}"
      if (command[start] == '-') start += 2;                           // 7z x a.zip -o/srv/out
      std::error_code none;
      if (isEscaped || command[start] != '/' || at < start + 2) continue;
      if (start != path && !std::filesystem::is_directory(command.substr(start, at - start), none)) continue;
      const bool isAtEnd = next.empty() || (next[0] == before && before != ' ');
      if (!isAtEnd && !(filter.IsMatch(command) ? nameInPattern : name).IsMatch(next)) continue;
      command[at] = '/';
      path = start;
      break;
    }
  }
  return command;
}

std::set<std::string> NamesLikePlaces(const std::string& folder, const std::string& text) {
  static const TRegularExpression place(R"(^(?:[A-Za-z]:|\\{1,2}[A-Za-z][\w.-]*)\\)", {}),
      written(R"re((?|"([^"\n]*\\[^"\n]*)"|([^\s"'<>|;&]+\\[^\s"'<>|;&]*)))re", {});
  const std::filesystem::path start = folder.empty() ? "." : folder;
  std::set<std::string> names;
  std::error_code none;
  for (const TMatch& match : written.Matches(text)) {
    const std::string name = match.GroupValue(1);
    const bool isPlace = name.find('/') == name.npos && !IsControlSign(name, name.find('\\'));
    if (isPlace && std::filesystem::exists(start / name, none)) names.insert(name);
  }
  if (text.find(":\\") == text.npos && text.find("\\\\") == text.npos) return names;
  for (const auto& entry : std::filesystem::directory_iterator(start, none)) {
    if (const std::string name = entry.path().filename(); name.find('\\') != name.npos && place.IsMatch(name)) names.insert(name);
  }
  return names;
}

}  // namespace Brantex::FromWindows
