#include "Platform/Strings.h"

namespace Brantex {

void TStrings::Check(int index) const {
  if (index < 0 || index >= Count()) throw Exception("List index out of bounds (" + std::to_string(index) + ")");
}

int TStrings::Add(std::string_view line) {
  if (!FSorted) return FLines.emplace_back(line), Count() - 1;
  auto at = std::lower_bound(FLines.begin(), FLines.end(), line, Text::LessNoCase());
  int index = int(at - FLines.begin());
  if (!AllowDuplicates && at != FLines.end() && Text::Same(*at, line)) return index;
  FLines.emplace(at, line);
  return index;
}

void TStrings::Insert(int index, std::string_view line) {
  if (index != Count()) Check(index);
  FLines.emplace(FLines.begin() + index, line);
}

void TStrings::Delete(int index) {
  Check(index);
  FLines.erase(FLines.begin() + index);
}

const std::string& TStrings::Get(int index) const {
  Check(index);
  return FLines[size_t(index)];
}

void TStrings::Put(int index, std::string_view line) {
  Check(index);
  FLines[size_t(index)] = line;
}

int TStrings::IndexOf(std::string_view line) const {
  for (int i = 0; i < Count(); ++i) {
    if (Text::Same(FLines[size_t(i)], line)) return i;
  }
  return -1;
}

int TStrings::IndexOfName(std::string_view name) const {
  for (int i = 0; i < Count(); ++i) {
    const std::string& line = FLines[size_t(i)];
    size_t at = line.find(NameValueSeparator);
    if (at != line.npos && Text::Same(std::string_view(line).substr(0, at), name)) return i;
  }
  return -1;
}

std::string TStrings::GetText() const { return FLines.empty() ? std::string() : Text::Join(FLines, LineBreak) + LineBreak; }

void TStrings::SetText(std::string_view text) {
  if (LineBreak.find_first_not_of("\r\n") == LineBreak.npos) {
    FLines = Text::SplitLines(text);
  } else {
    FLines.clear();
    for (size_t end; !text.empty(); text.remove_prefix(std::min(end + LineBreak.size(), text.size()))) {
      end = std::min(text.find(LineBreak), text.size());
      FLines.emplace_back(text.substr(0, end));
    }
  }
  if (FSorted) Sort();
}

std::string TStrings::GetName(int index) const {
  const std::string& line = Get(index);
  size_t at = line.find(NameValueSeparator);
  return at == line.npos ? std::string() : line.substr(0, at);
}

std::string TStrings::GetValueFromIndex(int index) const {
  const std::string& line = Get(index);
  size_t at = line.find(NameValueSeparator);
  return at == line.npos ? std::string() : line.substr(at + 1);
}

void TStrings::SetValueFromIndex(int index, std::string_view value) {
  if (value.empty()) return Delete(index);
  Put(index, GetName(index) + NameValueSeparator + std::string(value));
}

std::string TStrings::GetValue(std::string_view name) const {
  int index = IndexOfName(name);
  return index < 0 ? std::string() : GetValueFromIndex(index);
}

void TStrings::SetValue(std::string_view name, std::string_view value) {
  int index = IndexOfName(name);
  if (value.empty()) {
    if (index >= 0) Delete(index);
    return;
  }
  std::string line = std::string(name) + NameValueSeparator + std::string(value);
  if (index >= 0) Put(index, line);
  else Add(line);
}

std::string TStrings::Delimited(char delimiter, char quote) const {
  std::string out;
  for (int i = 0; i < Count(); ++i) {
    const std::string& line = FLines[size_t(i)];
    if (i) out += delimiter;
    bool plain = !line.empty() || Count() > 1;
    for (char c : line) {
      if (c == delimiter || c == quote || (!StrictDelimiter && static_cast<unsigned char>(c) <= ' ')) plain = false;
    }
    if (plain) {
      out += line;
      continue;
    }
    out += quote;
    for (char c : line) {
      if (c == quote) out += quote;
      out += c;
    }
    out += quote;
  }
  return out;
}

void TStrings::ReadDelimited(std::string_view text, char delimiter, char quote, bool strict) {
  FLines.clear();
  auto blank = [&](size_t i) { return !strict && i < text.size() && static_cast<unsigned char>(text[i]) <= ' '; };
  size_t pos = 0;
  while (blank(pos)) ++pos;
  while (pos < text.size()) {
    std::string item;
    if (text[pos] == quote) {
      for (++pos; pos < text.size(); ++pos) {
        if (text[pos] == quote && (++pos >= text.size() || text[pos] != quote)) break;
        item += text[pos];
      }
    } else {
      while (pos < text.size() && text[pos] != delimiter && !blank(pos)) item += text[pos++];
    }
    FLines.push_back(item);
    while (blank(pos)) ++pos;
    if (pos < text.size() && text[pos] == delimiter) {
      if (++pos == text.size()) FLines.emplace_back();
      while (blank(pos)) ++pos;
    }
  }
  if (FSorted) Sort();
}

std::string TStrings::GetDelimitedText() const { return Delimited(Delimiter, QuoteChar); }
void TStrings::SetDelimitedText(std::string_view text) { ReadDelimited(text, Delimiter, QuoteChar, StrictDelimiter); }
std::string TStrings::GetCommaText() const { return Delimited(',', '"'); }
void TStrings::SetCommaText(std::string_view text) { ReadDelimited(text, ',', '"', false); }

void TStrings::Sort() { std::stable_sort(FLines.begin(), FLines.end(), Text::LessNoCase()); }
void TStrings::SetSorted(bool value) {
  if (value && !FSorted) Sort();
  FSorted = value;
}

// clang-format off
const TClass& TStrings::Class() {
  static const TClass& info = Describe<TStrings>("TStrings")
      .Summary("Lines of text.")
      .Published<&TStrings::GetText, &TStrings::SetText>("Text")
          .Help("All lines in one text. Setting it replaces them")
      .Published<&TStrings::Count>("Count")
          .Help("The number of lines")
      .Published<&TStrings::GetDelimitedText, &TStrings::SetDelimitedText>("DelimitedText")
          .Help("All lines in one, with Delimiter between them")
      .Published<&TStrings::GetCommaText, &TStrings::SetCommaText>("CommaText")
          .Help("All lines in one, with commas between them")
      .Published<&TStrings::LineBreak>("LineBreak")
          .Help("What stands between the lines in Text")
      .Published<&TStrings::GetMark<&TStrings::Delimiter>, &TStrings::SetMark<&TStrings::Delimiter>>("Delimiter")
          .Help("What stands between the lines in DelimitedText")
      .Published<&TStrings::GetMark<&TStrings::QuoteChar>, &TStrings::SetMark<&TStrings::QuoteChar>>("QuoteChar")
          .Help("The quotes around a line there that has blanks")
      .Published<&TStrings::GetMark<&TStrings::NameValueSeparator>, &TStrings::SetMark<&TStrings::NameValueSeparator>>("NameValueSeparator")
          .Help("What parts name and value in a line: =")
      .Method<&TStrings::Add>("Add(line): Adds a line, and gives its number")
      .Method<&TStrings::IndexOf>("IndexOf(line): The number of the line, from 0; -1 when there is none")
      .Method<&TStrings::IndexOfName>("IndexOfName(name): The number of the line name=value; -1 when there is none")
      .Method<&TStrings::Clear>("Clear(): Takes all lines away")
      .Method<&TStrings::Delete>("Delete(index): Takes a line away; the first is 0")
      .Method<&TStrings::Insert>("Insert(index, line): Puts a line before this one")
      .Indexed<&TStrings::Get, &TStrings::Put>("Strings(index): A line; the first is 0. The list itself does the same: list(0)", true)
      .Indexed<&TStrings::GetValue, &TStrings::SetValue>("Values(name): The value in the line name=value; empty when there is none. Setting it adds the line")
      .Indexed<&TStrings::GetName, &TStrings::IgnoreName>("Names(index): The name in a line name=value")
      .Indexed<&TStrings::GetValueFromIndex, &TStrings::SetValueFromIndex>("ValueFromIndex(index): The value in a line name=value, by its number");
  return info;
}

}  // namespace Brantex
