/*
 * Turns script text into the list of tokens that the parser walks through. ReadTokens runs a
 * TLexer once: its loop passes blanks, comments and continued lines, then the first character of
 * what follows picks the reader for one token. The readers share FPos, and each adds its token
 * before it moves FPos, because the token's position is taken from there. Tokens hold copies of
 * their text, so the source may go once the list is made. Text that cannot be read throws
 * EScriptError through FailAt.
 */
#include "Core/Scripting/VBScript/Lexer.h"

#include <charconv>

#include "Platform/Text.h"

namespace Brantex::VB {
namespace {

bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsHexDigit(char c) { return IsDigit(c) || (c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F'); }
// Every byte of a multi-byte UTF-8 character counts as a letter, so names in other alphabets need
// no decoding. ReadName asks WideBlank as well, so that a wide blank still ends a name.
bool IsNameStart(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || (c & 0x80); }
bool IsNamePart(char c) { return IsNameStart(c) || IsDigit(c); }
bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\f' || c == '\v'; }

// Blanks of other alphabets and those that web pages hold, which look like the common one. Their size in bytes, 0 for anything else.
size_t WideBlank(std::string_view text, size_t at) {
  if (!(text[at] & 0x80)) return 0;
  for (const std::string_view blank : {"\xC2\xA0", "\xE2\x80\xAF", "\xE2\x81\x9F", "\xE3\x80\x80", "\xEF\xBB\xBF"}) {
    if (text.substr(at, blank.size()) == blank) return blank.size();
  }
  // In UTF-8 these are E2 80 80 to E2 80 8B, so the third byte decides. It is compared unsigned
  // because char may be signed.
  const bool isSpace = text.substr(at, 2) == "\xE2\x80" && at + 2 < text.size() && uint8_t(text[at + 2]) <= 0x8B;  // U+2000 to U+200B
  return isSpace ? 3 : 0;
}

class TLexer {
 public:
  TLexer(std::string_view text, int firstLine) : FText(text) {
    // Counting the mark as done keeps the first real character at column 1.
    if (FText.starts_with("\xEF\xBB\xBF")) FPos = FCounted = 3;
    FPosition = {firstLine, 1};
  }

  std::vector<TToken> Run() {
    while (SkipToToken(), FPos < FText.size()) ReadToken();
    // With this LineEnd a last line without a line break ends like the others, and End stops the
    // loops of the parser.
    Add(TToken::LineEnd);
    Add(TToken::End);
    return std::move(FTokens);
  }

 private:
  char At(size_t offset = 0) const { return FPos + offset < FText.size() ? FText[FPos + offset] : '\0'; }

  TPosition Here() {
    // Only the stretch since the last call is measured, so a long line is not counted from its
    // start again for each token.
    FPosition.Column += int(Text::Length(FText.substr(FCounted, FPos - FCounted)));
    FCounted = FPos;
    return FPosition;
  }

  bool AtLineEnd() const { return FPos >= FText.size() || FText[FPos] == '\r' || FText[FPos] == '\n'; }
  void SkipToLineEnd() {
    while (!AtLineEnd()) ++FPos;
  }
  void TakeLineEnd() {
    // "\r\n" is one line end, and so is a lone "\r" or "\n".
    FPos += At() == '\r' && At(1) == '\n' ? 2 : 1;
    FCounted = FPos;
    FPosition = {FPosition.Line + 1, 1};
  }

  // Passes blanks, comments and the ends of continued lines.
  void SkipToToken() {
    FBlank = false;
    while (FPos < FText.size()) {
      if (IsBlank(At())) ++FPos;
      else if (const size_t size = WideBlank(FText, FPos)) FPos += size;
      else if (At() == '\'') SkipToLineEnd();
      else if (!SkipContinuation()) return;
      // Comments and continued lines count as a blank too.
      FBlank = true;
    }
  }

  bool SkipContinuation() {
    if (At() != '_') return false;
    // Only blanks may stand between the "_" and the line end; otherwise the "_" is left to begin a
    // name. TakeLineEnd keeps the line numbers right although no LineEnd token is added.
    size_t end = FText.find_first_not_of(" \t", FPos + 1);
    if (end == FText.npos || (FText[end] != '\r' && FText[end] != '\n')) return false;
    FPos = end;
    TakeLineEnd();
    return true;
  }

  TToken& Add(TToken::TKind kind) {
    // The reference holds only until the next Add, which may move the list.
    TToken& token = FTokens.emplace_back();
    token.Kind = kind;
    token.Position = Here();
    token.FollowsBlank = FBlank;
    return token;
  }

  void ReadToken() {
    char c = At();
    if (c == '\r' || c == '\n') {
      Add(TToken::LineEnd);
      TakeLineEnd();
    } else if (c == ':') {
      Add(TToken::Colon);
      ++FPos;
    } else if (IsNameStart(c)) {
      ReadName();
    } else if (IsDigit(c) || (c == '.' && IsDigit(At(1)))) {
      ReadNumber();
    } else if (c == '"') {
      ReadText();
    } else if (c == '#') {
      ReadDate();
    } else if (c == '[') {
      ReadBracketedName();
    } else if (c != '&' || !ReadOtherBase()) {
      // An "&" also comes here when ReadOtherBase finds no number behind it; it has then moved
      // nothing and added no token.
      ReadSymbol();
    }
  }

  void ReadName() {
    size_t end = FPos;
    while (end < FText.size() && IsNamePart(FText[end]) && !WideBlank(FText, end)) ++end;
    std::string_view name = FText.substr(FPos, end - FPos);
    // After a dot it is a member, as in x.Rem. Elsewhere the rest of the line is a comment and
    // gives no token.
    if (Text::Same(name, "rem") && (FTokens.empty() || !FTokens.back().Is("."))) return SkipToLineEnd();
    Add(TToken::Name).Text = name;
    FPos = end;
  }

  void ReadBracketedName() {
    // The search stops at the line end, so a missing "]" fails here instead of swallowing the
    // lines below.
    size_t end = FText.find_first_of("]\r\n", FPos);
    if (end == FText.npos || FText[end] != ']') FailAt(Here(), InvalidCharacter);
    TToken& token = Add(TToken::Name);
    token.Text = FText.substr(FPos + 1, end - FPos - 1);
    token.IsBracketed = true;
    FPos = end + 1;
  }

  void ReadNumber() {
    size_t end = FPos;
    while (end < FText.size() && IsDigit(FText[end])) ++end;
    bool isWhole = end == FText.size() || FText[end] != '.';
    if (!isWhole) {
      for (++end; end < FText.size() && IsDigit(FText[end]);) ++end;
    }
    // An "e" begins an exponent only with a digit behind it or behind its sign, as in 2e+3.
    // Otherwise `end` stays before it and the number is refused below, like 12abc.
    if (end < FText.size() && (FText[end] == 'e' || FText[end] == 'E')) {
      size_t digits = end + 1;
      if (digits < FText.size() && (FText[digits] == '+' || FText[digits] == '-')) ++digits;
      if (digits < FText.size() && IsDigit(FText[digits])) {
        isWhole = false;
        for (end = digits; end < FText.size() && IsDigit(FText[end]);) ++end;
      }
    }
    std::string text(FText.substr(FPos, end - FPos));
    TToken& token = Add(TToken::Literal);
    auto number = TryStrToFloat(text);
    if (!number && text.find_first_of("eE") < text.find('-')) number = 0;  // smaller than any number
    if (!number || (end < FText.size() && IsNameStart(FText[end]))) FailAt(token.Position, InvalidNumber);
    // 42 becomes whole; 2147483648, 1.0 and 1e3 stay floating-point.
    token.Value = isWhole && *number <= 2147483647 ? Whole(int64_t(*number)) : TVariant(*number);
    FPos = end;
  }

  // A word that may follow a number without a blank: &h01or&h02.
  bool AtOperator(size_t at) const {
    size_t end = at;
    while (end < FText.size() && IsNamePart(FText[end])) ++end;
    const std::string_view word = FText.substr(at, end - at);
    return std::ranges::any_of(std::initializer_list<std::string_view>{"or", "xor", "imp", "mod", "then", "to", "step"},
                               [&](std::string_view other) { return Text::Same(word, other); });
  }

  // &HFF and &O17, with an "&" behind them for a Long. False when the "&" is an operator.
  bool ReadOtherBase() {
    bool hex = At(1) == 'h' || At(1) == 'H';
    if (!hex && At(1) != 'o' && At(1) != 'O') return false;
    size_t start = FPos + 2, end = start;
    while (end < FText.size() && (hex ? IsHexDigit(FText[end]) : FText[end] >= '0' && FText[end] < '8')) ++end;
    // In a&hello the "e" passes as a hex digit but "l" follows, so this is no number and the "&"
    // joins two operands.
    if (end == start || (end < FText.size() && IsNamePart(FText[end]) && !AtOperator(end))) return false;
    uint32_t value = 0;
    TToken& token = Add(TToken::Literal);
    // Values that need more than 32 bits fail here.
    if (std::from_chars(FText.data() + start, FText.data() + end, value, hex ? 16 : 8).ec != std::errc())
      FailAt(token.Position, InvalidNumber);
    bool isLong = end < FText.size() && FText[end] == '&';
    // Up to 0xFFFF the value is read as signed 16 bits: &HFFFF is -1, while &HFFFF& is 65535.
    token.Value = value <= 0xFFFF && !isLong ? Whole(int16_t(value)) : Whole(int32_t(value), TVarType::Integer);
    FPos = end + isLong;
    return true;
  }

  void ReadText() {
    TToken& token = Add(TToken::Literal);
    std::string text;
    for (++FPos;; ++FPos) {
      if (AtLineEnd()) FailAt(token.Position, UnterminatedText);
      if (At() == '"' && At(1) != '"') break;
      // A doubled quote stands for one: the first is passed and the second added, so "a""b" reads
      // as a"b.
      if (At() == '"') ++FPos;
      text += At();
    }
    ++FPos;
    token.Value = TVariant(std::move(text));
  }

  void ReadDate() {
    TToken& token = Add(TToken::Literal);
    size_t end = FText.find_first_of("#\r\n", FPos + 1);
    if (end == FText.npos || FText[end] != '#') FailAt(token.Position, SyntaxError);
    auto date = TryDate(FText.substr(FPos + 1, end - FPos - 1));
    if (!date) FailAt(token.Position, SyntaxError);
    token.Value = TVariant(*date);
    FPos = end + 1;
  }

  void ReadSymbol() {
    // Pairs are tried before single characters, or "<=" would become two tokens. Each pair gets
    // one spelling, "=<" turning into "<=", so the operator table of the parser needs no variants.
    static constexpr std::string_view pairs[] = {"<>", "><", "<=", "=<", ">=", "=>"}, names[] = {"<>", "<>", "<=", "<=", ">=", ">="};
    TToken& token = Add(TToken::Symbol);
    for (size_t i = 0; i < std::size(pairs); ++i) {
      if (FText.substr(FPos, 2) != pairs[i]) continue;
      token.Text = names[i];
      FPos += 2;
      return;
    }
    if (std::string_view("+-*/\\^&=<>(),.").find(At()) == std::string_view::npos) FailAt(token.Position, InvalidCharacter);
    token.Text = At();
    ++FPos;
  }

  std::string_view FText;
  size_t FPos = 0;
  size_t FCounted = 0;  // up to where FPosition counts
  TPosition FPosition;
  bool FBlank = false;
  std::vector<TToken> FTokens;
};

}  // namespace

// Literals and bracketed names never match, so neither "end" in quotes nor [end] can close a
// block.
bool TToken::Is(std::string_view word) const { return (Kind == Symbol || Kind == Name) && !IsBracketed && Text::Same(Text, word); }

void FailAt(TPosition position, int number, std::string_view about) {
  EScriptError error(number, ScriptErrorText(number, about), "VBScript compilation error");
  error.Line = position.Line;
  error.Column = position.Column;
  throw error;
}

std::vector<TToken> ReadTokens(std::string_view text, int firstLine) { return TLexer(text, firstLine).Run(); }

}  // namespace Brantex::VB
