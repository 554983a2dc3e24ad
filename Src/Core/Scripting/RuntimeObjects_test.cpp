#include "Core/Scripting/RuntimeObjects.h"

#include "Core/Scripting/VBScript/VBScript.h"

namespace Brantex {
namespace {

// Runs a script that uses the objects as people do; `dir` names a new folder. Gives what the script leaves in `out`.
std::string ResultOf(const std::string& text, std::stop_token stop = {}, const std::string& dir = {}) {
  TVBScript script(stop);
  script.Compile({{"test", "dir = \"" + dir + "/\"\nSet fso = CreateObject(\"Scripting.FileSystemObject\")\nSet sh = CreateObject(\"WScript.Shell\")\n" + text, -2}});
  script.Run();
  return script.Evaluate("out").ToText();
}

struct TScriptCase {
  const char* text;
  const char* out;
};

TEST(RuntimeObjects, KeepItemsInADictionary) {
  TScriptCase cases[] = {
      {"d.Add \"a\", 1 : d(\"b\") = 2 : d.Item(\"a\") = 3 : out = d.Count & d(\"a\") & d.Exists(\"A\") & d.Exists(\"b\")", "23FalseTrue"},
      {"d(\"x\") = 1 : d(5) = 2 : d(5.0) = 3 : d(\"5\") = 4\nFor Each k In d : out = out & k & d(k) & \" \" : Next", "x1 53 54 "},
      {"d.CompareMode = vbTextCompare : d(\"Key\") = 1 : d(\"KEY\") = 2 : out = d.Count & d.Keys()(0) & d.Items()(0)", "1Key2"},
      {"d.Add 1, 1 : On Error Resume Next : d.Add 1, 2 : out = Err.Number : Err.Clear : d.Remove 9 : out = out & Err.Number & Join(d.Keys)", "45751"},
      {"d(\"a\") = 1 : d(\"b\") = 2 : d.Key(\"a\") = \"c\" : d.Remove \"b\" : out = Join(d.Keys) : d.RemoveAll : out = out & d.Count & TypeName(d)", "c0Dictionary"},
      {"Set d(\"o\") = CreateObject(\"Scripting.Dictionary\") : d(\"o\")(\"in\") = 7 : d.Add \"arr\", Array(1, 2) : a = d(\"arr\") : a(0) = 9 : out = d(\"o\")(\"in\") & d(\"arr\")(0)", "71"}};
  for (auto& c : cases) EXPECT_EQ(ResultOf(std::string("Set d = CreateObject(\"Scripting.Dictionary\")\n") + c.text), c.out) << c.text;
}

TEST(RuntimeObjects, ReadAndWriteFiles) {
  TScriptCase cases[] = {
      {"Set f = fso.CreateTextFile(dir & \"a.txt\") : f.WriteLine \"one\" : f.Write \"zwö\" : f.Close\n"
       "Set f = fso.OpenTextFile(dir & \"a.txt\", 8) : f.WriteLine \"!\" : f.WriteBlankLines 1 : f.Close\n"
       "Set f = fso.OpenTextFile(dir & \"a.txt\") : out = f.Read(2) & f.Column & f.ReadLine & f.Line\n"
       "Do Until f.AtEndOfStream : out = out & \"[\" & f.ReadLine & \"]\" : Loop : out = out & fso.GetFile(dir & \"a.txt\").Size", "on3e2[zwö!][]14"},
      {"fso.CreateTextFile(dir & \"w.txt\", True, True).Write \"ä€\" : out = fso.GetFile(dir & \"w.txt\").Size & fso.OpenTextFile(dir & \"w.txt\", 1, False, -1).ReadAll", "6ä€"},
      {"On Error Resume Next : fso.OpenTextFile dir & \"none.txt\" : out = Err.Number : fso.CreateTextFile dir & \"no/x\" : out = out & \" \" & Err.Number\n"
       "fso.CreateTextFile(dir & \"b\").Close : fso.CreateTextFile dir & \"b\", False : out = out & \" \" & Err.Number : fso.GetFolder dir & \"no\" : out = out & \" \" & Err.Number\n"
       "fso.OpenTextFile(dir & \"b\").ReadLine : out = out & \" \" & Err.Number", "53 76 58 76 62"},
      {"fso.CreateFolder dir & \"s\" : fso.CreateTextFile(dir & \"s/x.txt\").Close : fso.CreateTextFile(dir & \"s\\y.txt\").Close : fso.CreateFolder dir & \"s/in\"\n"
       "fso.CopyFolder dir & \"s\", dir & \"t\" : fso.DeleteFile dir & \"s/*.txt\" : fso.CopyFile dir & \"t/*.txt\", dir & \"s/in/\" : fso.MoveFile dir & \"t/x.txt\", dir & \"z.txt\"\n"
       "For Each f In fso.GetFolder(dir & \"t\").Files : out = out & f.Name : Next : out = out & fso.GetFolder(dir & \"s\").Files.Count & fso.GetFolder(dir & \"s/in\").Files.Count\n"
       "fso.DeleteFolder dir & \"t\" : out = out & fso.FolderExists(dir & \"t\") & fso.FileExists(dir & \"z.txt\")", "y.txt02FalseTrue"},
      {"out = fso.BuildPath(\"/a\", \"b.c.txt\") & \" \" & fso.GetBaseName(\"/a/b.c.txt\") & \" \" & fso.GetExtensionName(\"b.c.txt\") & \" \" & fso.GetParentFolderName(\"\\a\\b\") & \" \" & fso.GetFileName(\"/a/b/\")",
       "/a/b.c.txt b.c txt /a b"},
      {"Set f = fso.CreateTextFile(dir & \"n\") : f.Close : Set f = fso.GetFile(dir & \"n\") : f.Name = \"m\" : f.Copy dir & \"k\" : out = f.Name & fso.GetFileName(f) & f.ParentFolder.Files.Count & DateDiff(\"d\", f.DateLastModified, Now)\n"
       "f.Attributes = 1 : On Error Resume Next : f.Delete : out = out & Err.Number : f.Delete True : out = out & fso.FileExists(dir & \"m\")", "mm2070False"}};
  for (auto& c : cases) {
    Brantex::Test::TTempDir dir;
    EXPECT_EQ(ResultOf(c.text, {}, dir.Path.string()), c.out) << c.text;
  }
}

TEST(RuntimeObjects, RunPrograms) {
  TScriptCase cases[] = {
      {"out = sh.Run(\"exit 3\", 0, True) & sh.Run(\"true\", 0, True) & sh.Run(\"sleep 5\")", "300"},
      {"out = sh.Exec(\"printf '%s|' \"\"a b\"\" c\").StdOut.ReadAll & sh.Exec(\"echo x | tr x y\").StdOut.ReadLine", "a b|c|y"},
      {"Set p = sh.Exec(\"cat\") : p.StdIn.WriteLine \"in\" : p.StdIn.Write String(300000, \"x\") : p.StdIn.Close : out = p.StdOut.ReadLine & Len(p.StdOut.ReadAll)", "in300000"},
      {"Set p = sh.Exec(\"head -c 300000 /dev/zero >&2; exit 4\") : Do While p.Status = 0 : Loop : out = p.ExitCode & p.StdOut.AtEndOfStream", "4True"},
      {"sh.Environment(\"PROCESS\")(\"CV_TEST\") = \"a b\" : out = sh.ExpandEnvironmentStrings(\"[%cv_test%] 5% %NoSuch%\") & sh.Exec(\"printenv CV_TEST\").StdOut.ReadLine\n"
       "sh.Environment.Remove \"CV_TEST\" : out = out & sh.Environment.Item(\"CV_TEST\")", "[a b] 5% %NoSuch%a b"},
      {"On Error Resume Next : sh.Run \"/no/such/program\", 0, True : out = Err.Number & Err.Description", "53File not found: '/no/such/program'"}};
  for (auto& c : cases) EXPECT_EQ(ResultOf(c.text), c.out) << c.text;
}

TEST(RuntimeObjects, EndTheirWaitsOnAStop) {
  for (const char* text : {"sh.Run \"sleep 20\", 0, True", "On Error Resume Next : out = sh.Exec(\"sleep 20\").StdOut.ReadAll"}) {
    std::stop_source stop;
    std::jthread stopper([&] {
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
      stop.request_stop();
    });
    EXPECT_THROW(ResultOf(text, stop.get_token()), EScriptStopped) << text;
  }
}

TEST(RuntimeObjects, SearchWithRegularExpressions) {
  TScriptCase cases[] = {
      {"r.Pattern = \"(\\w+)=(\\d+)?\" : r.Global = True : Set m = r.Execute(\"é a=1, b=\") : out = m.Count & m(0) & m(1).FirstIndex & m(0).SubMatches(1) & IsEmpty(m(1).SubMatches(1)) & m(0).Length", "2a=171True3"},
      {"r.Pattern = \"(a)(b)?\" : out = r.Replace(\"aab\", \"[$1$2$&$$]\") : r.Global = True : out = out & r.Replace(\"aab\", \"<$1$2>\")", "[aa$]ab<a><ab>"},
      {"r.Pattern = \"X*\" : r.IgnoreCase = True : r.Global = True : out = r.Replace(\"axb\", \"-\") & r.Test(\"\")", "-a--b-True"},
      {"r.Pattern = \"^\\u20AC$\" : r.Multiline = True : out = r.Test(\"a\" & vbLf & \"€\") : For Each m In r.Execute(\"€\") : out = out & m.Value : Next", "True€"},
      {"r.Pattern = \"(\" : On Error Resume Next : r.Test \"x\" : out = Err.Number", "5017"}};
  for (auto& c : cases) EXPECT_EQ(ResultOf(std::string("Set r = New RegExp\n") + c.text), c.out) << c.text;
}

TEST(RuntimeObjects, RefuseUnknownNames) {
  try {
    CreateScriptObject("Some.Thing");
    FAIL();
  } catch (const EScriptError& e) {
    EXPECT_EQ(e.Number, 429);
  }
}

}  // namespace
}  // namespace Brantex
