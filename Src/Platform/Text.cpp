/*
 * Works on UTF-8 bytes while giving callers positions in UTF-16 units, and folds case either for
 * ASCII alone or for letters beyond it. Next decodes one character and decides what is well
 * formed; the case mapping, ToUtf16, Length, IsValidUtf8 and Repair rest on it. Runs of ASCII take
 * a quicker way, through AppendAscii or a test of many bytes at once. SubString and Position walk
 * the bytes with SkipUnits and make a UTF-16 copy when that walk cannot settle the place, as
 * within a surrogate pair. The only state kept between calls is a locale that is made once.
 */
#include "Platform/Text.h"

#include <locale.h>
#include <wctype.h>

#include <bit>
#include <numeric>

#include "Platform/Encoding.h"

namespace Brantex::Text {
namespace {

char LowerChar(char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; }
char UpperChar(char c) { return c >= 'a' && c <= 'z' ? char(c - 32) : c; }

// Lies above 0x10FFFF, so no decoded character can be mistaken for it.
constexpr char32_t kInvalid = 0xFFFFFFFF;

// Takes the character at `pos` and moves behind it; one byte and kInvalid for a broken sequence.
char32_t Next(std::string_view s, size_t& pos) {
  auto byte = [&](size_t i) { return static_cast<unsigned char>(s[i]); };
  unsigned char c = byte(pos);
  if (c < 0x80) return s[pos++];
  // How many bytes follow the first one. Continuation bytes, 0xC0, 0xC1 and all from 0xF5 give 0,
  // since no well-formed character begins with them.
  int more = c >= 0xF0 && c < 0xF5 ? 3 : c >= 0xE0 && c < 0xF0 ? 2 : c >= 0xC2 && c < 0xE0 ? 1 : 0;
  char32_t value = more == 3 ? c & 7 : more == 2 ? c & 15 : c & 31;
  // `pos + more` is the index of the last byte, so it must stay below the size. A failure moves on
  // by one byte only, so that a good character right behind a broken start is still read.
  if (more == 0 || pos + more >= s.size()) return ++pos, kInvalid;
  for (int i = 1; i <= more; ++i) {
    if ((byte(pos + i) & 0xC0) != 0x80) return ++pos, kInvalid;
    value = value << 6 | (byte(pos + i) & 0x3F);
  }
  // The smallest value that each length may hold, which rejects overlong forms: E0 80 80 decodes
  // to 0, below 0x800. ED A0 80 decodes to 0xD800 and fails as a surrogate.
  static constexpr char32_t least[] = {0, 0x80, 0x800, 0x10000};
  if (value < least[more] || value > 0x10FFFF || (value >= 0xD800 && value < 0xE000)) return ++pos, kInvalid;
  pos += more + 1;
  return value;
}

// Copies the plain characters from a place on, which are most of any text, all at once; the place behind them.
template <class TOut, class TIn>
size_t AppendAscii(TOut& out, TIn s, size_t from) {
  auto end = std::find_if(s.begin() + ptrdiff_t(from), s.end(), [](auto c) { return (c & ~0x7F) != 0; });
  size_t count = size_t(end - s.begin()) - from, at = out.size();
  out.resize(at + count);
  std::copy_n(s.begin() + ptrdiff_t(from), count, out.begin() + ptrdiff_t(at));
  return from + count;
}

locale_t Utf8Locale() {
  static locale_t locale = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  return locale;
}

// Alternates between a run of ASCII, which is copied and then mapped in place by MapPlain, and one
// decoded character, which goes through `map`. Broken bytes are copied as they are, so mapping the
// case of a damaged text loses nothing of it.
template <char (*MapPlain)(char), class F>
std::string MapAll(std::string_view s, F map) {
  std::string out;
  out.reserve(s.size());
  for (size_t pos = 0; pos < s.size();) {
    const auto plain = ptrdiff_t(out.size());
    pos = AppendAscii(out, s, pos);
    std::transform(out.begin() + plain, out.end(), out.begin() + plain, MapPlain);
    if (pos == s.size()) break;
    size_t start = pos;
    char32_t c = Next(s, pos);
    if (c == kInvalid) out.append(s.substr(start, pos - start));
    else AppendUtf8(out, map(c));
  }
  return out;
}

// The cast matters: where char is signed, bytes from 0x80 would be negative, count as blanks and
// be trimmed off the end of a UTF-8 character.
bool IsSpace(char c) { return static_cast<unsigned char>(c) <= ' '; }

// The search goes on behind each match in the source, so text that was put in is never searched
// again. An empty `from` would match without moving on, hence the early return.
std::string ReplaceWith(std::string_view s, std::string_view from, std::string_view to, bool noCase) {
  if (from.empty()) return std::string(s);
  std::string out;
  size_t last = 0;
  for (size_t at; (at = noCase ? Find(s, from, last) : s.find(from, last)) != s.npos; last = at + from.size()) {
    out.append(s.substr(last, at - last)).append(to);
  }
  return out.append(s.substr(last));
}

}  // namespace

bool IsAscii(std::string_view s) {
  size_t i = 0;
  for (uint64_t block[4]; i + sizeof block <= s.size(); i += sizeof block) {
    // Copying into the block avoids reading 64-bit values from an address that may not be aligned
    // for them.
    std::memcpy(block, s.data() + i, sizeof block);
    if ((block[0] | block[1] | block[2] | block[3]) & 0x8080808080808080u) return false;
  }
  for (; i < s.size(); ++i) {
    if (s[i] & 0x80) return false;
  }
  return true;
}

// Compares unsigned bytes, so characters beyond ASCII sort behind ASCII. When one text begins the
// other, the shorter comes first: "Ab" against "abc" gives -1.
int Compare(std::string_view a, std::string_view b) {
  size_t n = std::min(a.size(), b.size());
  for (size_t i = 0; i < n; ++i) {
    auto x = static_cast<unsigned char>(LowerChar(a[i])), y = static_cast<unsigned char>(LowerChar(b[i]));
    if (x != y) return x < y ? -1 : 1;
  }
  return a.size() < b.size() ? -1 : a.size() > b.size();
}

bool Same(std::string_view a, std::string_view b) { return a.size() == b.size() && (a == b || Compare(a, b) == 0); }

std::string Lower(std::string_view s) {
  std::string out(s);
  for (char& c : out) c = LowerChar(c);
  return out;
}

std::string Upper(std::string_view s) {
  std::string out(s);
  for (char& c : out) c = UpperChar(c);
  return out;
}

std::string LowerAll(std::string_view s) {
  if (IsAscii(s)) return Lower(s);
  return MapAll<LowerChar>(s, [](char32_t c) { return char32_t(towlower_l(wint_t(c), Utf8Locale())); });
}

std::string UpperAll(std::string_view s) {
  if (IsAscii(s)) return Upper(s);
  return MapAll<UpperChar>(s, [](char32_t c) { return char32_t(towupper_l(wint_t(c), Utf8Locale())); });
}

// The result is a view into the caller's text and holds only as long as that text does; the same
// goes for TrimRight and Trim.
std::string_view TrimLeft(std::string_view s) {
  while (!s.empty() && IsSpace(s.front())) s.remove_prefix(1);
  return s;
}

std::string_view TrimRight(std::string_view s) {
  while (!s.empty() && IsSpace(s.back())) s.remove_suffix(1);
  return s;
}

std::string_view Trim(std::string_view s) { return TrimLeft(TrimRight(s)); }
bool IsBlank(std::string_view s) { return Trim(s).empty(); }

bool StartsWith(std::string_view s, std::string_view prefix) {
  return s.size() >= prefix.size() && Same(s.substr(0, prefix.size()), prefix);
}
bool EndsWith(std::string_view s, std::string_view suffix) {
  return s.size() >= suffix.size() && Same(s.substr(s.size() - suffix.size()), suffix);
}

size_t Find(std::string_view s, std::string_view what, size_t from) {
  if (what.empty()) return from <= s.size() ? from : s.npos;
  for (size_t i = from; i + what.size() <= s.size(); ++i) {
    // Comparing the first byte is a cheap filter before the full comparison.
    if (LowerChar(s[i]) == LowerChar(what[0]) && Same(s.substr(i, what.size()), what)) return i;
  }
  return s.npos;
}

// Find folds ASCII only, which is enough when `what` is ASCII. Otherwise both sides are mapped
// whole, and only the presence of a match is used, as its place in the mapped text need not fit
// `s`.
bool ContainsNoCase(std::string_view s, std::string_view what) {
  return (IsAscii(what) ? Find(s, what) : LowerAll(s).find(LowerAll(what))) != s.npos;
}

std::string Replace(std::string_view s, std::string_view from, std::string_view to) { return ReplaceWith(s, from, to, false); }
std::string ReplaceNoCase(std::string_view s, std::string_view from, std::string_view to) {
  if (IsAscii(from)) return ReplaceWith(s, from, to, true);
  // A letter and its capital may differ in their number of bytes, but not of UTF-16 units.
  std::u16string text = ToUtf16(s), upper = ToUtf16(UpperAll(s)), what = ToUtf16(UpperAll(from));
  std::string out;
  size_t last = 0;
  // Matches are found in `upper` but the pieces come from `text`, so what is kept retains its
  // case. `what` is not empty here: an empty `from` counts as ASCII and has returned above.
  for (size_t at; (at = upper.find(what, last)) != upper.npos; last = at + what.size()) {
    out.append(FromUtf16(std::u16string_view(text).substr(last, at - last))).append(to);
  }
  return out.append(FromUtf16(std::u16string_view(text).substr(last)));
}

// Gives one part more than there are separators: "a,,b" at ',' becomes "a", "", "b", and an empty
// text becomes one empty part.
std::vector<std::string> Split(std::string_view s, char separator) {
  std::vector<std::string> out;
  size_t last = 0;
  for (size_t at; (at = s.find(separator, last)) != s.npos; last = at + 1) out.emplace_back(s.substr(last, at - last));
  out.emplace_back(s.substr(last));
  return out;
}

std::vector<std::string> SplitLines(std::string_view s, bool keepLast) {
  std::vector<std::string> out;
  size_t last = 0;
  for (size_t i = 0; i < s.size(); ++i) {
    if (s[i] != '\r' && s[i] != '\n') continue;
    out.emplace_back(s.substr(last, i - last));
    // Steps over the LF of a CR LF, which would otherwise count as a second break and add an empty
    // line.
    if (s[i] == '\r' && i + 1 < s.size() && s[i + 1] == '\n') ++i;
    last = i + 1;
  }
  if (last < s.size() || keepLast) out.emplace_back(s.substr(last));
  return out;
}

std::string Join(const std::vector<std::string>& parts, std::string_view separator) {
  size_t size = 0;
  for (const std::string& part : parts) size += part.size() + separator.size();
  std::string out;
  out.reserve(size);
  for (size_t i = 0; i < parts.size(); ++i) {
    if (i) out.append(separator);
    out.append(parts[i]);
  }
  return out;
}

// Takes the value as it comes, without a check; callers replace kInvalid first. The leading bits
// tell the length and each further byte holds six bits: 0x20AC becomes E2 82 AC.
void AppendUtf8(std::string& out, char32_t c) {
  if (c < 0x80) {
    out += char(c);
  } else if (c < 0x800) {
    out += char(0xC0 | c >> 6);
    out += char(0x80 | (c & 0x3F));
  } else if (c < 0x10000) {
    out += char(0xE0 | c >> 12);
    out += char(0x80 | (c >> 6 & 0x3F));
    out += char(0x80 | (c & 0x3F));
  } else {
    out += char(0xF0 | c >> 18);
    out += char(0x80 | (c >> 12 & 0x3F));
    out += char(0x80 | (c >> 6 & 0x3F));
    out += char(0x80 | (c & 0x3F));
  }
}

std::u16string ToUtf16(std::string_view s) {
  std::u16string out;
  // Enough for any input, since no character takes more units than bytes.
  out.reserve(s.size());
  for (size_t pos = 0; pos < s.size();) {
    pos = AppendAscii(out, s, pos);
    if (pos == s.size()) break;
    char32_t c = Next(s, pos);
    if (c == kInvalid) c = 0xFFFD;
    if (c < 0x10000) {
      out += char16_t(c);
    } else {
      // A pair holds the value less 0x10000, ten bits in each half: 0x1F600 leaves 0xF600, which
      // gives 0xD83D and 0xDE00.
      out += char16_t(0xD800 + ((c - 0x10000) >> 10));
      out += char16_t(0xDC00 + ((c - 0x10000) & 0x3FF));
    }
  }
  return out;
}

std::string FromUtf16(std::u16string_view s) {
  std::string out;
  out.reserve(s.size());
  for (size_t i = 0; i < s.size(); ++i) {
    i = AppendAscii(out, s, i);
    if (i == s.size()) break;
    char32_t c = s[i];
    // Only a high half directly followed by a low half is joined, and `++i` then uses up the
    // second unit. Any other half on its own becomes U+FFFD.
    if (c >= 0xD800 && c < 0xDC00 && i + 1 < s.size() && s[i + 1] >= 0xDC00 && s[i + 1] < 0xE000) {
      c = 0x10000 + ((c - 0xD800) << 10) + (s[++i] - 0xDC00);
    } else if (c >= 0xD800 && c < 0xE000) {
      c = 0xFFFD;
    }
    AppendUtf8(out, c);
  }
  return out;
}

size_t Length(std::string_view s) {
  if (IsAscii(s)) return s.size();
  size_t n = 0;
  for (size_t pos = 0; pos < s.size(); ++n) {
    char32_t c = Next(s, pos);
    if (c != kInvalid && c >= 0x10000) ++n;
  }
  return n;
}

// Reduces `units` by what it passes. Eight bytes hold at most eight characters of two units each,
// so the block loop runs only while more than 16 units are left and the subtraction cannot wrap.
size_t SkipUnits(std::string_view s, size_t pos, uint64_t& units) {
  constexpr uint64_t kTop = 0x8080808080808080;
  for (uint64_t eight; units > 2 * sizeof eight && pos + sizeof eight <= s.size(); pos += sizeof eight) {
    std::memcpy(&eight, s.data() + pos, sizeof eight);
    // Looks at the top bits of eight bytes at once. `others` marks continuation bytes (10xxxxxx),
    // which count nothing; `pairs` marks bytes from 0xF0, which count one unit extra. A character
    // may be split between two blocks, as it is counted at its first byte.
    const uint64_t second = eight << 1, others = eight & ~second & kTop, pairs = eight & second & (eight << 2) & (eight << 3) & kTop;
    units -= sizeof eight - uint64_t(std::popcount(others)) + uint64_t(std::popcount(pairs));
  }
  for (; pos < s.size(); ++pos) {
    const auto c = static_cast<unsigned char>(s[pos]);
    // Passed over even when `units` is already 0, so that the place returned is the beginning of a
    // character or the end.
    if ((c & 0xC0) == 0x80) continue;
    const uint64_t size = c < 0xF0 ? 1 : 2;
    if (units < size) break;
    units -= size;
  }
  return pos;
}

std::string SubString(std::string_view s, int64_t start, int64_t count) {
  if (start < 1) start = 1;
  if (count <= 0) return {};
  auto cut = [&](const auto& text) {
    using View = std::basic_string_view<typename std::decay_t<decltype(text)>::value_type>;
    View view(text);
    return size_t(start) > view.size() ? View() : view.substr(size_t(start - 1), size_t(count));
  };
  // Only what lies before the end of the piece matters.
  size_t end = size_t(start - 1) + size_t(count);
  if (IsAscii(s.substr(0, end))) return std::string(cut(s));
  uint64_t before = uint64_t(start - 1), within = uint64_t(count);
  const size_t first = SkipUnits(s, 0, before);
  if (first == s.size()) return {};
  const size_t last = before ? first : SkipUnits(s, first, within);
  if (before == 0 && (within == 0 || last == s.size())) return std::string(s.substr(first, last - first));
  std::u16string wide = ToUtf16(s);  // cuts a pair
  return FromUtf16(cut(wide));
}

int64_t Position(std::string_view what, std::string_view s, int64_t from) {
  if (what.empty()) return 0;
  if (from < 1) from = 1;
  if (size_t(from) > s.size()) return 0;
  uint64_t before = uint64_t(from - 1);
  // For an ASCII beginning the unit offset is also the byte offset; the exchange hands it over and
  // leaves 0, as SkipUnits does when it arrives exactly.
  const size_t first = IsAscii(s.substr(0, before)) ? std::exchange(before, 0) : SkipUnits(s, 0, before);
  if (before == 0) {
    const size_t at = s.find(what, first);
    return at == s.npos ? 0 : from + int64_t(Length(s.substr(first, at - first)));
  }
  size_t at = ToUtf16(s).find(ToUtf16(what), size_t(from - 1));
  return at == std::u16string::npos ? 0 : int64_t(at + 1);
}

bool IsValidUtf8(std::string_view s) {
  constexpr uint64_t kHighBits = 0x8080808080808080;
  uint64_t block[16];
  for (size_t pos = 0; pos < s.size();) {
    if (pos + sizeof block <= s.size()) {  // most texts are ASCII for the greater part
      std::memcpy(block, s.data() + pos, sizeof block);
      if (!(std::accumulate(std::begin(block), std::end(block), uint64_t(0), std::bit_or()) & kHighBits)) {
        pos += sizeof block;
        continue;
      }
    }
    // After a block with any byte beyond ASCII, goes through that stretch in steps of up to eight
    // bytes, then tries whole blocks again.
    for (const size_t end = std::min(pos + sizeof block, s.size()); pos < end;) {
      // With fewer than eight bytes left all high bits stay set, so the skip below is 0 and Next
      // checks each character singly.
      uint64_t eight = ~uint64_t(0);
      if (pos + sizeof eight <= s.size()) std::memcpy(&eight, s.data() + pos, sizeof eight);
      const uint64_t others = eight & kHighBits;
      // Counts the ASCII bytes before the first other one, which on a little-endian machine sits
      // in the lowest bits. With none set the count is 64, and all eight bytes are passed.
      pos += size_t(std::countr_zero(others)) / 8;
      if (others && Next(s, pos) == kInvalid) return false;
    }
  }
  return true;
}

// Decided for the text as a whole: a single broken sequence sends all the bytes through ANSI,
// well-formed sequences included.
std::string FromBytes(std::string_view bytes) { return IsValidUtf8(bytes) ? std::string(bytes) : TEncoding::ANSI.Decode(bytes); }

std::string Repair(std::string_view bytes) {
  if (IsValidUtf8(bytes)) return std::string(bytes);
  std::string out;
  for (size_t pos = 0; pos < bytes.size();) {
    char32_t c = Next(bytes, pos);
    AppendUtf8(out, c == kInvalid ? 0xFFFD : c);
  }
  return out;
}

// Folds with the same LowerChar as Compare, so names that Same calls equal have equal hashes. Hash
// tables need the two to stay in step.
size_t HashNoCase::operator()(std::string_view s) const {
  uint64_t h = 1469598103934665603ull;
  for (char c : s) h = (h ^ static_cast<unsigned char>(LowerChar(c))) * 1099511628211ull;
  return size_t(h);
}

}  // namespace Brantex::Text
