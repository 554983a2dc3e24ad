/*
 * Runs real programs through `RunProcess` and checks the returned number together with the lines
 * left in `output`.
 */
#include "Core/Utils/RunProcess.h"

#include "Platform/Strings.h"
#include "Platform/Threads.h"

namespace Brantex {
namespace {

TEST(RunProcess, ReturnsTheExitCodeAndTheOutput) {
  TStrings output({"old"});
  // The quoted script is one argument and keeps its two spaces; the captured text replaces "old".
  EXPECT_EQ(RunProcess("/bin/sh", "-c \"pwd; echo 'a  b' >&2; exit 7\"", true, "/usr", &output), 7);
  EXPECT_EQ(output.Lines(), (std::vector<std::string>{"/usr", "a  b"}));
  EXPECT_EQ(RunProcess("sleep", "0.01", false, {}, &output), 0);
  EXPECT_EQ(output.Count(), 2);
}

TEST(RunProcess, TakesNamesAndParametersAsTheyAre) {
  TTempDir dir;
  const std::string program = dir / "it's \"$(id)\" & co";
  WriteAll(program, "#!/bin/sh\necho \"$#:$1\"");
  std::filesystem::permissions(program, std::filesystem::perms(0700));
  TStrings output;
  // The quotes join "a; b" into one argument, and the backquotes arrive as plain text, so the
  // script counts two.
  EXPECT_EQ(RunProcess(program, "\"a; b\" `id`", true, {}, &output), 0);
  EXPECT_EQ(output.Lines(), std::vector<std::string>{"2:a; b"});
}

TEST(RunProcess, EndsTheProgramWhenItIsStopped) {
  TStrings output;
  TEvent stop;
  // Declared after `stop`, the thread is joined before the event is destroyed.
  std::jthread stopper([&] { stop.Set(); });
  EXPECT_EQ(RunProcess("sleep", "60", true, {}, &output, &stop), kProcessStopped);
  EXPECT_EQ(output.Lines(), std::vector<std::string>{"Process Terminated!"});
}

TEST(RunProcess, TellsWhyAProgramDidNotStart) {
  TStrings output;
  // The result is the system's error code, not an exit code.
  EXPECT_EQ(RunProcess("/no/such program", "", true, {}, &output), ENOENT);
  EXPECT_EQ(output.Lines(), std::vector<std::string>{"Failed to execute program. Error : No such file or directory"});
}

}  // namespace
}  // namespace Brantex
