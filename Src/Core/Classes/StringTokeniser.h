#pragma once
#include <string>
#include <string_view>

namespace Brantex {

// Reads a text from left to right, for small parsers written by hand. Separators are single bytes, so they must be ASCII characters. Past the end
// the current character is 0.
class TStringTokeniser {
 public:
  explicit TStringTokeniser(std::string_view text = {}) : FText(text) {}
  void SetText(std::string_view text) { FText = text, FPosition = 0; }
  void Reset() { FPosition = 0; }

  char Token() const { return At(FPosition); }
  char PeekNextToken() const { return At(FPosition + 1); }
  char NextToken();                // moves on and answers the new current character
  void CheckToken(char expected);  // moves on and raises when the new current character is another
  bool EOL() const { return FPosition >= FText.size(); }
  std::string RemainingString() const { return std::string(Rest()); }
  void SkipBlanks();

  // The text up to the separator, without blanks in front unless they are wanted; the separator becomes the current character. Empty when it is so
  // already, the whole rest when there is none.
  std::string SkipToToken(char separator, bool keepBlanks = false);
  // The same for the first of several. After blanks were skipped the next character always belongs to the text.
  std::string SkipToToken(std::string_view separators, bool keepBlanks = false);
  std::string SkipToEOL();  // the rest without blanks in front
  // The text up to `s`, or with it; goes on behind it. Empty when it isn't there, and then nothing is left.
  std::string SkipToString(std::string_view s, bool include);

 private:
  char At(size_t position) const { return position < FText.size() ? FText[position] : '\0'; }
  std::string_view Rest() const { return std::string_view(FText).substr(std::min(FPosition, FText.size())); }
  std::string Take(size_t count);
  std::string FText;
  size_t FPosition = 0;
};

}  // namespace Brantex
