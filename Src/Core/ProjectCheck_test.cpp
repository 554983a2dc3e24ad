#include "Core/ProjectCheck.h"

#include "Core/Actions/TestProjectRun.h"
#include "Core/Project/GlobalScript.h"
#include "Core/Scripting/Provider.h"

namespace Brantex {
namespace {

class TSlowLanguage : public TScriptEngineClass {
 public:
  PScriptEngine Create() const override {
    FMayBegin.Wait();
    throw Exception("Its program isn't there");
  }
  std::string EngineLanguage() const override { return "Slow"; }
  bool CanBeCached() const override { return false; }
  bool BeginsSlowly() const override { return true; }
  std::string GetCommentToken() const override { return "#"; }
  std::string GetScriptHeader(const std::string&, TScriptParams&, bool) const override { return {}; }
  std::string GetScriptFooter(TScriptType) const override { return {}; }
  mutable TEvent FMayBegin{TEvent::ManualReset};
};

struct TProjectCheckTest : TProjectRunTest {};

TEST_F(TProjectCheckTest, AnEditorDoesNotStandStillWhileALanguageBegins) {
  auto language = std::make_unique<TSlowLanguage>();
  TEvent& mayBegin = language->FMayBegin;
  TCoreScripting::Provider().RegisterEngineClass(std::move(language));
  Open("action.group\n  action.script name=Condition scriptlanguage=Slow script=yes\n");
  TProjectCheck check(Instance);
  EXPECT_FALSE(check.GoOn(1));
  EXPECT_FALSE(check.GoOn(1));
  mayBegin.Set();
  while (!check.GoOn(10)) {
  }
  ASSERT_EQ(check.Problems.size(), 1u);
  EXPECT_EQ(check.Problems[0].Text, "Condition: Its program isn't there");
}

TEST_F(TProjectCheckTest, ListsThatGetOtherValuesThanWasMeantAreTold) {
  const auto told = [&](const std::string& text) {
    Open(text);
    const std::vector<TProjectProblem> problems = CheckProject(Instance);
    return problems.empty() ? std::string() : problems[0].Text;
  };
  const std::string define = "action.propertyset.define propertysetname=VERSION\n  propertyset.win32.numbers\n";
  const std::string save = "action.propertyset.savetomwd propertysetname=Version\n", list = "target name=Other\n";
  const auto below = [](const std::string& steps) { return "  " + Text::Replace(Text::TrimRight(steps), "\n", "\n  ") + "\n"; };
  EXPECT_EQ(told(define + save + save + list + below(save)), "") << "it is the same set";
  EXPECT_THAT(told(define + save + list + below(define + save)), testing::HasSubstr("each finds the values of the other: Version"));
  const std::string called = "{00000000-0000-0000-0000-00000000000A}",
                    port = "    target.arg name=PORT paramtype=paInteger defaultvalue=80\n";
  EXPECT_THAT(told("action.actionlist.run actionlistid=" + called + " parameters=\"PORT=\"\ntarget name=Called targetid=" + called +
                   "\n  target.args\n" + port + "  action.group\n"),
              testing::HasSubstr("is 0 in this call and not its default, 80"));
}

TEST_F(TProjectCheckTest, AnExclusionThatIsEmptyInTheFirstRunIsTold) {
  const std::string variable = "variable name=DONE ispersistent=true";
  const std::string set = "action.variable.set variablename=DONE newvalue=a\n";
  const std::string define =
      "action.fileset.define filesetname=All\n  fileset basedirectory=/srv name=All\n"
      "    fileset.patternlist name=PATTERNLIST\n      fileset.pattern item=*\n"
      "    fileset.patternlist name=EXCLUDEPATTERNLIST\n      fileset.pattern item=%DONE%\n";
  const auto told = [&](const std::string& text) {
    Open(text);
    return std::ranges::count_if(CheckProject(Instance),
                                 [](const auto& problem) { return problem.Text.starts_with("The exclusion %DONE%"); });
  };
  EXPECT_EQ(told(variable + "\n" + define + set), 1);
  EXPECT_EQ(told(variable + " defaultvalue=-\n" + define + set), 0);
  EXPECT_EQ(told(variable + "\n" + set + define), 0);
}

TEST_F(TProjectCheckTest, WhatScriptsShareAndTakeFromVariablesIsToldWithItsLines) {
  Open(
      "variable name=TARGET defaultvalue=\"E:\\\\Backup\"\nvariable name=BACKUPS defaultvalue=\"%PROJECTDIR%\\\\Backups\"\n"
      "action.group\n  action.script name=BeforeAction scriptlanguage=Python script=\"print(CVVariables.BACKUPS, CVVariables.TARGET)\"\n");
  Instance->GetProject()->GetProjectGlobalScript("VBScript")->SetScript("Const A = \"D:\\a\"\nConst B = 1\nConst C = \"D:\\a\"");
  std::string told;
  for (const TProjectProblem& problem : CheckProject(Instance)) told += problem.Property + " " + problem.Text + "\n";
  EXPECT_THAT(
      told,
      testing::AllOf(testing::HasSubstr("VBScript Project Global script, lines 1, 3: D:\\a names a drive"),
                     testing::HasSubstr("The variable TARGET names a drive"),
                     testing::HasSubstr("The variable BACKUPS has \"\\\" where paths in scripts have \"/\": write %PROJECTDIR%/Backups")));
}

TEST_F(TProjectCheckTest, ADefaultThatIsReadTooEarlyIsTold) {
  const std::string set = "\naction.variable.set variablename=TODAY newvalue=a\n", target = "variable name=TARGET defaultvalue=out/%TODAY%";
  const auto told = [&](const std::string& text) {
    Open(text);
    return std::ranges::any_of(CheckProject(Instance),
                               [](const auto& problem) { return problem.Text.find("gets its value later") != std::string::npos; });
  };
  EXPECT_TRUE(told("variable name=TODAY\n" + target + set));
  EXPECT_FALSE(told("variable name=TODAY\n" + target + " ismacro=true" + set));
  EXPECT_FALSE(told("variable name=TODAY defaultvalue=b\n" + target + set));
  EXPECT_FALSE(told("variable name=TODAY\n" + target + "\n")) << "whoever starts the run may set it";
}

}  // namespace
}  // namespace Brantex
