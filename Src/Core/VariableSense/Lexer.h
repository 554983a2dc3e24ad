#pragma once
#include <string>
#include <string_view>

namespace Brantex {

enum class TTokenKind {
  Text, SingleQuote, DoubleQuote, Percent, Dollar, OpenBracket, CloseBracket, OpenParenthesis, CloseParenthesis, Dot, Comma, Exclamation,
  Escape, WhiteSpace, LineEnd, EndOfText,
};

struct TToken {
  TTokenKind Kind = TTokenKind::EndOfText;
  size_t Start = 0, End = 0;  // in bytes
};

// Finds the tokens of an expression one after another; nothing is copied.
class TVariableSenseLexer {
 public:
  explicit TVariableSenseLexer(std::string_view text) : FText(text) {}
  TToken Next();
  void MoveTo(size_t position) { FPosition = position; }
  std::string_view Text(const TToken& token) const { return FText.substr(token.Start, token.End - token.Start); }
  std::string DisplayText(const TToken& token) const;  // as messages name it

 private:
  std::string_view FText;
  size_t FPosition = 0;
};

}  // namespace Brantex
