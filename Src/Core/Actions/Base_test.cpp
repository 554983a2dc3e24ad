#include "Core/Actions/Base.h"

#include "Core/Actions/OutputMonitor.h"
#include "Core/Actions/Service.h"
#include "TestProjectRun.h"

namespace Brantex {
namespace {

using Test::TProjectRun;

// Logs its text and fails as often as it is told.
class TProbeAction : public TMwAction {
 public:
  CORVANE_CLASS(TProbeAction)
  std::string GetActionName() const override { return "Probe"; }
  bool Execute() override {
    if (!Line.empty()) LogInfo(ExpandExpression(Line, true));
    if (Raise) throw EFailAction("raised");
    return ++Runs > Failures;
  }
  std::string Line, Secret;
  int Failures = 0, Runs = 0;
  bool Raise = false;
};
const TClass& TProbeAction::Class() {
  static const TClass& info = Describe<TProbeAction, TMwAction>("TProbeAction")
      .StoredAs("test.probe")
      .Published<&TProbeAction::Line>("Line")
      .Published<&TProbeAction::Secret>("Secret").Encrypted()
      .Published<&TProbeAction::Failures>("Failures").Default(0)
      .Published<&TProbeAction::Raise>("Raise").Default(false);
  return info;
}

struct ActionBase : ::testing::Test {
  static void SetUpTestSuite() {
    InitCore();
    ActionService().RegisterAction<TProbeAction>("Test");
  }
};

std::string Probe(const std::string& properties) { return "test.probe\nbegin\nretrypauseinterval = 1\n" + properties + "\nend\n"; }

TEST_F(ActionBase, RetriesUntilItSucceedsOrTheAttemptsAreUsedUp) {
  TProjectRun good(Probe("failures = 2\nmaxretryattempts = 3"));
  EXPECT_TRUE(good.Run());
  EXPECT_EQ(good.Logged(TStatusTag::Warning), "Retrying action (1 of 3)...\nRetrying action (2 of 3)...");
  TProjectRun bad(Probe("raise = true\nmaxretryattempts = 1"));
  EXPECT_FALSE(bad.Run());
  EXPECT_EQ(bad.Logged(TStatusTag::Error), "raised\nraised");
}

TEST_F(ActionBase, AnIgnoredFailureLetsTheListGoOn) {
  TProjectRun run(Probe("failures = 1\nignorefailure = true") + Probe("line = next"));
  EXPECT_TRUE(run.Run());
  EXPECT_EQ(run.Logged(TStatusTag::Information), "next");
}

TEST_F(ActionBase, CollectsItsLinesInAVariableAndHidesSecretsInThePropertyLog) {
  TProjectRun run(Probe("line = one\nlogtovariable = OUT\nfailures = 1\nmaxretryattempts = 1") + Probe("logactionproperties = true\nsecret = \\+FiSlvo\\="),
                  "variable\nbegin\nname = OUT\nend");
  EXPECT_TRUE(run.Run());
  EXPECT_EQ(run.Variable("OUT"), "one\r\nRetrying action (1 of 1)...\r\none\r\n");
  std::string log = run.Logged(TStatusTag::Information);
  EXPECT_NE(log.find("Secret = ****"), log.npos) << log;
  EXPECT_EQ(log.find("hello"), log.npos) << log;
}

TEST_F(ActionBase, MonitorsJudgeEveryAttempt) {
  struct { const char* monitor; bool result; const char* errors; } cases[] = {
      {"behaviour = mbFailIfFound\nmatchstring = b?d\nmatchmode = mmWildcard", false, "all bad\nOutput Monitor : Failing because \"b?d\" found."},
      {"behaviour = mbSucceedIfNotFound\nmatchstring = BAD\ncasesensitive = true", true, ""},
      {"behaviour = mbFailIfFound\nmatchstring = al\nwholewords = true", true, ""},
      {"behaviour = mbFailIfFound\nmatchstring = (\nmatchmode = mmRegex", false, nullptr},
      {"behaviour = mbSuppress\nmatchstring = bad", true, ""}};
  for (auto& c : cases) {
    TProjectRun run(Probe("line = \"all bad\"\naction.outputmonitor\nbegin\n" + std::string(c.monitor) + "\nend"));
    EXPECT_EQ(run.Run(), c.result) << c.monitor;
    if (c.errors) {
      EXPECT_EQ(run.Logged(TStatusTag::Error), c.errors) << c.monitor;
    }
    if (std::string(c.monitor).find("Suppress") != std::string::npos) {
      EXPECT_EQ(run.Logged(TStatusTag::Information), "");
    }
  }
}

TEST_F(ActionBase, KeepsOnlyOwnDescriptionsAndClonesItsTree) {
  auto action = New<TProbeAction>();
  const TProperty& description = *action->ClassType().FindProperty("Description");
  action->SetDescription("probe");
  EXPECT_FALSE(description.Stored(*action));
  action->SetDescription("Mine");
  EXPECT_TRUE(description.Stored(*action));
  auto child = New<TProbeAction>();
  child->SetParent(action);
  child->Line = "x";
  auto copy = action->CloneAction(true, nullptr, true);
  ASSERT_EQ(copy->GetChildActionCount(), 1);
  EXPECT_EQ(std::static_pointer_cast<TProbeAction>(copy->GetChildAction(0))->Line, "x");
  EXPECT_EQ(copy->GetDescription(), "Mine");
  EXPECT_NE(copy->GetObjectID(), action->GetObjectID());
  EXPECT_EQ(copy->GetActionByOriginalID(child->GetObjectID()), copy->GetChildAction(0));
  EXPECT_EQ(action->CloneAction(false, nullptr, false)->GetChildActionCount(), 0);
  action->SetDescription("PROBE");
  EXPECT_EQ(action->GetDescription(), "Probe");
}

}  // namespace
}  // namespace Brantex
