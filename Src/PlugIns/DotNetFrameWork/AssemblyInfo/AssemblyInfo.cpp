#include "PlugIns/DotNetFrameWork/AssemblyInfo/AssemblyInfo.h"

#include "Core/Utils/FileOps.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/RegularExpressions.h"
#include "Core/Utils/TextFile.h"
#include "Platform/Threads.h"

namespace Brantex {

struct TBrantexAssemblyInfo::TSyntax {
  std::string_view Extensions;
  char Quote;
  bool EscapesWithBackslash;  // else a quote is doubled
  std::string_view LineComment;
  std::vector<std::pair<std::string_view, std::string_view>> BlockComments;
  std::string_view First, Last;  // around a new attribute
  std::string_view OpenRegion, CloseRegion;
  const char* Head = nullptr;  // how lines begin among which attributes stand, where no declaration may come before them
};

namespace {

using TSyntax = TBrantexAssemblyInfo::TSyntax;

constexpr std::string_view kOpenRegion = "// Assembly Information Added By Stonemill",
                           kCloseRegion = "// End Assembly Information Added By Stonemill";

// clang-format off
const TSyntax kLanguages[] = {
    {".cs", '"', true, "//", {{"/*", "*/"}}, "[assembly: ", "]", "#region Assembly Information Added By Stonemill", "#endregion",
     R"(^((global\s+)?using|extern\s+alias)\b|^\[\s*(assembly|module)\s*:)"},
    {".vb", '"', false, "'", {}, "<assembly: ", ">", "#region \"Assembly Information Added By Stonemill\"", "#end region",
     R"(^(imports|option)\b|^<?\s*(assembly|module)\s*:)"},
    {".cpp", '"', true, "//", {{"/*", "*/"}}, "[assembly:", "];", kOpenRegion, kCloseRegion},
    {".jsl .java", '"', true, "//", {{"/*", "*/"}}, "/** @assembly ", " */", kOpenRegion, kCloseRegion},
    {".fs", '"', true, "//", {{"(*", "*)"}}, "[<assembly: ", ">]", kOpenRegion, kCloseRegion,
     R"(^(module|namespace|open)\b|^\[<\s*(assembly|module)\s*:)"},
    {".pas .dpr .dpk", '\'', false, "//", {{"{", "}"}, {"(*", "*)"}}, "[assembly: ", "]",
     "{$REGION 'Program/Assembly Information Added By Stonemill'}", "{$ENDREGION}"},
    {"", '"', true, "//", {{"/*", "*/"}}, "[assembly: ", "]", "", ""},
};
// clang-format on

std::string ExtensionOf(const std::string& fileName) {
  return Text::Lower(std::filesystem::path(TPathUtils::Native(fileName)).extension().string());
}

const TSyntax& SyntaxOf(const std::string& fileName) {
  const std::string extension = ExtensionOf(fileName);
  for (const TSyntax& syntax : kLanguages) {
    for (const std::string& known : Text::Split(syntax.Extensions, ' ')) {
      if (known == extension) return syntax;
    }
  }
  return std::end(kLanguages)[-1];
}

bool IsPascal(const TSyntax& syntax) { return syntax.Quote == '\''; }
bool HasAttributesInComments(const TSyntax& syntax) { return syntax.First.starts_with("/**"); }

// "System.Reflection.AssemblyVersionAttribute" without its "Attribute".
std::string ShortName(const std::string& name) {
  constexpr std::string_view kSuffix = "Attribute";
  return name.size() > kSuffix.size() && Text::EndsWith(name, kSuffix) ? name.substr(0, name.size() - kSuffix.size()) : name;
}

bool IsSameAttribute(const std::string& a, const std::string& b) {
  const auto key = [](const std::string& name) {
    const std::string shortName = ShortName(name);
    return shortName.substr(shortName.find_last_of(".:") + 1);
  };
  return Text::Same(key(a), key(b));
}

// A value that a compiler takes without quotes.
bool LooksLikeConstant(const std::string& value) {
  return RegEx::IsMatch(value, R"(^([-+]?\d\w*(\.\d+)?|true|false|null|nothing|[a-z_]\w*(\.\w+)+|\w+\(.*\))$|,)",
                        {RegExOption::IgnoreCase});
}

// What stands before the quotes of a text: "@" in C#, "L" in C++.
constexpr const char* kVerbatim = "@";
std::string PrefixOf(const std::string& value) { return value.starts_with("@\"") || value.starts_with("L\"") ? value.substr(0, 1) : ""; }

constexpr char kBlockComment = ' ', kLineComment = '\1', kInText = 'x';

// Goes through source code and writes over what is a comment or stands in a text, so that the rest stays where it stood.
class TCodeScanner {
 public:
  TCodeScanner(const std::string& text, const TSyntax& syntax) : FText(text), FSyntax(syntax), FCode(text) {}

