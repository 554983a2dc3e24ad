#pragma once
#include <array>
#include <cstddef>
#include <istream>
#include <string>
#include <string_view>

namespace Brantex {

// A text that is read character by character; what the lexer and the path expressions stand on. The end reads as '\0', so only IsEOF
// tells it from a NUL in the text. A byte order mark is no part of the text.
class TInputReader {
 public:
  explicit TInputReader(std::string bytes);  // UTF-8, or UTF-16 with a byte order mark; a broken sequence becomes U+FFFD

  size_t Position() const { return FPosition; }  // bytes from 0
  bool IsEOF() const { return FPosition >= FText.size(); }
  char Current() const { return FText.data()[FPosition]; }
  char PeekAt(size_t offset) const { return offset < FText.size() - FPosition ? FText.data()[FPosition + offset] : '\0'; }
  char Previous() const { return FPosition ? FText[FPosition - 1] : '\0'; }
  void Skip() { FPosition += !IsEOF(); }
  // Skips the characters that the table holds; '\0' must not be one.
  void SkipAll(const std::array<bool, 256>& table) {
    const char* text = FText.data();
    size_t position = FPosition;
    while (table[static_cast<unsigned char>(text[position])]) ++position;
    FPosition = position;
  }
  void MoveTo(size_t position) { FPosition = position; }
  std::string_view Since(size_t start) const { return std::string_view(FText).substr(start, FPosition - start); }

  // Counted from 1; columns count UTF-16 units. A line ends at LF, CR LF or a lone CR.
  struct TPlace {
    int Line, Column;
  };
  TPlace PlaceOf(size_t position) const;

 private:
  std::string FText;
  size_t FPosition = 0;
};

namespace TInputReaderFactory {
TInputReader CreateFromStream(std::istream& stream);  // from its current position to its end
TInputReader CreateFromFile(const std::string& fileName);
}  // namespace TInputReaderFactory

}  // namespace Brantex
