#include "Core/Scripting/VBScript/VBScript.h"

#include "Platform/Strings.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

// A host's own names: a variable that holds a text, a function, and whatever the script writes to them.
class TNames : public TObject, public IDispatch {
 public:
  int GetIDOfName(std::string_view name) override { return Text::Same(name, "ProjectVar") ? 1 : Text::Same(name, "Twice") ? 2 : -1; }
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override {
    if (id == 2) return TVariant(arguments.at(0).ToInt() * 2);
    if (kind == TInvokeKind::Put) Value = arguments.back();
    return Value;
  }
  TVariant Value = "from host";
};

// The text that the function Main of the script returns; an error reads "number line:column description".
std::string ResultOf(const std::string& text, const std::shared_ptr<TNames>& names = New<TNames>()) {
  try {
    TVBScript script;
    script.AddItem("Names", names, true);
    script.Compile({{"unit", text}});
    script.Run();
    std::vector<TVariant> none;
    return script.Call("Main", none).ToText();
  } catch (const EScriptError& e) {
    return std::to_string(e.Number) + " " + std::to_string(e.Line) + ":" + std::to_string(e.Column) + " " + e.Message();
  }
}

TEST(VBScript, Calculates) {
  TVBScript script;
  struct { const char* expression; const char* value; } cases[] = {
      {"1 + 2 * 3 ^ 2", "19"}, {"-2 ^ 2", "-4"}, {"7 \\ 2 & 7 Mod 4", "33"}, {"-7 Mod 3", "-1"}, {"2 ^ -1", "0.5"}, {"10 / 4", "2.5"},
      {"\"5\" + 3", "8"}, {"\"5\" + \"3\"", "53"}, {"\"5\" & 3", "53"}, {"TypeName(\"5\" * 2)", "Double"},
      {"TypeName(32767)", "Integer"}, {"TypeName(32767 + 1)", "Long"}, {"TypeName(2147483647 + 1)", "Double"}, {"2147483647 + 1", "2147483648"},
      {"TypeName(1 + True)", "Integer"}, {"1 + True", "0"}, {"TypeName(CByte(200) + CByte(100))", "Integer"}, {"TypeName(Empty + 1)", "Integer"},
      {"&HFFFF", "-1"}, {"&HFFFF&", "65535"}, {"&O17", "15"}, {"1.5e3", "1500"}, {".5", "0.5"},
      {"TypeName(Null + 1)", "Null"}, {"TypeName(Null = Null)", "Null"}, {"Null & \"x\"", "x"}, {"TypeName(Null And True)", "Null"},
      {"Null And False", "False"}, {"Null Or True", "True"}, {"5 And 3", "1"}, {"5 Or 2", "7"}, {"6 Xor 3", "5"}, {"Not 5", "-6"}, {"Not True", "False"},
      {"Not 1 = 2", "True"}, {"True Eqv False", "False"}, {"False Imp False", "True"}, {"1 < 2 And 2 >= 2 And 3 <> 4", "True"},
      {"\"abc\" < \"abd\"", "True"}, {"\"a\" = \"A\"", "False"}, {"\"10\" = 10", "True"}, {"CStr(10) = CInt(10)", "False"}, {"CStr(\"10\") > 9", "True"},
      {"Empty = \"\" And Empty = 0", "True"}, {"CInt(2.5) & CInt(3.5) & CLng(\"-1.5\")", "24-2"}, {"Int(-1.5) & Fix(-1.5)", "-2-1"},
      {"#2014-03-01# + 1", "2014-03-02"}, {"#3/1/2014 6:00 PM# - #3/1/2014#", "0.75"}, {"TypeName(#2014-03-01# - 1)", "Date"},
      {"Nothing Is Nothing", "True"}, {"[Left](\"ab\", 1)", "a"}, {"1 + _\r\n 2", "3"}, {"1.0 & \"|\" & 1E20", "1|1E20"}};
  for (auto& c : cases) EXPECT_EQ(script.Evaluate(c.expression).ToText(), c.value) << c.expression;
}

