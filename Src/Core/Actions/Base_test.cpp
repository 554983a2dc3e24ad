#include "Core/Actions/Base.h"

#include "Core/Actions/OutputMonitor.h"
#include "Core/Actions/TestProjectRun.h"
#include "Core/Actions/Validation.h"
#include "Core/Packages/ActionService.h"
#include "Core/ProjectObjects/Info.h"

namespace Brantex {
namespace {

// Logs its text and fails as often as it is told.
class TProbeAction : public TMwAction {
 public:
  CORVANE_CLASS(TProbeAction)
  void Init() override {
    TMwAction::Init();
    RegisterDynamicProperty("Runs");
  }
  bool Validate(TMwActionValidationError& error) override {
    if (Raise) throw EFailAction("raised");
    if (Failures) error.AddError("Failures", "is not 0");
    return !Failures;
  }
  bool Execute() override {
    std::vector<std::jthread> threads;
    for (int i = 0; i < Threads; ++i)
      threads.emplace_back([this] {
        for (int n = 0; n < 250; ++n) LogInfo("line");
      });
    threads.clear();
    if (!Group.empty()) StartMessageGroup(Group, TMessageGroupType::gtMessages);
    if (!Line.empty()) LogInfo(Expand(TContentText(Line)));
    if (!Group.empty()) EndMessageGroup();
    if (Raise) throw EFailAction("raised");
    return ++Runs > Failures;
  }
  std::string Line, Group, Secret;
  int Failures = 0, Runs = 0, Threads = 0;
  bool Raise = false;
};
// clang-format off
const TClass& TProbeAction::Class() {
  static const TClass& info = Describe<TProbeAction, TMwAction>("TProbeAction")
      .Title("Probe")
      .StoredAs("action.probe")
      .Published<&TProbeAction::Line>("Line")
      .Published<&TProbeAction::Group>("Group")
      .Published<&TProbeAction::Secret>("Secret").Encrypted()
      .Published<&TProbeAction::Failures>("Failures").Default(0)
      .Published<&TProbeAction::Runs>("Runs").NotStored()
      .Published<&TProbeAction::Threads>("Threads").Default(0)
      .Published<&TProbeAction::Raise>("Raise").Default(false);
  return info;
}
// clang-format on

struct ActionBase : Test::TProjectRunTest {
  ActionBase() { ActionService().RegisterAction<TProbeAction>("Test"); }
};

TEST_F(ActionBase, RetriesUntilItSucceedsOrTheAttemptsAreUsedUp) {
  EXPECT_EQ(Run("action.probe failures=2 maxretryattempts=3 retrypauseinterval=1"),
            "> Probe\n? Retrying action (1 of 3)...\n? Retrying action (2 of 3)...\nok");
  EXPECT_EQ(Run("action.probe raise=true maxretryattempts=1 retrypauseinterval=1"),
            "> Probe\n! raised\n? Retrying action (1 of 1)...\n! raised\nfailed");
}

TEST_F(ActionBase, APauseBelowZeroIsNone) {
  EXPECT_EQ(Run("action.probe failures=1 maxretryattempts=1 retrypauseinterval=-1 pauseinterval=-1"),
            "> Probe\n? Retrying action (1 of 1)...\nok");
}

TEST_F(ActionBase, ATerminateEndsWhateverTheActionWaitsFor) {
  const char* waits[] = {"failures=9 maxretryattempts=9 retrypauseinterval=600000",  // of an action that can't be terminated while it works
                         "pauseinterval=600000", "\n  action.script name=Condition scriptlanguage=VBScript script=Sleep(600000)",
                         "\n  action.script name=BeforeAction scriptlanguage=VBScript script=Sleep(600000)",
                         "\n  action.script name=Condition script=\"(function(){for(;;){}})()\""};
  for (const char* wait : waits) {
    const auto start = std::chrono::steady_clock::now();
    EXPECT_THAT(Run(std::string("action.probe ") + wait + "\naction.group description=after",
                    [](TProjectRunner& runner) {
                      AwaitAction(runner);
                      runner.Terminate();
                    }),
                ::testing::AllOf(::testing::EndsWith("failed"), ::testing::Not(::testing::HasSubstr("> after"))))
        << wait;
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20)) << wait;
  }
}

