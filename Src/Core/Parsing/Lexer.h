#pragma once
#include <algorithm>
#include <string_view>

namespace Brantex {

// A piece of a text with a meaning of its own. Its places are in bytes.
template <class TKind>
struct TToken {
  TKind Kind{};
  size_t Start = 0, End = 0;
};

// Base of the lexers: each has a `Next` that finds one token after another. Nothing is copied.
template <class TKind>
class TBaseLexer {
 public:
  explicit TBaseLexer(std::string_view text) : FText(text) {}
  std::string_view All() const { return FText; }
  std::string_view Text(const TToken<TKind>& token) const { return FText.substr(token.Start, token.End - token.Start); }
  void MoveTo(size_t position) { FPosition = position; }

 protected:
  TToken<TKind> Take(TKind kind, size_t end) {
    const size_t start = FPosition;
    FPosition = std::min(end, FText.size());
    return {kind, start, FPosition};
  }

  std::string_view FText;
  size_t FPosition = 0;
};

}  // namespace Brantex
