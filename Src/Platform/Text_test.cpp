/*
 * Checks the Text functions against literal results and, for cutting and searching, against the
 * same operation on a UTF-16 string.
 */
#include "Platform/Text.h"

namespace Brantex {
namespace {

TEST(Text, CountsPositionsInUtf16Units) {
  // Eight bytes but five units: the third character is a pair at positions 3 and 4, so "b" stands
  // at 5.
  std::string s = "a\u00e4\U0001F600b";
  EXPECT_EQ(Text::Length(s), 5u);
  EXPECT_EQ(Text::SubString(s, 2, 1), "\u00e4");
  EXPECT_EQ(Text::SubString(s, 3, 2), "\U0001F600");
  EXPECT_EQ(Text::SubString(s, 5, 99), "b");
  EXPECT_EQ(Text::SubString(s, 9, 1), "");
  EXPECT_EQ(Text::Position("b", s), 5);
  EXPECT_EQ(Text::Position("x", s), 0);
  EXPECT_EQ(Text::FromUtf16(Text::ToUtf16(s)), s);
}

TEST(Text, CutsAndFindsAtEveryPosition) {
  std::string s;
  // The growing runs of "x" shift the longer characters against the eight-byte steps of SkipUnits.
  for (int i = 0; i < 12; ++i) s += "a\u00e4\U0001F600\u20ac" + std::string(size_t(i), 'x');
  const std::u16string wide = Text::ToUtf16(s);
  for (size_t start = 0; start <= wide.size(); ++start) {
    for (size_t count : {1, 2, 9, 40, 999}) {
      EXPECT_EQ(Text::SubString(s, int64_t(start + 1), int64_t(count)), Text::FromUtf16(wide.substr(start, count)))
          << start << "+" << count;
    }
    // An absent text gives npos, and adding 1 wraps it to the 0 that Position returns.
    EXPECT_EQ(Text::Position("\u20acx", s, int64_t(start + 1)), int64_t(wide.find(u"\u20acx", start) + 1)) << start;
  }
}

TEST(Text, ReadsOldBytesAsWindows1252AndKeepsUtf8) {
  EXPECT_EQ(Text::FromBytes("caf\xe9 \x80"), "caf\u00e9 \u20ac");
  EXPECT_EQ(Text::FromBytes("caf\u00e9"), "caf\u00e9");
  // In turn: three characters cut short, an overlong zero, a surrogate, and a byte that begins
  // nothing.
  for (const char* broken : {"\xc3", "\xe2\x82", "\xf0\x9f\x98", "\xc0\x80", "\xed\xa0\x80", "\xff"})
    EXPECT_FALSE(Text::IsValidUtf8(broken)) << broken;
  EXPECT_EQ(Text::Repair("a\xffz"), "a\ufffdz");
}

TEST(Text, ComparesWithoutCaseAndMapsCase) {
  EXPECT_TRUE(Text::Same("NAME", "name"));
  EXPECT_FALSE(Text::Same("name", "names"));
  EXPECT_EQ(Text::Lower("\u00c4B"), "\u00c4b");
  EXPECT_EQ(Text::LowerAll("\u00c4B"), "\u00e4b");
  EXPECT_EQ(Text::ReplaceNoCase("aXbxc", "x", "--"), "a--b--c");
  // The two letters share a capital but take 2 and 3 bytes. The rest must keep its own case,
  // although the search runs on capitals.
  EXPECT_EQ(Text::ReplaceNoCase("\u023a\u2c65\U0001F600\u00c4x", "\u2c65", "-"), "--\U0001F600\u00c4x")
      << "capital and small letter differ in length";
}

TEST(Text, SplitsLinesAtEveryKindOfBreak) {
  EXPECT_EQ(Text::SplitLines("a\r\nb\rc\nd"), (std::vector<std::string>{"a", "b", "c", "d"}));
  EXPECT_EQ(Text::SplitLines("a\n\n"), (std::vector<std::string>{"a", ""}));
  EXPECT_EQ(Text::SplitLines("a\n", true), (std::vector<std::string>{"a", ""}));
}

}  // namespace
}  // namespace Brantex
