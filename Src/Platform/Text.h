#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

// Texts are UTF-8 in std::string; positions and lengths that a user, a script or a file sees count UTF-16 units.
namespace Brantex::Text {

// Names compare without regard to ASCII case.
bool Same(std::string_view a, std::string_view b);
int Compare(std::string_view a, std::string_view b);  // without case: negative, 0, positive
std::string Lower(std::string_view s);                // a-z only
std::string Upper(std::string_view s);
std::string LowerAll(std::string_view s);  // every letter that has a lower case
std::string UpperAll(std::string_view s);

std::string_view Trim(std::string_view s);  // blanks and control characters at both ends
std::string_view TrimLeft(std::string_view s);
std::string_view TrimRight(std::string_view s);
bool IsBlank(std::string_view s);

bool StartsWith(std::string_view s, std::string_view prefix);             // without case
bool EndsWith(std::string_view s, std::string_view suffix);               // without case
size_t Find(std::string_view s, std::string_view what, size_t from = 0);  // without case; npos when absent
bool ContainsNoCase(std::string_view s, std::string_view what);           // whatever the case of any letter
std::string Replace(std::string_view s, std::string_view from, std::string_view to);
std::string ReplaceNoCase(std::string_view s, std::string_view from, std::string_view to);  // whatever the case of any letter

std::vector<std::string> Split(std::string_view s, char separator);
// Lines at CR LF, lone CR or lone LF; a trailing line break gives no last empty line unless `keepLast`.
std::vector<std::string> SplitLines(std::string_view s, bool keepLast = false);
std::string Join(const std::vector<std::string>& parts, std::string_view separator);

// UTF-16. An invalid sequence becomes U+FFFD.
std::u16string ToUtf16(std::string_view s);
std::string FromUtf16(std::u16string_view s);
size_t Length(std::string_view s);                                              // in UTF-16 units
std::string SubString(std::string_view s, int64_t start, int64_t count);        // start counts from 1, in UTF-16 units
int64_t Position(std::string_view what, std::string_view s, int64_t from = 1);  // 1-based, exact; 0 when absent

bool IsAscii(std::string_view s);
bool IsValidUtf8(std::string_view s);
// Bytes that enter the system: UTF-8 stays, anything else is read as Windows-1252.
std::string FromBytes(std::string_view bytes);
// As above, but each invalid byte becomes U+FFFD; for output that is UTF-8 by intent.
std::string Repair(std::string_view bytes);
void AppendUtf8(std::string& out, char32_t c);

// For maps and sets keyed by names.
struct LessNoCase {
  using is_transparent = void;
  bool operator()(std::string_view a, std::string_view b) const { return Compare(a, b) < 0; }
};
struct HashNoCase {
  using is_transparent = void;
  size_t operator()(std::string_view s) const;
  size_t operator()(const struct THashed& name) const;
};
struct EqualNoCase {
  using is_transparent = void;
  bool operator()(std::string_view a, std::string_view b) const { return Same(a, b); }
};
// A name that is looked up in one table after another.
struct THashed {
  explicit THashed(std::string_view name) : Name(name), Hash(HashNoCase()(name)) {}
  operator std::string_view() const { return Name; }
  const std::string_view Name;
  const size_t Hash;
};
inline size_t HashNoCase::operator()(const THashed& name) const { return name.Hash; }

}  // namespace Brantex::Text
