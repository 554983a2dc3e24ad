#include "Core/Variables/Lexer.h"

namespace Brantex {
namespace {

constexpr std::string_view kSingles = "'\"%$[]().,!\\";  // in the order of their token kinds, from SingleQuote on

// What a run of text can't hold. An exclamation mark means something only where a token begins.
constexpr auto kEndsText = [] {
  std::array<bool, 256> ends{};
  for (char c : {' ', '\t', '\r', '\n', '\'', '"', '%', '$', '[', ']', '(', ')', '.', ',', '\\'}) ends[uint8_t(c)] = true;
  return ends;
}();

}  // namespace

TToken<TTokenKind> TVariableSenseLexer::Next() {
  const size_t start = FPosition;
  if (start >= FText.size()) return Take(TTokenKind::EndOfText, start);
  const char first = FText[start];
  if (first == ' ' || first == '\t') return Take(TTokenKind::WhiteSpace, FText.find_first_not_of(" \t", start));
  if (first == '\r' || first == '\n') return Take(TTokenKind::LineEnd, start + (FText.substr(start, 2) == "\r\n" ? 2 : 1));
  if (const size_t single = kSingles.find(first); single != kSingles.npos)
    return Take(TTokenKind(single + size_t(TTokenKind::SingleQuote)), start + 1);
  size_t end = start + 1;
  while (end < FText.size() && !kEndsText[uint8_t(FText[end])]) ++end;
  return Take(TTokenKind::Text, end);
}

std::string TVariableSenseLexer::DisplayText(const TToken<TTokenKind>& token) const {
  switch (token.Kind) {
    case TTokenKind::WhiteSpace: return " ";
    case TTokenKind::LineEnd: return "CRLF";
    case TTokenKind::EndOfText: return "EOF";
    default: return std::string(Text(token));
  }
}

}  // namespace Brantex
