/*
 * Tests the script engine through its public class alone. Most tests hand a script to RunChecks,
 * where each Check line in the script compares a value with the expected one; many join several
 * results into one text with &, so that one line covers several cases. Others use ResultOf, which
 * compiles, runs and calls Main and turns an error into text, so that results and errors are
 * compared alike. The last tests use the class directly, for arguments by reference, stopping,
 * repeated runs and threads.
 */
#include "Core/Scripting/VBScript/VBScript.h"

#include "Core/Scripting/VBScript/TestSupport.h"

namespace Brantex {
namespace {

using Brantex::Test::RunChecks;

// A host's own names: a variable that holds a text, a function, and whatever the script writes to them.
class TNames : public TObject, public IDispatch {
 public:
  // The ids 1 and 2 are what Invoke gets back later; -1 disowns the name, so that the search for
  // it goes on elsewhere.
  int GetIDOfName(std::string_view name) override { return Text::Same(name, "ProjectVar") ? 1 : Text::Same(name, "Twice") ? 2 : -1; }
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override {
    // Decided by id before the kind is looked at, so Twice calculates however it is asked for.
    if (id == 2) return TVariant(arguments.at(0).ToInt() * 2);
    // The value to be put is the last argument. A get or a call falls through to the return and
    // changes nothing.
    if (kind == TInvokeKind::Put) Value = arguments.back();
    return Value;
  }
  TVariant Value = "from host";
};

// The text that the function Main of the script returns; an error reads "number line:column description".
std::string ResultOf(const std::string& text, const std::shared_ptr<TNames>& names = New<TNames>()) {
  // Everything is inside the try, so an error of compiling, of the code outside procedures or of
  // Main gives the same form of text. A script that should fail in one of the first two steps
  // therefore needs no Main.
  try {
    TVBScript script;
    script.AddItem("Names", names, true);
    script.Compile({{"unit", text}});
    script.Run();
    // Call takes its arguments by reference to write them back, so even an empty list has to be a
    // variable.
    std::vector<TVariant> none;
    // The text is made while the script still exists; its destructor runs only after the return
    // value is complete.
    return script.Call("Main", none).ToText();
  } catch (const EScriptError& e) {
    return std::to_string(e.Number) + " " + std::to_string(e.Line) + ":" + std::to_string(e.Column) + " " + e.Message();
  }
}

TEST(VBScript, Calculates) {
  RunChecks(R"(
    Check 1 + 2 * 3 ^ 2, 19
    Check -2 ^ 2, 4
    Check 2 ^ -1, 0.5
    Check 7 \ 2 & 7 Mod 4 & -7 Mod 3, "33-1"
    Check 10 / 4, 2.5
    Check "5" + 3, 8
    Check "5" + "3", "53"
    Check &HFFFF & &HFFFF& & &O17, "-16553515"
    Check 1.5e3 & .5 & 1.0, "15000.51"
    Check 1e20 & " " & CStr(-0.00000015) & " " & 0.0001 & " " & 1e100, "1E+20 -1.5E-07 0.0001 1E+100"
    Check 5 And 3, 1
    Check (5 Or 2) & (6 Xor 3) & (Not 5), "75-6"
    Check 1 < 2 And 2 >= 2 And 3 <> 4 And Not 1 = 2, True
    Check (True Eqv False) & (False Imp False), "FalseTrue"
    Check CInt(2.5) & CInt(3.5) & CLng("-1.5"), "24-2"
    Check Int(-1.5) & Fix(-1.5), "-2-1"
    Check #2014-03-01# + 1, "2014-03-02"
    Check #3/1/2014 6:00 PM# - #3/1/2014#, 0.75
  )");
}

TEST(VBScript, GivesWhatScriptsFromElsewhereExpect) {
  // The literal is parted before the digit 2 because a \x escape takes every hex digit that
  // follows: \x82 and 2 together would be one escape. The bytes are a no-break space and an en
  // space, which have to count as blanks. For Each goes through a(1, 2) with the first index
  // changing fastest, so (1, 0), (0, 1), (1, 2) give "xyz". Minute(2.02083) is 30 because 0.02083
  // days are 1799.7 seconds, rounded to 1800.
  RunChecks(
      "total = 1\n\xC2\xA0total =\xE2\x80\x82"
      "2\nCheck total, 2\n" +
      std::string(R"(
    On Error Resume Next
    x = CInt("a") : Err = 0
    If Err Then Check "still failed", ""
    On Error Goto 0
    Dim a(1, 2), text : a(1, 0) = "x" : a(0, 1) = "y" : a(1, 2) = "z"
    For Each v In a : text = text & v : Next
    Check text, "xyz"
    Set list = CreateObject("Scripting.Dictionary") : list("k") = 1
    For Each key In list : Next
    Check IsEmpty(key), True
    Check CSng(0.1) = 0.1, True
    Check Minute(2.02083), 30
    Check IsNumeric(Err), True
    Check IsNumeric(list), False
    Class Point : Public X : End Class
    Set p = New Point : p.X() = 3
    Check p.X, 3
    Check 1e-99999 & (&h01or&h02) & CBool("#TRUE#") & CByte(True), "03True255"
  )"));
}

TEST(VBScript, RunsTextThatItGetsWhileItRuns) {
  // In Inner(2), Execute works on the locals: own becomes 7 and made 14, then 15. ExecuteGlobal
  // sets the global seen to 9. The inner brackets in Twice((seen)) pass a copy, so n stays 9 while
  // Twice raises seen to 10, and the result is 18; by reference it would be 20. The second Dim of
  // seen keeps its value, so Twice(4) & seen gives "44" and "10".
  RunChecks(R"(
    ExecuteGlobal "Const limit = 3" & vbLf & "Dim seen : seen = 1" & vbLf & "Function Twice(n) : seen = seen + 1 : Twice = n * 2 : End Function"
    Check Twice(limit) & seen, "62"
    Function Inner(n)
      Dim own : own = 5
      Execute "own = own + n : made = own * 2 : With New RegExp : .Pattern = ""x"" : End With"
      Execute "ExecuteGlobal ""seen = 9"" : made = made + 1"
      Inner = own & " " & made & " " & Twice((seen))
    End Function
    Check Inner(2), "7 15 18"
    Check IsEmpty(made), True
    ExecuteGlobal "Dim seen : Function Twice(n) : Twice = n & n : End Function"
    Check Twice(4) & seen, "4410"
    Set double = GetRef("twice")
    Check double("a"), "aa"
    part = (Split("a,b", ","))(1) : Check part, "b"
    Me.seen = 4
    Check Me.seen & Me.Twice(1), "411"
    On Error Resume Next
    Execute "x = "
    Check Err.Number, 1023
    Err.Clear : Set none = GetRef("nobody")
    Check Err.Number, 5
    Err.Clear : Err.Raise &h8007000E&, , , "a.chm", 7
    Check Err.Number & Err.HelpFile & Err.HelpContext, "7a.chm7"
  )");
}

// What a text has declared ends with the run: the next one finds the program as it was compiled.
TEST(VBScript, ForgetsWhatItExecuted) {
  TVBScript script;
  script.Compile(
      {{"unit",
        "Function Main()\nMain = known & TypeName(unknown)\nExecuteGlobal \"Const unknown = 5\"\nMain = Main & unknown\nEnd Function\nConst known = 1"}});
  // TypeName(unknown) shows what is left over: if the constant from ExecuteGlobal outlived Reset,
  // the second pass would no longer give Empty there.
  for (int i = 0; i < 3; ++i) {
    std::vector<TVariant> none;
    // Needed in each pass, as Reset goes back to the state after Compile, in which nothing has
    // run.
    script.Run();
    EXPECT_EQ(script.Call("Main", none).ToText(), "1Empty5");
    script.Reset();
  }
}

TEST(VBScript, GivesResultsTheirTypes) {
  // A result that does not fit its type moves to a wider one: 32767 + 1 is a Long, 2147483647 + 1
  // a Double, and the bytes 200 and 100 add up to an Integer. True counts as -1, so 1 + True is 0.
  // Null spreads through arithmetic and comparison, but And with False and Or with True are
  // decided without it.
  RunChecks(R"(
    Check TypeName(32767) & TypeName(32767 + 1) & TypeName(2147483647 + 1), "IntegerLongDouble"
    Check 2147483647 + 1, 2147483648
    Check TypeName(1 + True) & (1 + True), "Integer0"
    Check TypeName(CByte(200) + CByte(100)) & TypeName(Empty + 1) & TypeName("5" * 2), "IntegerIntegerDouble"
    Check TypeName(#2014-03-01# - 1) & TypeName(Date - Date), "DateDouble"
    Check TypeName(Null + 1) & TypeName(Null = Null) & TypeName(Null And True), "NullNullNull"
    Check Null & "x", "x"
    Check (Null And False) & (Null Or True), "FalseTrue"
  )");
}

TEST(VBScript, ComparesTextsAndNumbers) {
  // The outcome depends on whether an operand is written as a literal or comes from a variable, so
  // the same values 10 and "10" are equal in one line and unequal in the next. In the last case
  // "abc" cannot become a number: the error arises while the arguments are evaluated, so that
  // Check is never called and the next one finds 13.
  RunChecks(R"(
    Check "abc" < "abd" And "a" <> "A", True
    Check Empty = "" And Empty = 0, True
    number = 10 : text = "10"
    Check text = 10 And number = "10", True ' a literal is converted
    Check number = text, False              ' else a number is less than any text
    Check number < text, True
    Check Nothing Is Nothing, True
    Check "10" > 9 And "1e3" = 1000 And 9 < "10", True ' where both stand in the script, the number decides
    On Error Resume Next
    Check "abc" = 5, "not reached"
    Check Err.Number, 13
  )");
}

TEST(VBScript, HasFunctionsForTexts) {
  // Lengths and positions count UTF-16 units, so the face in "a😀b" takes two and Len is 4. The B
  // functions count bytes, two to a unit: LeftB("abc", 4) is "ab", and InStrB finds "b" at byte 3.
  // FormatNumber rounds a half away from zero, 2.5 to 3, unlike CInt and Round. Splitting an empty
  // text gives an array without elements, whose UBound is -1.
  RunChecks(R"(
    Check Left("héllo", 2) & "|" & Right("héllo", 4) & "|" & Mid("héllo", 2, 1) & "|" & Mid("abc", 9), "hé|éllo|é|"
    Check Len("a😀b"), 4
    Check LeftB("abc", 4) & RightB("abc", 2) & MidB("abc", 3, 2) & MidB("abc", 5), "abcbc"
    Check AscB("é") & AscB(MidB("é", 2, 1)) & ChrB(65) & InStrB("abc", "b") & InStrB(4, "abcb", "b"), "2330A37"
    Check InStr("Hello", "l") & InStr(4, "Hello", "l") & InStr(1, "HELLO", "l", 1) & InStr("é-x", "x"), 3433
    Check InStrRev("a.b.c", ".") & InStrRev("a.b.c", ".", 3) & InStrRev("abc", "x"), 420
    Check InStrRev("/usr/a.csv", "\") & InStrRev("C:\in/a", "\") & InStrRev("in/a", "\") & Join(Split("/usr/a", "\"), "|"), "530|usr|a"
    Check UBound(Split("a" & vbLf & "b", vbCrLf)) & UBound(Split("a" & vbLf & "b" & vbCrLf, vbCrLf)), "11"
    Check Replace("aXbxc", "x", "-"), "aXb-c"
    Check Replace("aXbxc", "x", "-", 1, -1, vbTextCompare), "a-b-c"
    Check Replace("aaa", "a", "b", 2, 1), "ba"
    Check Join(Split("a,b,,c", ","), "|"), "a|b||c"
    Check Join(Split("a b c", " ", 2), "|") & UBound(Split("", ",")), "a|b c-1"
    Check Join(Filter(Array("ab", "cd", "Ax"), "a", True, 1), "|"), "ab|Ax"
    Check LCase("ÄB") & UCase("äb"), "äbÄB"
    Check "[" & Trim("  a ") & LTrim("  a ") & RTrim("  a ") & "]", "[aa   a]"
    Check String(3, "ab") & Space(2) & StrReverse("abc") & String(2, 65), "aaa  cbaAA"
    Check Asc("€") & Chr(65) & Chr(128) & AscW("€") & ChrW(228), "128A€8364ä"
    Check StrComp("a", "B", 1) & StrComp("a", "B"), "-11"
    Check Hex(255) & " " & Hex(-1) & " " & Hex(70000) & " " & Oct(8), "FF FFFF 11170 10"
    Check FormatNumber(1234567.891) & " " & FormatNumber(-0.5, 0) & " " & FormatNumber(2.5, 0), "1,234,567.89 -1 3"
    Check FormatCurrency(-3) & FormatNumber(.5, 2, False) & FormatPercent(0.256, 1), "($3.00).5025.6%"
    Check Escape("a ü€") & Unescape("a%20%FC%u20AC"), "a%20%FC%u20ACa ü€"
    Check vbCrLf = vbNewLine And Len(vbNullChar) = 1, True
  )");
}

// Where the last piece was is remembered, as long as nothing has changed the text.
TEST(VBScript, FindsFoldersInAPathThatPartsThemByASlash) {
  // A backslash that is searched for also finds a slash if the text looks like a path. In p the
  // slashes stand at 1, 5, 8 and 13, so "\keep\" is found at 8, and the last separator of mixed is
  // at 13. Its four separators make five parts, with UBound 4. The stored text keeps its own
  // slashes, as d.Keys()(0) shows. The final group holds texts that must be left alone, such as
  // "\n" as a placeholder for a line break.
  RunChecks(R"(
    p = "/usr/in/keep/a.txt" : mixed = "/usr\in/keep/a.txt"
    Check InStr(p, "\keep\") & InStr(1, p, "\KEEP\", 1) & InStrRev(mixed, "\") & UBound(Split(mixed, "\")), "88134"
    Check Replace(p, "\in\", "\out\") & Replace(mixed, "\keep\", "\"), "/usr/out/keep/a.txt/usr\in/a.txt"
    Check (p = "/usr\in\keep\a.txt") & (Mid(p, 8) <> "\keep\a.txt") & StrComp(p, UCase("/usr\in\keep\a.txt"), 1), "TrueFalse0"
    Check UBound(Filter(Array(p, "/usr/in/b"), "\keep\", False)), 0
    Set d = CreateObject("Scripting.Dictionary") : d("/usr\in") = 1
    Check d.Exists("/usr/in") & d.Keys()(0), "True/usr\in"
    Select Case p Case mixed : Check 1, 1 : Case Else : Check 0, 1 : End Select

    d = DateSerial(2027, 1, 31) + TimeSerial(12, 30, 15)  ' a long text of a value
    Check Split(d, "-")(0) & InStr(d, "12:30") & InStrRev(d, ":") & Replace(d, "-", "."), "202712172027.01.31 12:30:15"

    ' no folder is meant
    Check Replace(p, "\", "\\") & Replace(p, " ", "\ ") & Replace("/new/in", "\n", vbLf), p & p & "/new/in"
    Check ("/" = "\") & ("/n" = "\n") & InStr("a/b", "\") & InStr("// a", "\") & InStr("/a" & vbLf & "b/", "\b"), "FalseFalse000"
    Check Replace("/quiet \ x", "\", "-") & InStr("/quiet", "\") & Split("/a\b/c", "\")(1), "/quiet - x0b/c"
  )");
}

TEST(VBScript, GoesThroughLongTexts) {
  // The text mixes characters of one, two, three and four UTF-8 bytes, so byte offsets and script
  // positions drift apart. Change replaces the text through a reference, after which Mid must not
  // use a place found in the old one. With 300 faces of two units each, "ab" stands at 601 and the
  // later faces start at odd positions: a search from 700 finds 701. InStrRev(s, "ab", 601) gives
  // 0 because the match would end at 602, beyond the start.
  RunChecks(R"(
    Function Backwards(text)
      Dim i
      For i = Len(text) To 1 Step -1
        Backwards = Backwards & Mid(text, i, 1)
      Next
    End Function
    Sub Change(text)
      text = Replace(text, "é", "è")
    End Sub
    s = String(600, "é") & "x€" & String(600, "y")
    For i = 1 To Len(s)
      copy = copy & Mid(s, i, 1)
    Next
    Check copy = s And Backwards(Backwards(s)) = s And Backwards(s) = StrReverse(s), True
    Check Mid(s, 601, 3) & Mid(s, 600, 2) & Mid(s, 1, 1) & Mid(s, 1203) & "|" & Len(s), "x€yéxé|1202"
    Change s
    Check Mid(s, 600, 2) & Mid(s, 2, 1), "èxè"
    faces = Replace(String(300, "x"), "x", "😀")
    s = faces & "ab" & Mid(faces, 3)
    Check Mid(s, 599, 4) & Mid(s, 3, 2), "😀ab😀"
    s = s & "é"
    Check Len(s) & Mid(s, 1201), "1201é"
    Check Mid(Replace(s, "😀", "ü"), 300, 2) & Mid(Replace(s, "😀", "ö"), 300, 2), "üaöa"
    Check InStr(2, s, "ab") & InStr(700, s, "😀") & InStr(700, s, "ab") & InStr(1, s, "AB", 1), "6017010601"
    Check InStrRev(s, "ab") & InStrRev(s, "😀", 602) & InStrRev(s, "😀", 2) & InStrRev(s, "ab", 601), "60159910"
    Check Right(s, 1) & Right(s, 3) & InStr(2000, s, "é") & InStrRev(s, "é"), "é😀é01201"
  )");
}

TEST(VBScript, HasFunctionsForDates) {
  // DateAdd keeps to the end of a shorter month: January 31 plus a month is February 29 in 2016.
  // DateDiff counts the boundaries crossed and not the time passed, so 10:00:59 to 10:01:00 is one
  // minute. DateSerial carries over: month 13 with day 0 is the day before January 1, 2017. In
  // "22/12/2026" the 22 cannot be a month, so it is read as the day.
  RunChecks(R"(
    Check DateAdd("m", 1, #2016-01-31#), "2016-02-29"
    Check DateAdd("h", -1, #2016-01-01#), "2015-12-31 23:00:00"
    Check DateDiff("d", #2016-02-28 23:59#, #2016-03-01#) & DateDiff("m", #2015-12-31#, #2016-01-01#), "21"
    Check DateDiff("ww", #2026-01-03#, #2026-01-04#), 1
    Check DateDiff("n", #10:00:59#, #10:01:00#) & DateDiff("s", #10:01:00#, #10:00:59#), "1-1"
    Check DatePart("ww", #2026-01-01#, 2, 2) & DatePart("ww", #2024-12-30#, 2, 2), "11"
    Check DatePart("ww", #2023-01-01#, 2, 2), 52
    Check DatePart("q", #2026-05-01#) & DatePart("y", #2026-02-01#), "232"
    Check DateSerial(2016, 13, 0) & DateSerial(2016, 3, -1), "2016-12-312016-02-28"
    Check Year("March 5, 2014") & Month("5 Mar 2014") & Day(#2014-03-05#), "201435"
    Check Weekday(#2026-01-05#) & Weekday(#2026-01-05#, vbMonday), "21"
    Check WeekdayName(2) & WeekdayName(1, True, vbMonday) & MonthName(3, True), "MondayMonMar"
    Check TimeSerial(25, 0, 1), "1899-12-31 01:00:01"
    Check TimeSerial(1, 2, 3) & " " & CDate(0) & " " & FormatDateTime(#1:02 PM#), "01:02:03 00:00:00 13:02:00"
    Check Hour(#1:02:03 PM#) & Minute(#1:02:03 PM#) & Second(#1:02:03 PM#), "1323"
    Check FormatDateTime(#2026-01-05 15:04#, vbLongDate), "Monday, January 5, 2026"
    Check FormatDateTime(#2026-01-05 15:04#, vbShortTime), "15:04"
    Check IsDate("2014-02-30") & IsDate("12") & IsDate("1/2/2014"), "FalseFalseTrue"
    Check CDate("22/12/2026"), "2026-12-22"
    Check CDate("Feb 2026") & CDate("2/2026") & (CDate("2/3") = DateSerial(Year(Now), 2, 3)), "2026-02-012026-02-01True"
  )");
}

TEST(VBScript, HasFunctionsForNumbersAndTypes) {
  // The width of a hex text depends on the function that converts it: "&HFFFE" is 65534 for CLng
  // but -2 for CInt. Round takes a half to the even digit, so -1.25 becomes -1.2. Rnd without
  // Randomize starts with the same number in each new script, which makes 0.7055 testable. RGB(1,
  // 2, 3) is 1 + 2 * 256 + 3 * 65536 = 197121.
  RunChecks(R"(
    Check Round(2.5) & Round(-1.25, 1) & Abs(-3) & Sgn(-2) & Sqr(9), "2-1.23-13"
    Check Round(Rnd, 4), 0.7055
    Check IsNumeric("1,234.5") & IsNumeric("1x") & IsNumeric(Empty) & IsNumeric("&HFF"), "TrueFalseTrueTrue"
    Check CDbl("1,234.5") & CLng("&HFF"), "1234.5255"
    Check CLng("&HFFFE") & CInt("&HFFFE") & CLng("&HFFFFFFFE") & Hex(&HFFFFFFFE), "65534-2-2FFFFFFFE"
    Check CSng(1 / 3) & " " & CSng(123456.789) & " " & CSng(1E+20) & " " & TypeName(Timer), "0.3333333 123456.8 1E+20 Single"
    Check TypeName(Array(1)) & VarType(Array()) & VarType("") & TypeName(Nothing), "Variant()82048Nothing"
    Check TypeName(Now) & (Timer >= 0) & RGB(1, 2, 3), "DateTrue197121"
    x = 4
    Check Eval("x + 1"), 5
  )");
}

TEST(VBScript, RunsStatements) {
  // After a For loop the counter is one step past the limit: 32768 leads to 32769, and on the way
  // the Integer becomes a Long. In the If lines s goes from 2 to "25" and then "257", because the
  // last Else belongs to the inner If. Names in square brackets may hold blanks and still ignore
  // case.
  RunChecks(R"(
    For i = 10 To 1 Step -3 : s = s & i & " " : Next
    Check s, "10 7 4 1 "
    For i = 32766 To 32768 : Next
    Check i & TypeName(i), "32769Long"
    s = ""
    For i = 1 To 3
      For n = 1 To 3
        If n = 2 Then Exit For
        s = s & i & n & " "
      Next
    Next
    Check s, "11 21 31 "
    s = ""
    For Each k In Split("b,a", ",") : s = s & UCase(k) : Next
    Check s, "BA"

    i = 0
    Do : i = i + 1 : If i = 3 Then Exit Do
    Loop While i < 9
    Do Until i = 5 : i = i + 1 : Loop
    While i < 7 : i = i + 1 : Wend
    Check i, 7

    Select Case i
      Case 1, 2 : s = "low"
      Case 6, 7 : s = "high"
      Case Else s = "other"
    End Select
    Check s, "high"

    If i = 2 Then
      s = 1
    ElseIf i = 7 Then
      s = 2
    Else
      s = 3
    End If
    If False Then s = 4 Else s = s & 5
    If True Then If False Then s = 6 Else s = s & 7
    Check s, "257"

    Const K1 = 5, T1 = "x" : Rem gone
    Dim [my name] : [my name] = K1 & _
      t1
    s = "a" : s = s & s & [MY NAME] & s : Stop
    Check s, "aa5xa"
  )");
}

TEST(VBScript, HasArrays) {
  // ReDim Preserve keeps the elements while the last dimension grows, so d(1, 0) and d(1, 1) are
  // still 7 and 8. Assigning an array copies it with the arrays inside: copy(1)(0) = 8 leaves 2 in
  // nested, hence "1298".
  RunChecks(R"(
    Dim a(2, 3), d(), nested
    a(2, 3) = 5 : a(0, 0) = 1
    Check a(2, 3) & a(0, 0) & IsEmpty(a(1, 1)) & UBound(a) & UBound(a, 2), "51True23"
    ReDim d(1) : d(1) = "x" : ReDim Preserve d(4)
    Check d(1) & UBound(d), "x4"
    Erase d
    Check IsArray(d), True
    ReDim d(1, 1) : d(1, 0) = 7 : d(1, 1) = 8 : ReDim Preserve d(1, 2)
    Check d(1, 0) & d(1, 1) & UBound(d, 2), "782"
    nested = Array(1, Array(2, 3)) : copy = nested
    copy(0) = 9 : copy(1)(0) = 8
    Check nested(0) & nested(1)(0) & copy(0) & copy(1)(0), "1298"
  )");
}

TEST(VBScript, CallsProcedures) {
  // Twice v changes v from 4 to 8, Twice (v) works on a copy, and Call Twice(v) makes it 16; the
  // array element items(1) is passed by reference too and becomes 4. The variable unseen belongs
  // to each call of Local alone, so the 5 reaches neither the second call nor the code outside.
  RunChecks(R"(
    Sub Twice(n) : n = n * 2 : End Sub
    Function Factorial(ByVal n)
      If n < 2 Then Factorial = 1 Else Factorial = n * Factorial(n - 1)
    End Function
    Sub Local : seen = seen & unseen : unseen = 5 : End Sub

    v = 4 : items = Array(1, 2)
    Twice v : Twice (v) : Call Twice(v) : Twice items(1)
    Check v & items(1), "164"
    Check Factorial(5), 120
    seen = "x" : Local : Local
    Check seen & unseen, "x"
  )");
}

TEST(VBScript, FindsTheNamesOfTheHost) {
  auto names = New<TNames>();
  // PROJECTVAR is written in other letters than the host's name and must still reach Invoke as a
  // put, not create a variable of the script.
  EXPECT_EQ(ResultOf(R"(
    Function Main
      Main = Twice(4) & ProjectVar
      PROJECTVAR = "new"
      Main = Main & ProjectVar
    End Function)",
                     names),
            "8from hostnew");
  // Looks at the host's object itself, as the script could also have read "new" back from a
  // variable of its own.
  EXPECT_EQ(names->Value.ToText(), "new");
}

TEST(VBScript, GoesOnAfterErrorsWhenTold) {
  // A failed assignment leaves its target alone, so i adds nothing to the first text. Bad has no
  // error handling of its own: the error ends it before its Check, and the caller goes on after
  // the call. Just one of entered and looped may be set; if both were, the joined text would be
  // "TrueTrue".
  RunChecks(R"(
    On Error Resume Next
    i = 1 / 0
    Check Err.Number & Err.Description & i, "11Division by zero"
    Err.Clear
    Check Err & Err.Source, 0
    Sub Bad : Err.Raise 1234, "me", "text" : Check 0, "not reached" : End Sub
    Bad
    Check Err.Number & Err.Source & Err.Description, "1234metext"
    If 1 / 0 Then entered = True
    For k = 1 To 1 / 0 : looped = True : Next
    Check entered & looped, True
    On Error GoTo 0
    Check Err.Number, 0
  )");
}

TEST(VBScript, ReportsErrorsWithTheirPlace) {
  // Most errors of running code carry the start of their statement, but one in a condition of
  // ElseIf or Loop Until carries the start of the condition. Columns count characters from 1: a
  // tab is one column, and so is "é", which puts the star of the + +* case at 20. An error at the
  // end of the text lies one past the last character, as in Foo(1, 2) with 9 characters and column
  // 10.
  struct {
    const char* text;
    const char* value;
  } cases[] = {{"Function Main\n  Dim a(2) : a(3) = 1\nEnd Function", "9 2:14 Subscript out of range: 'a'"},
               {"Function Main\n\n\tx = CInt(\"ab\")\nEnd Function", "13 3:2 Type mismatch: '[string: \"ab\"]'"},
               {"Function Main\nIf 0 Then\nElseIf 1 / 0 Then\nEnd If\nEnd Function", "11 3:8 Division by zero"},
               {"Function Main\nDo\nLoop Until 1 / 0\nEnd Function", "11 3:12 Division by zero"},
               {"Function Main\nSet x = 5\nEnd Function", "424 2:1 Object required"},
               {"Function Main\nx.Foo\nEnd Function", "424 2:1 Object required: 'x'"},
               {"Function Main\nNoSuchSub 1\nEnd Function", "13 2:1 Type mismatch: 'NoSuchSub'"},
               {"Function Main\nMain = CInt(40000)\nEnd Function", "6 2:1 Overflow"},
               {"Function Main\nMain = CCur(1E15)\nEnd Function", "6 2:1 Overflow"},
               {"Function Main\nMain = Year(1E300)\nEnd Function", "6 2:1 Overflow"},
               {"Function Main\nMain = CDate(2) + 3E6\nEnd Function", "6 2:1 Overflow"},
               {"Function Main\nMain = FormatNumber(1, 2147483647)\nEnd Function", "5 2:1 Invalid procedure call or argument"},
               {"Function Main\nMain = DateAdd(\"yyyy\", 1E300, 0)\nEnd Function", "5 2:1 Invalid procedure call or argument: 'DateAdd'"},
               {"Function Main\nMain = DateAdd(\"d\", 3E6, 0)\nEnd Function", "5 2:1 Invalid procedure call or argument"},
               {"Function Main\nMain\nEnd Function", "28 2:1 Out of stack space"},
               {"Option Explicit\nFunction Main\nDim y\ny = x\nEnd Function", "500 4:1 Variable is undefined: 'x'"},
               {"Dim a(), k\nReDim a(1)\nFor Each k In a\nReDim a(2)\nNext", "10 4:1 This array is fixed or temporarily locked: 'a'"},
               {"Function Main\nx = (1\nEnd Function", "1006 2:7 Expected ')'"},
               {"Dim s : s = \"é\" + +* 2", "1023 1:20 Expected expression"},
               {"x = \"abc", "1033 1:5 Unterminated string constant"},
               {"If x Then\ny", "1014 2:2 Expected 'End'"},
               {"Dim a, A", "1041 1:8 Name redefined"},
               {"Exit For", "1039 1:6 Invalid 'exit' statement"},
               {"Foo(1, 2)", "1044 1:10 Cannot use parentheses when calling a Sub"},
               {"x = 1 2", "1025 1:7 Expected end of statement"}};
  // The script is added to the message because the expected text alone does not tell which case
  // failed.
  for (auto& c : cases) EXPECT_EQ(ResultOf(c.text), c.value) << c.text;
}

TEST(VBScript, HasClasses) {
  // Pay 30 and the doubling make 60. Third reads Me(3) through the default property, and b.Self
  // returns the object for With, where Pay 7 gives 7. Pay 100 brings the total to 160, so the
  // private Check raises error 9; calling a.Check from outside gives 438 instead. Setting b and
  // then a to Nothing runs Class_Terminate at once, in that order, which the log shows.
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
  Public Function Third
    Third = Me(3)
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
  Main = a.Balance & a.Third & a.Item(4) & TypeName(a)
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
  // Releasing the first node releases the next one, and so on: if each release ran inside the one
  // before, 50000 nodes could use up the stack. The node that refers to itself still has a
  // reference when the script ends. The result is the counter after the loop, 50001; the real test
  // is that the process gets that far.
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
  // The first source counts its lines from 10, the second from the default 1, which the places of
  // errors below rely on. Event_ calls Helper, which only the second source declares.
  script.Compile({{"event", "Sub Event_(a, ByVal b)\na = a + Helper(b)\nb = 0\nEnd Sub", 10},
                  {"library", "started = started + 1\nFunction Helper(n)\nHelper = n * 2 / shared\nEnd Function\nshared = 1"}});
  // Sets shared to 1, by which Helper divides; without it the call below would divide by Empty.
  script.Run();
  std::vector<TVariant> arguments{5, 6};
  // With 5 and 6, a becomes 5 + 6 * 2 / 1 = 17 and is written back. The b = 0 in the procedure
  // stays there, because b is ByVal.
  script.Call("EVENT_", arguments);
  EXPECT_EQ(arguments[0].ToInt(), 17);
  EXPECT_EQ(arguments[1].ToInt(), 6);
  EXPECT_EQ(script.Evaluate("started & Helper(3)").ToText(), "16");
  // In an expression the sign = compares and does not assign, and empty lines around it are
  // allowed.
  EXPECT_EQ(script.Evaluate("\r\n started = 1\r\n\r\n").ToText(), "True");
  EXPECT_TRUE(script.HasProcedure("helper"));
  // A global of that name exists, but it is a variable and no procedure.
  EXPECT_FALSE(script.HasProcedure("shared"));
  // Takes the values as a copy, since Call writes into its arguments.
  auto place = [&](std::vector<TVariant> values) {
    try {
      script.Call("Event_", values);
      return std::string("no error");
    } catch (const EScriptError& e) {
      return e.Unit + " " + std::to_string(e.Line);
    }
  };
  // Helper fails at "x" * 2, so the error names the source and line of the callee and not those of
  // the caller.
  EXPECT_EQ(place({1, "x"}), "library 3");
  // Here Helper(1) succeeds and the addition to "x" fails, in the second line of a source that
  // starts at 10.
  EXPECT_EQ(place({"x", 1}), "event 11");
}

TEST(VBScript, StopsAtOnce) {
  // None of these loops ends by itself. The last one also fails in each round under On Error
  // Resume Next, which must not swallow the stop.
  for (const char* loop :
       {"Do : Loop", "While True : Wend", "For i = 1 To 2 Step 0 : Next", "On Error Resume Next\nDo : x = 1 / 0 : Loop"}) {
    std::stop_source stop;
    TVBScript script(stop.get_token());
    script.Compile({{"", loop}});
    // Declared after the stop source and the script, so it is joined before they are destroyed, in
    // each round.
    std::jthread stopper([&] {
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
      stop.request_stop();
    });
    EXPECT_THROW(script.Run(), EScriptStopped) << loop;
  }
}

TEST(VBScript, RunsSideBySide) {
  // Has its full size before the threads start: each writes only its own element, and the vector
  // never moves.
  std::vector<std::string> results(4);
  {
    std::vector<std::jthread> threads;
    for (size_t t = 0; t < results.size(); ++t) {
      // The number t is captured by value because the loop goes on changing it while the threads
      // run.
      threads.emplace_back([&, t] {
        results[t] = ResultOf("Dim n : n = " + std::to_string(t) + R"(
          Function Main
            On Error Resume Next
            Set r = New RegExp
            For i = 1 To 300
              r.Pattern = "x" & i
              If r.Test("x" & i) And FormatNumber(i, 0) = CStr(i) Then n = n + 10
              x = 1 / 0
            Next
            Main = n & " " & Err.Number & " " & Round(Rnd, 3)
          End Function)");
      });
    }
  }
  // Read only after the inner block, whose end joins the threads. Each script adds 10 in 300
  // rounds to its own start t, giving 3000 + t. The error number 11 and the first random number
  // are the same in all of them, as neither is shared between scripts.
  EXPECT_THAT(results, testing::ElementsAre("3000 11 0.706", "3001 11 0.706", "3002 11 0.706", "3003 11 0.706"));
}

}  // namespace
}  // namespace Brantex
