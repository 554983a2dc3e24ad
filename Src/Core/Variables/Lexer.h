#pragma once
#include <string>

#include "Core/Parsing/Lexer.h"

namespace Brantex {

enum class TTokenKind {
  Text,
  SingleQuote,
  DoubleQuote,
  Percent,
  Dollar,
  OpenBracket,
  CloseBracket,
  OpenParenthesis,
  CloseParenthesis,
  Dot,
  Comma,
  Exclamation,
  Escape,
  WhiteSpace,
  LineEnd,
  EndOfText,
};

// Finds the tokens of an expression.
class TVariableSenseLexer : public TBaseLexer<TTokenKind> {
 public:
  using TBaseLexer::TBaseLexer;
  TToken<TTokenKind> Next();
  std::string DisplayText(const TToken<TTokenKind>& token) const;  // as messages name it
};

}  // namespace Brantex
