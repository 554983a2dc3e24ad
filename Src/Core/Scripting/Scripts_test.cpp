#include "Core/Actions/ActionScripts.h"
#include "Core/Actions/Root.h"
#include "Core/Actions/TestProjectRun.h"
#include "Core/Project/GlobalScript.h"
#include "Core/ProjectObjects/TestObjects.h"

namespace Brantex {
namespace {

// Runs projects of one action, named "a", that has scripts.
struct TScriptsTest : Test::TProjectRunTest {
  TScriptsTest() {
    Open(
        "variable name=Count defaultvalue=4 variabletype=btInteger\nvariable name=Title defaultvalue=abc "
        "variabletype=btString\naction.group description=a");
  }
  PAction Action() { return Instance->GetProject()->GetActionLists()->GetStartActionList()->GetRootAction()->GetChildAction(0); }
  void Set(const std::string& event, const std::string& language, const std::string& text) {
    Action()->AddScript(event)->SetScript(text);
    Action()->AddScript(event)->SetScriptLanguage(language);
  }
  void SetGlobal(const std::string& language, const std::string& text) {
    Instance->GetProject()->GetProjectGlobalScript(language)->SetScript(text);
  }
  // The log of a run with this script before the action, without the action's start.
  std::string Before(const std::string& language, const std::string& text) {
    Set("BeforeAction", language, text);
    Instance->ResetVariables();
    return RunAgain().substr(4);
  }
};

TEST_F(TScriptsTest, ReachTheirSurroundings) {
  struct {
    const char *language, *text, *log;
  } cases[] = {
      {"JavaScript", "Action.Echo(Count + 1); count = Count + 2; Action.Echo(CVVariables.COUNT + title);", "5\n6abc\nok"},
      {"VBScript", "Action.Echo Count + 1\nCount = Count + 2\nAction.Echo CVVariables.COUNT & title", "5\n6abc\nok"},
      {"JavaScript", "function f() { return 1 }; var Count = 7; Action.Echo(f() + Count); Action.Echo(CVVars.Count);", "8\n4\nok"},
      {"JavaScript", "Action.Echo(typeof nothing + typeof CVVars.nothing + typeof Date + typeof Action);",
       "undefinedundefinedfunctionobject\nok"},
      {"JavaScript",
       "var l = TStringList.Create(); l.Add('b=1'); l.Add('c'); l[1] = 'd'; Action.Echo(l(0) + l.Count + l.strings(1) + l.Values('b') + "
       "l.Values['b']); "
       "for (var x of l) Action.Echo(x); for (var e = new Enumerator(l); !e.atEnd(); e.moveNext()) Action.Echo(e.item());",
       "b=12d11\nb=1\nd\nb=1\nd\nok"},
      {"VBScript",
       "Set l = TStringList.Create\nl.Add \"b=1\"\nl.Add \"c\"\nl(1) = \"d\"\nAction.Echo l(0) & l.Count & l.Strings(1) & l.Values(\"b\")\n"
       "For Each x In l\nAction.Echo x\nNext",
       "b=12d1\nb=1\nd\nok"},
      {"JavaScript", "var d = new ActiveXObject('Scripting.Dictionary'); d.Add('a', {n: 5}); Action.Echo(d.Item('a').n + d.Count);",
       "6\nok"}};
  for (auto& c : cases) EXPECT_EQ(Before(c.language, c.text), c.log) << c.text;
}

TEST_F(TScriptsTest, SeeTheObjectsOfTheProject) {
  Open("variable name=Files defaultvalue=hidden\naction.group description=a");
  auto objects = Instance->GetProject()->GetProjectObjectService();
  objects->RegisterObject(New<Brantex::Test::TFiles>());
  objects->RegisterObject(New<Brantex::Test::TPair>());
  struct {
    const char *language, *text;
  } cases[] = {
      {"JavaScript",
       "for (var f of FILES) Action.Echo(f); Build.Major++; Action.Echo(files(0) + Files[1] + Files.Count + build.major + CVVars.Files);"},
      {"VBScript",
       "For Each f In Files\nAction.Echo f\nNext\nBuild.Major = Build.Major + 1\n"
       "Action.Echo Files(0) & files(1) & Files.Count & Build.Major & CVVars.Files"}};
  for (int i = 0; i < 2; ++i)
    EXPECT_EQ(Before(cases[i].language, cases[i].text), "/a/1\n/a/2\n/a/3\n/a/1/a/23" + std::to_string(6 + i) + "hidden\nok");
  EXPECT_NE(Before("VBScript", "Files = 1").find("Line: 2"), std::string::npos);
}

TEST_F(TScriptsTest, ReportErrorsWithTheirPlace) {
  SetGlobal("JavaScript", "function helper(x) {\n\n  return x.y.z;\n}");
  SetGlobal("VBScript", "Function Helper(x)\nHelper = CInt(x)\nEnd Function");
  WriteAll(Folder / "my-lib.js", "function included(x) {\n  return missing + x; }");
  const std::string include = "//USEUNIT " + (Folder / "my-lib.js") + " trailing text\n";
  struct {
    std::string language, text, error;
  } cases[] = {
      {"JavaScript", "Action.Echo(1);\nfoo.bar();",
       "1\n|JavaScript runtime error\r\nReferenceError: Can't find variable: foo|Line: 3\r\nChar : 4"},
      {"JavaScript", "Action.Echo(1);\nif (", "|JavaScript compilation error\r\nSyntaxError: Unexpected token '}'|Line: 4"},
      {"JavaScript", "helper({});",
       "|JavaScript runtime error\r\nTypeError: undefined is not an object (evaluating 'x.y.z')|In Project Global Script, Line: 3\r\nChar "
       ": 13"},
      {"JavaScript", include + "included(1);",
       "|JavaScript runtime error\r\nReferenceError: Can't find variable: missing|In " + (Folder / "my-lib.js") + ", Line: 2\r\nChar : 17"},
      {"JavaScript", "//USEUNIT \"none.js\"", "|Unabled to load file : none.js|"},
      {"JavaScript", "StrToDate('x')", "|EConvertError\r\n'x' is not a valid date and time|Line: 2\r\nChar : 10"},
      {"JavaScript", "Action.Sleep('x')", "|JavaScript runtime error\r\nType mismatch|Line: 2\r\nChar : 13"},
      {"VBScript", "Action.Echo 1\nx = 1 / 0", "1\n|VBScript runtime error\r\nDivision by zero|Line: 3\r\nChar : 1"},
      {"VBScript", "x = Helper(\"x\")",
       "|VBScript runtime error\r\nType mismatch: '[string: \"x\"]'|In Project Global Script, Line: 2\r\nChar : 1"},
      {"Cobol", "x", "Error loading Script Engine : No script engine registered for language : Cobol"}};
  for (auto& c : cases) {
    const auto parts = Text::Split(c.error, '|');
    std::string log = parts.size() < 3 ? "! " + c.error + "\n" : parts[0] + "! Error Executing script : BeforeAction\n! " + parts[1] + "\n";
    if (parts.size() == 3 && !parts[2].empty()) log += "! " + parts[2] + "\n";
    EXPECT_EQ(Before(c.language, c.text), log + "! Error in BeforeScript : " + c.language + ", This Action did not execute.\nfailed")
        << c.text;
  }
}

TEST_F(TScriptsTest, EndWhenTheRunIsStoppedOrTheActionTerminated) {
  struct {
    const char *event, *language, *text;
  } cases[] = {{"BeforeAction", "JavaScript", "while (true) try { Sleep(60000); } catch (e) {}"},
               {"Condition", "JavaScript", "(function () { while (true); })()"},
               {"AfterAction", "VBScript", "On Error Resume Next\nDo\nSleep 60000\nLoop"},
               {"AfterAction", "VBScript", "RunProcess \"sleep\", \"60\", True, True, \"\""}};
  for (auto& c : cases) {
    for (bool terminate : {false, true}) {
      if (terminate && Text::Same(c.event, "Condition")) continue;  // its action does not run yet
      Open("action.group");
      Set(c.event, c.language, c.text);
      std::string log = RunAgain([&](TProjectRunner& runner) {
        while (!ActionScripts()->IsRunning(*Action())) runner.Pump(1);
        terminate ? runner.TerminateAction() : runner.Stop();
        EXPECT_TRUE(runner.WaitForCompletion(10000)) << c.text;
      });
      EXPECT_NE(log.find("failed"), log.npos) << log;
    }
  }
}

TEST_F(TScriptsTest, SteerTheirAction) {
  struct {
    const char *event, *language, *text, *log;
  } cases[] = {
      {"Condition", "JavaScript", "Count == 4 && CVVars.Title == 'abc'", "Condition evaluated to True\nok"},
      {"Condition", "JavaScript", "undeclared = 1; typeof undeclared == 'undefined'",
       "Action Skipped because Condition evaluated to False\nok"},
      {"Condition", "JavaScript", "typeof undeclared == 'undefined'", "Condition evaluated to True\nok"},
      {"Condition", "VBScript", "Count = 5", "Action Skipped because Condition evaluated to False\nok"},
      {"Condition", "VBScript", "Count / 0",
       "! Error In Execute Condition (VBScript) a : Error In Expression:\r\nVBScript runtime error\r\nDivision by zero\r\nCharacter: "
       "1\nfailed"},
      {"Condition", "JavaScript", "Count ==",
       "! Error In Execute Condition (JavaScript) a : Error In Expression:\r\nJavaScript compilation error\r\nSyntaxError: Unexpected end "
       "of script\nfailed"},
      {"Condition", "JavaScript", "'perhaps'",
       "! Error In Execute Condition (JavaScript) a : 'perhaps' is not a valid boolean value\nfailed"},
      {"AfterAction", "JavaScript", "Continue = !actionresult;", "failed"},
      {"AfterAction", "JavaScript", "var Continue = false; Continue_ = false;", "ok"},
      {"AfterAction", "VBScript", "Continue = Not ActionResult", "failed"},
      {"AfterAction", "VBScript", "Continue = \"perhaps\"",
       "! Error Executing script : AfterAction\n! 'perhaps' is not a valid boolean "
       "value\n------------------------------------------------------\n"
       "! Error in AfterScript : VBScript\nThis Action did execute successfully however an error occurred in the AfterAction script.\n"
       "------------------------------------------------------\nfailed"}};
  for (auto& c : cases) {
    Set(c.event, c.language, c.text);
    Instance->ResetVariables();
    const std::string log = RunAgain();
    EXPECT_TRUE(log.ends_with("\n" + std::string(c.log))) << c.text << "\n" << log;
    Set(c.event, c.language, "");
  }
}

TEST_F(TScriptsTest, BeginAnewEachTime) {
  SetGlobal("JavaScript", "var seen; function see() { seen = (seen || 0) + 1; return seen; }");
  SetGlobal("VBScript", "Dim seen\nFunction See()\nseen = seen + 1\nSee = seen\nEnd Function");
  struct {
    const char *language, *text, *log;
  } cases[] = {
      {"JavaScript", "stray = typeof stray; this.other = typeof other; Action.Echo(see() + stray + other);", "1undefinedundefined\nok"},
      {"JavaScript", "Action.Echo(typeof Math.floor); Math = 5;", "function\nok"},
      {"VBScript", "stray = stray + 1\nAction.Echo See() & stray", "11\nok"}};
  for (int pass = 0; pass < 3; ++pass) {
    for (auto& c : cases) EXPECT_EQ(Before(c.language, c.text), c.log) << pass << c.text;
  }
}

TEST_F(TScriptsTest, RunInsideEachOther) {
  Set("OnStatusMessage", "JavaScript",
      "Action.Echo('inner'); StatusMessage.MessageText = StatusMessage.Lines(0) + '!'; StatusMessage.StatusTag = stWarning;");
  EXPECT_EQ(Before("JavaScript", "Action.Echo('one'); Action.Echo('two');"), "inner\n? one!\ninner\n? two!\nok");
  EXPECT_EQ(Before("VBScript", "Action.Echo \"one\""), "inner\n? one!\nok");
}

TEST_F(TScriptsTest, RunSideBySide) {
  std::string text = "action.group.parallel\n";
  for (int i = 0; i < 8; ++i) text += "  action.group description=b" + std::to_string(i) + "\n";
  Open(text);
  const auto branches = Action()->ChildActions();
  for (size_t i = 0; i < branches.size(); ++i) {
    auto script = branches[i]->AddScript("BeforeAction");
    const std::string mark = std::to_string(i);
    script->SetScriptLanguage(i % 2 ? "VBScript" : "JavaScript");
    script->SetScript(i % 2 ? "For i = 1 To 2000\nn = n + Len(Action.Description)\nNext\nAction.Echo \"" + mark + ":\" & n"
                            : "for (var i = 0, n = 0; i < 2000; i++) n += Action.Description.length; Action.Echo('" + mark + ":' + n);");
  }
  const std::string log = RunAgain();
  for (size_t i = 0; i < branches.size(); ++i) EXPECT_NE(log.find("\n" + std::to_string(i) + ":4000\n"), log.npos) << log;
  EXPECT_TRUE(log.ends_with("ok"));
}

TEST_F(TScriptsTest, LetGoOfWhatTheyHeld) {
  for (const char* language : {"JavaScript", "VBScript"}) {
    const std::weak_ptr<TMwAction> action = Action();
    const bool isJS = Text::Same(language, "JavaScript");
    EXPECT_EQ(Before(language, isJS ? "keep = Action; d = new ActiveXObject('Scripting.Dictionary'); d.Add('a', {action: Action, d: d});"
                                    : "Set keep = Action\nSet d = CreateObject(\"Scripting.Dictionary\")\nd.Add \"a\", Action"),
              "ok");
    Open("action.group description=a");
    EXPECT_TRUE(action.expired()) << language;
  }
}

}  // namespace
}  // namespace Brantex
