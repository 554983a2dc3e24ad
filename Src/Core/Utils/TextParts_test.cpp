#include "Core/Utils/TextParts.h"

namespace Brantex {
namespace {

using testing::ElementsAre;

TEST(Strings, SplitsLines) {
  EXPECT_THAT(SplitStr(""), ElementsAre(""));
  EXPECT_THAT(SplitStr("a\r\n"), ElementsAre("a", ""));
  EXPECT_THAT(SplitStr("a\n"), ElementsAre("a"));
  EXPECT_THAT(SplitStr("a\rb\n\r\nc"), ElementsAre("a", "b", "", "c"));
}

TEST(Strings, CutsAtOccurrences) {
  EXPECT_EQ(StrBeforeChar("a,b,c", ",", 2), "a,b");
  EXPECT_EQ(StrBeforeChar("abc,", ",", 1), "") << "the last character doesn't count";
  EXPECT_EQ(StrAfterChar("a,b,c", ",", 1), "b,c");
  EXPECT_EQ(StrPosChar("\u00e4,b", ",", 1), 3);
  EXPECT_EQ(StrPosChar("a", ",", 1), -1);
  EXPECT_EQ(StrBeforeLastChar("a.b.", "."), "a");
  EXPECT_EQ(StrAfterLastChar("a.b.", "."), "b.");
  EXPECT_EQ(StrAfterLastChar(".", "."), "");
  EXPECT_EQ(StrCountSubStr("aaaa", "aa"), 2);
  EXPECT_THROW(StrBeforeChar("a", ",", 0), Exception);
  EXPECT_THROW(StrAfterChar("a", "", 1), Exception);
}

TEST(Strings, FindsTheTextBetween) {
  // clang-format off
  struct { const char *s, *before, *after; int m, n; const char* result; } cases[] = {
      {"a[b][c]", "[", "]", 2, 1, "c"}, {"a[b][c]", "[", "]", 1, 2, "b][c"}, {"a;b;", "x", ";", 0, 1, "a"}, {"xa;", "x", ";", 0, 1, ""},
      {"<b>x</b>", "<b>", "</b>", 1, 1, "x"}, {"a[b", "[", "]", 1, 1, ""},   {"a[b]", "[", "]", 1, 0, ""},   {"", "[", "]", 1, 1, ""},
  };
  // clang-format on
  for (auto& c : cases) EXPECT_EQ(StrBetween(c.s, c.before, c.after, c.m, c.n), c.result) << c.s << " " << c.m << " " << c.n;
  EXPECT_EQ(StrBetween("\u00e4<B>x</B>", "<b>", "</b>", true), "x");
  EXPECT_EQ(StrBetween("<B>x</B>", "<b>", "</b>", false), "");
  EXPECT_THROW(StrBetween("a", "", "b", 1, 1), Exception);
}

TEST(Strings, EnsuresEnds) {
  EXPECT_EQ(StrEnsureLast("a.TXT", ".txt"), "a.TXT");
  EXPECT_EQ(StrEnsureLastIsnt("a.TXT.txt", ".txt"), "a.TXT");
  EXPECT_EQ(StrEnsureFirst("b", "a"), "ab");
  EXPECT_EQ(StrEnsureLast("x\u00d6", "\u00f6"), "x\u00d6");
  EXPECT_EQ(StrEnsureLastIsnt("x\u2c65", "\u023a"), "x") << "these two letters are one, of two and three bytes";
  EXPECT_EQ(StrEnsureFirst("\u2c65x", "\u023a"), "\u2c65x");
  std::string all = "///", same = all, empty;
  EnsureLastCharNot(all, '/');
  EXPECT_EQ(all, "");
  EnsureFirstCharNot(same, '/');
  EXPECT_EQ(same, "/");
  EnsureFirstCharNot(empty, '/');
  EnsureLastChar(empty, '/');
  EXPECT_EQ(empty, "");
}

TEST(Strings, Quotes) {
  EXPECT_EQ(StripQuotes("\"\""), "\"\"");
  EXPECT_EQ(StripQuotes("'a\""), "'a\"");
  EXPECT_EQ(DoubleQuoteString("'a b'", true), "\"a b\"");
  EXPECT_EQ(QuoteString("\"ab\"", true), "ab");
  EXPECT_EQ(QuoteString("ab", false), "'ab'");
}

TEST(Strings, SearchesBothWaysWithAndWithoutCase) {
  EXPECT_EQ(SmartPos("\u00e4", "x\u00c4\u00e4", false), 2);
  EXPECT_EQ(SmartPos("\u00e4", "x\u00c4\u00e4", true), 3);
  EXPECT_EQ(SmartPos("a", "abab", true, 1, false), 3);
  EXPECT_EQ(SmartPos("a", "abab", true, 4, false), 0);
  EXPECT_EQ(SmartPos("a", "abab", true, 2), 3);
}

TEST(Strings, ReplacesTags) {
  auto upper = [](std::string_view tag) { return "(" + std::string(tag) + ")"; };
  EXPECT_EQ(FastTagReplace("a%x%b%%c%d", "%", "%", upper), "a(x)b()c%d");
  EXPECT_EQ(FastTagReplace("a", "", "%", upper), "a");
}

TEST(Strings, CutsLongTextsUntilNothingIsLeft) {
  std::string s = "one two three\U0001F600\U0001F600";
  std::vector<std::string> parts;
  while (!s.empty()) parts.push_back(SplitLongString(s, ' ', 9));
  EXPECT_THAT(parts, ElementsAre("one two ", "three\U0001F600\U0001F600"));
  s = "\U0001F600";
  EXPECT_EQ(SplitLongString(s, ' ', 1), "\U0001F600");
}

TEST(Strings, KnowsNumbers) {
  EXPECT_TRUE(StrIsInt("$FFFFFFFF"));
  EXPECT_FALSE(StrIsInt("4294967295"));
  EXPECT_FALSE(StrIsInt("1.5"));
  EXPECT_TRUE(StrIsFloat("1.5"));
  EXPECT_TRUE(StrIsBool("true"));
  EXPECT_TRUE(StrIsChr("\u00e4"));
  EXPECT_TRUE(IsStringMultiline("a\nb"));
  EXPECT_FALSE(IsStringMultiline("a\n"));
}

TEST(Strings, ReadsStampsOfLogs) {
  EXPECT_EQ(StrUTCDateToDateTime("at 2024-02-29T12:30:01.5+02:00"), EncodeDateTime(2024, 2, 29, 12, 30, 1, 5));
  EXPECT_EQ(StrUTCDateToDateTime("2024-02-29"), TDateTime());
  EXPECT_EQ(StrUTCTimeToTime("01:02:03.4567"), 3723456u);
}

TEST(Titles, StandInOneLine) {
  EXPECT_EQ(TitleInOneLine("a  b"), "a  b");
  EXPECT_EQ(TitleInOneLine("Run [ cd /srv\r\n\r\n  make\n ]"), "Run [ cd /srv make ]");
  EXPECT_EQ(TitleInOneLine("Run [ cd /srv\nmake ]", 10), "Run [ cd /… ]");
  EXPECT_EQ(TitleInOneLine("Run [ cd /srv; make ]", 10), "Run [ cd /srv; make ]");
  EXPECT_EQ(TitleInOneLine("Run [ cd /" + std::string(2000, 'x') + " ]", 10), "Run [ cd /… ]");
}

}  // namespace
}  // namespace Brantex
