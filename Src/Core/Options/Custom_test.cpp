#include "Core/Options/Custom.h"
#include "Core/Project/Target.h"

#include "Core/Actions/TestProjectRun.h"
#include "Core/Options/General.h"
#include "Core/Options/Service.h"
#include "Core/Options/TestSettings.h"
#include "Core/Project/Root.h"
#include "Core/Utils/ErrorReport.h"

namespace Brantex {
namespace {

using enum TMwUserActionPropertyType;
using testing::HasSubstr;
using testing::Not;

struct TCustomOptions : TProjectRunTest {
  TTestSettings Settings;
  TCustomOptions() {
    RegisterCustomOptions({.ID = "{1}",
                           .Title = "My Tool",
                           .Category = "Tools",
                           .Location = TMwOptionType::ktUser,
                           .Properties = {{"Path", ptString, "/bin/tool"},
                                          {"Token", ptString, "", true},
                                          {"Flags", ptStrings},
                                          {"Level", ptInteger, "3"},
                                          {"Fast", ptBoolean, "False"},
                                          {"Since", ptDateTime, "2024-02-29"},
                                          {"Factor", ptDouble, "many"}}});
  }
  static std::shared_ptr<TMwUserOptionsObject> Object() { return OptionsService().Find<TMwUserOptionsObject>(); }
};

TEST_F(TCustomOptions, KeepTheirValuesAndTheirSecrets) {
  const auto store = Object()->GetPropertyStore();  // outlives the object
  TPropertyStore& values = *store;
  EXPECT_EQ(values.Value("level"), TVariant(3));
  EXPECT_EQ(values.Value("Factor"), TVariant(0.0));
  EXPECT_THROW(values.SetValue("Level", "high"), EConvertError);
  EXPECT_THROW(values.SetValue("Depth", 1), Exception);
  values.SetValue("Token", "s3cret");
  values.SetValue("Flags", "-a\r\n-b");
  values.SetValue("Fast", true);
  values.SetValue("Factor", "0.5");
  OptionsService().OptionsList()->SaveOptions(true, false);
  EXPECT_FALSE(Object()->IsModified());
  EXPECT_THAT(ReadAll(Settings.UserFile), Not(HasSubstr("s3cret")));
  EXPECT_THAT(ReadAll(Settings.UserFile), HasSubstr("\nFlags=-a##_1310_##-b\n"));

  TMwOptionsStore::CloseFiles();
  OptionsService().ResetRegisteredOptionsList();
  const auto loaded = Object()->GetPropertyStore();
  for (int i = 0; i < values.Count(); ++i) EXPECT_EQ(loaded->Item(i).Value, values.Item(i).Value) << values.Item(i).Name;
}

// One value that was typed wrong takes no other with it, and nobody goes on with the default in its place.
TEST_F(TCustomOptions, AreReadOneByOne) {
  Object()->GetPropertyStore()->SetValue("Level", 7);
  Object()->GetPropertyStore()->SetValue("Factor", "0.5");
  OptionsService().OptionsList()->SaveOptions(true, false);
  const std::string saved = ReadAll(Settings.UserFile);
  ASSERT_THAT(saved, HasSubstr("Level=7"));
  TMwOptionsStore::CloseFiles();
  WriteAll(Settings.UserFile, Text::Replace(saved, "Level=7", "Level=high"));
  std::string error;
  AssignGlobalErrorReportingProcedure([&](const std::string& message) { error = message; });
  TFinally restore([] { AssignGlobalErrorReportingProcedure(nullptr); });
  OptionsService().ResetRegisteredOptionsList();
  const auto loaded = Object()->GetPropertyStore();
  EXPECT_THAT(error, HasSubstr("The setting Level of \"My Tool\" in " + Settings.UserFile));
  EXPECT_EQ(loaded->Value("Factor"), TVariant(0.5));
  EXPECT_THROW(loaded->Value("Level"), Exception);
}

TEST_F(TCustomOptions, AreOpenToScripts) {
  Open("action.group description=a");
  PAction action = Instance->GetProject()->GetActionLists()->GetStartActionList()->GetRootAction()->GetChildAction(0);
  // clang-format off
  struct { const char *language, *text, *log; } cases[] = {
      {"JavaScript", "var o = GetOptionsObject('my tool'); o.Level = '7'; Action.Echo(o.Level + 1 + o.Path + o.Value('level') + o.Count);", "8/bin/tool77"},
      {"VBScript", "Set o = GetOptionsObject(\"My Tool\")\no.Value(\"Fast\") = True\nAction.Echo o.Fast & IsNull(GetOptionsObject(\"other\"))", "TrueTrue"}};
  // clang-format on
  for (auto& c : cases) {
    action->AddScript("BeforeAction")->SetScript(c.text);
    action->AddScript("BeforeAction")->SetScriptLanguage(c.language);
    EXPECT_EQ(RunAgain(), std::string("> a\n") + c.log + "\nok") << c.text;
  }
}

TEST_F(TCustomOptions, SecretsOfScriptsStayOutOfTheLog) {
  Object()->GetPropertyStore()->SetValue("Token", "s3cret");
  Open(
      "action.group description=a\n"
      " action.script name=BeforeAction scriptlanguage=JavaScript script=\"Action.Echo('with ' + GetOptionsObject('My Tool').Token)\"");
  EXPECT_EQ(RunAgain(), "> a\nwith ****\nok");
}

TEST_F(TCustomOptions, OfScriptingHoldForEveryRun) {
  RegisterGeneralOptions();
  Open("variable name=Count defaultvalue=4\naction.group description=a");
  PAction action = Instance->GetProject()->GetActionLists()->GetStartActionList()->GetRootAction()->GetChildAction(0);
  action->AddScript("BeforeAction")->SetScriptLanguage("VBScript");
  action->AddScript("BeforeAction")->SetScript("x = 1\nAction.Echo IsEmpty(Count) & \"\"");
  EXPECT_EQ(RunAgain(), "> a\nFalse\nok");
  ScriptOptions()->OptionExplicit = true;
  EXPECT_THAT(RunAgain(), HasSubstr("Variable is undefined: 'x'\n! Line: 1\r\n"));
  ScriptOptions()->OptionExplicit = false;
  ScriptOptions()->AddVariablesToGlobalScope = false;
  EXPECT_EQ(RunAgain(), "> a\nTrue\nok");
}

}  // namespace
}  // namespace Brantex
