#include "PlugIns/DotNetTools/AssemblyInfo/AssemblyInfo.h"

#include "Core/Utils/FileOps.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/RegularExpressions.h"
#include "Core/Utils/TextFile.h"
#include "Core/Utils/TextParts.h"
#include "Platform/Threads.h"

namespace Brantex {

using enum TBrantexAssemblyInfoLanguage;

struct TBrantexAssemblyInfo::TSyntax {
  std::string_view Extensions;
  TBrantexAssemblyInfoLanguage Language;
  const char* Begin;             // of attributes, up to the first name
  std::string_view Close;        // of attributes
  std::string_view First, Last;  // around a new attribute
  std::string_view OpenRegion, CloseRegion;
  const char* Head = nullptr;  // statements that stand before all declarations, where attributes may not follow these
};

namespace {

using TSyntax = TBrantexAssemblyInfo::TSyntax;

constexpr std::string_view kOpenRegion = "// Assembly Information Added By Stonemill",
                           kCloseRegion = "// End Assembly Information Added By Stonemill";
constexpr const char* kInBrackets = R"(\[\s*(assembly|module)\s*:)";

// clang-format off
const TSyntax kLanguages[] = {
    {".cs", alCSharp, kInBrackets, "]", "[assembly: ", "]", "#region Assembly Information Added By Stonemill", "#endregion",
     R"(^((global\s+)?using(?!\s+var\b|\s*\()|extern\s+alias)\b)"},
    {".vb", alVB, R"(<\s*(assembly|module)\s*:)", ">", "<assembly: ", ">", "#region \"Assembly Information Added By Stonemill\"",
     "#end region", R"(^(imports|option)\b)"},
    {".cpp", alCPP, kInBrackets, "]", "[assembly:", "];", kOpenRegion, kCloseRegion},
    {".jsl .java", alJSharp, R"(/\*\*\s*@(assembly|module)\b)", "*/", "/** @assembly ", " */", kOpenRegion, kCloseRegion},
    {".fs", alFSharp, R"(\[<\s*(assembly|module)\s*:)", ">]", "[<assembly: ", ">]", kOpenRegion, kCloseRegion,
     R"(^(module\b(?![^\r\n]*=)|(namespace|open)\b))"},
    {".pas .dpr .dpk", alPascal, kInBrackets, "]", "[assembly: ", "]", "{$REGION 'Program/Assembly Information Added By Stonemill'}",
     "{$ENDREGION}"},
    {"", alOther, kInBrackets, "]", "[assembly: ", "]", "", ""},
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

// ---- Names -----------------------------------------------------------------------------------------------------------------------------

// "System.Reflection.AssemblyVersionAttribute" without its "Attribute".
std::string ShortName(const std::string& name) {
  constexpr std::string_view kSuffix = "Attribute";
  return name.size() > kSuffix.size() && Text::EndsWith(name, kSuffix) ? name.substr(0, name.size() - kSuffix.size()) : name;
}

std::string KeyOf(const std::string& name) {
  const std::string shortName = ShortName(name);
  return Text::Lower(shortName.substr(shortName.find_last_of(".:") + 1));
}

bool IsVersion(const std::string& key) { return key == "assemblyversion" || key == "assemblyfileversion"; }

// Attributes that take one text, and that an assembly has once.
bool IsText(const std::string& key) {
  static const std::vector<std::string> names = {"assemblytitle",     "assemblydescription",  "assemblyconfiguration",
                                                 "assemblycompany",   "assemblyproduct",      "assemblycopyright",
                                                 "assemblytrademark", "assemblyculture",      "assemblykeyfile",
                                                 "assemblykeyname",   "assemblydefaultalias", "assemblyinformationalversion"};
  return std::ranges::find(names, key) != names.end();
}

// ---- Values ----------------------------------------------------------------------------------------------------------------------------

// What stands before the quotes of a text: "@" in C#, "L" in C++.
constexpr const char* kVerbatim = "@";
std::string PrefixOf(const std::string& value) { return value.starts_with("@\"") || value.starts_with("L\"") ? value.substr(0, 1) : ""; }

// Whole texts, with what may stand between and behind them: "a" + B.C or "a", "b".
bool IsExpression(const TSourceCode& code) {
  static thread_local const TRegularExpression pattern(
      R"(^(?<text>(@|\$@?|L|u8?|U)?("""x*"""|"x*"|'x*'))(\s*[,+&]\s*((?&text)|[\w.]+))*$)");
  return !code.IsBroken && !code.HasComments && pattern.IsMatch(code.Code);
}

bool IsOneText(const TSourceCode& code) { return IsExpression(code) && code.Code.find_first_of(",+&") == std::string::npos; }

// Each backslash begins an escape sequence, unlike those in "C:\\data".
bool IsEscaped(const std::string& value) { return RegEx::IsMatch(value, R"(^([^\\]|\\[\\'"0abfnrtvuUx])*\\?$)"); }

// Nothing in it reaches beyond the brackets of an attribute.
bool IsComplete(const TSourceCode& code) {
  std::string closers;
  for (const char c : code.Code) {
    constexpr std::string_view kOpen = "([{", kClose = ")]}";
    if (const size_t kind = kOpen.find(c); kind != kOpen.npos) closers += kClose[kind];
    else if (kClose.find(c) != kClose.npos && (closers.empty() || closers.back() != c)) return false;
    else if (kClose.find(c) != kClose.npos) closers.pop_back();
  }
  return closers.empty() && !code.IsBroken && !code.HasComments;
}

// A value that a compiler takes without quotes.
bool LooksLikeConstant(const std::string& value) {
  return RegEx::IsMatch(value, R"(^([-+]?\d\w*(\.\d+)?|true|false|null|nothing|[a-z_]\w*(\.\w+)+|\w+\(.*\))$|,)",
                        {RegExOption::IgnoreCase});
}

// The first of several, by which attributes that a source may have often are told apart.
std::string FirstArgument(const std::string& value, TBrantexAssemblyInfoLanguage language = alCSharp) {
  const std::vector<std::string> arguments = TSourceCode(value, language).SplitArguments();
  return arguments.size() > 1 && IsOneText({arguments[0], language}) ? arguments[0] : "";
}

void CheckForLineBreak(const std::string& name, const std::string& text) {
  if (text.find_first_of("\r\n") != text.npos)
    throw Exception("The attribute " + name.substr(0, name.find_first_of("\r\n")) + " can't hold a line break.");
}

}  // namespace

// ---- The attributes to set -------------------------------------------------------------------------------------------------------------

void TBrantexAssemblyInfo::AddEntry(const std::string& name, const std::string& value, bool isQuoted) {
  CheckForLineBreak(name, name + value);
  const auto first = [](const TEntry& entry) { return entry.IsQuoted ? "" : FirstArgument(entry.Value); };
  const TEntry added{name, value, isQuoted};
  const auto same = std::ranges::find_if(
      FNewEntries, [&](const TEntry& entry) { return KeyOf(entry.Name) == KeyOf(name) && first(entry) == first(added); });
  if (same == FNewEntries.end()) FNewEntries.push_back(added);
  else *same = added;
}

void TBrantexAssemblyInfo::RemoveEntry(const std::string& name) {
  std::erase_if(FNewEntries, [&](const TEntry& entry) { return KeyOf(entry.Name) == KeyOf(name); });
}

// A value in quotes is the text between them. One that the language escapes is source already.
void TBrantexAssemblyInfo::ReadEntries() {
  for (TEntry& entry : FNewEntries) {
    const TSourceCode code(entry.Value, FSyntax->Language);
    const bool isSource =
        IsExpression(code) && (!IsOneText(code) || (entry.Value.find('\\') != entry.Value.npos && IsEscaped(entry.Value)));
    if (entry.IsQuoted || isSource || entry.Value.size() < 2) continue;
    const char first = entry.Value.front();
    if ((first != '"' && first != '\'') || entry.Value.back() != first) continue;
    entry.Value = entry.Value.substr(1, entry.Value.size() - 2);
    entry.IsQuoted = true;
  }
}

// Texts and versions stand in a source once; when they do more often, a condition chooses between them.
TBrantexAssemblyInfo::TEntry* TBrantexAssemblyInfo::FindEntry(const std::string& name, const std::string& oldValue) {
  const std::string key = KeyOf(name);
  for (TEntry& entry : FNewEntries) {
    if (KeyOf(entry.Name) != key || (entry.IsUsed && !IsVersion(key) && !IsText(key))) continue;
    const std::string first = entry.IsQuoted ? "" : FirstArgument(entry.Value, FSyntax->Language);
    if (first.empty() || first == FirstArgument(oldValue, FSyntax->Language)) return &entry;
  }
  return nullptr;
}

// ---- Files -----------------------------------------------------------------------------------------------------------------------------

bool TBrantexAssemblyInfo::ProcessFile(const std::string& fileName, bool backupFile, bool readOnly, bool updateOnly) {
  if (!FCallBack) throw Exception("No Callback assigned");
  const TFinally forget([&] { FNewEntries.clear(); });  // the next file begins with none
  Say("Processing AssemblyInfo File : " + fileName);
  if (!FileOps::IsFile(fileName)) return Say("File : " + fileName + "- does not exist!", TStatusTag::Error), false;
  if (!readOnly && FileOps::IsReadOnly(fileName)) return Say("File : " + fileName + "- is read only!", TStatusTag::Error), false;
  FCallBack->OnProcessFile(fileName, *this);
  TTextFile file = TTextFile::Read(fileName);
  if (file.Text.find('\0') != file.Text.npos) throw Exception("File : " + fileName + " is no source, or in an unknown encoding.");
  if (!ProcessText(file.Text, fileName, updateOnly || readOnly) || readOnly) return true;
  if (backupFile) {
    const std::string backup = fileName + ".bak";
    Say("Backing up AssemblyInfo File : " + fileName + " to :" + backup);
    FileOps::Copy(fileName, backup, {.Replace = true, .ReplaceReadOnly = true});
  }
  file.Write(fileName);
  return true;
}

// ---- Finding ---------------------------------------------------------------------------------------------------------------------------

// Finds all attributes of the assembly in the code of a source.
class TBrantexAssemblyInfo::TReader {
 public:
  TReader(const TSourceCode& source, const TSyntax& syntax) : FSource(source), FCode(source.Code), FSyntax(syntax) {}

  std::vector<TSection> Sections;
  std::vector<size_t> Unread;  // where attributes begin that have an unknown form

  void Read() {
    for (const TMatch& match : TRegularExpression(FSyntax.Begin, {RegExOption::IgnoreCase}).Matches(FCode)) {
      FAt = match.ByteEnd();
      TSection section{match.ByteStart(), 0, 0, Text::Same(match.GroupValue(1), "module"), {}};
      if (!Sections.empty() && section.Start < Sections.back().End) continue;
      if (ReadAttributes(section)) Sections.push_back(section);
      else Unread.push_back(section.Start);
    }
  }

 private:
  bool IsNext(std::string_view what) {
    FAt = FSource.SkipBlanks(FAt);
    if (FCode.compare(FAt, what.size(), what) != 0) return false;
    FAt += what.size();
    return true;
  }

  std::pair<size_t, size_t> ReadName() {
    FAt = FSource.SkipBlanks(FAt);
    const size_t start = FAt;
    const auto isPart = [&] {
      const uint8_t c = uint8_t(FCode[FAt]);
      return std::isalnum(c) || c == '_' || c == '.' || c >= 0x80 || FCode.compare(FAt, 2, "::") == 0;
    };
    while (FAt < FCode.size() && isPart()) FAt += FCode[FAt] == ':' ? 2 : 1;
    return {start, FAt};
  }

  bool ReadAttributes(TSection& section) {
    while (!IsNext(FSyntax.Close)) {
      auto [start, end] = ReadName();
      if (IsNext(":")) std::tie(start, end) = ReadName();  // "assembly:" may be said again
      if (start == end) return false;
      TAttribute attribute{start, end, end, end};
      FAt = FSource.SkipBlanks(end);
      if (FAt < FCode.size() && FCode[FAt] == '(') {
        attribute.Open = FAt;
        attribute.Close = FSource.FindClose(FAt);
        if (attribute.Close == FCode.npos) return false;
        FAt = attribute.Close + 1;
      } else {
        FAt = end;
      }
      section.Attributes.push_back(attribute);
      if (!IsNext(",") && !(FSyntax.Language == alFSharp && IsNext(";")) &&
          FCode.compare(FSource.SkipBlanks(FAt), FSyntax.Close.size(), FSyntax.Close) != 0)
        return false;
    }
    if (FSyntax.Language == alCPP && FAt < FCode.size() && FCode[FAt] == ';') ++FAt;
    section.End = FAt;
    section.Close = FCode.rfind(FSyntax.Close, FAt);
    return !section.Attributes.empty();
  }

  const TSourceCode& FSource;
  const std::string& FCode;
  const TSyntax& FSyntax;
  size_t FAt = 0;
};

bool TBrantexAssemblyInfo::ProcessText(std::string& text, const std::string& fileName, bool updateOnly) {
  FFileName = fileName;
  FText = text;
  FSyntax = &SyntaxOf(fileName);
  FSource = std::make_unique<TSourceCode>(text, FSyntax->Language);
  FEdits.clear();
  ReadEntries();
  TReader reader(*FSource, *FSyntax);
  reader.Read();
  FSections = reader.Sections;
  for (const TSection& section : FSections) {
    if (!section.IsModule) UpdateSection(section);
  }
  std::erase_if(FNewEntries, [](const TEntry& entry) { return entry.IsUsed; });

  for (const TEntry& entry : FNewEntries) {
    for (const size_t at : reader.Unread) {
      const std::string key = KeyOf(entry.Name);
      if (RegEx::IsMatch(FSource->Code.substr(at), "\\b" + RegEx::Escape(key, false) + "(attribute)?\\b", {RegExOption::IgnoreCase}))
        throw Exception("The attribute " + entry.Name + " of the file " + fileName + " has a form that can't be changed.");
    }
  }
  if (!updateOnly && !FNewEntries.empty()) AddNewEntries();
  std::string result;
  size_t done = 0;
  for (const TEdit& edit : FEdits) {
    result += Source(done, edit.Start) + edit.Text;
    done = edit.End;
  }
  result += FText.substr(done);
  if (result == text) return false;
  text = result;
  return true;
}

// ---- Changing --------------------------------------------------------------------------------------------------------------------------

// What else stands in a line stays, but for the indentation before and a comment behind a changed attribute.
void TBrantexAssemblyInfo::UpdateSection(const TSection& section) {
  const size_t start = FSource->LineStart(section.Start), end = FSource->LineEnd(section.End), edits = FEdits.size();
  const bool isLine = FSource->LineEnd(section.Start) == end && Text::IsBlank(Source(start, section.Start));
  bool isChanged = false;
  for (const TAttribute& attribute : section.Attributes) isChanged |= UpdateAttribute(section, attribute);
  if (!isChanged) return;
  if (isLine) FEdits.insert(FEdits.begin() + ptrdiff_t(edits), {start, section.Start, ""});
  if (isLine && FSource->HasOnlyCommentBehind(section.End)) FEdits.push_back({section.End, end, ""});
}

bool TBrantexAssemblyInfo::UpdateAttribute(const TSection& section, const TAttribute& attribute) {
  const std::string name = Source(attribute.Start, attribute.End);
  const bool hasValue = attribute.Close > attribute.Open;
  const std::string old(hasValue ? Text::Trim(Source(attribute.Open + 1, attribute.Close)) : "");
  TEntry value{name, old, false};
  if (TEntry* entry = FindEntry(name, old)) {
    entry->IsUsed = true;
    value = *entry;
  }
  const std::string given = value.Value;
  if (FCallBack) FCallBack->AssemblyInfoProcessEntry(FFileName, ShortName(name), value.Value);
  if (value.Value == old && !(value.IsQuoted && old.empty())) return false;
  CheckForLineBreak(name, value.Value);
  const std::string source = ToSource(value, old);
  if (source == old) return false;
  const size_t end = hasValue ? attribute.Close + 1 : attribute.End;
  FEdits.push_back({attribute.End, end, "(" + source + ")"});
  const std::string begin = Source(section.Start, section.Attributes[0].Start);
  Say("Setting Attribute : " + begin + name + "(" + source + ")" + Source(section.Close, section.End));
  return true;
}

// The value as it stands in the source.
std::string TBrantexAssemblyInfo::ToSource(const TEntry& entry, const std::string& old) const {
  const std::string key = KeyOf(entry.Name), prefix = PrefixOf(old);
  if (entry.IsQuoted) return Literal(entry.Value, prefix);
  const bool isVerbatim = prefix == kVerbatim && entry.Value.starts_with('"') && IsOneText({kVerbatim + entry.Value, FSyntax->Language});
  if (isVerbatim) return kVerbatim + entry.Value;
  const TSourceCode code(entry.Value, FSyntax->Language);
  if (IsExpression(code)) return entry.Value;
  if (IsVersion(key) && RegEx::IsMatch(entry.Value, R"(^[A-Za-z_]\w*(\.\w+)*$)")) return entry.Value;
  if (IsVersion(key) || IsText(key) || IsOneText({old, FSyntax->Language})) return Literal(entry.Value, prefix);
  if (!IsComplete(code)) throw Exception("The value of " + entry.Name + " is neither a text nor complete source: " + entry.Value);
  return entry.Value;
}

// The value in quotes. Quotes in it are written as the language wants them, unless they are already. Backslashes are text as soon as one of
// them begins no escape sequence, as in "C:\data".
std::string TBrantexAssemblyInfo::Literal(const std::string& value, const std::string& prefix) const {
  const char quote = FSyntax->Language == alPascal ? '\'' : '"';
  const bool hasEscapes = FSyntax->Language != alPascal && FSyntax->Language != alVB && prefix != kVerbatim;
  const bool isEscaped = IsEscaped(value);
  std::string text;
  for (size_t i = 0; i < value.size(); ++i) {
    if (hasEscapes && value[i] == '\\') {
      text += i + 1 < value.size() && (isEscaped || value[i + 1] == quote) ? value.substr(i++, 2) : "\\\\";
    } else if (value[i] != quote) {
      text += value[i];
    } else {
      text += hasEscapes ? '\\' : quote;
      text += quote;
      if (!hasEscapes && i + 1 < value.size() && value[i + 1] == quote) ++i;
    }
  }
  return prefix + quote + text + quote;
}

// ---- New attributes --------------------------------------------------------------------------------------------------------------------

void TBrantexAssemblyInfo::AddNewEntries() {
  const bool isKnown = FSyntax->Language != alOther || !FSections.empty();
  if (!isKnown) throw EUnknownSource("File : " + FFileName + " has no assembly attribute, and its kind is unknown: it gets no new ones.");
  if (FSource->IsBroken) throw Exception("File : " + FFileName + " has a comment or a text without an end: it gets no new attributes.");
  Say("Processing new Attributes...");
  const size_t place = FindPlace();
  const bool needsNameSpace =
      FSyntax->Head && !RegEx::IsMatch(FSource->Code.substr(0, place), R"((?<!=)(?<!= )\bSystem\.Reflection\b(?!\s*\.))");
  std::vector<std::string> lines = {std::string(FSyntax->OpenRegion)};
  for (const TEntry& entry : FNewEntries) {
    const std::string value = ToSource(entry, {});
    const std::string key = KeyOf(entry.Name);
    const bool isShort = needsNameSpace && (IsText(key) || IsVersion(key)) && entry.Name.find_first_of(".:") == std::string::npos;
    lines.push_back(std::string(FSyntax->First) + (isShort ? "System.Reflection." : "") + entry.Name + "(" + value + ")" +
                    std::string(FSyntax->Last));
    Say("Adding Entry : " + lines.back());
    const bool isText = value.find_first_of("\"'") != value.npos;
    if (!isText && !value.empty() && !LooksLikeConstant(value))
      Say(entry.Name + " was written without quotes, as its value has none. A compiler may refuse it.", TStatusTag::Warning);
  }
  FNewEntries.clear();
  lines.emplace_back(FSyntax->CloseRegion);
  if (!FSyntax->CloseRegion.empty()) lines.emplace_back();

  const size_t lineEnd = FSource->LineEnd(0), nextLine = FSource->NextLine(0);
  const std::string lineBreak = lineEnd == nextLine ? "\r\n" : Source(lineEnd, nextLine);
  const bool isEnd = place == FText.size(), isWithin = place != FSource->LineStart(place);
  const bool isBlankNext = !isEnd && !isWithin && FSource->LineEnd(place) == place;
  if (isBlankNext && lines.back().empty()) lines.pop_back();
  const std::string added = (isEnd || isWithin ? lineBreak : "") + Text::Join(lines, lineBreak) + (isEnd ? "" : lineBreak);
  const auto behind = std::ranges::find_if(FEdits, [&](const TEdit& edit) { return edit.Start >= place; });
  FEdits.insert(behind, {place, place, added});
}

size_t TBrantexAssemblyInfo::FindPlace() const {
  if (FSyntax->Head) return FindPlaceInHead();
  if (FSyntax->Language == alPascal) return FindPlaceInPascal();
  return FText.size();
}

// Behind all that has to stand before the first declaration, and behind conditions that end there. Without any, before the declaration.
size_t TBrantexAssemblyInfo::FindPlaceInHead() const {
  static thread_local const TRegularExpression opens(R"(^#\s*(if|region)\b)", {RegExOption::IgnoreCase}),
      closes(R"(^#\s*end\s*(if|region)\b)", {RegExOption::IgnoreCase});
  const TSourceCode& source = *FSource;
  const std::string& code = source.Code;
  const TRegularExpression head(FSyntax->Head, {RegExOption::IgnoreCase});
  std::vector<size_t> open;
  size_t place = code.npos, at = source.SkipBlanks(0);
  for (; at < code.size(); at = source.SkipBlanks(at)) {
    const std::string line = code.substr(at, source.LineEnd(at) - at);
    const auto section = std::ranges::find(FSections, at, &TSection::Start);
    if (line[0] == '#') {
      at = source.NextLine(at);
      if (opens.IsMatch(line)) open.push_back(at);
      if (!closes.IsMatch(line) || open.empty()) continue;
      if (place != code.npos && open.back() <= place) place = at;
      open.pop_back();
    } else if (section != FSections.end()) {
      at = place = section->End;
    } else if (!head.IsMatch(line)) {
      break;
    } else if (FSyntax->Language == alCSharp) {
      at = place = std::min(code.find(';', at), code.size() - 1) + 1;
    } else {
      for (at = source.LineEnd(at); source.GoesOn(at) && at < code.size();) at = source.LineEnd(source.NextLine(at));
      place = at;
    }
  }
  if (at >= code.size()) return code.size();
  if (place != code.npos) {
    if (place == source.LineStart(place)) return place;
    return source.HasOnlyCommentBehind(place) ? source.NextLine(place) : place;
  }
  return source.BeforeComments(open.empty() ? at : source.LineStart(open[0] - 1));
}

// A unit takes them before its implementation, a program behind what it uses, a package before its end.
size_t TBrantexAssemblyInfo::FindPlaceInPascal() const {
  const std::string extension = ExtensionOf(FFileName);
  const auto find = [&](const char* pattern) { return RegEx::Match(FSource->Code, pattern, {RegExOption::IgnoreCase}); };
  if (extension == ".dpr") {
    TMatch match = find(R"(\buses\b[^;]*;)");
    if (!match.Success()) match = find(R"(\b(program|library)\b[^;]*;)");
    if (match.Success()) return FSource->HasOnlyCommentBehind(match.ByteEnd()) ? FSource->NextLine(match.ByteEnd()) : match.ByteEnd();
  } else {
    const TMatch match = find(extension == ".pas" ? R"(\bimplementation\b)" : R"(\bend\s*\.)");
    const bool isBehind = extension == ".dpk" && !FSections.empty();
    if (match.Success()) return FSource->LineOrPlace(isBehind ? FSections[0].Start : match.ByteStart());
  }
  throw Exception("File : " + FFileName + " has no place for new attributes.");
}

// clang-format off
const TClass& TBrantexAssemblyInfo::Class() {
  static const TClass& info = Describe<TBrantexAssemblyInfo>("TBrantexAssemblyInfo")
      .Method<&TBrantexAssemblyInfo::AddEntry>("AddEntry", {"sName", "sValue", "bIsQuoted"})
      .Method<&TBrantexAssemblyInfo::RemoveEntry>("RemoveEntry", {"sName"});
  return info;
}

}  // namespace Brantex
