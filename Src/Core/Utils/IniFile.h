#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Core/Utils/FileInfo.h"
#include "Platform/Text.h"

namespace Brantex {

// How a text with line breaks stands in one line of a file, and back.
std::string ToIniEntry(std::string_view value);
std::string FromIniEntry(std::string_view entry);

// A value in a pair of quotes when it would not be read back otherwise.
std::string QuotedForIni(std::string_view value);

// A text of sections and "name=value" lines. Names compare without case; comments, blank lines and the order stay when a value changes. Where a
// section stands twice the first one counts.
class TIniText {
 public:
  TIniText() { FLines.LineBreak = "\n"; }
  void SetText(std::string_view text) { FLines.SetText(text); }
  std::string GetText() const { return FLines.GetText(); }

  std::vector<std::string> Sections() const;
  std::vector<std::string> Names(std::string_view section) const;
  std::optional<std::string> Find(std::string_view section, std::string_view name) const;  // without blanks at both ends
  bool HasSection(std::string_view section) const { return SectionStart(section) >= 0; }
  std::vector<std::string> Comments(std::string_view section) const;  // without their semicolon

  // Raises for a name or value that would not be read back: one with a line break, or a name with "=".
  using TValues = std::vector<std::pair<std::string, std::string>>;
  void Write(std::string_view section, const TValues& values);
  void Write(std::string_view section, std::string_view name, std::string_view value) {
    Write(section, {{std::string(name), std::string(value)}});
  }
  void Delete(std::string_view section, std::string_view name);
  void Erase(std::string_view section);

 private:
  friend class TBrantexIniFile;
  int SectionStart(std::string_view section) const;  // the line of its name; -1 when absent
  int SectionEnd(int start) const;
  int LineOf(std::string_view section, std::string_view name) const;
  using TLines = std::unordered_map<std::string, int, Text::HashNoCase, Text::EqualNoCase>;
  TLines LinesOf(int start) const;  // of the names in a section; where one stands twice the first
  void EndWithLineBreak();
  TBrantexStringList FLines;
};

// An ini file. Reads see the file as it was when the object was made or last wrote; each write goes into the file at once and keeps what others
// wrote meanwhile. A missing file is empty, and the first write makes it.
class TBrantexIniFile {
 public:
  explicit TBrantexIniFile(std::string_view fileName);

  std::string ReadString(std::string_view section, std::string_view ident,
                         std::string_view missing) const;  // without a pair of quotes around it
  using TSection = std::unordered_map<std::string, std::string, Text::HashNoCase, Text::EqualNoCase>;
  TSection ReadValues(std::string_view section) const;  // as ReadString gives them; quicker for many
  std::vector<std::string> ReadSection(std::string_view section) const { return FText.Names(section); }
  std::vector<std::string> ReadSectionValues(std::string_view section) const;  // "name=value"
  std::vector<std::string> ReadComments(std::string_view section) const { return FText.Comments(section); }
  std::vector<std::string> ReadSections() const { return FText.Sections(); }
  bool SectionExists(std::string_view section) const { return FText.HasSection(section); }
  bool ValueExists(std::string_view section, std::string_view ident) const { return FText.Find(section, ident).has_value(); }

  void WriteString(std::string_view section, std::string_view ident, std::string_view value);
  void DeleteKey(std::string_view section, std::string_view ident);
  void EraseSection(std::string_view section);
  void WriteStrings(std::string_view section, const TIniText::TValues& values);  // in a single step

 private:
  void Load();
  void Change(const std::function<void(TIniText&)>& change);
  std::string FFileName;
  TIniText FText;
};

}  // namespace Brantex
