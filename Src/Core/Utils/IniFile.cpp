#include "Core/Utils/IniFile.h"

#include "Core/Utils/FileMutex.h"
#include "Core/Utils/Path.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

std::optional<std::string_view> SectionName(std::string_view line) {
  line = Text::Trim(line);
  if (line.size() < 2 || line.front() != '[') return {};
  size_t end = line.size() - 1;
  if (line.back() != ']') {  // only a comment may follow
    end = line.find(']');
    std::string_view rest = end == line.npos ? std::string_view() : Text::TrimLeft(line.substr(end + 1));
    if (rest.empty() || (rest[0] != ';' && rest[0] != '#')) return {};
  }
  return Text::Trim(line.substr(1, end - 1));
}

std::string_view EntryName(std::string_view line) {  // empty for a blank line and a comment
  line = Text::Trim(line);
  return line.empty() || line[0] == ';' ? std::string_view() : Text::TrimRight(line.substr(0, line.find('=')));
}

void CheckPart(std::string_view text, std::string_view forbidden) {
  if (text.find_first_of(forbidden) != text.npos) throw Exception("An ini file can not hold \"" + std::string(text) + "\"");
}

constexpr std::pair<std::string_view, std::string_view> cLineBreaks[] = {{"\r\n", "{[CRLF]}"}, {"\n", "{[LF]}"}, {"\r", "{[CR]}"}};

}  // namespace

std::string ToIniEntry(std::string_view value) {
  std::string entry(value);
  for (auto& [text, mark] : cLineBreaks) entry = Text::Replace(entry, text, mark);
  return entry;
}

std::string FromIniEntry(std::string_view entry) {
  std::string value(entry);
  for (auto& [text, mark] : cLineBreaks) value = Text::Replace(value, mark, text);
  return value;
}

int TIniText::SectionStart(std::string_view section) const {
  for (int i = 0; i < FLines.Count(); ++i) {
    auto name = SectionName(FLines[i]);
    if (name && Text::Same(*name, Text::Trim(section))) return i;
  }
  return -1;
}

int TIniText::SectionEnd(int start) const {
  int end = start + 1;
  while (end < FLines.Count() && !SectionName(FLines[end])) ++end;
  return end;
}

int TIniText::LineOf(std::string_view section, std::string_view name) const {
  int start = SectionStart(section);
  if (start < 0 || Text::IsBlank(name)) return -1;
  for (int i = start + 1, end = SectionEnd(start); i < end; ++i) {
    if (Text::Same(EntryName(FLines[i]), Text::Trim(name))) return i;
  }
  return -1;
}

std::vector<std::string> TIniText::Sections() const {
  std::vector<std::string> names;
  for (const std::string& line : FLines) {
    if (auto name = SectionName(line)) names.emplace_back(*name);
  }
  return names;
}

std::vector<std::string> TIniText::Names(std::string_view section) const {
  std::vector<std::string> names;
  int start = SectionStart(section);
  for (int i = start + 1, end = start < 0 ? 0 : SectionEnd(start); i < end; ++i) {
    std::string_view name = EntryName(FLines[i]);
    if (!name.empty()) names.emplace_back(name);
  }
  return names;
}

std::optional<std::string> TIniText::Find(std::string_view section, std::string_view name) const {
  int line = LineOf(section, name);
  if (line < 0) return {};
  size_t mark = FLines[line].find('=');
  return mark == std::string::npos ? std::string() : std::string(Text::Trim(std::string_view(FLines[line]).substr(mark + 1)));
}

void TIniText::Write(std::string_view section, std::string_view name, std::string_view value) {
  CheckPart(section, "\r\n");
  CheckPart(name, "\r\n=");
  CheckPart(value, "\r\n");
  std::string line = std::string(name) + "=" + std::string(value);
  int old = LineOf(section, name), start = SectionStart(section);
  if (old >= 0) return FLines.Put(old, line);
  if (start < 0) {
    while (!FLines.Empty() && FLines[FLines.Count() - 1].empty()) FLines.Delete(FLines.Count() - 1);
    if (!FLines.Empty()) FLines.Add("");
    start = FLines.Add("[" + std::string(section) + "]");
  }
  int at = SectionEnd(start);
  while (at > start + 1 && Text::IsBlank(FLines[at - 1])) --at;
  FLines.Insert(at, line);
  EndWithLineBreak();
}

void TIniText::EndWithLineBreak() {
  if (!FLines.Empty() && !FLines[FLines.Count() - 1].empty()) FLines.Add("");
}

void TIniText::Delete(std::string_view section, std::string_view name) {
  int line = LineOf(section, name);
  if (line >= 0) FLines.Delete(line);
}

void TIniText::Erase(std::string_view section) {
  int start = SectionStart(section);
  if (start < 0) return;
  for (int count = SectionEnd(start) - start; count > 0; --count) FLines.Delete(start);
  EndWithLineBreak();
}

TBrantexIniFile::TBrantexIniFile(std::string_view fileName) : FFileName(TPathUtils::Native(fileName)) { Load(); }

void TBrantexIniFile::Load() {
  if (TPathUtils::FileExists(FFileName)) FText.FLines.LoadFromFile(FFileName);
  else FText.SetText({});
}

void TBrantexIniFile::Change(const std::function<void(TIniText&)>& change) {
  TFileMutex lock(FFileName);
  Load();
  change(FText);
  FText.FLines.SaveToFile(FFileName);
}

std::string TBrantexIniFile::ReadString(std::string_view section, std::string_view ident, std::string_view missing) const {
  const auto value = FText.Find(section, ident);
  if (!value) return std::string(missing);
  const bool quoted = value->size() >= 2 && (value->front() == '"' || value->front() == '\'') && value->back() == value->front();
  return quoted ? value->substr(1, value->size() - 2) : *value;
}

std::vector<std::string> TBrantexIniFile::ReadSectionValues(std::string_view section) const {
  std::vector<std::string> lines = ReadSection(section);
  for (std::string& line : lines) line += "=" + ReadString(section, line, "");
  return lines;
}

void TBrantexIniFile::WriteString(std::string_view section, std::string_view ident, std::string_view value) {
  Change([&](TIniText& text) { text.Write(section, ident, value); });
}
void TBrantexIniFile::DeleteKey(std::string_view section, std::string_view ident) {
  Change([&](TIniText& text) { text.Delete(section, ident); });
}
void TBrantexIniFile::EraseSection(std::string_view section) {
  Change([&](TIniText& text) { text.Erase(section); });
}
void TBrantexIniFile::ReplaceSection(std::string_view section, const std::vector<std::pair<std::string, std::string>>& values) {
  constexpr std::string_view marks = " \t\"'";
  Change([&](TIniText& text) {
    text.Erase(section);
    for (const auto& [name, value] : values) {
      const bool needsQuotes = !value.empty() && (marks.find(value.front()) != marks.npos || marks.find(value.back()) != marks.npos);
      text.Write(section, name, needsQuotes ? '"' + value + '"' : value);
    }
  });
}

}  // namespace Brantex
