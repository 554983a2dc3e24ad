#include "Platform/Process.h"

#include "Platform/Environment.h"

namespace Brantex {
namespace {

TEST(Arguments, AreCutAsTheUserQuotedThem) {
  // clang-format off
  struct { const char* text; std::vector<std::string> arguments; } cases[] = {
      {"", {}}, {"  ", {}}, {"a  b\tc", {"a", "b", "c"}}, {R"("a b" "")", {"a b", ""}}, {R"(/out:"C:\My Files" x)", {R"(/out:C:\My Files)", "x"}},
      {R"(say \"hi\" "\"a b\"")", {"say", "\"hi\"", "\"a b\""}}, {R"("C:\dir\\" b\c)", {R"(C:\dir\)", R"(b\c)"}}, {R"("a ""b"" c")", {R"(a "b" c)"}},
      {"--message='a b' 'c \"d\"'", {"--message=a b", "c \"d\""}}, {"don't stop 'x", {"don't", "stop", "'x"}}, {"\"open end", {"open end"}},
      {R"(/srv/My\ old\ files/a b ./x\ y)", {"/srv/My old files/a", "b", "./x y"}}, {R"(/in\ /out\ /a\b\ c d\ e)", {R"(/in\)", R"(/out\)", R"(/a\b\)", "c", R"(d\)", "e"}}};
  // clang-format on
  for (auto& c : cases) EXPECT_EQ(SplitArguments(c.text), c.arguments) << c.text;
}

TEST(Environment, IsATableOfOurOwn) {
  EXPECT_EQ(Environment::Get("PATH"), getenv("PATH"));
  Environment::Set("CORVANE_TEST", "a=b");
  EXPECT_EQ(Environment::Get("CORVANE_TEST"), "a=b");
  EXPECT_FALSE(Environment::Has("corvane_test"));
  EXPECT_EQ(getenv("CORVANE_TEST"), nullptr);
  Environment::Remove("CORVANE_TEST");
  EXPECT_FALSE(Environment::Has("CORVANE_TEST"));
}

}  // namespace
}  // namespace Brantex
