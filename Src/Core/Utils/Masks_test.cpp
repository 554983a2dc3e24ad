#include "Core/Utils/Masks.h"

namespace Brantex {
namespace {

TEST(Masks, Match) {
  // clang-format off
  struct { const char *mask, *name; bool matches, withCase; } cases[] = {
      {"*.TXT", "readme.txt", true, false}, {"a*?b", "ab", true, true},        {"[!0-9]*", "x1", true, true},   {"[!0-9]*", "1x", false, false},
      {"[a-c]", "B", true, false},          {"", "", true, true},              {"", "a", false, false},         {"*", "", true, true},
      {"a?c", "a\u00e4c", true, true},      {"?", "\U0001F600", true, true},   {"\u00e9", "\u00c9", false, false}, {"[\u0436]*", "6x", false, false},
      {"[\u0430-\u044f]*", "\u0436x", true, true}, {"*a*b*c", "xaybzbc", true, true}, {"*a*b*c", "xaybzb", false, false}, {"*ab", "aab", true, true},
      {"*.tar.*", "x.tar.tar.gz", true, true}, {"data[0-9]?.log", "data12.log", true, true}, {"a*", "ba", false, false},
      {"M?l\u0439*", "Mu\u0308l\u0438\u0306.txt", true, true}, {"Vi\u1ec7t", "Vie\u0323\u0302t", true, true},  // as a Mac writes names
      {"\ud55c\u304c", "\u1112\u1161\u11ab\u304b\u3099", true, true},
  };
  // clang-format on
  for (auto& c : cases) {
    EXPECT_EQ(MatchesMask(c.name, c.mask), c.matches) << c.mask << " " << c.name;
    EXPECT_EQ(MatchesMask(c.name, c.mask, true), c.withCase) << c.mask << " " << c.name;
  }
}

TEST(Masks, RefuseWhatIsNoMask) {
  std::string many;
  for (int i = 0; i < 31; ++i) many += "*a";
  for (const std::string& mask : {std::string("[]"), std::string("[-a]"), std::string("[a"), std::string("x["), many})
    EXPECT_THROW(TMask{mask}, EMaskException) << mask;
  EXPECT_NO_THROW(TMask(many.substr(2)));
  EXPECT_FALSE(MatchesMask(std::string(100000, 'a'), many.substr(2) + "b")) << "must not take for ever";
}

TEST(Wildcards, MatchAsSearchesOfFoldersDo) {
  // clang-format off
  const struct { const char *mask, *name; bool matches; } cases[] = {
      {"*.*", "README", true},        {"*.TXT", "a.b.txt", true},  {"*.txt", "a.txt2", false},          {"a?.txt", "a.txt", false},  {"", "a", false},
      {"*\u00c4?.txt", "x\u00e4\u20ac.txt", true}, {"[ab].txt", "a.txt", false}, {"[ab].txt", "[AB].txt", true}, {"*a*b", "xaybxb", true}, {"CAF?", "Caf\xe9", true},
  };
  // clang-format on
  for (auto& c : cases) EXPECT_EQ(TWildcard(c.mask).Matches(c.name), c.matches) << c.mask << " " << c.name;
}

}  // namespace
}  // namespace Brantex