  std::string Scan() {
    while (FAt < FText.size()) {
      if (FText[FAt] == FSyntax.Quote) SkipText();
      else if (IsAt(FSyntax.LineComment)) Fill(LineEnd(), kLineComment);
      else if (!SkipBlockComment() && !SkipCharacter()) ++FAt;
    }
    return std::move(FCode);
  }

 private:
  bool IsAt(std::string_view what) const { return FText.compare(FAt, what.size(), what) == 0; }
  size_t LineEnd() const { return std::min(FText.find_first_of("\r\n", FAt), FText.size()); }
  void Fill(size_t end, char with) {
    for (; FAt < end; ++FAt) {
      if (FText[FAt] != '\r' && FText[FAt] != '\n') FCode[FAt] = with;
    }
  }

  void SkipText() {
    const bool isVerbatim =
        FSyntax.EscapesWithBackslash && FAt > 0 && (FText[FAt - 1] == '@' || (FAt > 1 && FText[FAt - 1] == '$' && FText[FAt - 2] == '@'));
    const bool hasEscapes = FSyntax.EscapesWithBackslash && !isVerbatim;
    const size_t limit = isVerbatim ? FText.size() : LineEnd();
    size_t end = FAt + 1;
    while (end < limit) {
      if (hasEscapes && FText[end] == '\\') {
        end += 2;
      } else if (FText[end] != FSyntax.Quote) {
        ++end;
      } else if (!hasEscapes && end + 1 < limit && FText[end + 1] == FSyntax.Quote) {
        end += 2;
      } else {
        break;
      }
    }
    ++FAt;
    Fill(std::min(end, limit), kInText);
    if (FAt < limit) ++FAt;
  }

  bool SkipBlockComment() {
    if (HasAttributesInComments(FSyntax) && IsAt("/**") &&
        RegEx::IsMatch(FText.substr(FAt, LineEnd() - FAt), R"(^/\*\*\s*@assembly\b)", {RegExOption::IgnoreCase})) {
      FAt += 3;
      return true;
    }
    for (const auto& [open, close] : FSyntax.BlockComments) {
      if (!IsAt(open)) continue;
      const size_t end = FText.find(close, FAt + open.size());
      Fill(end == FText.npos ? FText.size() : end + close.size(), kBlockComment);
      return true;
    }
    return false;
  }

  // A single character, such as '"', of the languages that have them.
  bool SkipCharacter() {
    if (!FSyntax.EscapesWithBackslash || FText[FAt] != '\'') return false;
    const size_t length = IsAt("'\\") ? 4 : 3;
    if (FAt + length > FText.size() || FText[FAt + length - 1] != '\'') return false;
    Fill(FAt + length, kInText);
    return true;
  }

