#include "Core/Scripting/ScriptRegExp.h"

#include "Core/Scripting/RuntimeObjects.h"
#include "Core/Utils/Path.h"

namespace Brantex {
namespace {

constexpr int kBadPattern = 5017;

// What PCRE reads in another way: \u20AC; a dot, which is anything but a line feed; a dollar, which is not before a last line end.
std::string ToPcre(std::string_view pattern, bool isMultiline, bool isForPath) {
  std::string out;
  size_t set = pattern.npos;  // where the [ is that isn't closed yet
  for (size_t i = 0; i < pattern.size(); ++i) {
    if (pattern[i] != '\\' || i + 1 == pattern.size()) {
      if (set == pattern.npos && pattern[i] == '.') out += "[^\\n]";
      else if (set == pattern.npos && pattern[i] == '$' && !isMultiline) out += "\\z";
      else out += pattern[i];
      if (set == pattern.npos && pattern[i] == '[') set = i + (pattern.substr(i + 1, 1) == "^");
      else if (set != pattern.npos && pattern[i] == ']' && i > set + 1) set = pattern.npos;
    } else if (pattern[i + 1] == 'u' && i + 5 < pattern.size() &&
               pattern.substr(i + 2, 4).find_first_not_of("0123456789abcdefABCDEF") == pattern.npos) {
      out.append("\\x{").append(pattern.substr(i + 2, 4)).append("}");
      i += 5;
    } else {
      out.append(isForPath && pattern[i + 1] == '\\' ? set == pattern.npos ? "[\\\\/]" : "\\\\/" : pattern.substr(i, 2));
      ++i;
    }
  }
  return out;
}

std::string_view Part(std::string_view text, const TRegex::TSpan& span) {
  return span.TookPart() ? text.substr(span.Start, span.End - span.Start) : std::string_view();
}

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

void AppendReplacement(std::string& out, std::string_view replacement, std::string_view text, const std::vector<TRegex::TSpan>& groups) {
  for (size_t i = 0; i < replacement.size(); ++i) {
    char next = i + 1 < replacement.size() ? replacement[i + 1] : '\0';
    if (replacement[i] != '$' || !next) {
      out += replacement[i];
      continue;
    }
    ++i;
    if (next == '$') out += '$';
    else if (next == '&') out += Part(text, groups[0]);
    else if (next == '`') out += text.substr(0, groups[0].Start);
    else if (next == '\'') out += text.substr(groups[0].End);
    else if (IsDigit(next)) {
      size_t number = size_t(next - '0');
      if (i + 1 < replacement.size() && IsDigit(replacement[i + 1]) && number * 10 + size_t(replacement[i + 1] - '0') < groups.size()) {
        number = number * 10 + size_t(replacement[++i] - '0');
      }
      if (number > 0 && number < groups.size()) out += Part(text, groups[number]);
      else out.append(replacement.substr(i - 1, 2));
    } else {
      out.append({'$', next});
    }
  }
}

}  // namespace

TVariant TScriptList::GetItem(int index) {
  if (index < 0 || size_t(index) >= FItems.size()) FailScript(ScriptErrors::SubscriptOutOfRange);
  return FItems[size_t(index)];
}

// clang-format off
const TClass& TScriptList::Class() {
  static const TClass& info = Describe<TScriptList>("List")
      .Summary("What was found, to be gone through.")
      .Published<&TScriptList::GetCount>("Count")
          .Help("How many there are")
      .Indexed<&TScriptList::GetItem>("Item(index): One of them; the first is 0", true);
  return info;
}

const TClass& TScriptMatch::Class() {
  static const TClass& info = Describe<TScriptMatch>("Match")
      .Summary("One place that a regular expression has found.")
      .Published<&TScriptMatch::Value>("Value").StandsForObject()
          .Help("What was found")
      .Published<&TScriptMatch::FirstIndex>("FirstIndex")
          .Help("Where it begins, from 0")
      .Published<&TScriptMatch::Length>("Length")
          .Help("The number of its characters")
      .Published<&TScriptMatch::GetSubMatches>("SubMatches")
          .Help("What each group ( ) of the pattern has found; the first is 0");
  return info;
}
// clang-format on

// Every match with all groups of the pattern.
std::vector<TScriptRegExp::TSpans> TScriptRegExp::FindAll(const std::string& text, bool all) {
  std::vector<TSpans> found;
  // As VBScript's own functions take it: in a path of this machine "\\keep\\" finds /keep/.
  const bool isForPath = FPattern.find("\\\\") != FPattern.npos && TPathUtils::IsPathOfHere(text);
  if (std::exchange(FIsForPath, isForPath) != isForPath) FRegex.reset();
  try {
    if (!FRegex)
      FRegex.emplace(ToPcre(FPattern, FMultiline, isForPath),
                     (FIgnoreCase ? TRegex::IgnoreCase : 0u) | (FMultiline ? TRegex::MultiLine : 0u));
    TSpans groups;
    for (size_t from = 0; FRegex->Search(text, groups, from, from ? TRegex::KnownAsValid : 0u);) {
      groups.resize(size_t(FRegex->GroupCount()) + 1);
      found.push_back(groups);
      if (!all) break;
      from = groups[0].End;
      if (groups[0].Start != groups[0].End) continue;
      do ++from;  // to the next character
      while (from < text.size() && (text[from] & 0xC0) == 0x80);
    }
  } catch (const ERegularExpressionError& e) {
    throw EScriptError(kBadPattern, e.Message(), "Script runtime error");
  }
  return found;
}

bool TScriptRegExp::Test(std::string text) { return !FindAll(text, false).empty(); }

TVariant TScriptRegExp::Execute(std::string text) {
  std::vector<TVariant> matches;
  size_t counted = 0, units = 0;
  for (const TSpans& groups : FindAll(text, Global)) {
    auto match = New<TScriptMatch>();
    units += Text::Length(std::string_view(text).substr(counted, groups[0].Start - counted));
    counted = groups[0].Start;
    match->Value = Part(text, groups[0]);
    match->FirstIndex = int(units);
    match->Length = int(Text::Length(match->Value));
    std::vector<TVariant> parts;
    for (size_t i = 1; i < groups.size(); ++i) parts.push_back(groups[i].TookPart() ? TVariant(Part(text, groups[i])) : TVariant());
    match->SubMatches = New<TScriptList>(std::move(parts));
    matches.push_back(match);
  }
  return New<TScriptList>(std::move(matches));
}

std::string TScriptRegExp::Replace(std::string text, std::string replacement) {
  std::string out;
  size_t last = 0;
  const std::vector<TSpans> found = FindAll(text, Global);
  if (FIsForPath) replacement = Text::Replace(Text::Replace(replacement, "\\\\", "\\"), "\\", "/");
  for (const TSpans& groups : found) {
    out.append(text, last, groups[0].Start - last);
    AppendReplacement(out, replacement, text, groups);
    last = groups[0].End;
  }
  return out + text.substr(last);
}

// clang-format off
const TClass& TScriptRegExp::Class() {
  static const TClass& info = Describe<TScriptRegExp>("RegExp")
      .Summary("Finds and replaces by a regular expression.")
      .Published<&TScriptRegExp::GetPattern, &TScriptRegExp::SetPattern>("Pattern")
          .Help("The regular expression")
      .Published<&TScriptRegExp::GetIgnoreCase, &TScriptRegExp::SetIgnoreCase>("IgnoreCase")
          .Help("Whether small and capital letters are the same")
      .Published<&TScriptRegExp::GetMultiline, &TScriptRegExp::SetMultiline>("Multiline")
          .Help("Whether ^ and $ also mean the ends of each line")
      .Published<&TScriptRegExp::Global>("Global")
          .Help("Whether all places count, not only the first")
      .Method<&TScriptRegExp::Test>("Test(text): Whether the text has it")
      .Method<&TScriptRegExp::Execute>("Execute(text): The places in the text, to be gone through: one, unless Global is set")
      .Method<&TScriptRegExp::Replace>("Replace(text, replacement): The text with another in its place, where $1 is the first group: one place, unless "
          "Global is set");
  return info;
}

}  // namespace Brantex
