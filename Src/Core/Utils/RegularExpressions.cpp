/*
 * Searches, replaces and splits UTF-8 texts by patterns, with positions told in UTF-16 units
 * counted from 1. TRegularExpression compiles its pattern once and puts the input into a
 * TSearchedText, which a match shares with its groups and the matches after it, so they can
 * outlive the expression. A TMatch searches when it is made, and NextMatch goes on behind it. At
 * the end stand forms for one call, a check that a pattern stays within a line, and the escaping
 * of plain text.
 */
#include "Core/Utils/RegularExpressions.h"

#include "Platform/Text.h"

namespace Brantex {

// The input of one search with all that its matches need: the pattern, how far the search may look, and where the UTF-16 units lie.
class TSearchedText {
 public:
  // Input that isn't valid UTF-8 is repaired, because the search is told that the text is known as
  // valid. Positions then count in the repaired text. Stop is set from Text, so Text must stay
  // declared before it.
  TSearchedText(std::string input, std::shared_ptr<const TRegex> regex, std::function<bool()> isStopped)
      : Text(Text::IsValidUtf8(input) ? std::move(input) : Text::Repair(input)),
        Stop(Text.size()),
        Regex(std::move(regex)),
        IsStopped(std::move(isStopped)) {}

  std::string Text;
  size_t Stop;
  std::shared_ptr<const TRegex> Regex;
  std::function<bool()> IsStopped;

  // A group that took no part gives an empty view. The view points into Text and lives no longer
  // than this object.
  std::string_view Part(TRegex::TSpan span) const {
    return span.TookPart() ? std::string_view(Text).substr(span.Start, span.End - span.Start) : std::string_view();
  }

  int64_t UnitsBefore(size_t byte) const {
    // Starts from the mark of the block and walks the rest: for byte 600 that is mark 2, at byte
    // 512, and 88 bytes more.
    int64_t units = Marks()[byte / kBlock];
    for (size_t i = byte / kBlock * kBlock; i < byte; ++i) units += UnitsOf(Text[i]);
    return units;
  }

  // The byte at which a unit, counted from 1, begins; behind the text when there is none.
  size_t ByteOf(int64_t index) const {
    if (index <= 1) return 0;
    const auto& marks = Marks();
    // The last block with no more than index - 1 units before it. The first mark is 0, so there is
    // such a block.
    auto block = std::upper_bound(marks.begin(), marks.end(), index - 1) - marks.begin() - 1;
    int64_t units = marks[size_t(block)];
    for (size_t i = size_t(block) * kBlock; i < Text.size(); ++i) {
      // Enough units alone don't do, as the byte may be inside a character. In "äb" unit 2 is
      // reached at byte 1, still a part of "ä", and the answer is byte 2.
      if (units >= index - 1 && UnitsOf(Text[i]) > 0) return i;
      units += UnitsOf(Text[i]);
    }
    // One unit behind the last gives the size, anything further the size + 1: for "ab", index 3
    // gives 2 and index 4 gives 3.
    return Text.size() + (units < index - 1);
  }

 private:
  static constexpr size_t kBlock = 256;

  static int UnitsOf(char c) {  // a character counts with its first byte
    auto byte = static_cast<unsigned char>(c);
    // Bytes from 0xF0 begin characters above U+FFFF, which UTF-16 writes as a pair of two units.
    return (byte & 0xC0) == 0x80 ? 0 : byte >= 0xF0 ? 2 : 1;
  }

