#include "Platform/Process.h"

#include <signal.h>
#include <sys/wait.h>

#include "Platform/Environment.h"

namespace Brantex {
namespace {

TEST(Arguments, AreCutAsTheUserQuotedThem) {
  // clang-format off
  struct { const char* text; std::vector<std::string> arguments; } cases[] = {
      {"", {}}, {"  ", {}}, {"a  b\tc", {"a", "b", "c"}}, {R"("a b" "")", {"a b", ""}}, {R"(/out:"C:\My Files" x)", {R"(/out:C:\My Files)", "x"}},
      {R"(say \"hi\" "\"a b\"")", {"say", "\"hi\"", "\"a b\""}}, {R"("C:\dir\\" b\c)", {R"(C:\dir\)", R"(b\c)"}}, {R"("a ""b"" c")", {R"(a "b" c)"}},
      {"--message='a b' 'c \"d\"'", {"--message=a b", "c \"d\""}}, {"don't stop 'x", {"don't", "stop", "'x"}}, {"\"open end", {"open end"}},
      {"-F',' -d' ' x-y'", {"-F,", "-d ", "x-y'"}}, {R"(/p:Out=bin\ App.sln)", {R"(/p:Out=bin\)", "App.sln"}},
      {R"(/srv/My\ old\ files/a b ./x\ y)", {"/srv/My old files/a", "b", "./x y"}}, {R"(/in\ /out\ /a\b\ c d\ e)", {R"(/in\)", R"(/out\)", R"(/a\b\)", "c", R"(d\)", "e"}}};
  // clang-format on
  for (auto& c : cases) EXPECT_EQ(SplitArguments(c.text), c.arguments) << c.text;
}

// A build server kills with SIGKILL, and `timeout` leads a group of its own.
TEST(Child, WhatItRunsEndsWithAKilledEngine) {
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  const pid_t engine = fork();
  if (engine == 0) {
    const TChild child({.Arguments = {"/bin/sh", "-c", "timeout 100 sleep 100 & id=$!; sleep 0.5; echo $id; wait"},
                        .Environment = {"PATH=/usr/bin:/bin"},
                        .Output = ends[1],
                        .EndsWithEngine = true});
    pause();
  }
  char id[16] = "";
  ASSERT_GT(read(ends[0], id, sizeof id - 1), 0);
  close(ends[0]), close(ends[1]);
  const auto isAlive = [&] {
    const std::string status = "/proc/" + std::to_string(std::atoi(id)) + "/stat";
    return std::filesystem::exists(status) && ReadAll(status).find(") Z") == std::string::npos;
  };
  EXPECT_TRUE(isAlive());
  kill(engine, SIGKILL);
  waitpid(engine, nullptr, 0);
  for (int i = 0; i < 500 && isAlive(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  EXPECT_FALSE(isAlive());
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
