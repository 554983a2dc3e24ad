#include "PlugIns/DotNetTools/AssemblyInfo/SourceCode.h"

#include "Core/Utils/RegularExpressions.h"

namespace Brantex {

using enum TBrantexAssemblyInfoLanguage;

TSourceCode::TSourceCode(std::string_view text, TBrantexAssemblyInfoLanguage language)
    : Code(text),
      FText(text),
      FLanguage(language),
      FQuote(language == alPascal ? '\'' : '"'),
      FHasEscapes(language != alPascal && language != alVB) {
  while (FAt < FText.size()) {
    if (!SkipDirective() && !SkipText() && !SkipLineComment() && !SkipBlockComment() && !SkipCharacter() && !SkipContinuation()) ++FAt;
  }
}

// ---- Asking ----------------------------------------------------------------------------------------------------------------------------

bool TSourceCode::IsInComment(size_t at) const {
  return std::ranges::any_of(FComments, [&](const auto& comment) { return comment.first < at && at < comment.second; });
}

size_t TSourceCode::LineStart(size_t at) const { return at == 0 ? 0 : FText.find_last_of("\r\n", at - 1) + 1; }
size_t TSourceCode::LineEnd(size_t at) const { return std::min(FText.find_first_of("\r\n", at), FText.size()); }
size_t TSourceCode::NextLine(size_t at) const {
  const size_t end = LineEnd(at);
  return std::min(end + (FText.compare(end, 2, "\r\n") == 0 ? 2 : 1), FText.size());
}

bool TSourceCode::GoesOn(size_t lineEnd) const {
  const size_t start = LineStart(lineEnd);
  const std::string_view line = Text::Trim(std::string_view(Code).substr(start, lineEnd - start));
  const bool hasMark = std::ranges::any_of(FContinuations, [&](size_t at) { return at >= start && at < lineEnd; });
  return hasMark || (!line.empty() && std::string_view(",=.").find(line.back()) != std::string_view::npos);
}

bool TSourceCode::HasOnlyCommentBehind(size_t at) const {
  const size_t end = LineEnd(at), comment = FText.find_first_not_of(" \t", at);
  const bool isBlock = std::ranges::any_of(FComments, [&](const auto& block) { return block.first == comment; });
  return !isBlock && Text::IsBlank(std::string_view(Code).substr(at, end - at));
}

size_t TSourceCode::SkipBlanks(size_t at) const { return std::min(Code.find_first_not_of(" \t\r\n", at), Code.size()); }

size_t TSourceCode::LineOrPlace(size_t at) const {
  const size_t start = LineStart(at);
  return !IsInComment(start) && Text::IsBlank(std::string_view(Code).substr(start, at - start)) ? start : at;
}

size_t TSourceCode::BeforeComments(size_t at) const {
  size_t best = at, end = at;
  for (;;) {
    const size_t start = LineStart(end);
    const bool isComment = end == at || IsInComment(start) || !Text::IsBlank(std::string_view(FText).substr(start, end - start));
    if (!isComment || !Text::IsBlank(std::string_view(Code).substr(start, end - start))) return best;
    if (!IsInComment(start)) best = start;
    if (start == 0) return best;
    end = start - (start > 1 && FText.compare(start - 2, 2, "\r\n") == 0 ? 2 : 1);
  }
}

size_t TSourceCode::FindClose(size_t open) const {
  int depth = 0;
  for (size_t at = open; at < Code.size(); ++at) {
    const size_t start = LineStart(at);
    if (Code[at] == '#' && !Is(alPascal) && Text::IsBlank(std::string_view(Code).substr(start, at - start)))
      return std::string::npos;  // only the compiler knows what belongs to it
    depth += std::string_view("([{").find(Code[at]) != std::string_view::npos;
    if (std::string_view(")]}").find(Code[at]) != std::string_view::npos && --depth == 0) return at;
  }
  return std::string::npos;
}

std::vector<std::string> TSourceCode::SplitArguments() const {
  std::vector<std::string> arguments(1);
  int depth = 0;
  for (size_t at = 0; at < FText.size(); ++at) {
    depth += std::string_view("([{").find(Code[at]) != std::string_view::npos;
    depth -= std::string_view(")]}").find(Code[at]) != std::string_view::npos;
    if (Code[at] == ',' && depth == 0) arguments.emplace_back();
    else arguments.back() += FText[at];
  }
  for (std::string& argument : arguments) argument = Text::Trim(argument);
  return arguments;
}

// ---- Reading ---------------------------------------------------------------------------------------------------------------------------

bool TSourceCode::BeginsLine() const {
  const size_t before = FAt == 0 ? FText.npos : FText.find_last_not_of(" \t", FAt - 1);
  return before == FText.npos || FText[before] == '\r' || FText[before] == '\n';
}

void TSourceCode::Fill(size_t end, char with) {
  for (end = std::min(end, FText.size()); FAt < end; ++FAt) {
    if (FText[FAt] != '\r' && FText[FAt] != '\n') Code[FAt] = with;
  }
}

// The text behind "#region" is none of the language's: a quote or a comment in it means nothing.
bool TSourceCode::SkipDirective() {
  static thread_local const TRegularExpression words(R"(^#\s*(end\s+)?\w*)", {RegExOption::IgnoreCase});
  if (FText[FAt] != '#' || Is(alPascal) || !BeginsLine()) return false;
  const size_t end = LineEnd(FAt);
  const std::string line = FText.substr(FAt, end - FAt);
  HasComments = true;
  FAt += words.Match(line).ByteEnd();
  Fill(end, ' ');
  if (RegEx::IsMatch(line, R"(^#\s*if\s+(false|0)(\s+then)?\s*(//.*)?$)", {RegExOption::IgnoreCase})) SkipDeadCode();
  return true;
}

// What "#if false" leaves out, up to its "#else" or "#endif".
void TSourceCode::SkipDeadCode() {
  size_t at = NextLine(FAt);
  for (int depth = 1; at < FText.size(); at = NextLine(at)) {
    const std::string word =
        RegEx::Match(FText.substr(at, LineEnd(at) - at), R"(^\s*#\s*(if|el|end\s*if))", {RegExOption::IgnoreCase}).GroupValue(1);
    if (Text::Same(word, "if")) ++depth;
    else if (!word.empty() && (depth == 1 || !Text::Same(word, "el")) && --depth == 0) break;
  }
  Fill(at, ' ');
}

size_t TSourceCode::QuoteAt(size_t at) const {
  if (at < FText.size() && FText[at] == FQuote) return 1;
  const std::string_view sign = std::string_view(FText).substr(std::min(at, FText.size()), 3);
  return Is(alVB) && (sign == "\u201C" || sign == "\u201D") ? 3 : 0;
}

size_t TSourceCode::FindEndOfText(size_t from, size_t limit, bool hasEscapes) const {
  for (size_t at = from; at < limit;) {
    const size_t quote = QuoteAt(at);
    if (hasEscapes && FText[at] == '\\') at += 2;
    else if (quote == 0) ++at;
    else if (!hasEscapes && QuoteAt(at + quote) > 0) at += 2 * quote;
    else return at;
  }
  return FText.npos;
}

bool TSourceCode::SkipText() {
  const size_t quote = QuoteAt(FAt);
  if (quote == 0) return false;
  const auto before = [&](size_t by) { return FAt >= by ? FText[FAt - by] : '\0'; };
  const bool isVerbatim = (Is(alCSharp) || Is(alFSharp)) && (before(1) == '@' || (before(1) == '$' && before(2) == '@'));
  size_t count = FText.find_first_not_of(FQuote, FAt);
  count = std::min(count, FText.size()) - FAt;
  size_t begin = FAt + quote, end = 0, length = quote;
  if (count >= 3 && !isVerbatim && (Is(alCSharp) || Is(alFSharp))) {  // """ends with as many"""
    length = Is(alFSharp) ? 3 : count;
    begin = FAt + length;
    end = FText.find(std::string(length, '"'), begin);
  } else if (Is(alCPP) && before(1) == 'R') {  // R"x(...)x"
    const size_t open = std::min(FText.find('(', begin), FText.size());
    const std::string close = ")" + FText.substr(begin, open - begin) + "\"";
    end = FText.find(close, open);
    length = close.size();
  } else {
    const bool mayGoOn = isVerbatim || Is(alVB) || Is(alFSharp);
    end = FindEndOfText(begin, mayGoOn ? FText.size() : LineEnd(FAt), FHasEscapes && !isVerbatim);
    if (end != FText.npos) length = QuoteAt(end);
  }
  IsBroken |= end == FText.npos;
  FAt = begin;
  Fill(end == FText.npos ? LineEnd(FAt) : end, 'x');
  FAt = std::min(FAt + (end == FText.npos ? 0 : length), FText.size());
  return true;
}

bool TSourceCode::SkipLineComment() {
  bool isComment = Is(alVB) ? IsAt("'") || IsAt("\u2018") || IsAt("\u2019") : IsAt("//");
  if (Is(alVB) && Text::Same(std::string_view(FText).substr(FAt, 3), "rem")) {
    const bool isWord = FAt + 3 == FText.size() || std::isspace(uint8_t(FText[FAt + 3]));
    const size_t before = FAt == 0 ? FText.npos : FText.find_last_not_of(" \t", FAt - 1);
    isComment = isWord && (BeginsLine() || FText[before] == ':');
  }
  if (!isComment) return false;
  HasComments = true;
  Fill(LineEnd(FAt), ' ');
  return true;
}

bool TSourceCode::SkipBlockComment() {
  static thread_local const TRegularExpression attribute(R"(^/\*\*\s*@assembly\b)", {RegExOption::IgnoreCase});
  const bool hasStars = Is(alFSharp) || Is(alPascal), hasBraces = Is(alPascal);
  std::string_view open, close;
  if (hasStars && IsAt("(*")) open = "(*", close = "*)";
  else if (hasBraces && IsAt("{")) open = "{", close = "}";
  else if (!hasStars && !Is(alVB) && IsAt("/*")) open = "/*", close = "*/";
  else return false;
  if (Is(alFSharp) && IsAt("(*)")) return FAt += 3, true;  // the operator
  if (Is(alJSharp) && attribute.IsMatch(FText.substr(FAt, LineEnd(FAt) - FAt))) return FAt += 3, true;
  size_t end = FAt + open.size();
  for (int depth = 1; depth > 0 && end < FText.size();) {
    if (FText.compare(end, close.size(), close) == 0) --depth, end += close.size();
    else if (Is(alFSharp) && FText.compare(end, open.size(), open) == 0) ++depth, end += open.size();
    else ++end;
    if (depth > 0 && end >= FText.size()) IsBroken = true;
  }
  HasComments = true;
  FComments.emplace_back(FAt, end);
  Fill(end, ' ');
  return true;
}

// A single character, such as '"', of the languages that have them.
bool TSourceCode::SkipCharacter() {
  if (!FHasEscapes || FText[FAt] != '\'') return false;
  const size_t length = IsAt("'\\") ? 4 : 3;
  if (FAt + length > FText.size() || FText[FAt + length - 1] != '\'') return false;
  Fill(FAt + length, 'x');
  return true;
}

// The "_" with which a line of VB goes on.
bool TSourceCode::SkipContinuation() {
  if (!Is(alVB) || FText[FAt] != '_' || FAt == 0 || (FText[FAt - 1] != ' ' && FText[FAt - 1] != '\t')) return false;
  if (!Text::IsBlank(std::string_view(FText).substr(FAt + 1, LineEnd(FAt) - FAt - 1))) return false;
  FContinuations.push_back(FAt);
  Fill(FAt + 1, ' ');
  return true;
}

}  // namespace Brantex