  // The units before each block of bytes, so that the positions of many matches don't walk a long text again and again.
  const std::vector<int64_t>& Marks() const {
    if (FMarks.empty()) {
      int64_t units = 0;
      // Runs up to the size itself, so that the end of a text of exactly 256 bytes finds its mark
      // 1. It also gives an empty text one mark, which tells it from a list not yet filled.
      for (size_t i = 0; i <= Text.size(); ++i) {
        if (i % kBlock == 0) FMarks.push_back(units);
        if (i < Text.size()) units += UnitsOf(Text[i]);
      }
    }
    return FMarks;
  }
  // Filled at the first question for a position that needs it; a search from the start that only
  // asks for texts doesn't count units.
  mutable std::vector<int64_t> FMarks;
};

namespace {

bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsNameStart(char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_'; }

// The name at the start of the text, up to the closing mark; empty when there is none.
std::string_view NameBefore(std::string_view s, char close) {
  // "name}x" gives "name" for the mark "}". A digit in front, another sign inside or a missing
  // mark gives nothing.
  if (s.empty() || !IsNameStart(s[0])) return {};
  size_t end = 0;
  while (end < s.size() && (IsNameStart(s[end]) || IsDigit(s[end]))) ++end;
  return end < s.size() && s[end] == close ? s.substr(0, end) : std::string_view();
}

std::string FirstUpper(std::string_view s) {
  // Takes the bytes that continue the first character along, so that a letter such as "ä" isn't
  // cut in two.
  size_t length = 1;
  while (length < s.size() && (s[length] & 0xC0) == 0x80) ++length;
  return Text::UpperAll(s.substr(0, length)) + std::string(s.substr(std::min(length, s.size())));
}

std::string EveryWordUpper(std::string_view s) {
  std::string out;
  bool begins = true;
  for (size_t i = 0; i < s.size();) {
    size_t length = 1;
    while (i + length < s.size() && (s[i + length] & 0xC0) == 0x80) ++length;
    std::string_view c = s.substr(i, length);
    out += begins ? Text::UpperAll(c) : std::string(c);
    // Decides whether the next character begins a word. A blank and "-" do so but an apostrophe
    // doesn't: "well-known don't" becomes "Well-Known Don't".
    begins = c == "\u00b7" || (length == 1 && (static_cast<unsigned char>(c[0]) <= '&' || std::strchr("(*+,-.<?[{", c[0])));
    i += length;
  }
  return out;
}

// F and the default lower the text first, so "hELLO wORLD" becomes "Hello world" with F and "Hello
// World" with I, the one letter that ExpandEscape leaves for the default.
std::string InCase(char how, std::string_view s) {
  switch (how) {
    case 'U': return Text::UpperAll(s);
    case 'L': return Text::LowerAll(s);
    case 'F': return FirstUpper(Text::LowerAll(s));
    default: return EveryWordUpper(Text::LowerAll(s));
  }
}

}  // namespace

// Counted from 1, which leaves 0 to say that the group took no part. Length counts the same units,
// while Value gives the UTF-8 bytes.
int64_t TGroup::Index() const { return FSpan.TookPart() ? FText->UnitsBefore(FSpan.Start) + 1 : 0; }
int64_t TGroup::Length() const { return FSpan.TookPart() ? FText->UnitsBefore(FSpan.End) - FText->UnitsBefore(FSpan.Start) : 0; }
std::string TGroup::Value() const { return std::string(FText->Part(FSpan)); }

TMatch::TMatch(std::shared_ptr<const TSearchedText> text, size_t from) : TGroup(std::move(text), {}, false) {
  std::vector<TRegex::TSpan> spans;
  // Cut at the end only. What lies before the start stays visible, so a pattern can look back at
  // it.
  std::string_view visible = std::string_view(FText->Text).substr(0, FText->Stop);
  // Empty matches are ruled out, so NextMatch, which starts at the end of this one, moves forward
  // each time. A failed search leaves the match without groups.
  if (!FText->Regex->Search(visible, spans, from, TRegex::NotEmpty | TRegex::KnownAsValid, FText->IsStopped)) return;
  FSpan = spans[0];
  FSuccess = true;
  // Number 0 is the whole match, the groups of the pattern follow.
  for (TRegex::TSpan span : spans) FGroups.push_back(TGroup(FText, span, true));
}

// Null for an unknown name and after a failed search. The pointer leads into this match and ends
// with it.
const TGroup* TMatch::FindGroup(std::string_view name) const {
  int number = FText->Regex->GroupNumber(name);
  return number >= 0 && size_t(number) < FGroups.size() ? &FGroups[size_t(number)] : nullptr;
}

TMatch TMatch::NextMatch() const { return FSuccess ? TMatch(FText, FSpan.End) : *this; }

const std::string& TMatch::Input() const { return FText->Text; }

// Raises when there is no match, but a number that no group has gives an empty text.
std::string_view TMatch::Piece(size_t number) const {
  if (!FSuccess) throw ERegularExpressionError("Successful match required");
  return number < FGroups.size() ? FText->Part(FGroups[number].FSpan) : std::string_view();
}

std::string TMatch::Result(std::string_view replacement) const {
  std::string out;
  for (size_t i = 0; i < replacement.size();) {
    // A "\" or "$" at the very end has nothing to escape and is copied.
    bool escape = (replacement[i] == '\\' || replacement[i] == '$') && i + 1 < replacement.size();
    size_t used = escape ? ExpandEscape(replacement.substr(i), out) : 0;
    // When the escape is none, only its first sign is copied, and the next one is read afresh.
    if (used == 0) out += replacement[i++];
    i += used;
  }
  return out;
}

// Appends what the escape at the start of the text stands for and answers its length; 0 when it is none.
size_t TMatch::ExpandEscape(std::string_view s, std::string& out) const {
  bool dollar = s[0] == '$';
  // Result calls this with at least two characters, which substr(2) needs.
  std::string_view rest = s.substr(2);
  // One digit, or two when there are so many groups.
  auto numberAt = [&](size_t at, size_t& number) {
    if (at >= s.size() || !IsDigit(s[at])) return size_t(0);
    number = size_t(s[at] - '0');
    if (at + 1 >= s.size() || !IsDigit(s[at + 1])) return size_t(1);
    size_t both = number * 10 + size_t(s[at + 1] - '0');
    // The list counts the whole match too. With 12 groups it has 13 entries and "$12" means group
    // 12; with 5 groups it means group 1 followed by a "2".
    if (both >= FGroups.size()) return size_t(1);
    number = both;
    return size_t(2);
  };
  size_t number = 0;
  if (size_t digits = numberAt(1, number)) return out.append(Piece(number)), 1 + digits;
  switch (s[1]) {
    case '\\':
      if (dollar) return 0;
      out += '\\';
      return 2;
    case '$': out += '$'; return 2;
    case '&': out.append(Piece(0)); return 2;
    case '+': out.append(Piece(FGroups.empty() ? 0 : FGroups.size() - 1)); return 2;
    // Piece(0) is called for its check alone: without a match it raises before the span is used.
    case '`': Piece(0), out.append(FText->Text, 0, FSpan.Start); return 2;
    case '\'': Piece(0), out.append(FText->Text, FSpan.End); return 2;
    case '_':
      if (!dollar) return 0;
      out.append(FText->Text);
      return 2;
    case '{': {
      if (!dollar) return 0;
      if (rest.substr(0, 2) == "&}") return out.append(Piece(0)), 4;
      size_t end = rest.find_first_not_of("0123456789");
      if (end != rest.npos && end > 0 && rest[end] == '}') {
        // The limit keeps a long row of digits from overflowing; so large a number has no group
        // and gives an empty text.
        for (char c : rest.substr(0, end)) number = std::min(number * 10 + size_t(c - '0'), size_t(1) << 32);
        // Two characters in front, the digits and the "}": "${12}" has a length of 5.
        return out.append(Piece(number)), end + 3;
      }
      std::string_view name = NameBefore(rest, '}');
      int group = name.empty() ? -1 : FText->Regex->GroupNumber(name);
      // An unknown name in "${name}" leaves the text as it stands, whereas "\g<name>" below is
      // taken out and adds nothing.
      if (group < 0) return 0;
      out.append(Piece(size_t(group)));
      return name.size() + 3;
    }
    case 'g': {
      std::string_view name = !dollar && !rest.empty() && rest[0] == '<' ? NameBefore(rest.substr(1), '>') : std::string_view();
      if (name.empty()) return 0;
      int group = FText->Regex->GroupNumber(name);
      if (group >= 0) out.append(Piece(size_t(group)));
      return name.size() + 4;
    }
    default: {
      char how = s[1] & ~0x20;
      size_t digits = !dollar && std::string_view("ULFI").find(how) != s.npos ? numberAt(2, number) : 0;
      if (digits == 0) return 0;
      out.append(InCase(how, Piece(number)));
      return 2 + digits;
    }
  }
}

TRegularExpression::TRegularExpression(std::string_view pattern, RegExOptions options) : FPattern(pattern), FOptions(options) {
  // A bad pattern raises here only with the option Compiled. Otherwise FRegex stays empty, and the
  // first search compiles again and raises then.
  try {
    Compile();
  } catch (const ERegularExpressionError&) {
    if (options.Has(RegExOption::Compiled)) throw;
  }
}

// Must run before FRegex is handed to a TSearchedText. It compiles once and later calls give the
// same object; an empty pattern is refused.
const TRegex& TRegularExpression::Compile() const {
  if (FRegex) return *FRegex;
  if (FPattern.empty()) throw ERegularExpressionError("A regular expression specified in RegEx is required");
  unsigned options = 0;
  if (FOptions.Has(RegExOption::IgnoreCase)) options |= TRegex::IgnoreCase;
  if (FOptions.Has(RegExOption::MultiLine)) options |= TRegex::MultiLine;
  if (FOptions.Has(RegExOption::SingleLine)) options |= TRegex::DotAll;
  if (FOptions.Has(RegExOption::IgnorePatternSpace)) options |= TRegex::Extended;
  if (FOptions.Has(RegExOption::ExplicitCapture)) options |= TRegex::NoAutoCapture;
  FRegex = std::make_shared<TRegex>(FPattern, options);
  return *FRegex;
}

TMatch TRegularExpression::Match(std::string_view input, int64_t startat) const {
  Compile();
  auto text = std::make_shared<TSearchedText>(std::string(input), FRegex, IsStopped);
  return TMatch(text, text->ByteOf(startat));
}

// Here the start is a byte, not a unit, and the input is moved in without a copy.
TMatch TRegularExpression::MatchWithin(std::string&& input, size_t from) const {
  Compile();
  return TMatch(std::make_shared<TSearchedText>(std::move(input), FRegex, IsStopped), from);
}

TMatch TRegularExpression::Match(std::string_view input, int64_t beginning, int64_t length) const {
  Compile();
  auto text = std::make_shared<TSearchedText>(std::string(input), FRegex, IsStopped);
  beginning = std::max<int64_t>(beginning, 1);
  // A text has at least as many bytes as units, so the limit cuts off nothing real and keeps a
  // huge length out of the sum.
  length = std::clamp<int64_t>(length, 0, int64_t(text->Text.size()));
  // ByteOf may answer one more than the size, which must not become the end.
  text->Stop = std::min(text->ByteOf(beginning + length), text->Text.size());
  return TMatch(text, text->ByteOf(beginning));
}

std::vector<TMatch> TRegularExpression::Matches(std::string_view input, int64_t startat) const {
  std::vector<TMatch> all;
  for (TMatch match = Match(input, startat); match.Success(); match = match.NextMatch()) all.push_back(match);
  return all;
}

std::string TRegularExpression::Replace(std::string_view input, std::string_view replacement, int count) const {
  return Replace(
      input, [&](const TMatch& match) { return match.Result(replacement); }, count);
}

std::string TRegularExpression::Replace(std::string_view input, const MatchEvaluator& evaluator, int count) const {
  TMatch match = Match(input);
  // Stays valid while match is replaced in the loop, since each next match holds the same
  // TSearchedText.
  const std::string& text = match.FText->Text;
  std::string out;
  size_t last = 0;
  // A count below 1 replaces every match.
  for (int done = 0; match.Success() && (count < 1 || done < count); ++done) {
    out.append(text, last, match.FSpan.Start - last).append(evaluator(match));
    last = match.FSpan.End;
    match = match.NextMatch();
  }
  return out.append(text, last);
}

std::vector<std::string> TRegularExpression::Split(std::string_view input, int count, int64_t startat) const {
  if (count == 1) return {std::string(input)};
  TMatch match = Match(input);
  const std::string& text = match.FText->Text;
  bool counted = startat == 1;
  // From a later start the first cut isn't counted, and the limit is one lower to make up for it.
  // A count of 3 gives two cuts either way.
  int limit = counted ? count : count - 1;
  std::vector<std::string> pieces;
  size_t last = 0;
  for (int done = 0; match.Success() && (limit <= 1 || done < limit - 1); match = match.NextMatch()) {
    // Matches before the start are passed over, and their text stays in the first piece.
    if (match.Index() < startat) continue;
    pieces.push_back(text.substr(last, match.FSpan.Start - last));
    // The last group comes along as a piece of its own: "a,b" split by "(,)" gives "a", "," and
    // "b". The list can so become longer than the count.
    if (match.Groups().size() > 1) pieces.push_back(match.Groups().back().Value());
    last = match.FSpan.End;
    if (counted) ++done;
    counted = true;
  }
  pieces.push_back(text.substr(last));
  return pieces;
}

namespace RegEx {

TMatch Match(std::string_view input, std::string_view pattern, RegExOptions options) {
  // The expression ends with this call, but the match shares the pattern and holds the text, so
  // NextMatch still works.
  return TRegularExpression(pattern, options).Match(input);
}
bool IsMatch(std::string_view input, std::string_view pattern, RegExOptions options) { return Match(input, pattern, options).Success(); }

std::vector<TMatch> Matches(std::string_view input, std::string_view pattern, RegExOptions options) {
  return TRegularExpression(pattern, options).Matches(input);
}

std::string Replace(std::string_view input, std::string_view pattern, std::string_view replacement, RegExOptions options) {
  return TRegularExpression(pattern, options).Replace(input, replacement);
}

std::string Replace(std::string_view input, std::string_view pattern, const MatchEvaluator& evaluator, RegExOptions options) {
  return TRegularExpression(pattern, options).Replace(input, evaluator);
}

std::vector<std::string> Split(std::string_view input, std::string_view pattern, RegExOptions options) {
  return TRegularExpression(pattern, options).Split(input);
}

namespace {

// Reads a pattern as long as all of it is known to stay in a line: nothing takes a "\n", or tells one from the start or the end of a text.
class TLineReader {
 public:
  explicit TLineReader(std::string_view pattern) : FRest(pattern) {}