TEST(VBScript, HasItsFunctions) {
  TVBScript script;
  struct { const char* expression; const char* value; } cases[] = {
      {"Left(\"héllo\", 2) & Right(\"héllo\", 3) & Mid(\"héllo\", 2, 1) & Mid(\"abc\", 9)", "hélloé"}, {"Len(\"a😀b\")", "4"},
      {"InStr(\"Hello\", \"l\") & InStr(4, \"Hello\", \"l\") & InStr(1, \"HELLO\", \"l\", 1) & InStr(\"é-x\", \"x\")", "3433"},
      {"InStrRev(\"a.b.c\", \".\") & InStrRev(\"a.b.c\", \".\", 3) & InStrRev(\"abc\", \"x\")", "420"},
      {"Replace(\"aXbxc\", \"x\", \"-\") & Replace(\"aXbxc\", \"x\", \"-\", 1, -1, vbTextCompare) & Replace(\"aaa\", \"a\", \"b\", 2, 1)", "aXb-ca-b-cba"},
      {"Join(Split(\"a,b,,c\", \",\"), \"|\") & UBound(Split(\"\", \",\")) & Join(Split(\"a b c\", \" \", 2), \"|\")", "a|b||c-1a|b c"},
      {"Join(Filter(Array(\"ab\", \"cd\", \"Ax\"), \"a\", True, 1), \"|\")", "ab|Ax"}, {"LCase(\"ÄB\") & UCase(\"äb\")", "äbÄB"},
      {"\"[\" & Trim(\"  a \") & LTrim(\"  a \") & RTrim(\"  a \") & \"]\"", "[aa   a]"}, {"String(3, \"ab\") & Space(2) & StrReverse(\"abc\") & String(2, 65)", "aaa  cbaAA"},
      {"Asc(\"€\") & Chr(65) & Chr(128) & AscW(\"€\") & ChrW(228)", "128A€8364ä"}, {"StrComp(\"a\", \"B\", 1) & StrComp(\"a\", \"B\")", "-11"},
      {"Hex(255) & Hex(-1) & Oct(8) & Hex(70000)", "FFFFFF1011170"}, {"Round(2.5) & Round(-1.25, 1) & Abs(-3) & Sgn(-2) & Sqr(9)", "2-1.23-13"},
      {"FormatNumber(1234567.891) & FormatNumber(-0.5, 0) & FormatNumber(2.5, 0) & FormatNumber(.5, 2, False)", "1,234,567.89-13.50"},
      {"FormatPercent(0.256, 1) & FormatCurrency(-3)", "25.6%($3.00)"}, {"IsNumeric(\"1,234.5\") & IsNumeric(\"1x\") & IsNumeric(Empty) & IsNumeric(\"&HFF\")", "TrueFalseTrueTrue"},
      {"CDbl(\"1,234.5\") & CLng(\"&HFF\")", "1234.5255"}, {"TypeName(Array(1)) & VarType(Array()) & VarType(\"\") & TypeName(Nothing)", "Variant()82048Nothing"},
      {"DateAdd(\"m\", 1, #2016-01-31#) & DateAdd(\"h\", -1, #2016-01-01#)", "2016-02-292015-12-31 23:00:00"},
      {"DateDiff(\"d\", #2016-02-28 23:59#, #2016-03-01#) & DateDiff(\"m\", #2015-12-31#, #2016-01-01#) & DateDiff(\"ww\", #2026-01-03#, #2026-01-04#)", "211"},
      {"DateDiff(\"n\", #10:00:59#, #10:01:00#) & DateDiff(\"s\", #10:01:00#, #10:00:59#)", "1-1"},
      {"DatePart(\"ww\", #2026-01-01#, 2, 2) & DatePart(\"q\", #2026-05-01#) & DatePart(\"y\", #2026-02-01#) & DatePart(\"ww\", #2024-12-30#, 2, 2)", "12321"},
      {"DateSerial(2016, 13, 0) & DateSerial(2016, 3, -1)", "2016-12-312016-02-28"}, {"Year(\"March 5, 2014\") & Month(\"5 Mar 2014\") & Day(#2014-03-05#)", "201435"},
      {"Weekday(#2026-01-05#) & Weekday(#2026-01-05#, vbMonday) & WeekdayName(2) & WeekdayName(1, True, vbMonday) & MonthName(3, True)", "21MondayMonMar"},
      {"TimeSerial(25, 0, 1) & \"|\" & Hour(#1:02:03 PM#) & Minute(#1:02:03 PM#) & Second(#1:02:03 PM#)", "1899-12-31 01:00:01|1323"},
      {"FormatDateTime(#2026-01-05 15:04#, vbLongDate) & FormatDateTime(#2026-01-05 15:04#, vbShortTime)", "Monday, January 5, 202615:04"},
      {"IsDate(\"2014-02-30\") & IsDate(\"12\") & IsDate(\"1/2/2014\") & CDate(\"22/12/2026\")", "FalseFalseTrue2026-12-22"}, {"Eval(\"1 + 2\") & Escape(\"a ü€\") & Unescape(\"a%20%FC%u20AC\")", "3a%20%FC%u20ACa ü€"},
      {"Round(Rnd, 4) & TypeName(Now) & (Timer >= 0) & RGB(1, 2, 3)", "0.7055DateTrue197121"}, {"vbCrLf = vbNewLine And Len(vbNullChar) = 1", "True"}};
  for (auto& c : cases) EXPECT_EQ(script.Evaluate(c.expression).ToText(), c.value) << c.expression;
}