TEST_F(ActionBase, AnIgnoredFailureLetsTheListGoOn) {
  EXPECT_EQ(Run("action.probe failures=1 ignorefailure=true\naction.probe line=next"), "> Probe\n> Probe\nnext\nok");
}

TEST_F(ActionBase, CollectsItsLinesInAVariableAndHidesSecretsInThePropertyLog) {
  std::string log =
      Run("action.probe line=one logtovariable=OUT failures=1 maxretryattempts=1 retrypauseinterval=1\n"
          "action.probe logactionproperties=true secret=+FiSlvo=\n"
          "variable name=OUT");
  EXPECT_EQ(Variable("OUT"), "one\r\n");  // of the last try
  EXPECT_NE(log.find("Secret = ****"), log.npos) << log;
  EXPECT_EQ(log.find("hello"), log.npos) << log;
  // They are no output.
  log = Run(
      "action.probe logactionproperties=true logtovariable=OUT line=bad description=good secret= actioncomment=ftp://me:p@ss@host/good\n"
      "  action.outputmonitor behaviour=mbFailIfFound matchstring=good\nvariable name=OUT");
  EXPECT_THAT(log, ::testing::AllOf(::testing::HasSubstr("ActionComment = ftp://me:****@host/good\n"), ::testing::EndsWith("ok")));
  EXPECT_EQ(Variable("OUT"), "bad\r\n");
  log = Run("action.probe line=one logtovariable=%OUT%\nvariable name=OUT");
  EXPECT_NE(log.find("Variable %OUT% is not defined or in scope."), log.npos) << log;
}

TEST_F(ActionBase, WhatARunCollectsIsNeverTakenForAnExpression) {
  EXPECT_THAT(Run(R"(
variable name=OUT
variable name=ERRORS
action.probe line="Use%% of 5%%" logtovariable=OUT
action.try
  action.raise exceptionmessage="no %%X%% here"
action.catch errorsvariablename=ERRORS
  action.probe line="%OUT%|%ERRORS%"
action.end)"),
              ::testing::HasSubstr("\nUse% of 5%\r\n|no %X% here\n"));
}

