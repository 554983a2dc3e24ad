/*
 * Pins down how the regular expression classes behave, from positions and groups to replacing,
 * splitting, errors and long searches. Short fixed inputs go either through the one-shot functions
 * or through a `TRegularExpression` that is used several times. The rules for staying in a line
 * are checked twice: against two lists of patterns, then by comparing searches of a whole text
 * with searches line by line over random input. The last test takes a text of 20 MiB, where a
 * search pauses to ask whether to go on.
 */
#include "Core/Utils/RegularExpressions.h"

#include <random>

namespace Brantex {
namespace {

using testing::ElementsAre;

TEST(RegEx, AnswersPositionsInUtf16Units) {
  TMatch match = RegEx::Match("\u00e4\U0001F600b \u00e4b", "(?<last>b)");
  // The first letter takes one unit and the emoji two, so this b stands at 4; the space is 5, the
  // next letter 6 and the second b 7.
  EXPECT_EQ(match.Index(), 4);
  EXPECT_EQ(match.Length(), 1);
  EXPECT_EQ(match.FindGroup("last")->Index(), 4);
  EXPECT_EQ(match.FindGroup("other"), nullptr);
  EXPECT_EQ(match.NextMatch().Index(), 7);
  EXPECT_FALSE(match.NextMatch().NextMatch().Success());

  // Past the first block of position marks.
  std::string far;
  for (int i = 0; i < 3000; ++i) far += "\u20ac";
  TRegularExpression x("x");
  // A euro sign is three bytes but one unit, so 9000 bytes lie before the x at 3001.
  EXPECT_EQ(x.Match(far + "x\u20acx").Index(), 3001);
  EXPECT_EQ(x.Match(far + "x\u20acx", 3002).Index(), 3003);
  EXPECT_FALSE(x.IsMatch(far + "x", 3002));
}

TEST(RegEx, ReportsAFailedMatchAsSuch) {
  TMatch match = RegEx::Match("x", "y");
  EXPECT_FALSE(match.Success());
  EXPECT_EQ(match.Index(), 0);
  EXPECT_EQ(match.Value(), "");
  EXPECT_TRUE(match.Groups().empty());
  EXPECT_THROW(match.Result("$1"), ERegularExpressionError);
  EXPECT_FALSE(RegEx::IsMatch("bbb", "a*")) << "an empty text is no match";
}

TEST(RegEx, GroupsReachUpToTheLastThatTookPart) {
  TMatch match = RegEx::Match("b", "(a)?(b)(c)?");
  // Group 3 lies above the last group that took part and is left out. Group 1 took no part either
  // but keeps its place, so that a group's number stays its index.
  ASSERT_EQ(match.Groups().size(), 3u);
  EXPECT_TRUE(match.Groups()[1].Success());
  EXPECT_EQ(match.GroupValue(1), "");
  EXPECT_EQ(match.GroupValue(2), "b");
  EXPECT_EQ(match.GroupValue(3), "");
}

TEST(RegEx, SearchesOnlyThePartThatItIsGiven) {
  TRegularExpression word("\\w+$");
  // The search sees "bc" alone, so `$` holds after the c although the input goes on. A length of
  // 99 reaches just to the end of the input.
  EXPECT_EQ(word.Match("abc def", 2, 2).Value(), "bc");
  EXPECT_EQ(word.Match("abc def", 2, 99).Value(), "def");
  EXPECT_FALSE(word.Match("abc def", 2, -1).Success());
}

TEST(RegEx, HonoursOptions) {
  EXPECT_TRUE(RegEx::IsMatch("ABC", "b", {RegExOption::IgnoreCase}));
  // CR LF and a lone CR both end a line, which makes three lines of one letter.
  EXPECT_EQ(RegEx::Matches("a\r\na\ra", "^a$", {RegExOption::MultiLine}).size(), 3u);
  EXPECT_TRUE(RegEx::IsMatch("a\nb", "a.b", {RegExOption::SingleLine}));
  EXPECT_TRUE(RegEx::IsMatch("ab", "a b # both", {RegExOption::IgnorePatternSpace}));
  EXPECT_EQ(RegEx::Match("ab", "(a)(?<n>b)", {RegExOption::ExplicitCapture}).Groups().size(), 2u);
}

TEST(RegEx, ExpandsReplacements) {
  // A number without a group expands to nothing. With eleven groups `$12` is read as `$1` and a
  // literal 2, hence "ka2". For an unknown name `\g<no>` vanishes while `${no}` stays as written.
  struct {
    const char *input, *pattern, *replacement, *result;
  } cases[] = {
      {"abc", "(b)", "[\\1\\U1$$]", "a[bB$]c"},
      {"abc", "b", "$`|$'|$&|${&}|${0}|$_|\\\\|\\$", "aa|c|b|b|b|abc|\\|$c"},
      {"ab", "(?<x>a)(b)", "${x}\\g<x>${2}$+\\g<no>${no}${x", "aabb${no}${x"},
      {"a", "a", "$9-\\9-\\q$", "--\\q$"},
      {"aab", "^a", "", "ab"},  // a match never begins in what was inserted or moved up
      {"foo bar", "(?<=foo )bar", "foo bar", "foo foo bar"},
      {"the o'NEIL-smith (\u00e9LAN)", ".+", "\\i0|\\F0", "The O'neil-Smith (\u00c9lan)|The o'neil-smith (\u00e9lan)"},
      {"abcdefghijk", "(a)(b)(c)(d)(e)(f)(g)(h)(i)(j)(k)", "$11$12", "ka2"},
      {"a", "a", "${99999999999999999999}", ""},
  };
  for (auto& c : cases) EXPECT_EQ(RegEx::Replace(c.input, c.pattern, c.replacement), c.result) << c.pattern << " -> " << c.replacement;
}

TEST(RegEx, CountsReplacementsAndTakesAnEvaluatorLiterally) {
  TRegularExpression a("a");
  EXPECT_EQ(a.Replace("aaaa", "b", 2), "bbaa");
  EXPECT_EQ(a.Replace("aaaa", "b", 0), "bbbb");
  EXPECT_EQ(a.Replace("a\u00e4a", [](const TMatch& m) { return "$&" + std::to_string(m.Index()); }), "$&1\u00e4$&3");
}

TEST(RegEx, Splits) {
  TRegularExpression comma(",");
  EXPECT_THAT(comma.Split("a,b,c,d", 2), ElementsAre("a", "b,c,d"));
  EXPECT_THAT(comma.Split("a,b,c,d", 0), ElementsAre("a", "b", "c", "d"));
  // Position 3 is the b, so the comma at 2 is passed over and the first cut falls at 4. A start of
  // 9 lies past the end and cuts nothing.
  EXPECT_THAT(comma.Split("a,b,c,d", 0, 3), ElementsAre("a,b", "c", "d"));
  EXPECT_THAT(comma.Split("a,b", 0, 9), ElementsAre("a,b"));
  EXPECT_THAT(RegEx::Split("a,b,c", "(,)"), ElementsAre("a", ",", "b", ",", "c"));
  EXPECT_THAT(RegEx::Split("abc", "x*"), ElementsAre("abc"));
}

TEST(RegEx, EscapesForAPattern) {
  EXPECT_EQ(RegEx::Escape("a.b*c?\r\n\\", true), "a\\.b(.*)c(.)\\r\\n\\\\");
  EXPECT_EQ(RegEx::Escape("a.b*c", false), "a\\.b\\*c");
}

TEST(RegEx, TellsWhatIsWrongWithAPattern) {
  // Without Compiled the constructor accepts any pattern, and the error waits for the first
  // search.
  EXPECT_NO_THROW(TRegularExpression("("));
  EXPECT_THROW(TRegularExpression("(", {RegExOption::Compiled}), ERegularExpressionError);
  try {
    RegEx::IsMatch("a", "a(");
    FAIL();
  } catch (const ERegularExpressionError& e) {
    EXPECT_THAT(e.what(), testing::StartsWith("Error in regular expression at offset 2: "));
  }
  EXPECT_THROW(RegEx::IsMatch("a", ""), ERegularExpressionError);
  // Forty letters can be divided among the nested repeats in 2^39 ways, and the end can't hold,
  // since a c would have to follow where the text ends. The engine gives up, and that must surface
  // as an exception.
  EXPECT_THROW(RegEx::IsMatch(std::string(40, 'a') + "b", "(a+)+(?=c)$"), ERegularExpressionError)
      << "a search that was given up is not 'no match'";
}

TEST(RegEx, SearchesLongTextsToTheirEnd) {
  std::string text;
  for (int i = 0; i < 200000; ++i) text += "a line\n";
  EXPECT_EQ(RegEx::Replace(text, "LINE", "", {RegExOption::IgnoreCase}).size(), text.size() - 4 * 200000);
  EXPECT_EQ(RegEx::Match(text, "(?:(a| )|(\\w|\n))*").Value().size(), text.size());  // remembers every step
}

TEST(RegEx, KnowsWhichPatternsStayInALine) {
  for (const char* stays : {"old\\.example\\.com", "(?i)a+b*?", "^\\w+ = (.*)$", "[^\"\\n]*", "[a-z\\d.-]+@", "(?<name>\\S+)\\t",
                            "\\Qa[b\\E", "(*UCP)\\bé\\b", "(a)\\1", "[]x]", "[^\\s]+", "x{2,3}", "ü|€"})
    EXPECT_TRUE(RegEx::StaysInLine(stays)) << stays;
  // A false answer may be mere caution: `a(?=b)` can't reach past a line, yet it is refused.
  // Others can really take in a line feed, such as `[^"]*`, `\W` and `\D`.
  for (const char* leaves :
       {"a\\s+b",      "[^\"]*", "a\nb",       "a\\nb", "(?s)a.*b", "a(?=b)",   "(?<!a)b", "\\Aa",      "a\\z",         "a\\Z",    "\\Ga",
        "\\R",         "\\W",    "\\x0a",      "\\012", "\\p{Cc}",  "[\\s\\S]", "[\\t-z]", "(?x)a b",   "(*ANYCRLF)a$", "(?-m)^a", "\\X",
        "[[:space:]]", "(?R)",   "\\Qa\nb\\E", "a\\",   "[a",       "\\v",      "\\D",     "(?(1)a|b)", "\\o{12}",      "\\cJ"})
    EXPECT_FALSE(RegEx::StaysInLine(leaves)) << leaves;
}

// Random patterns in random texts: line by line they find what they find in the whole.
TEST(RegEx, WhatStaysInALineIsFoundThereWithoutTheOthers) {
  // The fixed seed gives the same sequence of random numbers in each run.
  std::mt19937 random(1);
  const auto pick = [&](const auto& from) { return std::string(from[random() % std::size(from)]); };
  const char* const signs[] = {"a", "b", "ab", " ", "\n", "\n", "\r\n", "\r", "\t", "é", ".", "1", "\u2028", "\x0b"};
  const char* const pieces[] = {"a",       "b",      ".",     "^",       "$",        "\\b",   "\\B",     "\\w",   "\\s",
                                "\\S",     "\\W",    "\\d",   "\\h",     "\\V",      "\\N",   "\\r",     "\\n",   "[^a]",
                                "[^a\\n]", "[^\\s]", "[ab]",  "[\\w.]",  "[\\t-b]",  "(a|b)", "(?:a|^)", "(?=b)", "(?!b)",
                                "(?<=a)",  "(?<!a)", "(?=$)", "(?!\\S)", "(?<!\\S)", "(?i)",  "(.)\\1",  "|",     "é",
                                "\\Q.\\E", "(?>a*)", "\\R",   "\\A",     "\\z"};
  // Three of the eight entries are empty, so that many pieces stand without a repeat.
  const char* const counts[] = {"", "", "", "*", "+", "?", "+?", "{2}"};
  int staying = 0;
  for (int round = 0; round < 20'000; ++round) {
    std::string pattern, text;
    for (size_t i = random() % 5 + 1; i > 0; --i) pattern += pick(pieces) + pick(counts);
    // Only a true answer makes a promise that can be checked; a false one claims nothing.
    if (!RegEx::StaysInLine(pattern)) continue;
    for (size_t i = random() % 20; i > 0; --i) text += pick(signs);
    std::optional<TRegularExpression> expression;
    try {
      // Compiled brings the error of an invalid random pattern here, where it is caught, and not
      // into the searches below.
      expression.emplace(pattern, RegExOptions{RegExOption::MultiLine, RegExOption::Compiled});
    } catch (const ERegularExpressionError&) {
      continue;
    }
    ++staying;
    std::string whole, lines;
    for (const TMatch& match : expression->Matches(text))
      whole += std::to_string(match.ByteStart()) + "-" + std::to_string(match.ByteEnd()) + " ";
    for (size_t start = 0, end; start < text.size(); start = end) {
      // The line keeps its line feed. In "a\nb" the first line ends at min(1, 2) + 1 = 2; in the
      // second, `find` answers npos, and min(npos, 2) + 1 = 3 ends the loop. An empty text never
      // gets here.
      end = std::min(text.find('\n', start), text.size() - 1) + 1;
      for (const TMatch& match : expression->Matches(text.substr(start, end - start)))
        lines += std::to_string(start + match.ByteStart()) + "-" + std::to_string(start + match.ByteEnd()) + " ";
    }
    ASSERT_EQ(lines, whole) << pattern << " in " << text;
  }
  // Guards against a test that passes because nearly all patterns were skipped.
  EXPECT_GT(staying, 2000);
}

// Each of the two invalid bytes counts as one position.
TEST(RegEx, SearchesInvalidBytesSafely) { EXPECT_EQ(RegEx::Match("\xff\xc3x", "x").Index(), 3); }

TEST(RegEx, ALongSearchAsksWhetherItIsStopped) {
  TRegularExpression expression("^\u00e4!", {RegExOption::MultiLine});
  for (size_t before : {1, 3}) {  // the first pause would come within the line end, or within the letter
    std::string text(20 << 20, 'x');
    // The five bytes are CR, LF, two for the letter and the "!". With 1 before the 16 MiB mark it
    // falls between CR and LF, with 3 between the two bytes of the letter.
    const size_t start = (16 << 20) - before;
    text.replace(start, 5, "\r\n\u00e4!");
    expression.IsStopped = [] { return false; };
    EXPECT_EQ(expression.Match(text).ByteStart(), start + 2);
    // Without the line end the letter no longer begins a line, so `^` must fail there even just
    // after a pause.
    text[start] = text[start + 1] = 'x';
    EXPECT_FALSE(expression.Match(text).Success());
    text += "\n\u00e4!";
    EXPECT_TRUE(expression.Match(text).Success());
    // The text still holds the match at its end, so the failure comes from the stop alone.
    expression.IsStopped = [] { return true; };
    EXPECT_FALSE(expression.Match(text).Success());
  }
}

}  // namespace
}  // namespace Brantex