TEST(VBScript, RunsStatements) {
  struct { const char* body; const char* value; } cases[] = {
      {"Dim v, s, k, i, a\nv = 4\nDouble_ v\nDouble_ (v) ' a copy\nCall Double_(v)\ns = v\nFor Each k In Split(\"b,a\", \",\")\ns = s & UCase(k)\nNext\n"
       "For i = 10 To 1 Step -3\ns = s & \",\" & i\nNext\nMain = s", "16BA,10,7,4,1"},
      {"Select Case 9\nCase 1, 2 : Main = \"low\"\nCase 8, 9 : Main = \"high\"\nCase Else Main = \"other\"\nEnd Select", "high"},
      {"Dim a(2, 3) : a(2, 3) = 5 : a(0, 0) = 1 : Main = a(2, 3) & a(0, 0) & IsEmpty(a(1, 1)) & UBound(a) & UBound(a, 2)", "51True23"},
      {"Dim a() : ReDim a(1) : a(1) = \"x\" : ReDim Preserve a(4) : Main = a(1) & UBound(a) : Erase a : Main = Main & IsArray(a)", "x4True"},
      {"ReDim a(1, 1) : a(1, 0) = 7 : a(1, 1) = 8 : ReDim Preserve a(1, 2) : Main = a(1, 0) & a(1, 1) & UBound(a, 2)", "782"},
      {"Dim a, b : a = Array(1, Array(2, 3)) : b = a : b(0) = 9 : b(1)(0) = 8 : Main = a(0) & a(1)(0) & b(0) & b(1)(0)", "1298"},
      {"Dim a : a = Array(1, 2) : Double_ a(1) : Main = a(1)", "4"},
      {"Dim i : Do : i = i + 1 : If i = 3 Then Exit Do\nLoop While i < 9\nDo Until i = 5 : i = i + 1 : Loop : While i < 7 : i = i + 1 : Wend : Main = i", "7"},
      {"Dim i, n : For i = 1 To 3 : For n = 1 To 3 : If n = 2 Then Exit For\nMain = Main & i & n\nNext : Next", "112131"},
      {"If 1 = 2 Then\nMain = 1\nElseIf 1 = 1 Then\nMain = 2\nElse\nMain = 3\nEnd If\nIf False Then Main = 4 Else Main = Main & 5", "25"},
      {"If True Then If False Then Main = 1 Else Main = 2", "2"},
      {"Dim i : For i = 32766 To 32768 : Next : Main = i & TypeName(i)", "32769Long"},
      {"Dim d : For d = 0 To 1 Step 0.25 : Main = Main & d & \" \" : Next", "0 0.25 0.5 0.75 1 "},
      {"Main = Factorial(5) & Twice(4) & ProjectVar : ProjectVar = \"new\" : Main = Main & ProjectVar", "1208from hostnew"},
      {"Main = implicit : implicit = 3 : Main = Main & implicit", "3"},
      {"Const K = 5, T = \"x\" : Main = K & t : Rem gone\nDim [my name] : [my name] = 1 : Main = Main & [my name]", "5x1"},
      {"Dim s : s = \"a\" : s = s & s & \"b\" & s : Main = s", "aaba"},
      {"Randomize : Main = TypeName(Rnd) : Stop", "Single"}};
  const std::string library = "Sub Double_(n)\nn = n * 2\nEnd Sub\nFunction Factorial(ByVal n)\nIf n < 2 Then Factorial = 1 Else Factorial = n * Factorial(n - 1)\nEnd Function\n";
  for (auto& c : cases) EXPECT_EQ(ResultOf(library + "Function Main()\n" + c.body + "\nEnd Function"), c.value) << c.body;
}

