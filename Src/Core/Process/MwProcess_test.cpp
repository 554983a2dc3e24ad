#include "Core/Process/MwProcess.h"

#include <sys/wait.h>
#include <unistd.h>

#include "Core/Process/CommandLine.h"
#include "Platform/Process.h"
#include "Platform/Strings.h"
#include "Platform/Threads.h"

namespace Brantex {
namespace {

using namespace std::chrono_literals;
using TClock = std::chrono::steady_clock;
using Test::ReadAll, Test::TTempDir, Test::WriteAll;

struct TRecorder : IStdIOCallback {
  std::vector<std::string> Out, Err;
  std::function<void(TMwProcess&, const std::string&)> OnOut = [](auto&&...) {};
  void OnStdOutData(TMwProcess& process, const std::string& text) override { Out.push_back(text), OnOut(process, text); }
  void OnStdErrData(TMwProcess&, const std::string& text) override { Err.push_back(text); }
};

struct TShell : TMwProcess {
  explicit TShell(const std::string& script) {
    Executable = "/bin/sh";
    Arguments = {"-c", script};
  }
  std::vector<std::string> Lines() {
    TStrings lines;
    Execute(lines);
    return lines.Lines();
  }
};
using TTexts = std::vector<std::string>;

bool IsAlive(int id) {
  std::string stat = ReadAll("/proc/" + std::to_string(id) + "/stat");
  return !stat.empty() && !stat.substr(stat.rfind(')')).starts_with(") Z");
}
bool Eventually(const std::function<bool()>& condition) {
  for (int i = 0; i < 2000; ++i, std::this_thread::sleep_for(5ms)) {
    if (condition()) return true;
  }
  return false;
}
size_t ThreadCount() {
  auto tasks = std::filesystem::directory_iterator("/proc/self/task");
  return size_t(std::distance(begin(tasks), end(tasks)));
}

// After each test every program that it started is reaped, and the threads that served them are gone.
class Process : public testing::Test {
 protected:
  Process() {
    std::thread([] {}).join();  // a sanitizer starts its own thread with the first one
    FThreads = ThreadCount();
  }
  void TearDown() override {
    EXPECT_TRUE(Eventually([&] { return waitpid(-1, nullptr, WNOHANG) < 0 && ThreadCount() <= FThreads; }));
  }
  size_t FThreads;
};

TEST_F(Process, GivesArgumentsFolderEnvironmentAndInputAsTheyAre) {
  TTempDir dir;
  WriteAll(dir / "input", "from file");
  TShell shell(R"(pwd; echo "$NAME|$1|$2"; cat; exit 3)");
  shell.Arguments.insert(shell.Arguments.end(), {"sh", "a \"b\" $HOME", ""});
  shell.StartDir = dir.Path;
  shell.EnvironmentVariables = {"NAME=it's = here", "no value"};
  shell.InputFile = dir / "input";
  EXPECT_EQ(shell.Lines(), (TTexts{dir.Path, "it's = here|a \"b\" $HOME|", "from file"}));
  EXPECT_EQ(shell.GetLastReturn(), 3);
  TMwProcess echo;
  echo.Executable = "'echo'";
  echo.Params = "\"a  b\" c;d";
  TStrings lines;
  EXPECT_EQ(echo.Execute(lines), 0);
  EXPECT_EQ(lines.Lines(), TTexts{"a  b c;d"});
}

TEST_F(Process, DeliversOutputInBatches) {
  TShell shell("printf '1\\n2\\n3\\n4\\n5\\n6\\n7\\n8\\n9\\n10\\n11\\n12\\n13\\nend'; echo oops >&2");
  TRecorder recorder;
  shell.CallBack = &recorder;
  EXPECT_EQ(shell.Execute(), 0);
  EXPECT_EQ(recorder.Out.front(), "1");
  EXPECT_LT(recorder.Out.size(), 14u);
  for (const std::string& batch : recorder.Out) EXPECT_LE(std::count(batch.begin(), batch.end(), '\r'), 7);
  EXPECT_EQ(Text::Join(recorder.Out, "\r\n"), "1\r\n2\r\n3\r\n4\r\n5\r\n6\r\n7\r\n8\r\n9\r\n10\r\n11\r\n12\r\n13\r\nend");
  EXPECT_EQ(recorder.Err, TTexts{"oops"});
}

TEST_F(Process, LosesNothingOfMuchOrBinaryOutput) {
  TShell much("yes 0123456789012345678901234567890123456789 | head -n 200000; echo last");
  TTexts lines = much.Lines();
  ASSERT_EQ(lines.size(), 200001u);
  EXPECT_EQ(lines.back(), "last");
  EXPECT_EQ(TShell("head -c 3000000 /dev/zero").Lines(), TTexts{std::string(3000000, ' ')});
  EXPECT_EQ(TShell("head -c 1000000 /dev/urandom >&2; echo done").Lines().empty(), false);
  EXPECT_TRUE(TShell("true").Lines().empty());
}

TEST_F(Process, TakesOutputThatComesAfterItsEndAndLeavesServersAlone) {
  TTempDir dir;
  TShell shell("(while [ -e /proc/$$ ]; do :; done; echo late; sleep 0.5; echo much later; echo $? >" + dir / "alive" + ") & echo first");
  EXPECT_EQ(shell.Lines(), (TTexts{"first", "late"}));
  EXPECT_TRUE(Eventually([&] { return ReadAll(dir / "alive") == "0\n"; }));  // it could still write
  auto chatty = TShell("(for i in $(seq 120); do echo $i; sleep 0.01; done) &").Lines();
  EXPECT_LT(chatty.size(), 115u);
}

TEST_F(Process, EndsTheServersThatItLeaves) {
  TShell shell("(sleep 100 & echo $!) </dev/null 2>/dev/null; exit 3");
  shell.LeavesNothing = true;
  const TTexts lines = shell.Lines();
  ASSERT_EQ(lines.size(), 1u);
  EXPECT_TRUE(Eventually([&] { return !IsAlive(std::stoi(lines[0])); }));
  EXPECT_EQ(shell.GetLastReturn(), 3);
}

TEST_F(Process, AnswersAProgramThatAsks) {
  TShell shell("echo name; read name; echo \"hello $name\"; read more; echo \"$more\"");
  shell.RedirectStdIn = true;
  TRecorder recorder;
  recorder.OnOut = [](TMwProcess& process, const std::string& text) {
    if (text == "name") process.WriteString("you\n" + std::string(200000, 'x') + "\n");  // more than a pipe holds
  };
  shell.CallBack = &recorder;
  EXPECT_EQ(shell.Execute(), 0);
  EXPECT_EQ(recorder.Out.back().size(), recorder.Out.size() > 2 ? 200000u : 200011u);
  EXPECT_FALSE(shell.WriteLn("nobody there"));

  TShell deaf("exec 0<&-; sleep 0.05");  // a broken pipe ends neither the engine nor the run
  deaf.RedirectStdIn = true;
  deaf.CallBack = &recorder;
  std::jthread writer([&](std::stop_token ended) {
    while (!deaf.WriteString(std::string(1000000, 'x')) && !ended.stop_requested()) std::this_thread::sleep_for(1ms);
  });
  EXPECT_EQ(deaf.Execute(), 0);
}

TEST_F(Process, ASilentProgramHasShownAllItsLines) {
  TShell shell("echo one; sleep 0.01; echo two; read answer; echo \"$answer\"");
  shell.RedirectStdIn = true;
  shell.Timeout = 10000;
  TRecorder recorder;
  recorder.OnOut = [](TMwProcess& process, const std::string& text) {
    if (text.ends_with("two")) process.WriteString("seen\n");
  };
  shell.CallBack = &recorder;
  EXPECT_EQ(shell.Execute(), 0);
  EXPECT_EQ(recorder.Out.back(), "seen");
}

TEST_F(Process, LeadsAGroupAndHasNoTerminal) {
  EXPECT_EQ(TShell("read -r _ _ _ _ group _ </proc/$$/stat; test $group = $$ || echo group; { : </dev/tty; } 2>/dev/null && echo terminal")
                .Lines(),
            TTexts{});
}

TEST_F(Process, EndsWithItsChildrenOnTerminate) {
  for (bool byEvent : {false, true}) {
    TShell shell("sleep 60 & echo $!; setsid sleep 60 & sleep 0.1; echo $!; trap '' TERM INT; while true; do sleep 60; done");
    std::atomic<int> children[2] = {0, 0};
    TRecorder recorder;
    recorder.OnOut = [&](TMwProcess&, const std::string& text) { children[children[0] != 0] = std::stoi(text); };
    shell.CallBack = &recorder;
    auto event = std::make_shared<TEvent>();
    shell.TerminateEvent = event;
    TClock::time_point asked;
    std::jthread terminator([&] {
      Eventually([&] { return children[1] != 0; });
      asked = TClock::now();
      if (byEvent) event->Set();
      else shell.Terminate();
    });
    EXPECT_EQ(shell.Execute(), TMwProcess::kTerminated);
    terminator.join();
    EXPECT_LT(TClock::now() - asked, 8s);
    EXPECT_EQ(shell.GetTerminateReturnCode(), 1001);
    for (auto& child : children) EXPECT_TRUE(Eventually([&] { return !IsAlive(child); }));
  }
}

TEST_F(Process, CleansUpWhenItIsTerminated) {
  const TTempDir folder;
  const std::string file = folder / "clean";
  WriteAll(folder / "work", "trap 'sleep 0.1; echo yes >" + file + "; exit' TERM; echo ready; while :; do sleep 0.01; done\n");
  // The outer shells end at once, and `timeout` gives the program another group.
  for (const std::string command : {"sh -c 'sh WORK; true'; true", "sh -c 'timeout 60 sh WORK; true'; true"}) {
    TShell shell(Text::Replace(command, "WORK", folder / "work"));
    auto event = std::make_shared<TEvent>();
    shell.TerminateEvent = event;
    TRecorder recorder;
    recorder.OnOut = [&](TMwProcess&, const std::string&) { event->Set(); };
    shell.CallBack = &recorder;
    EXPECT_EQ(shell.Execute(), TMwProcess::kTerminated);
    EXPECT_EQ(ReadAll(file), "yes\n") << command;
    std::filesystem::remove(file);
  }
}

TEST_F(Process, MayBeTerminatedAtAnyMoment) {
  std::vector<std::jthread> threads;
  for (int i = 0; i < 8; ++i) {
    threads.emplace_back([i] {
      for (int round = 0; round < 20; ++round) {
        TShell shell("echo a; sleep 0.01 & sleep 0.02; echo b");
        auto event = std::make_shared<TEvent>();
        shell.TerminateEvent = event;
        std::jthread terminator([&] {
          std::this_thread::sleep_for(std::chrono::milliseconds((round * 8 + i) % 40));
          if (round % 2) shell.Terminate();
          else event->Set();
        });
        TTexts lines = shell.Lines();
        EXPECT_TRUE(shell.GetLastReturn() == TMwProcess::kTerminated || lines == (TTexts{"a", "b"})) << shell.GetLastReturn();
      }
    });
  }
}

TEST_F(Process, KeepsItsTimeLimit) {
  TShell shell("echo $$; sleep 0.7; echo more; exit 5");
  shell.Timeout = 100;
  TStrings lines;
  EXPECT_EQ(shell.Execute(lines), TMwProcess::kTerminated);
  EXPECT_TRUE(shell.GetTimedOut());

  shell.TerminateOnTimeout = false;
  EXPECT_EQ(shell.Execute(lines), TMwProcess::kStillActive);
  EXPECT_TRUE(shell.GetTimedOut());
  EXPECT_TRUE(IsAlive(shell.GetProcessID()));

  shell.Timeout = 5000;
  EXPECT_EQ(shell.Execute(lines), 5);
  EXPECT_FALSE(shell.GetTimedOut());
}

TEST_F(Process, GoesOnAloneWhenNobodyWaits) {
  TTempDir dir;
  {
    TShell shell("sleep 0.05; echo lost; echo $? >" + dir / "done");
    TRecorder recorder;
    shell.CallBack = &recorder;
    shell.WaitForCompletion = false;
    EXPECT_EQ(shell.Execute(), TMwProcess::kStillActive);
    shell.Terminate();
    EXPECT_TRUE(recorder.Out.empty());
  }
  EXPECT_TRUE(Eventually([&] { return ReadAll(dir / "done") == "0\n"; }));
}

TEST_F(Process, TellsWhyItDidNotStart) {
  struct {
    std::function<void(TMwProcess&)> change;
    const char* message;
    int code;
  } cases[] = {
      {[](auto& p) { p.Executable = "  "; }, "IProcess - Executable property not set", 0},
      {[](auto& p) { p.Executable = "/no/such program"; }, "Failed to execute program. Error : No such file or directory", ENOENT},
      {[](auto& p) { p.Executable = "no-such-program"; }, "Failed to execute program. Error : No such file or directory: no-such-program",
       ENOENT},
      {[](auto& p) { p.Arguments.push_back(std::string(200000, 'x')); },
       "Failed to execute program. Error : Argument list too long: /bin/sh. The system hands over 128 KB", E2BIG},
      {[](auto& p) { p.StartDir = "/no/such"; }, "Failed to execute program. Error : Not a directory: /no/such", ENOTDIR},
      {[](auto& p) { p.InputFile = "/no/such"; }, "IProcess - InputFile not found!", 0},
      {[](auto& p) { p.ProcessorAffinity = 1ull << 63; }, "Process affinity mask 9223372036854775808 is not valid on this system.", 0},
      {[](auto& p) { p.ImpersonateUser = true, p.ImpersonateUserName = "nobody", p.ImpersonateUserPassword = "wrong"; },
       "Failed to execute program /bin/sh as user nobody. Error : ", EACCES}};
  for (auto& c : cases) {
    TShell shell("echo secret");
    c.change(shell);
    try {
      shell.Lines();
      ADD_FAILURE() << c.message;
    } catch (const EProcessError& error) {
      EXPECT_TRUE(error.Message().starts_with(c.message)) << error.Message();
      EXPECT_EQ(error.Message().find("secret"), std::string::npos);
    }
    EXPECT_EQ(shell.GetLastReturn(), c.code) << c.message;
  }
  TShell unreadable("echo");
  unreadable.Encoding = {4711};
  EXPECT_THROW(unreadable.Lines(), EConvertError);
}

TEST_F(Process, AProgramBeginsOnItsProcessors) {
  for (int i = 0; i < 20; ++i) {
    TShell program("");
    program.Executable = "nproc";  // which asks at once
    program.Arguments = {};
    program.ProcessorAffinity = ProcessorMask() & -ProcessorMask();
    EXPECT_EQ(program.Lines(), TTexts{"1"});
  }
}

TEST_F(Process, TellsAProgramWhereItStarts) {
  TTempDir folder;
  TShell program("");
  program.Executable = "printenv";
  program.Arguments = {"PWD"};
  program.StartDir = folder.Path.string() + "/";
  EXPECT_EQ(program.Lines(), TTexts{folder.Path.string()});
}

TEST_F(Process, LeavesScriptsThatNameNoInterpreterToTheShell) {
  TTempDir folder;
  WriteAll(folder / "script", "echo \"[$1]\"\n");
  WriteAll(folder / "data", std::string("\x7f\0\1", 3));
  for (const char* name : {"script", "data"}) std::filesystem::permissions(folder / name, std::filesystem::perms(0755));
  TShell program("");
  program.Executable = folder / "script";
  program.Arguments = {"a  b"};
  EXPECT_EQ(program.Lines(), TTexts{"[a  b]"});
  program.Executable = folder / "data";
  EXPECT_THROW(program.Lines(), EProcessError);
}

TEST_F(Process, StartsDotNetProgramsThroughMono) {
  const TTempDir folder;
  WriteAll(folder / "a.exe", "MZ\x90");
  WriteAll(folder / "mono", "#!/bin/sh\nprintf '[%s]' \"$@\"\n");
  std::filesystem::permissions(folder / "mono", std::filesystem::perms(0755));
  TMwProcess program;
  program.StartDir = folder.Path;
  program.Executable = "./a.exe";
  program.Arguments = {"x y", "z"};
  program.EnvironmentVariables = {"PATH=" + folder.Path.string() + ":/usr/bin:/bin"};
  for (const auto mode : {0755, 0644}) {
    std::filesystem::permissions(folder / "a.exe", std::filesystem::perms(mode));
    TStrings lines;
    program.Execute(lines);
    EXPECT_EQ(lines.Lines(), TTexts{"[" + (folder / "a.exe") + "][x y][z]"});
  }
  program.EnvironmentVariables = {"PATH=/none"};
  try {
    program.Execute();
    ADD_FAILURE();
  } catch (const EProcessError& error) {
    EXPECT_EQ(error.Message(), "Failed to execute program. Error : Permission denied. A .NET program needs the program mono.");
  }
}

TEST_F(Process, RaisesWhatTheCallbackRaised) {
  TShell shell("echo a; echo b");
  TRecorder recorder;
  recorder.OnOut = [](auto&&...) { throw EConvertError("no"); };
  shell.CallBack = &recorder;
  EXPECT_THROW(shell.Execute(), EConvertError);
}

TEST_F(Process, SharesNothingWithProgramsStartedBesideIt) {
  std::vector<std::jthread> threads;
  for (int i = 0; i < 8; ++i) {
    threads.emplace_back([] {
      for (int round = 0; round < 15; ++round) {
        TShell shell("ls /proc/self/fd | tr '\\n' ' '");
        shell.RedirectStdIn = true;
        EXPECT_EQ(shell.Lines(), TTexts{"0 1 2 3 "});  // its three, and the folder that it reads
      }
    });
  }
}

TEST_F(Process, AProgramEndsWithAKilledEngine) {
  const TTempDir folder;
  const std::string file = folder / "id";
  const pid_t engine = fork();
  if (engine == 0) {
    TShell("echo $$ > " + file + "; exec sleep 60").Execute();
    _exit(0);
  }
  ASSERT_TRUE(Eventually([&] { return ReadAll(file).ends_with('\n'); }));
  const int program = std::stoi(ReadAll(file));
  EXPECT_TRUE(IsAlive(program));
  kill(engine, SIGKILL);
  waitpid(engine, nullptr, 0);
  EXPECT_TRUE(Eventually([&] { return !IsAlive(program); }));
}

}  // namespace
}  // namespace Brantex