  bool Passes() {
    // Taken first, because PassesGroup refuses what begins with "(*".
    Take("(*UCP)");
    while (!FRest.empty()) {
      // Each branch takes off what it accepts, so the loop comes to an end. A ")" passes as a
      // plain sign, since PassesGroup reads only the opening of a group.
      const char sign = FRest[0];
      const bool passes = sign == '\\'  ? PassesEscape()
                          : sign == '[' ? PassesClass()
                          : sign == '(' ? PassesGroup()
                                        : sign != '\n' && Drop(1);
      if (!passes) return false;
    }
    return true;
  }

 private:
  // Answers true in any case, so that it can end a condition; a count beyond the rest takes the
  // whole rest.
  bool Drop(size_t count) { return FRest.remove_prefix(std::min(count, FRest.size())), true; }
  bool Take(std::string_view text) { return FRest.starts_with(text) && Drop(text.size()); }
  static bool IsSign(char c) { return c > ' ' && c < 127 && !IsDigit(c) && !IsNameStart(c); }

  bool PassesEscape() {
    const char sign = FRest.size() > 1 ? FRest[1] : 0, next = FRest.size() > 2 ? FRest[2] : 0;
    if (sign == 'Q') {
      // Without a closing "\E" the quoted text runs to the end of the pattern.
      const std::string_view text = FRest.substr(2, FRest.find("\\E", 2) - 2);
      return text.find('\n') == text.npos && Drop(text.size() + 4);
    }
    // One digit only, as "\12" can also be read as the octal number of "\n".
    const bool isReference = sign >= '1' && sign <= '9' && !IsDigit(next);
    // These letters don't take a "\n"; others that do, such as "\s" or "\W", are refused. The test
    // for 0 is needed because strchr would find the end of its list.
    const bool isKnown = sign != 0 && std::strchr("dwShVbBtrN", sign) && !(sign == 'N' && next == '{');
    return (IsSign(sign) || sign == ' ' || isReference || isKnown) && Drop(2);
  }