TEST(VBScript, HandlesErrorsAndReportsTheirPlace) {
  struct { const char* text; const char* value; } cases[] = {
      {"Function Main\nOn Error Resume Next\nDim i\ni = 1 / 0\nMain = Err.Number & Err.Description & i\nErr.Clear\nMain = Main & Err & Err.Source\nEnd Function", "11Division by zero0"},
      {"Function Main\nOn Error Resume Next\nBad\nMain = Main & Err.Number\nOn Error GoTo 0\nMain = Main & Err.Number\nEnd Function\nSub Bad\nErr.Raise 1234, \"me\", \"text\"\nEnd Sub", "12340"},
      {"Function Main\nOn Error Resume Next\nIf 1 / 0 Then\nMain = \"entered\"\nEnd If\nFor i = 1 To 1 / 0\nMain = \"looped\"\nNext\nEnd Function", "entered"},
      {"Function Main\n  Dim a(2) : a(3) = 1\nEnd Function", "9 2:14 Subscript out of range: 'a'"},
      {"Function Main\n\n\tx = CInt(\"ab\")\nEnd Function", "13 3:2 Type mismatch: '[string: \"ab\"]'"},
      {"Function Main\nSet x = 5\nEnd Function", "424 2:1 Object required"},
      {"Function Main\nIf False Then\nElseIf 1 / 0 Then\nEnd If\nEnd Function", "11 3:8 Division by zero"},
      {"Function Main\nDo\nLoop Until 1 / 0\nEnd Function", "11 3:12 Division by zero"},
      {"Function Main\nx.Foo\nEnd Function", "424 2:1 Object required: 'x'"},
      {"Function Main\nNoSuchSub 1\nEnd Function", "13 2:1 Type mismatch: 'NoSuchSub'"},
      {"Option Explicit\nFunction Main\nDim y\ny = x\nEnd Function", "500 4:1 Variable is undefined: 'x'"},
      {"Function Main\nMain = 40000 * \"x\" \nEnd Function", "13 2:1 Type mismatch: '[string: \"x\"]'"},
      {"Function Main\nMain = CInt(40000)\nEnd Function", "6 2:1 Overflow"},
      {"Function Main\nMain\nEnd Function", "28 2:1 Out of stack space"},
      {"Function Main\nDim a(1), k\nFor Each k In Array(1)\nReDim a(2)\nNext\nEnd Function", "10 4:1 This array is fixed or temporarily locked: 'a'"},
      {"Function Main\nx = (1\nEnd Function", "1006 2:7 Expected ')'"}, {"Dim s : s = \"é\" + +* 2", "1023 1:20 Expected expression"},
      {"x = \"abc", "1033 1:5 Unterminated string constant"}, {"If x Then\ny", "1014 2:2 Expected 'End'"}, {"Dim a, A", "1041 1:8 Name redefined"},
      {"Exit For", "1039 1:6 Invalid 'exit' statement"}, {"Foo(1, 2)", "1044 1:10 Cannot use parentheses when calling a Sub"}, {"x = 1 2", "1025 1:7 Expected end of statement"}};
  for (auto& c : cases) EXPECT_EQ(ResultOf(c.text), c.value) << c.text;
}

