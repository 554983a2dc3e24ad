#include "Core/Utils/Masks.h"

#include "Platform/Text.h"

namespace Brantex {
namespace {

std::u32string Characters(std::string_view text) {
  std::u32string out;
  std::u16string units = Text::ToUtf16(text);
  for (size_t i = 0; i < units.size(); ++i) {
    bool pair = units[i] >= 0xD800 && units[i] < 0xDC00 && i + 1 < units.size();
    out += pair ? 0x10000 + (char32_t(units[i] - 0xD800) << 10) + (units[i + 1] - 0xDC00) : char32_t(units[i]);
    i += pair;
  }
  return out;
}

constexpr int kMostStars = 30;

}  // namespace

TMask::TMask(std::string_view mask, bool caseSensitive) : FCaseSensitive(caseSensitive) {
  std::u32string text = Characters(mask);
  size_t pos = 0;
  auto check = [&](bool valid) {
    if (!valid) throw EMaskException("'" + std::string(mask) + "' is an invalid mask at (" + std::to_string(pos + 1) + ")");
  };
  bool skip = false;
  int stars = 0;
  auto add = [&](TState state) {
    state.SkipTo = skip;
    check(!skip || ++stars <= kMostStars);
    skip = false;
    FStates.push_back(std::move(state));
  };
  for (; pos < text.size(); ++pos) {
    char32_t c = text[pos];
    if (c == '*') {
      skip = true;
    } else if (c == '?') {
      if (!skip) add({TState::Any});
    } else if (c == '[') {
      TState set{TState::Set};
      set.Negate = pos + 1 < text.size() && text[pos + 1] == '!';
      pos += set.Negate;
      char32_t last = 0;  // what a range begins with
      for (++pos; check(pos < text.size()), text[pos] != ']'; ++pos) {
        if (text[pos] == '-') {
          check(last && pos + 1 < text.size());
          char32_t end = Fold(text[++pos]);
          if (end >= last) set.Ranges.emplace_back(last, end);
        } else {
          last = Fold(text[pos]);
          set.Ranges.emplace_back(last, last);
        }
      }
      check(!set.Ranges.empty());
      add(std::move(set));
    } else {
      add({TState::Literal, false, Fold(c)});
    }
  }
  add({TState::End});
}

bool TMask::Accepts(const TState& state, char32_t c) const {
  switch (state.Kind) {
    case TState::Any: return true;
    case TState::Literal: return Fold(c) == state.Character;
    case TState::Set: {
      bool member = std::any_of(state.Ranges.begin(), state.Ranges.end(),
                                [&](auto& range) { return Fold(c) >= range.first && Fold(c) <= range.second; });
      return member != state.Negate;
    }
    case TState::End: return false;
  }
  return false;
}

// Only the last "*" ever needs another try: what an earlier one could still gain, the later one gains too.
template <class T>
bool TMask::MatchesCharacters(const T& name) const {
  size_t at = 0, state = 0, retryAt = 0, retryState = FStates.size();
  for (;;) {
    const TState& next = FStates[state];
    if (next.SkipTo && retryState != state) retryAt = at, retryState = state;
    if (next.Kind == TState::End && (at == name.size() || next.SkipTo)) return true;
    if (at < name.size() && Accepts(next, name[at])) {
      ++at, ++state;
    } else if (retryState < FStates.size() && retryAt < name.size()) {
      at = ++retryAt, state = retryState;
    } else {
      return false;
    }
  }
}

bool TMask::Matches(std::string_view fileName) const {
  return Text::IsAscii(fileName) ? MatchesCharacters(fileName) : MatchesCharacters(Characters(fileName));
}

bool MatchesMask(std::string_view fileName, std::string_view mask, bool caseSensitive) {
  return TMask(mask, caseSensitive).Matches(fileName);
}

// ---- Searches of folders ---------------------------------------------------------------------------------------------------------------

namespace {

// Without case; the bytes of a name that is no valid text stand for themselves.
std::u32string LowerCharacters(std::string_view name) {
  if (Text::IsValidUtf8(name)) return Characters(Text::LowerAll(name));
  const std::string bytes = Text::Lower(name);
  return {bytes.begin(), bytes.end()};
}

template <class T, class F>
bool MatchesWildcard(std::u32string_view mask, const T& name, F lower) {
  size_t n = 0, m = 0, star = mask.npos, resume = 0;
  while (n < name.size()) {
    if (m < mask.size() && mask[m] == '*') star = m++, resume = n;
    else if (m < mask.size() && (mask[m] == '?' || mask[m] == lower(name[n]))) ++m, ++n;
    else if (star != mask.npos) m = star + 1, n = ++resume;
    else return false;
  }
  return mask.find_first_not_of('*', m) == mask.npos;
}

}  // namespace

TWildcard::TWildcard(std::string_view text) : FCharacters(LowerCharacters(text == "*.*" ? "*" : text)) {}

bool TWildcard::Matches(std::string_view fileName) const {
  if (!Text::IsAscii(fileName)) return MatchesWildcard(FCharacters, LowerCharacters(fileName), [](char32_t c) { return c; });
  return MatchesWildcard(FCharacters, fileName, [](char c) { return char32_t(c >= 'A' && c <= 'Z' ? c + 32 : c); });
}

}  // namespace Brantex