TEST_F(ActionBase, PasswordsAreUsedButNeverShown) {
  Brantex::Test::WriteAll(Folder / "sub.cvp5", Brantex::Test::TProjectText::From(R"(
target name=Sub
  target.args
    target.arg name=P
  action.probe description="got %P%" line="got %P%"
)"));
  std::string log = Run(R"(
variable name=PW variabletype=btPassword defaultvalue=secret
variable name=PW2 variabletype=btPassword defaultvalue=secret2
variable name=COPY
variable name=ERRORS
action.probe description=log line="%PW%, %PW2%" logtovariable=COPY
action.variable.set description=set variablename=PW2 newvalue=other
action.probe description="copy %COPY%"
action.try
  action.raise description=raise exceptionmessage="bad %PW2%"
action.catch errorsvariablename=ERRORS
action.end
action.project.include description=include sharehostvariablenamespace=false runactionlist=Sub projectfile=%PROJECTDIR%/sub.cvp5
  projectparametercollection
    projectparameter name=P strvalue=%PW%
)");
  EXPECT_THAT(log, ::testing::AllOf(::testing::HasSubstr("> log\n****, ****\n> set\nVariable PW2 set to: ****\nSuccess\n> copy ****, ****"),
                                    ::testing::HasSubstr("! bad ****\n"), ::testing::HasSubstr("> got ****\ngot ****\n"),
                                    ::testing::Not(::testing::HasSubstr("secret"))));
  EXPECT_EQ(Variable("COPY"), "secret, secret2\r\n");
  EXPECT_EQ(Variable("ERRORS"), "bad ****");
}

TEST_F(ActionBase, AMessageScriptThatFailsIsAFailureOfItsActionOnly) {
  const std::string script = "\n  action.script name=OnStatusMessage scriptlanguage=VBScript script=nosuch.x\n";
  const std::string echoes = " scriptlanguage=VBScript script=\"Action.Echo(1)\"\n";
  const std::pair<std::string, std::string> cases[] = {
      // whoever logs the first line
      {"action.probe line=x", ""},
      {"action.probe description=\"100% done\"", ""},
      {"action.probe logactionproperties=true line=\"\"", ""},
      {"action.probe", "  action.script name=Condition scriptlanguage=VBScript script=True\n"},
      {"action.probe", "  action.script name=BeforeAction" + echoes},
      {"action.probe", "  action.script name=AfterAction" + echoes}};
  for (const auto& [action, more] : cases) {
    EXPECT_THAT(
        Run(action + " ignorefailure=true" + script + more + "action.probe line=next"),
        ::testing::AllOf(::testing::HasSubstr("OnStatusMessage script failed to compile.\n"), ::testing::EndsWith("> Probe\nnext\nok")));
    EXPECT_THAT(Run("action.try\n  " + Text::Replace(action + script + more, "\n", "\n  ") +
                    "\naction.catch\n  action.probe line=caught\naction.end"),
                ::testing::HasSubstr("> Probe\ncaught\n"))
        << action << more;
  }
}

TEST_F(ActionBase, EveryLineEndsInTheSameWay) {
  for (const char* passes : {"", "\n  action.outputmonitor matchstring=nothing",
                             "\n  action.script name=OnStatusMessage scriptlanguage=VBScript script=\"x = 1\""}) {
    EXPECT_EQ(Run("variable name=OUT\naction.probe line=\"one\\ntwo\\n\" logtovariable=OUT" + std::string(passes)),
              "> Probe\none\r\ntwo\nok")
        << passes;
    EXPECT_EQ(Variable("OUT"), "one\r\ntwo\r\n") << passes;
  }
}

TEST_F(ActionBase, AGroupTakesTheTagThatALineHadBeforeItsScript) {
  struct TGroupProbe : IMessageTarget {
    void HandleMessage(const IMessage& message) override {
      if (auto end = message.As<TCoreActionEndMessageGroupMessage>()) Tag = end->Status;
    }
    TStatusTag Tag = TStatusTag::Error;
  } probe;
  Open("action.probe group=G line=x\n  action.script name=OnStatusMessage scriptlanguage=VBScript script=\"StatusMessage.StatusTag = 2\"");
  auto dispatcher = TMessageDispatcherFactory::CreateDispatcher();
  dispatcher->SetTarget(&probe);
  dispatcher->SetChannel(Instance->GetActionMessageChannel());
  EXPECT_EQ(RunAgain(), "> Probe\n? x\nok");
  dispatcher->SetTarget(nullptr);
  EXPECT_EQ(probe.Tag, TStatusTag::Information);
}

TEST_F(ActionBase, ALogTitleMayStandBeforeTheDescriptionInAFile) {
  EXPECT_EQ(Run("action.probe actionlogtitle=Probe description=Foo"), "> Probe\nok");
  EXPECT_EQ(Run("variable name=P defaultvalue=\"src\\n\"\naction.probe description=\"Foo [ %P%/x\\ny ]\" expandactionlogtitle=true"),
            "> Foo [ src/x y ]\nok");
  std::string servers;
  for (int i = 0; i < 12; ++i) servers += "server.example\\n";
  EXPECT_EQ(Run("variable name=P defaultvalue=\"" + servers + "\"\naction.probe description=\"To %P%end\""),
            "> To " + Text::Replace(servers, "\\n", " ") + "end\nok")
      << "nothing else in the log has these names";
}

TEST_F(ActionBase, MonitorsJudgeEveryAttempt) {
  struct {
    const char* monitor;
    const char* log;
  } cases[] = {{"behaviour=mbFailIfFound matchmode=mmWildcard matchstring=b?d",
                "! all bad\n! Output Monitor : Failing because \"b?d\" found.\nfailed"},
               {"behaviour=mbSucceedIfNotFound matchstring=BAD casesensitive=true",
                "all bad\nOutput Monitor : Succeeding because \"BAD\" not found\nok"},
               {"behaviour=mbFailIfFound matchstring=al wholewords=true", "all bad\nok"},
               {"behaviour=mbSuppress matchstring=bad", "ok"},
               {"behaviour=mbSuppress matchstring=\"bad\\n\"", "ok"},  // as between beginscript and endscript
               {"behaviour=mbFailIfFound matchstring=\"\\n\"", "all bad\nok"}};
  for (auto& c : cases) {
    EXPECT_EQ(Run("action.probe line=\"all bad\"\n  action.outputmonitor " + std::string(c.monitor)), std::string("> Probe\n") + c.log);
  }
  EXPECT_EQ(Run("action.probe line=x\n  action.outputmonitor behaviour=mbFirstMatchToVariable matchstring=x variablename=NONE"),
            "> Probe\nx\n? Variable NONE is not defined or in scope.\nok");
  EXPECT_THAT(Run("action.probe line=x\n  action.outputmonitor matchmode=mmRegex matchstring=("),
              ::testing::HasSubstr("! Output Monitor : An error occurred while monitoring output : "));
}

TEST_F(ActionBase, RegisteredPropertiesLastFromRunToRun) {
  const std::string probe = "action.probe id={11111111-2222-3333-4444-555555555555} failures=2 ignorefailure=true";
  for (int i = 1; i < 4; ++i) {
    EXPECT_EQ(Run(probe), "> Probe\nok");
    EXPECT_EQ(Instance->GetProject()->GetInfo().ActionRetrieveValue("{11111111-2222-3333-4444-555555555555}", "Runs"), std::to_string(i));
    Instance->SaveProjectInfo();
  }
  EXPECT_THROW(New<TProbeAction>()->RegisterDynamicProperty("Nothing"), Exception);
}

TEST_F(ActionBase, OnlyEnabledActionsThatAreWrongLeaveARecord) {
  Open(
      "action.probe\n  action.probe raise=true\n  action.probe failures=1\n  action.probe failures=1 enabled=false\n    action.probe failures=1");
  auto errors = Instance->GetProject()->ValidateProject(Instance);
  ASSERT_EQ(errors->GetErrorCount(), 2);
  EXPECT_THAT(TextsOf(errors->GetValidationErrors(0)->Errors), ::testing::ElementsAre("raised"));
  EXPECT_THAT(TextsOf(errors->GetValidationErrors(1)->Errors), ::testing::ElementsAre("Failures: is not 0"));
}

TEST_F(ActionBase, WithoutAProjectNothingIsEncrypted) {
  auto action = New<TProbeAction>();
  EXPECT_EQ(action->EncryptString("") + action->DecryptString(""), "");
  EXPECT_THROW(action->EncryptString("x"), Exception);
  EXPECT_THROW(action->DecryptStringWithKey("x", "key"), Exception);
}

TEST_F(ActionBase, LinesOfManyThreadsPassOneByOne) {
  const std::string log = Run(R"(
action.probe threads=4 logtovariable=OUT
  action.outputmonitor behaviour=mbMatchCountToVariable matchstring=line variablename=COUNT
  action.script name=OnStatusMessage scriptlanguage=VBScript script="If StatusMessage.MessageText = Chr(108) & Chr(105) & Chr(110) & Chr(101) Then StatusMessage.MessageText = 7"
variable name=COUNT
variable name=OUT
)");
  EXPECT_THAT(log,
              ::testing::AllOf(::testing::HasSubstr("Output Monitor : 1000 matches"), ::testing::Not(::testing::HasSubstr("\nline\n"))));
  EXPECT_EQ(Variable("COUNT"), "1000");
  EXPECT_EQ(Text::SplitLines(Variable("OUT")).size(), 1001u);  // the monitor's own line too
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