  const std::string& FText;
  const TSyntax& FSyntax;
  std::string FCode;
  size_t FAt = 0;
};

void CheckForLineBreak(const std::string& name, const std::string& text) {
  if (text.find_first_of("\r\n") != text.npos)
    throw Exception("The attribute " + name.substr(0, name.find_first_of("\r\n")) + " can't hold a line break.");
}

}  // namespace

// ---- The attributes to set -------------------------------------------------------------------------------------------------------------

std::vector<TBrantexAssemblyInfo::TEntry>::iterator TBrantexAssemblyInfo::FindEntry(std::string_view name) {
  return std::find_if(FNewEntries.begin(), FNewEntries.end(),
                      [&](const TEntry& entry) { return IsSameAttribute(entry.Name, std::string(name)); });
}

void TBrantexAssemblyInfo::AddEntry(const std::string& name, const std::string& value, bool isQuoted) {
  CheckForLineBreak(name, name + value);
  const auto entry = FindEntry(name);
  if (entry == FNewEntries.end()) FNewEntries.push_back({name, value, isQuoted});
  else *entry = {name, value, isQuoted};
}

void TBrantexAssemblyInfo::RemoveEntry(const std::string& name) {
  if (const auto entry = FindEntry(name); entry != FNewEntries.end()) FNewEntries.erase(entry);
}

// ---- Files -----------------------------------------------------------------------------------------------------------------------------

bool TBrantexAssemblyInfo::ProcessFile(const std::string& fileName, bool backupFile, bool readOnly, bool updateOnly) {
  if (!FCallBack) throw Exception("No Callback assigned");
  const TFinally forget([&] { FNewEntries.clear(); });  // the next file begins with none
  Say("Processing AssemblyInfo File : " + fileName);
  if (!FileOps::IsFile(fileName)) return Say("File : " + fileName + "- does not exist!", TStatusTag::Error), false;
  if (!readOnly && FileOps::IsReadOnly(fileName)) return Say("File : " + fileName + "- is read only!", TStatusTag::Error), false;
  if (backupFile && !readOnly) {
    const std::string backup = fileName + ".bak";
    Say("Backing up AssemblyInfo File : " + fileName + " to :" + backup);
    FileOps::Copy(fileName, backup, {.Replace = true, .ReplaceReadOnly = true});
  }
  FCallBack->OnProcessFile(fileName, *this);
  TTextFile file = TTextFile::Read(fileName);
  if (file.Text.find('\0') != file.Text.npos) throw Exception("File : " + fileName + " is no source, or in an unknown encoding.");
  if (ProcessText(file.Text, fileName, updateOnly || readOnly) && !readOnly) file.Write(fileName);
  return true;
}

bool TBrantexAssemblyInfo::ProcessText(std::string& text, const std::string& fileName, bool updateOnly) {
  FFileName = fileName;
  FSyntax = &SyntaxOf(fileName);
  ReadLines(text);
  bool isChanged = false;
  for (TLine& line : FLines) isChanged |= UpdateLine(line);
  if (!updateOnly && !FNewEntries.empty()) {
    AddNewEntries();
    isChanged = true;
  }
  if (!isChanged) return false;
  text.clear();
  for (const TLine& line : FLines) text += line.Text + line.Break;
  return true;
}

// The last line has no break: it is empty when the text ends in one.
void TBrantexAssemblyInfo::ReadLines(const std::string& text) {
  FLines.clear();
  const std::string live = TCodeScanner(text, *FSyntax).Scan();
  for (size_t at = 0;;) {
    const size_t end = text.find_first_of("\r\n", at);
    if (end == text.npos) return FLines.push_back({text.substr(at), live.substr(at), ""});
    const size_t next = end + (text.compare(end, 2, "\r\n") == 0 ? 2 : 1);
    FLines.push_back({text.substr(at, end - at), live.substr(at, end - at), text.substr(end, next - end)});
    at = next;
  }
}

// ---- One line --------------------------------------------------------------------------------------------------------------------------

// The next attribute of a line at or behind `from`. Behind another one "assembly:" needn't be said again.
std::optional<TBrantexAssemblyInfo::TAttribute> TBrantexAssemblyInfo::FindAttribute(const TLine& line, size_t from) const {
  static thread_local const TRegularExpression brackets(R"((?<begin>[\[<]*\s*\bassembly\s*:\s*)(?<attr>(global::)?[\w.]+)\s*\()",
                                                        {RegExOption::IgnoreCase});
  static thread_local const TRegularExpression comments(R"((?<begin>/\*\*\s*@assembly\s*)(?<attr>[\w.]+)\s*\()", {RegExOption::IgnoreCase});
  static thread_local const TRegularExpression more(R"(^(?<begin>\s*,\s*)(?<attr>(global::)?[\w.]+)\s*\()", {RegExOption::IgnoreCase});
  const std::string rest = line.Live.substr(from);
  TMatch match = more.Match(from > 0 ? rest : "");
  if (!match.Success()) match = (HasAttributesInComments(*FSyntax) ? comments : brackets).Match(rest);
  if (!match.Success()) return {};
  const TGroup &begin = *match.FindGroup("begin"), &name = *match.FindGroup("attr");

  size_t end = from + match.ByteEnd();
  const size_t valueStart = end;
  for (int depth = 1; end < line.Live.size(); ++end) {
    if (line.Live[end] == '(') ++depth;
    if (line.Live[end] == ')' && --depth == 0) break;
  }
  if (end >= line.Live.size()) return {};  // it goes on in the next line
  const std::string value(Text::Trim(line.Text.substr(valueStart, end++ - valueStart)));

  size_t close = line.Live.find_first_not_of(" \t", end);
  if (close != line.Live.npos && HasAttributesInComments(*FSyntax) && line.Live.compare(close, 2, "*/") == 0) close += 2;
  else if (close != line.Live.npos && (line.Live[close] == ']' || line.Live[close] == '>')) {
    while (close < line.Live.size() && (line.Live[close] == ']' || line.Live[close] == '>')) ++close;
    if (close < line.Live.size() && line.Live[close] == ';') ++close;
  } else {
    close = end;
  }
  return TAttribute{from + begin.ByteStart(),
                    close,
                    line.Text.substr(from + begin.ByteStart(), begin.ByteEnd() - begin.ByteStart()),
                    line.Text.substr(from + name.ByteStart(), name.ByteEnd() - name.ByteStart()),
                    value,
                    line.Text.substr(end, close - end)};
}

// What else stands in a line stays, but for the indentation before and a comment behind a changed attribute.
bool TBrantexAssemblyInfo::UpdateLine(TLine& line) {
  std::string text;
  size_t at = 0;
  bool isChanged = false;
  for (auto attribute = FindAttribute(line, 0); attribute; attribute = FindAttribute(line, at)) {
    const size_t start = attribute->Start, end = attribute->End;
    std::string before = line.Text.substr(at, start - at);
    if (UpdateAttribute(*attribute)) {
      isChanged = true;
      if (at == 0 && Text::IsBlank(before)) before.clear();
      text += before + attribute->Begin + attribute->Name + "(" + attribute->Value + ")" + attribute->Close;
    } else {
      text += before + line.Text.substr(start, end - start);
    }
    at = end;
  }
  if (!isChanged) return false;
  const size_t comment = std::min(line.Live.find(kLineComment, at), line.Live.size());
  if (!Text::IsBlank(line.Text.substr(at, comment - at))) text += line.Text.substr(at);
  line.Text = text;
  return true;
}

// Gives the attribute the value that it is to have, as it stands in the source; false when it has that already.
bool TBrantexAssemblyInfo::UpdateAttribute(TAttribute& attribute) {
  const std::string old = attribute.Value, prefix = PrefixOf(old);
  std::string value = old;
  bool isQuoted = IsLiteral(old.substr(prefix.size()), prefix == kVerbatim);
  if (const auto entry = FindEntry(attribute.Name); entry != FNewEntries.end()) {
    value = entry->Value;
    isQuoted = entry->IsQuoted || !prefix.empty() || old.starts_with(FSyntax->Quote);
    FNewEntries.erase(entry);
  }
  if (FCallBack) FCallBack->AssemblyInfoProcessEntry(FFileName, ShortName(attribute.Name), value);
  if (value == old) return false;
  CheckForLineBreak(attribute.Name, value);
  attribute.Value = isQuoted ? Literal(value, prefix) : value;
  if (attribute.Value == old) return false;
  Say("Setting Attribute : " + attribute.Begin + attribute.Name + "(" + attribute.Value + ")" + attribute.Close);
  return true;
}

// ---- Texts in the source ---------------------------------------------------------------------------------------------------------------

// Whether this is one text in quotes and nothing else.
bool TBrantexAssemblyInfo::IsLiteral(std::string_view text, bool isVerbatim) const {
  const char quote = FSyntax->Quote;
  const bool hasEscapes = FSyntax->EscapesWithBackslash && !isVerbatim;
  if (text.size() < 2 || text.front() != quote || text.back() != quote) return false;
  text = text.substr(1, text.size() - 2);
  for (size_t i = 0; i < text.size(); ++i) {
    if (hasEscapes && text[i] == '\\') {
      if (++i == text.size()) return false;  // the last quote belongs to the text
    } else if (text[i] == quote && (hasEscapes || ++i == text.size() || text[i] != quote)) {
      return false;
    }
  }
  return true;
}

// The value in quotes. Quotes in it are written as the language wants them, unless they are already; all else is source as it stands.
std::string TBrantexAssemblyInfo::Literal(const std::string& value, const std::string& prefix) const {
  const bool isVerbatim = prefix == kVerbatim;
  const std::string quote(1, FSyntax->Quote);
  const std::string bare = PrefixOf(value) == prefix ? value.substr(prefix.size()) : value;
  if (IsLiteral(bare, isVerbatim)) return prefix + bare;
  std::string text;
  for (size_t i = 0; i < bare.size(); ++i) {
    const bool hasNext = i + 1 < bare.size();
    if (FSyntax->EscapesWithBackslash && !isVerbatim) {
      if (bare[i] == '\\') text += hasNext ? bare.substr(i++, 2) : "\\\\";
      else text += bare[i] == '"' ? "\\\"" : std::string(1, bare[i]);
    } else {
      text += bare[i];
      if (bare[i] != quote[0]) continue;
      text += quote;
      if (hasNext && bare[i + 1] == quote[0]) ++i;
    }
  }
  return prefix + quote + text + quote;
}

// ---- New attributes --------------------------------------------------------------------------------------------------------------------

// The first declaration with its comment, or the #if in which it stands.
std::optional<size_t> TBrantexAssemblyInfo::FindFirstDeclaration() const {
  int brackets = 0, conditions = 0;
  size_t condition = 0;
  for (size_t i = 0; i < FLines.size(); ++i) {
    const std::string& live = FLines[i].Live;
    const std::string code(Text::Trim(live.substr(0, live.find(kLineComment))));
    const auto begins = [&](const char* pattern) { return RegEx::IsMatch(code, pattern, {RegExOption::IgnoreCase}); };
    if (begins("^#\\s*if\\b") && conditions++ == 0) condition = i;
    if (begins("^#\\s*end\\s*if\\b")) --conditions;
    if (code.empty() || code[0] == '#') continue;
    if (brackets == 0 && !begins(FSyntax->Head)) {
      if (conditions > 0) i = condition;
      while (i > 0 && RegEx::IsMatch(FLines[i - 1].Live, std::string("^[ \\t]*") + kLineComment)) --i;
      return i;
    }
    for (const char c : code) brackets += (c == '(' || c == '[') - (c == ')' || c == ']');
  }
  return {};
}

// Where a source takes them, unless at its end: a Pascal unit before its implementation, a program or package before its first attribute or
// its end.
std::optional<size_t> TBrantexAssemblyInfo::FindInsertionLine() const {
  if (FSyntax->Head) return FindFirstDeclaration();
  if (!IsPascal(*FSyntax)) return {};
  const std::string extension = ExtensionOf(FFileName);
  for (size_t i = 0; i < FLines.size(); ++i) {
    const std::string code = Text::Lower(Text::Trim(FLines[i].Live));
    if (extension == ".pas" ? RegEx::IsMatch(code, "\\bimplementation\\b")
                            : code.starts_with("[") || (extension == ".dpk" && code == "end."))
      return i;
  }
  return {};
}

void TBrantexAssemblyInfo::AddNewEntries() {
  Say("Processing new Attributes...");
  std::vector<std::string> lines = {std::string(FSyntax->OpenRegion)};
  for (const TEntry& entry : FNewEntries) {
    const std::string value = entry.IsQuoted ? Literal(entry.Value, {}) : entry.Value;
    lines.push_back(std::string(FSyntax->First) + entry.Name + "(" + value + ")" + std::string(FSyntax->Last));
    Say("Adding Entry : " + lines.back());
    if (!entry.IsQuoted && !LooksLikeConstant(value))
      Say(entry.Name + " was written without quotes, as its value has none. A compiler may refuse it.", TStatusTag::Warning);
  }
  FNewEntries.clear();
  lines.emplace_back(FSyntax->CloseRegion);
  if (!FSyntax->CloseRegion.empty()) lines.emplace_back();

  const std::string lineBreak = FLines[0].Break.empty() ? "\r\n" : FLines[0].Break;
  const std::optional<size_t> before = FindInsertionLine();
  std::vector<TLine> added;
  for (const std::string& line : lines) added.push_back({line, "", lineBreak});
  if (!before) {
    FLines.back().Break = lineBreak;
    added.back().Break.clear();
  }
  FLines.insert(before ? FLines.begin() + ptrdiff_t(*before) : FLines.end(), added.begin(), added.end());
}

// clang-format off
const TClass& TBrantexAssemblyInfo::Class() {
  static const TClass& info = Describe<TBrantexAssemblyInfo>("TBrantexAssemblyInfo")
      .Method<&TBrantexAssemblyInfo::AddEntry>("AddEntry", {"sName", "sValue", "bIsQuoted"})
      .Method<&TBrantexAssemblyInfo::RemoveEntry>("RemoveEntry", {"sName"});
  return info;
}

}  // namespace Brantex