TEST(VBScript, HasClasses) {
  EXPECT_EQ(ResultOf(R"(
Dim log
Class Account
  Private total, items()
  Public Owner
  Private Sub Class_Initialize
    total = 0
    ReDim items(9)
  End Sub
  Private Sub Class_Terminate
    log = log & "closed " & Owner
  End Sub
  Public Sub Pay(amount)
    total = total + amount
    Check
  End Sub
  Private Sub Check
    If total > 100 Then Err.Raise 9, "Account", "too much"
  End Sub
  Public Property Get Balance
    Balance = total
  End Property
  Public Property Let Balance(value)
    total = value
  End Property
  Public Default Property Get Item(i)
    Item = items(i)
  End Property
  Public Property Let Item(i, value)
    items(i) = value
  End Property
  Public Property Set Friend_(other)
    Owner = other.Owner & "'s friend"
  End Property
  Public Function Self
    Set Self = Me
  End Function
End Class

Function Main
  Dim a, b
  Set a = New Account
  a.Owner = "Ann"
  a.Pay 30
  a.Balance = a.Balance * 2
  a(3) = "three"
  a.Item(4) = "four"
  Main = a.Balance & a(3) & a.Item(4) & TypeName(a)
  Set b = New Account
  Set b.Friend_ = a
  With b.Self
    .Pay 7
    Main = Main & .Balance & .Owner
  End With
  On Error Resume Next
  a.Pay 100
  Main = Main & "|" & Err.Source & Err.Description & Err.Number
  Err.Clear
  a.Check
  Main = Main & "|" & Err.Number
  Set b = Nothing
  Set a = Nothing
  Main = Main & "|" & log
End Function)"),
            "60threefourAccount7Ann's friend|Accounttoo much9|438|closed Ann's friendclosed Ann");
}

TEST(VBScript, FreesLongChainsAndCirclesOfObjects) {
  EXPECT_EQ(ResultOf(R"(
Class Node
  Public NextNode
End Class
Function Main
  Dim first, n, i
  Set first = Nothing
  For i = 1 To 50000
    Set n = New Node
    Set n.NextNode = first
    Set first = n
  Next
  Set first = Nothing
  Set n = New Node
  Set n.NextNode = n
  Main = i
End Function)"),
            "50001");
}

TEST(VBScript, JoinsSourcesAndPassesArgumentsByReference) {
  TVBScript script;
  script.AddItem("Host", New<TNames>());
  script.Compile({{"event", "Sub Event_(a, ByVal b)\na = a + Helper(b)\nb = 0\nEnd Sub", 10}, {"library", "started = started + 1\nFunction Helper(n)\nHelper = n * 2 / shared\nEnd Function\nshared = 1", 1}});
  script.Run();
  std::vector<TVariant> arguments{5, 6};
  script.Call("EVENT_", arguments);
  EXPECT_EQ(arguments[0].ToInt(), 17);
  EXPECT_EQ(arguments[1].ToInt(), 6);
  EXPECT_EQ(script.Evaluate("started & Helper(3)").ToText(), "16");
  EXPECT_TRUE(script.HasProcedure("helper"));
  EXPECT_FALSE(script.HasProcedure("shared"));
  script.Evaluate("Eval(\"Helper(1)\")");
  try {
    arguments = {1, "x"};
    script.Call("Event_", arguments);
    FAIL();
  } catch (const EScriptError& e) {
    EXPECT_EQ(e.Unit, "library");
    EXPECT_EQ(e.Line, 3);
  }
}

TEST(VBScript, StopsAtOnce) {
  for (const char* loop : {"Do : Loop", "While True : Wend", "For i = 1 To 2 Step 0 : Next", "On Error Resume Next : Do : x = 1 / 0 : Loop"}) {
    std::stop_source stop;
    TVBScript script(stop.get_token());
    script.Compile({{"", loop}});
    std::jthread stopper([&] {
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
      stop.request_stop();
    });
    EXPECT_THROW(script.Run(), EScriptStopped) << loop;
  }
}

}  // namespace
}  // namespace Brantex
