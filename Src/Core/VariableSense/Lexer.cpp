#include "Core/VariableSense/Lexer.h"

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

TToken TVariableSenseLexer::Next() {
  size_t start = FPosition;
  if (start >= FText.size()) return {TTokenKind::EndOfText, start, start};
  TTokenKind kind = TTokenKind::Text;
  size_t end = start + 1;
  char first = FText[start];
  if (first == ' ' || first == '\t') {
    kind = TTokenKind::WhiteSpace;
    end = std::min(FText.find_first_not_of(" \t", start), FText.size());
  } else if (first == '\r' || first == '\n') {
    kind = TTokenKind::LineEnd;
    if (FText.substr(start, 2) == "\r\n") ++end;
  } else if (size_t single = kSingles.find(first); single != kSingles.npos) {
    kind = TTokenKind(single + size_t(TTokenKind::SingleQuote));
  } else {
    while (end < FText.size() && !kEndsText[uint8_t(FText[end])]) ++end;
  }
  FPosition = end;
  return {kind, start, end};
}

std::string TVariableSenseLexer::DisplayText(const TToken& token) const {
  switch (token.Kind) {
    case TTokenKind::WhiteSpace: return " ";
    case TTokenKind::LineEnd: return "CRLF";
    case TTokenKind::EndOfText: return "EOF";
    default: return std::string(Text(token));
  }
}

}  // namespace Brantex
