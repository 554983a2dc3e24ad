#include "Core/Actions/Root.h"
#include "Core/Actions/TestProjectRun.h"
#include "Core/Project/GlobalScript.h"

namespace Brantex {
namespace {

// Runs projects of one action, named "a", that has scripts.
struct TScriptsTest : Test::TProjectRunTest {
  TScriptsTest() {
    Open("variable name=Count defaultvalue=4 variabletype=btInteger\nvariable name=Title defaultvalue=abc variabletype=btString\naction.group description=a");
  }
  PAction Action() { return Instance->GetProject()->GetActionLists()->GetStartActionList()->GetRootAction()->GetChildAction(0); }
  void Set(const std::string& event, const std::string& language, const std::string& text) {
    Action()->AddScript(event)->SetScript(text);
    Action()->AddScript(event)->SetScriptLanguage(language);
  }
  void SetGlobal(const std::string& language, const std::string& text) { Instance->GetProject()->GetProjectGlobalScript(language)->SetScript(text); }
  // The log of a run with this script before the action, without the action's start.
  std::string Before(const std::string& language, const std::string& text) {
    Set("BeforeAction", language, text);
    Instance->ResetVariables();
    return RunAgain().substr(4);
  }
};

TEST_F(TScriptsTest, ReachTheirSurroundings) {
  struct { const char *language, *text, *log; } cases[] = {
      {"JavaScript", "Action.Echo(Count + 1); count = Count + 2; Action.Echo(CVVariables.COUNT + title);", "5\n6abc\nok"},
      {"VBScript", "Action.Echo Count + 1\nCount = Count + 2\nAction.Echo CVVariables.COUNT & title", "5\n6abc\nok"},
      {"JavaScript", "function f() { return 1 }; var Count = 7; Action.Echo(f() + Count); Action.Echo(CVVars.Count);", "8\n4\nok"},
      {"JavaScript", "Action.Echo(typeof nothing + typeof CVVars.nothing + typeof Date);", "undefinedundefinedfunction\nok"},
      {"JavaScript", "var l = TStringList.Create(); l.Add('b=1'); l.Add('c'); l[1] = 'd'; Action.Echo(l(0) + l.Count + l.strings(1) + l.Values('b') + l.Values['b']); "
                     "for (var x of l) Action.Echo(x); for (var e = new Enumerator(l); !e.atEnd(); e.moveNext()) Action.Echo(e.item());", "b=12d11\nb=1\nd\nb=1\nd\nok"},
      {"VBScript", "Set l = TStringList.Create\nl.Add \"b=1\"\nl.Add \"c\"\nl(1) = \"d\"\nAction.Echo l(0) & l.Count & l.Strings(1) & l.Values(\"b\")\n"
                   "For Each x In l\nAction.Echo x\nNext", "b=12d1\nb=1\nd\nok"},
      {"JavaScript", "var d = new ActiveXObject('Scripting.Dictionary'); d.Add('a', {n: 5}); Action.Echo(d.Item('a').n + d.Count);", "6\nok"}};
  for (auto& c : cases) EXPECT_EQ(Before(c.language, c.text), c.log) << c.text;
}

TEST_F(TScriptsTest, ReportErrorsWithTheirPlace) {
  SetGlobal("JavaScript", "function helper(x) {\n\n  return x.y.z;\n}");
  SetGlobal("VBScript", "Function Helper(x)\nHelper = CInt(x)\nEnd Function");
  WriteAll(Folder / "my-lib.js", "function included(x) {\n  return missing + x; }");
  const std::string include = "//USEUNIT " + (Folder / "my-lib.js") + " trailing text\n";
  struct { std::string language, text, error; } cases[] = {
      {"JavaScript", "Action.Echo(1);\nfoo.bar();", "1\n|JavaScript runtime error\r\nReferenceError: Can't find variable: foo|Line: 3\r\nChar : 4"},
      {"JavaScript", "Action.Echo(1);\nif (", "|JavaScript compilation error\r\nSyntaxError: Unexpected token '}'|Line: 4"},
      {"JavaScript", "helper({});", "|JavaScript runtime error\r\nTypeError: undefined is not an object (evaluating 'x.y.z')|In Project Global Script, Line: 3\r\nChar : 13"},
      {"JavaScript", include + "included(1);", "|JavaScript runtime error\r\nReferenceError: Can't find variable: missing|In " + (Folder / "my-lib.js") + ", Line: 2\r\nChar : 17"},
      {"JavaScript", "//USEUNIT \"none.js\"", "|Unabled to load file : none.js|"},
      {"JavaScript", "StrToDate('x')", "|EConvertError\r\n'x' is not a valid date and time|Line: 2\r\nChar : 10"},
      {"JavaScript", "Action.Sleep('x')", "|JavaScript runtime error\r\nType mismatch|Line: 2\r\nChar : 13"},
      {"VBScript", "Action.Echo 1\nx = 1 / 0", "1\n|VBScript runtime error\r\nDivision by zero|Line: 3\r\nChar : 1"},
      {"VBScript", "x = Helper(\"x\")", "|VBScript runtime error\r\nType mismatch: '[string: \"x\"]'|In Project Global Script, Line: 2\r\nChar : 1"},
      {"Cobol", "x", "Error loading Script Engine : No script engine registered for language : Cobol"}};
  for (auto& c : cases) {
    const auto parts = Text::Split(c.error, '|');
    std::string log = parts.size() < 3 ? "! " + c.error + "\n" : parts[0] + "! Error Executing script : BeforeAction\n! " + parts[1] + "\n";
    if (parts.size() == 3 && !parts[2].empty()) log += "! " + parts[2] + "\n";
    EXPECT_EQ(Before(c.language, c.text), log + "! Error in BeforeScript : " + c.language + ", This Action did not execute.\nfailed") << c.text;
  }
}

}  // namespace
}  // namespace Brantex
