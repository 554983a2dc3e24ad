#include "Core/Actions/Service.h"
#include "Core/Actions/TestProjectRun.h"

namespace Brantex {
namespace {

using ::testing::HasSubstr;
using ::testing::Not;
using TFlowControlTest = TProjectRunTest;

// ---- Group, Delay ----------------------------------------------------------------------------------------------------------------------

TEST_F(TFlowControlTest, GroupVariablesHideOthersForTheGroupOnly) {
  EXPECT_EQ(Run(R"(
variable name=X defaultvalue=project
variable name=Y defaultvalue=y
action.group description=group
  variable name=X defaultvalue="local %Y%"
  action.group description="in %X%"
action.comment description=unseen
action.group description="out %X%"
)"), "> group\n> in local y\n> out project\nok");
}

TEST_F(TFlowControlTest, DelaysNameThemselvesAndEndAtOnceWhenStopped) {
  EXPECT_EQ(Run("action.delay delay=0\naction.delay delay=30\n"),
            "> Delay 0ms\nDelay 0ms\nDelay expired, continuing run\n> Delay 30ms\nDelay 30ms\nDelay expired, continuing run\nok");
  const auto start = std::chrono::steady_clock::now();
  const std::string log = Run("action.delay delay=3600000\naction.group description=after\n", [](TProjectRunner& runner) {
    while (!runner.GetState().CanTerminateAction) runner.Pump(5);
    runner.Stop();
  });
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
  EXPECT_THAT(log, ::testing::StartsWith("> Delay 1 hour\nDelay 1 hour\n"));
  for (const char* line : {"! Terminating...\n", "! Stop signalled.\n", "! Action Terminated by user\n", "failed"}) {
    EXPECT_THAT(log, HasSubstr(line));
    EXPECT_EQ(log.find(line), log.rfind(line)) << line;
  }
  EXPECT_THAT(log, Not(HasSubstr("> after")));
}

// ---- Decisions -------------------------------------------------------------------------------------------------------------------------

TEST_F(TFlowControlTest, TermsCompareByTheNarrowestTypeOfBothValues) {
  const struct {
    const char *Left, *Operator, *Right, *Line;
    bool Holds;
  } cases[] = {
      {"10", ">", "9", "10 > 9  [integer comparison evaluates true]", true},
      {"10a", ">", "9a", "10a > 9a  [string comparison evaluates false]", false},
      {"1.50", "=", "1.5", "1.50 = 1.5  [floating point comparison evaluates true]", true},
      {"false", "<", "TRUE", "false < TRUE  [boolean comparison evaluates true]", true},
      {"abc", "=", "ABC", "abc = ABC  [string comparison evaluates true]", true},
      {"%D1%", "<", "$(D2)", "2024-02-29 < 2024-11-01  [datetime comparison evaluates true]", true},
      {"abc", "is in", "xABCx", "\"abc\" is in \"xABCx\"", false},
      {"b", "is in CSV", "a, b,c", "\"b\" is in CSV \"a, b,c\"", false},
      {"C", "is in CSV", "a, b,c", "\"C\" is in CSV \"a, b,c\"", true},
      {"Report.TXT", "does not end with", ".txt", "\"Report.TXT\" does not end with \".txt\"", false},
      {"ABC", "matches RegExp", "^a.c$", "\"ABC\" matches Regular Expression \"^a.c$\"", true},
      {"%PW%", "=", "secret", "**** = ****  [string comparison evaluates true]", true},
      {"0123456789012345678901234567890123", "starts with", "0", "\"012345678901234567890123456789...\" starts with \"0\"", true},
  };
  std::string text = R"(
variable name=D1 variabletype=btDateTime defaultvalue=2024-02-29
variable name=D2 variabletype=btDateTime defaultvalue=2024-11-01
variable name=PW variabletype=btPassword
)";
  for (size_t i = 0; i < std::size(cases); ++i) {
    const auto& c = cases[i];
    text += std::string("action.ifthen lhsstoragestring=\"") + c.Left + "\" operatorsstoragestring=\"" + c.Operator + "\" rhsstoragestring=\"" + c.Right +
            "\"\n  action.group description=\"then " + std::to_string(i) + "\"\n";
  }
  Open(text);
  Instance->GetProject()->GetVariables()->SetVariableValue("PW", "secret");
  const std::string log = RunAgain();
  for (size_t i = 0; i < std::size(cases); ++i) {
    EXPECT_THAT(log, HasSubstr("     " + std::string(cases[i].Line) + "\n"));
    EXPECT_EQ(log.find("> then " + std::to_string(i) + "\n") != log.npos, cases[i].Holds) << cases[i].Line;
  }
}

TEST_F(TFlowControlTest, TermsJoinAndElsePairsWithTheNearestDecision) {
  EXPECT_EQ(Run(R"(
action.ifthen lhsstoragestring="1\n%MISSING%" rhsstoragestring="1\n2" operatorsstoragestring="=\n="
  action.group description=then
action.ifthen lhsstoragestring="1\n1" rhsstoragestring="1\n2" operatorsstoragestring="=\n=" termjoiner=jwAnd resultinlogtitle=false
  action.group description=wrong
action.group description=between
action.else
  action.group description=else
)"), "> If [1] = [1]  or  [%MISSING%] = [2]\nExpression:\n     If ( 1 = 1 ) or ( %MISSING% = 2 ) \nExpanded Values:\n"
     "     1 = 1  [integer comparison evaluates true]\n# If [1] = [1]  or  [%MISSING%] = [2]  [ True ]\n"
     "Expression evaluated True - child actions will be run\n> then\n"
     "> If [1] = [1]  and  [1] = [2]\nExpression:\n     If ( 1 = 1 ) and ( 1 = 2 ) \nExpanded Values:\n"
     "     1 = 1  [integer comparison evaluates true]\n     1 = 2  [integer comparison evaluates false]\n"
     "Expression evaluated False - child actions will be skipped\n> between\n> Else\n> else\nok");
  EXPECT_THAT(Run("action.ifthen lhsstoragestring=a operatorsstoragestring=\"matches Regular Expression\" rhsstoragestring=(\n"),
              HasSubstr("! Error : Could not evaluate expression \"(\" : "));
  EXPECT_EQ(Run("action.group description=a\naction.else\n"),
            "> a\n> Else\n! Error : Previous Sibling Action must be an \"If Then\" Action, or the Parent Action must be a Switch Action!\nfailed");
}

TEST_F(TFlowControlTest, OtherDecisions) {
  EXPECT_EQ(Run(R"(
variable name=X
action.ifthen ignorefailure=true lhsstoragestring=%MISSING%
action.if.prevfailed
  action.group description=failed
action.if.prevfailed
  action.group description=wrong
action.variable.ifdefined mwvariable=X invert=true
  action.group description=wrong
action.else
  action.group description=defined
action.variable.ifdefined mwvariable=X invert=true failifnotdefined=true
)"), "> If [%MISSING%] = []\nExpression:\n     If ( %MISSING% =  ) \nExpanded Values:\n"
     "! Error expanding Term 1 left hand value : [Expression Error]: Variable\\Object \"MISSING\" does not exist! [%MISSING\u2038%]\n"
     "> If Prev Action Failed\nPrevious action failed, child actions will be run\n> failed\n"
     "> If Prev Action Failed\nPrevious action succeeded, child actions will not be run\n"
     "> If Variable Defined [X]\nVariable X is defined.\n> Else\n> defined\n"
     "> If Variable Defined [X]\nVariable X is defined.\n! Failing because variable is already defined.\nfailed");
}

}  // namespace
}  // namespace Brantex
