#include "Core/Actions/BaseWaitAction.h"

#include "Core/Actions/TestProjectRun.h"
#include "Core/Packages/ActionService.h"

namespace Brantex {
namespace {

using ::testing::EndsWith;
using ::testing::HasSubstr;

// Waits until its condition was asked so often.
class TCountingWait : public TBaseWaitAction {
 public:
  CORVANE_CLASS(TCountingWait)
  int Polls = 0;

 protected:
  void InitialiseWaitFunction() override { FPolled = 0; }
  bool PollWaitCondition() override {
    if (Polls < 0) throw EWaitException("lost");
    return ++FPolled > Polls;
  }
  void FinalizeWaitFunction() override { LogInfo("finalized"); }

 private:
  int FPolled = 0;
};
const TClass& TCountingWait::Class() {
  static const TClass& info = Describe<TCountingWait, TBaseWaitAction>("TCountingWait")
                                  .Title("Wait")
                                  .StoredAs("action.wait")
                                  .Published<&TCountingWait::Polls>("Polls");
  return info;
}

struct BaseWaitAction : Test::TProjectRunTest {
  BaseWaitAction() { ActionService().RegisterAction<TCountingWait>("Test"); }
};

TEST_F(BaseWaitAction, DecidesAboutItsResultAndItsChildren) {
  const std::string timedOut = "polls=99 pollinterval=0 enabletimeout=true timeout=0";
  const std::string script = "\n  action.script name=OnTimedOut script=";
  const std::pair<std::string, std::string> cases[] = {
      {"polls=0", "Continuing after 0 seconds\nfinalized\n> child\nok"},
      {"polls=3 pollinterval=0\n  action.script name=OnSucceeded script=\"Action.Echo('after ' + Seconds)\"",
       "Continuing after 0 seconds\nafter 0\nfinalized\n> child\nok"},
      {"polls=-1", "! lost\nfinalized\nfailed"},
      {timedOut, "Timed out after 0 seconds.\n! (Failing.)\nfinalized\nfailed"},
      {timedOut + " failiftimedout=false", "Timed out after 0 seconds.\n(Skipping child actions.)\nfinalized\nok"},
      {timedOut + script + "\"Fail = false\"", "Timed out after 0 seconds.\n(Skipping child actions.)\nfinalized\nok"},
      {timedOut + script + "\"Fail = 'x'\"",
       "Timed out after 0 seconds.\n! Fail parameter must be set to a boolean value\nfinalized\nfailed"},
  };
  for (const auto& [options, log] : cases) {
    EXPECT_EQ(Run("action.wait " + options + "\n  action.group description=child"), "> Wait\n" + log) << options;
  }
}

TEST_F(BaseWaitAction, EndsAtOnceWhenItIsStoppedOrTerminated) {
  const std::pair<void (TProjectRunner::*)(), const char*> cases[] = {{&TProjectRunner::Stop, "Stopped after "},
                                                                      {&TProjectRunner::Terminate, "Terminated after "}};
  for (const auto& [end, line] : cases) {
    const auto start = std::chrono::steady_clock::now();
    EXPECT_THAT(Run("action.wait polls=99 pollinterval=600",
                    [&](TProjectRunner& runner) {
                      AwaitAction(runner);
                      (runner.*end)();
                    }),
                ::testing::AllOf(HasSubstr(line), EndsWith("failed")));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20)) << line;
  }
}

}  // namespace
}  // namespace Brantex
