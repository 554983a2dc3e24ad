#include "Core/Process/CommandLine.h"

namespace Brantex {
namespace {

using TTexts = std::vector<std::string>;

TEST(CommandLine, RendersAnArgumentAsTextAndForTheProgram) {
  // clang-format off
  struct { const char* name; const char* value; TQuoted quoted; const char* text; TTexts arguments; } cases[] = {
      {"/out", "", qtAutoDouble, "/out", {"/out"}},
      {"-o", R"(C:\My Files)", qtAutoDouble, R"(-o "C:\My Files")", {"-o", R"(C:\My Files)"}},
      {"-o", "My Files", qtNone, "-o My Files", {"-o", "My", "Files"}},
      {"", "\"plain\"", qtAutoSingle, "plain", {"plain"}},
      {"", "\"plain\"", qtDouble, "\"plain\"", {"plain"}},
      {"", "a b", qtSingle, "'a b'", {"a b"}},
      {"", "x\" --force \"y", qtAutoDouble, "\"x\" --force \"y\"", {"x\" --force \"y"}},  // a value never adds arguments
      {"", "don't -x", qtSingle, "'don't -x'", {"don't -x"}},
      {"", R"(dir with blank\)", qtDouble, R"("dir with blank\")", {R"(dir with blank\)"}},
      {"-a \"b c\"", "", qtDouble, "-a \"b c\"", {"-a", "b c"}}};
  // clang-format on
  for (auto& c : cases) {
    TCommandLine line;
    line.AddArgument(c.name, c.value, c.quoted);
    EXPECT_EQ(line.GetAsString(), c.text);
    EXPECT_EQ(line.GetArguments(), c.arguments) << c.text;
  }
}

TEST(CommandLine, SeparatorsBelongToTheirArgument) {
  TCommandLine line;
  EXPECT_EQ(line.GetAsString(), "");
  line.DefaultValueSeparator = "=";
  auto first = line.AddArgument("/p:a", "1 2", qtAutoDouble);
  line.DefaultValueSeparator = " ";
  line.AddArgument(";b=", "", qtNone);
  line.AddArgument("", "3 4", qtDouble);
  EXPECT_EQ(line.GetAsString(), R"(/p:a="1 2" ;b= "3 4")");
  first->Sep = "";
  line.GetArgument(1)->Sep = "";
  EXPECT_EQ(line.GetAsString(), R"(/p:a="1 2";b="3 4")");
  EXPECT_EQ(line.GetArguments(), TTexts{"/p:a=1 2;b=3 4"});
  auto named = line.AddArgument("a b", "", qtAutoDouble);
  named->QuoteName = true;
  EXPECT_EQ(named->GetAsString(), "\"a b\"");
  EXPECT_EQ(line.GetArguments().back(), "a b");
}

TEST(CommandLine, TheLogNeverSeesAPassword) {
  TCommandLine line;
  line.AddPasswordArgument("-p", "secret word", qtAutoDouble);
  line.AddPasswordArgument("secret", "", qtNone);
  EXPECT_EQ(line.GetAsString(), "-p \"secret word\" secret");
  EXPECT_EQ(line.GetAsLogString(), "-p **** ****");
}

TEST(CommandLine, ArgumentsAreFoundAndPlacedByReference) {
  TCommandLine line;
  auto b = line.AddArgument("b", "", qtNone);
  line.AddArgument("b", "2", qtNone);
  EXPECT_EQ(line.GetArgumentByName("b"), b);
  EXPECT_EQ(line.GetArgumentByName("B"), nullptr);
  auto a = line.AddArgumentBefore("b", "a", "", qtNone);
  line.AddArgumentAfter(b, "c", "", qtNone);
  EXPECT_EQ(line.GetAsString(), "a b c b 2");
  line.RemoveArgumentByName("b");
  EXPECT_EQ(line.GetAsString(), "a c b 2");
  EXPECT_EQ(line.AddArgumentAfter(b, "x", "", qtNone), nullptr);
  EXPECT_FALSE(line.InsertArgumentBefore(b, "x"));
  EXPECT_TRUE(line.InsertArgumentAfter(b, a));
  EXPECT_EQ(line.GetAsString(), "a b c b 2");
  EXPECT_EQ(line.GetArgument(-1), nullptr);
  EXPECT_EQ(line.GetArgument(4), nullptr);
}

TEST(CommandLine, ScriptsBuildOneToo) {
  auto line = New<TCommandLine>();
  std::vector<TVariant> add{"-p", "x y", int(qtAutoDouble)};
  TVariant argument = line->ClassType().FindMethod("AddPasswordArgument")->Call(*line, add);
  EXPECT_EQ(line->GetAsLogString(), "-p ****");
  std::vector<TVariant> remove{argument};
  line->ClassType().FindMethod("RemoveArgument")->Call(*line, remove);
  EXPECT_EQ(line->GetCount(), 0);
}

}  // namespace
}  // namespace Brantex
