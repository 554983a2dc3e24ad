#include "Core/Classes/StringTokeniser.h"

#include "Platform/Exception.h"

namespace Brantex {

std::string TStringTokeniser::Take(size_t count) {
  std::string text(Rest().substr(0, count));
  FPosition += text.size();
  return text;
}

char TStringTokeniser::NextToken() {
  if (!EOL()) ++FPosition;
  return Token();
}

void TStringTokeniser::CheckToken(char expected) {
  char found = NextToken();
  if (found != expected) throw Exception(std::string("Expected: ") + expected + " but found : " + (found ? std::string(1, found) : ""));
}

void TStringTokeniser::SkipBlanks() {
  while (Token() == ' ') ++FPosition;
}

std::string TStringTokeniser::SkipToToken(char separator, bool keepBlanks) {
  if (!EOL() && Token() == separator) return {};
  if (!keepBlanks) SkipBlanks();
  return Take(Rest().find(separator));
}

std::string TStringTokeniser::SkipToToken(std::string_view separators, bool keepBlanks) {
  if (!EOL() && separators.find(Token()) != separators.npos) return {};
  if (!keepBlanks) SkipBlanks();
  return Take(Rest().find_first_of(separators, 1));
}

std::string TStringTokeniser::SkipToEOL() {
  SkipBlanks();
  return Take(std::string::npos);
}

std::string TStringTokeniser::SkipToString(std::string_view s, bool include) {
  size_t at = Rest().find(s);
  if (at == std::string_view::npos) return FPosition = FText.size(), std::string();
  std::string text = Take(at + s.size());
  return include ? text : text.substr(0, at);
}

}  // namespace Brantex
