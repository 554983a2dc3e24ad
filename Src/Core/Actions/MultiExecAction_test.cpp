#include "Core/Actions/MultiExecAction.h"

#include "Core/Actions/TestProjectRun.h"
#include "Core/Packages/ActionService.h"
#include "Platform/Process.h"

namespace Brantex {
namespace {

// Runs two programs, one after the other.
class TTwoPrograms : public TMwMultiExecAction {
 public:
  CORVANE_CLASS(TTwoPrograms)
  TTwoPrograms() { SetCanTerminate(true); }
  bool Execute() override {
    TMwMultiExecAction::Execute();
    bool clean = true;
    for (int i = 0; i < 2; ++i) {
      auto process = NewActionProcess();
      process->Executable = "/bin/sleep";
      process->Params = Seconds;
      process->Execute();
      clean = CheckProcessCleanExit(*process) && clean;
    }
    return clean;
  }
  std::string MessageOfOneThatTakesTooLong() {
    auto process = NewActionProcess();
    process->Executable = "/bin/sleep";
    process->Params = "600";
    process->Timeout = 1;
    process->Execute();
    std::string message;
    return CheckProcessCleanExit(*process, message) ? "clean" : message;
  }
  unsigned TimeLeft() { return NewActionProcess()->Timeout; }
  std::string Seconds = "0";
};
// clang-format off
const TClass& TTwoPrograms::Class() {
  static const TClass& info = Describe<TTwoPrograms, TMwMultiExecAction>("TTwoPrograms")
      .StoredAs("action.two")
      .Title("Two")
      .Published<&TTwoPrograms::Seconds>("Seconds");
  return info;
}
// clang-format on

struct MultiExecAction : Test::TProjectRunTest {
  MultiExecAction() { ActionService().RegisterAction<TTwoPrograms>("Test"); }
};

TEST_F(MultiExecAction, ATerminateEndsAllItsPrograms) {
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(Run("action.two seconds=600",
                [](TProjectRunner& runner) {
                  AwaitAction(runner);
                  runner.Pump(50);
                  runner.Terminate();
                }),
            "> Two\n! Terminating...\n! Process was terminated.\n! Process was terminated.\nfailed");
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20));
}

TEST_F(MultiExecAction, ItsProgramsShareOneTimeLimit) {
  auto action = New<TTwoPrograms>();
  action->EnableTimeout = true;
  action->TimeoutLength = 1;
  action->Seconds = "0.05";
  EXPECT_TRUE(action->Execute());
  const unsigned left = action->TimeLeft();
  EXPECT_TRUE(left > 0 && left <= 59900) << left;
}

TEST_F(MultiExecAction, KeepsOnlyProcessorsOfThisMachineOnceItIsLoaded) {
  auto action = New<TTwoPrograms>();
  action->SetProcessorAffinity(~0u);
  EXPECT_EQ(action->GetProcessorAffinity(), ~0u);  // as it was stored
  action->Loaded();
  action->SetProcessorAffinity(~0u);
  EXPECT_EQ(action->GetProcessorAffinity(), uint32_t(ProcessorMask()));
}

TEST_F(MultiExecAction, SaysWhatItCannotDoWithNetworkCredentials) {
  EXPECT_THAT(Run("action.two impersonateuser=true impersonateusername=nobody impersonateusenetcredonly=true"),
              ::testing::AllOf(::testing::HasSubstr("? Network credentials cannot be used"), ::testing::EndsWith("ok")));
}

TEST_F(MultiExecAction, AProgramEndedByTheTimeLimitSaysSo) {
  auto action = New<TTwoPrograms>();
  action->EnableTimeout = action->TerminateOnTimeout = true;
  action->TimeoutLength = 1;
  EXPECT_EQ(action->MessageOfOneThatTakesTooLong(), "Process was terminated.\r\nExecution timed out after 1 minutes.");
  EXPECT_TRUE(action->GetTimedOut());
}

}  // namespace
}  // namespace Brantex