  bool PassesGroup() {
    Drop(1);
    if (FRest.starts_with('*')) return false;
    if (!Take("?")) return true;
    for (const char* start : {":", "i:", "i)", ">"}) {  // with repeated lookaheads the library misses matches near a text's end
      if (Take(start)) return true;
    }
    Take("P");
    // Only a named group gets through: in "(?<=" no name follows the "<", so looking back is
    // refused.
    const std::string_view name = Take("<") ? NameBefore(FRest, '>') : std::string_view();
    return !name.empty() && Drop(name.size() + 1);
  }

  bool PassesClass() {
    Drop(1);
    const bool isNegative = Take("^");
    bool hasBreak = false, isLow = false;  // the last sign may begin a range with "\n" in it
    for (bool isFirst = true; !FRest.empty(); isFirst = false) {
      const char sign = FRest[0], next = FRest.size() > 1 ? FRest[1] : 0;
      // A "]" in first place is an ordinary sign. A plain class passes if it has no break, a
      // negated one only if it names one: "[^\n;]" stays in the line, "[^;]" doesn't.
      if (sign == ']' && !isFirst) return Drop(1) && hasBreak == isNegative;
      // Classes such as "[:space:]" aren't looked into. A range from a tab, as in "[\t-z]", would
      // hold the "\n" without showing it.
      if ((sign == '[' && next != 0 && std::strchr(":.=", next)) || (sign == '-' && isLow)) return false;
      const bool isEscape = sign == '\\';
      if (isEscape && !IsSign(next) && (next == 0 || !std::strchr("dwhtrSVnsvWDH", next))) return false;
      hasBreak |= isEscape ? !IsSign(next) && std::strchr("nsvWDH", next) : sign == '\n';
      isLow = isEscape ? next == 't' || next == 'n' : sign >= 0 && sign < ' ';
      Drop(isEscape ? 2 : 1);
    }
    return false;
  }

  std::string_view FRest;
};

}  // namespace

// False means only that it isn't known: a pattern with a lookahead is refused whether or not it
// could reach a line break.
bool StaysInLine(std::string_view pattern) { return TLineReader(pattern).Passes(); }

std::string Escape(std::string_view text, bool useWildCards) {
  std::string out;
  for (size_t i = 0; i < text.size(); ++i) {
    char c = text[i];
    // With wildcards "*.txt" becomes "(.*)\.txt", so each "*" and "?" is also a group whose text
    // can be asked for. Without them both signs are escaped like the others.
    if (useWildCards && c == '*') out += "(.*)";
    else if (useWildCards && c == '?') out += "(.)";
    else if (text.compare(i, 2, "\r\n") == 0) out += "\\r\\n", ++i;
    else if (c && std::strchr("\\[]^$.|?*+(){}", c)) out += '\\', out += c;
    else out += c;
  }
  return out;
}

}  // namespace RegEx
}  // namespace Brantex
