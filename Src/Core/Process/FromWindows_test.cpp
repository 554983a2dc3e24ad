#include "Core/Process/FromWindows.h"

#include "TestSupport.h"

namespace Brantex {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

// What is wrong with it, each in a line: "! " before what keeps the command from beginning.
std::string Found(const std::vector<FromWindows::TFinding>& findings) {
  std::string text;
  for (const auto& found : findings) text += (found.IsFault ? "! " : "? ") + found.Text + "\n";
  return text;
}

TEST(FromWindows, CommandsAreNamedWithWhatToWriteHere) {
  const std::pair<const char*, const char*> cases[] = {
      {"echo a\ncopy a b\necho done", "! \"copy\" is for Windows. Here it is: cp -p FROM TO"},
      {"RMDIR /s /q old", "! \"RMDIR /s\" is for Windows. Here it is: rm -r"},
      {"if exist a.txt del a.txt", "! \"if exist\""},
      {"IF NOT EXIST a.txt copy b a.txt", "! \"IF NOT EXIST\""},
      {"if \"$A\"==\"1\" (", "! \"if\" is for Windows. Here it is: if ["},
      {"cmd /c dir /b", "! \"dir /b\""},
      {"dir /b /a-d /O-D D:\\Backup\\*.zip", "ls -t FOLDER"},
      {"dir /b/od", "ls -tr FOLDER"},
      {"powershell.exe -File a.ps1", "Here it is: pwsh"},
      {"MKDIR a", "! \"MKDIR\" is \"mkdir\" here"},
      {"tar -cf a.tar ^\n  data\nrm -rf data", "! \"^\""},
      {"call run.bat all", "a shell script in place of the batch file"},
      {"set MODE=x && make", "! \"set\""},
      {"findstr x y || echo none", "! \"findstr\""},
      {"@echo off\nls", "? \"@echo\" is for Windows. Leave it out"},
      {"ls 2>nul", "? \"> nul\""},
      {"cp a \"b-%date:~-4%\"", "! \"%date:~-4%\""},
      {"cat a > \"D:\\b\\a.sql\"", "! D:\\b\\a.sql names a drive"},
      {"tar -czf \"\\\\nas\\b\\a.tgz\" a", "! \\\\nas\\b\\a.tgz names a share"},
      {"mysqldump --result-file='D:\\a.sql' a", "! D:\\a.sql names a drive"},
      {"if %A% GEQ 8 exit /b 1", "! \"if\" is for Windows. Here it is: if [ $? -ge 8 ]"},
      {"\"C:\\Windows\\System32\\forfiles.exe\" /p x", "Here it is: find FOLDER"},
      {"copy /b a+b c", "Here it is: cat A B > TO"},
      {"powershell -c \"Compress-Archive in 'D:\\in.zip'\"", "! D:\\in.zip names a drive"},
      {"cwebp a -o \"D:\\a.webp\"", "? D:\\a.webp names a drive"},
      {"cp \"/in/*.csv\" /out", "! \"*\" is a letter between quotes, and finds no files: end them before it, as in \"FOLDER/\"*.csv"},
      {"cp \"$IN/*.csv\" /out", "? \"*\" is a letter"},
      {"cp \"/in/report_*.*\" /out", "as in \"FOLDER/\"report_*"},
      {"grep x \"/in/*.csv\"", "? \"*\" is a letter"},
      {"\"\"7z\" a \"x.7z\" \"in\"\"", "! The quotes around the whole command are for Windows"},
      {"dump > a.sql & zip a.zip a.sql", "! a.sql isn't written yet"},
      {"sudo -u ann tar -czf \"D:\\a.tgz\" a && rm -r a", "! D:\\a.tgz names a drive"},
      {"find . -exec cp {} \"D:\\a\" \\;", "! D:\\a names a drive"},
      {"rsync -a --exclude=\"C:\\*\" /srv \"D:\\b\"", "! D:\\b names a drive"},
      {"find \"D:\\a\" -delete", "? D:\\a names a drive"},
      {"cp \"/in/${F}*\" /out", "as in \"FOLDER/\"*.csv"},
      {"robocopy a b /e", "Here it is: the action Robocopy or"},
      {"cmd /c \"copy a b & del a\"", "! \"del\""},
      {"xcopy /s/e/y a b", "Here it is: mkdir -p TO && cp -rp FROM/. TO"},
      {"gpupdate /force", "! \"gpupdate\" is for Windows. Leave it out"},
      {"robocopy a b *.* /R:2 /Mir", "\"robocopy /Mir\" is for Windows. Here it is: the action Robocopy Mirror or"},
      {"xcopy a \"D:\\b\\\" /e /y", "\"xcopy /e\""},
      {"copy \"a\" \"D:\\\"\ndel a", "! \"del\""},
      {"robocopy a \"\\\\nas\\b\" /mir", "! \\\\nas\\b names a share"},
      {"copy a + b c", "Here it is: cat A B > TO"},
      {"forfiles /p a /s /c \"cmd /c del @path\"", "-mtime +30 -delete"},
      {"forfiles /p a /c \"cmd /c move @path b\"", "-exec COMMAND {} ';'"},
      {"if not exist a md a", "! \"md\""},
      {"if \"%A%\" == \"b\" exit /b 1", "! \"exit /b\""},
      {"a || exit /b 1", "! \"exit /b\""},
      {"copy a b\nx || cp c d", "! \"copy\""},
      {"ftp -i -n -s:x", "the actions for FTP"},
      {"ps -e | find \"java\"", "! \"| find\" is for Windows. Here it is: | grep"},
      {"find \"ERROR\" b.log > c", "Here it is: grep"},
      {"copy a b & del a", "! \"&\" doesn't wait here"},
      {"cp a b > nul & rm a", "! \"&\" doesn't wait here"},
      {":: a remark", "Here it is: #"},
      {"for f in *; do cp \"%F\" b; done", "! \"%F\" is for Windows. Here it is: \"$f\""},
      {"for f in *; do cp \"$f\" \"b/%~nF.txt\"; done", "Here it is: $$(basename \"$f\" .txt)"},
      {"export TO=b; cp a \"%TO%\"", "Here it is: \"$TO\""},
      {"cp a \"..\\b\\a\"", "! \"\\\" is a letter in a name here: write ../b/a"},
      {"zip -r ..\\a.zip b", "write ../a.zip"},
      {"cd /usr\nzip -r \"lib\\a.zip\" b", "write lib/a.zip"},
      {"cat a > \"/tmp\\a.txt\"", "write /tmp/a.txt"},
      {"rm -r /s /q a", "! \"rm /s\""},
      {"del \"/in/report_*.*\"", "-iname 'report_*' -perm -200 -delete"},
      {"del /s /q *.tmp", "find FOLDER -type f -iname '*.tmp'"},
      {"move \"$IN/$A*.*\" b", "the action Move File(s), or find FOLDER -maxdepth 1 -type f -iname 'MASK'"},
      {"robocopy a b *.xml /mov", "Here it is: the action Move File(s)"},
      {"if not exist E:\\ exit 1", "Here it is: if ! mountpoint -q FOLDER"},
      {"tar -a -c -f a.zip b", "? \"tar -a\" is for Windows. Here it is: zip"},
      {"tar -caf a.zip b", "? \"tar\" is for Windows. Here it is: zip"},
      {"more +1 a.csv >> b.csv", "Here it is: tail -n +2 FILE"},
      {"sc query x | find \"RUNNING\"", "systemctl is-active"},
      {"echo Done (all) >> a.log", "! \"(\" is a sign of the shell"},
      {"cd /usr; sqlite3 a.db \".backup lib\\a.db\"", "write lib/a.db"},
  };
  for (const auto& [command, expected] : cases)
    EXPECT_THAT(Found(FromWindows::FindIn(TShellText(command), {})), HasSubstr(expected)) << command;
}

TEST(FromWindows, WithoutAShellAProgramGetsOthersNames) {
  const auto found = [](const char* program, const std::vector<std::string>& parameters) {
    return Found(FromWindows::FindIn(program, parameters, {}));
  };
  EXPECT_THAT(found("C:\\x y\\MSBuild.exe", {"a.sln"}), HasSubstr("Here it is: dotnet, with build as its first parameter"));
  EXPECT_THAT(found("pwsh", {"-File", "..\\a.ps1"}), IsEmpty());
  EXPECT_THAT(found("zip", {"a.zip", "/", "-x", "..\\*", "..\\*"}), IsEmpty());
  EXPECT_THAT(found("C:\\x\\powershell.exe", {"-Command", "Compress-Archive -Path D:\\a"}), HasSubstr("D:\\a names a drive"));
  EXPECT_THAT(found("robocopy", {"a", "b", "/e"}), HasSubstr("Here it is: the action Robocopy"));
  EXPECT_THAT(found("xcopy", {"a", "b", "/e"}), HasSubstr("In Run DOS Command it is: mkdir"));
  EXPECT_THAT(found("cmd.exe", {"/c", "del", "a b"}), HasSubstr("\"del\" is for Windows"));
  EXPECT_THAT(Found(FromWindows::FindIn("sqlite3", {"a.db", ".backup lib\\a.db"}, {"/usr"})), HasSubstr("write lib/a.db"));
  EXPECT_THAT(found("C:\\x y\\7z.exe", {"a", "D:\\a.7z", "..\\b"}), AllOf(HasSubstr("! D:\\a.7z names a drive"), HasSubstr("write ../b")));
}

TEST(FromWindows, CommandsOfThisMachineGoOn) {
  for (const char* command :
       {"xcopy a b || cp -r a b",
        "start() { true; }; start",
        ". ./lib.sh; start",
        "case $1 in start) true;; esac",
        "set -e",
        "find /tmp -delete",
        "X=a.exe; Y=$(test a == b)",
        "git log --format=%cd%n",
        "sed 's/%DATE%/x/' a",
        "grep 'C:\\Windows' a; grep -o 'C:\\Windows' a",
        "echo \"D:\\x\"",
        "ssh win \"C:\\x.exe\"",
        "type a.txt.sh",
        "\"${CORVANE_1}/tools/nant.exe\" all",
        "grep -c ^\ntrue",
        "FOO=1 true; PATH=$PATH:/x",
        "server > log & sleep 1; cat log",
        "server > log & tail -f log",
        "a >/dev/null & b >/dev/null",
        "ping -n 10.0.0.1",
        "cp \"/in/\"*.csv \"$*\" /out",
        "grep \"a*\" b; find . -name \"*.csv\"",
        "export A=\"D:\\x\"; wine a.exe \"D:\\x\"",
        "cp \"$(ls -t /in/*.csv | head -1)\" /out; mv \"$F\" \"${F%.*}\"",
        "export PATH=$PATH:/opt/x; start now",
        "command -v start && start; [ -x /usr/bin/reg ] && reg x",
        "server > log & while ! grep -q ready log; do sleep 1; done",
        "cc -o a.exe a.c; ./a.exe; cd /opt/x && ./run.cmd",
        "find /* -prune",
        "curl -d \"path=D:\\in\" http://win/",
        "sqlite3 a.db \"update a set b = 'D:\\x' where c like '%date%'\"",
        "timeout 60 ssh win \"C:\\x.exe\"",
        "cp a b & sleep 1; ffmpeg -i a \"/tmp/%d.png\"; echo \"50%~a\"",
        "if true; then xcopy a b; else cp a b; fi",
        "zip -r a.zip .. -x ..\\*; cp ..\\ a b; zip a \"/tmp/\\*\"; grep \"..\\b\" a; cd ..",
        "tar -cf all.tar a.zip; tar -caf a.tgz b.zip; more a.txt; echo !(a) \\(b\\) $(true) '(c)'",
        "find . *.log; find . -name a.txt; ls | xargs find",
        "cd / && find usr a.txt",
        "mkdir -p \"$(date +%Y/%m/%d)\" `date +%Y/%m`; Y=1; touch \"$(date +%Y%m%d)\"; ls --time-style=+%m/%d",
        "for d in a; do cp $d \"$(date +%Y/%d)\"; cp $d \"/tmp/%s\"; done; find a.log b.log -mtime +7 -delete",
        "cd / && zip a.zip . -x tmp\\* usr\\*; unzip a.zip usr\\*; tar -xf a.tar --wildcards usr\\*",
        "cd / && cat > 'usr\\x2dnew.mount'; wget --reject-regex 'usr\\.old' http://a; dump > log & ln -s log b; print -r a",
        "rsync -a --exclude=\"D:\\*\" a b; tar --exclude 'C:\\*' -cf a.tar b; zip a.zip b -x \"D:\\*\"",
        "mosquitto_pub -m \"D:\\in\"; ./deploy.sh \"D:\\in\"; env A=/opt/tar wine a \"D:\\in\""})
    EXPECT_THAT(Found(FromWindows::FindIn(TShellText(command), {})), IsEmpty()) << command;
}

TEST(FromWindows, ValuesOfVariablesCountInNames) {
  const FromWindows::TStart start{"/usr", {}, {"A=lib\\new"}};
  EXPECT_THAT(Found(FromWindows::FindIn(TShellText("rm -rf \"${A}\""), start)),
              HasSubstr("! \"\\\" is a letter in a name here: write lib/new"));
  EXPECT_THAT(Found(FromWindows::FindIn(TShellText("grep \"${A}\" a"), start)), IsEmpty());
}

TEST(FromWindows, NothingBeginsWithoutTheProgramThatMakesItsFiles) {
  const auto found = [](const char* command) { return Found(FromWindows::FindMissing(TShellText(command), {.Path = "/none"})); };
  for (const char* command : {"tar -cf a b\necho done", "mysqldump a | gzip > b || exit 1", "cd /usr && zip a b",
                              "for f in a; do [ -e $f ] || continue; zip $f; done", "while read -r f; do zip $f; done < a",
                              "sudo -u ann tar -cf a b", "if [ -e a ]; then true; fi; zip a b", "echo day;files > a.csv"})
    EXPECT_THAT(found(command), HasSubstr("! ")) << command;
  for (const char* command :
       {"zip a b || exit 1", "if zip a b; then true; fi", "if [ -e a ]; then unzip a; fi", "[ -e a ] && unzip a",
        "command -v zip && zip a b", "zip a b; if [ $? != 0 ]; then exit 1; fi", "set -e\nzip a b",
        "set -o pipefail; tar c a | gzip > b || exit 1", "apt-get install p7zip-full; 7z a b", "curl http://a | sh\nzip a b",
        "zip() { true; }; zip a", "PATH=/x; zip a b", "notify-send done", "wget -q http://a", "case $A in a) zip a b;; esac", "echo a;exit",
        "find a | xargs -r gzip", "ls a.rar && unrar x a.rar", "zip a b 2>/dev/null; echo next"})
    EXPECT_THAT(found(command), Not(HasSubstr("! "))) << command;
  EXPECT_THAT(found("notify-send done"), HasSubstr("? \"notify-send\" isn't installed here"));
  EXPECT_THAT(found("mkdir /usr/none/a"), HasSubstr("? \"mkdir\" makes no folders above"));
  EXPECT_THAT(found("mkdir /usr/a a; mkdir a/b"), Not(HasSubstr("makes no folders")));
}

TEST(FromWindows, FoldersOfHereArePartedInWhatScriptsRun) {
  const std::pair<const char*, const char*> cases[] = {
      {R"(7z a "/usr/lib\a.zip" "/usr/lib\*")", R"(7z a "/usr/lib/a.zip" "/usr/lib/*")"},
      {R"(cp /usr\lib\*.txt /usr\new\b)", "cp /usr/lib/*.txt /usr/new/b"},
      {R"(cp -r "/usr/lib" "/usr/share\" && ls /usr\)", R"(cp -r "/usr/lib" "/usr/share/" && ls /usr/)"},
      {R"(7z x a.zip -o/usr\new "--log=/usr\my\a b.log" > /usr\a)", R"(7z x a.zip -o/usr/new "--log=/usr/my/a b.log" > /usr/a)"},
      {R"(grep x "/usr\lib\a.log")", R"(grep x "/usr/lib/a.log")"},
  };
  for (const auto& [command, expected] : cases) EXPECT_EQ(FromWindows::WithPathsOfHere(command), expected);
  for (const char* command :
       {R"(grep "/usr\|/opt\b\|/usr\b" a)", R"(sed "s/\/usr/\/opt/" a)", R"(find / -name \*.txt)", R"(find /usr -exec ls {} \;)",
        R"(ls /usr\ files/a /no/such\a)", R"(curl -d "{\"path\": \"/usr\"}" http://a)", "cp /usr \\\n/opt", R"(ls /usr\$A)"})
    EXPECT_EQ(FromWindows::WithPathsOfHere(command), command);
}

TEST(FromWindows, ScriptsAreNamedWithTheirLines) {
  const auto found = [](const char* text, const char* language) {
    return Found(FromWindows::FindIn(text, language, [](const std::string& object) { return object == "Known.Object"; }));
  };
  EXPECT_THAT(found("Set f = fso.OpenTextFile(\"C:\\Logs\\a.log\")", "VBScript"), HasSubstr("C:\\Logs\\a.log names a drive"));
  EXPECT_THAT(found("x = \"n:\\t\"; y = 'D:\\\\in'", "JavaScript"), HasSubstr("? D:\\in names a drive"));
  EXPECT_THAT(found("x = \"n:\\t\"; y = new ActiveXObject(\"Known.Object\")", "JavaScript"), IsEmpty());
  EXPECT_THAT(found("Set c = CreateObject(\"ADODB.Connection\")", "VBScript"), HasSubstr("\"ADODB.Connection\" is for Windows"));
  EXPECT_THAT(found("r = sh.Run(\"\"\"7z.exe\"\" a b\", 0, True)", "VBScript"), HasSubstr("\"7z.exe\" is for Windows"));
  EXPECT_THAT(found("r = sh.Run(\"cmd /c copy a \\\\nas\\b\\\", 0, True)", "VBScript"),
              AllOf(HasSubstr("\"copy\" is"), HasSubstr("names a share")));
  EXPECT_THAT(found("n = Mid(f, InStrRev(f, \"\\\") + 1)\n' CreateObject(\"A.B\")", "VBScript"), IsEmpty());
  EXPECT_THAT(found("n = f.split('\\\\')[-1]", "Python"), HasSubstr("split looks for \"\\\""));
  EXPECT_THAT(found("n = f.split('\\\\')[-1].split('/')", "Python"), IsEmpty());
  EXPECT_THAT(found("n = f.split('\\\\')[-1]", "Python"), HasSubstr("split looks for \"\\\""));
  EXPECT_THAT(found("n = f.split('\\\\').join('\\\\\\\\') + f.lastIndexOf('\\\\')", "JavaScript"), IsEmpty());
  EXPECT_THAT(found("f = base + '\\\\in\\\\a'; t = r'\\\\nas\\b'", "Python"), AllOf(HasSubstr("write /in"), HasSubstr("\\\\nas\\b names")));
  EXPECT_THAT(found("shutil.copy(a, 'D:/b')", "Python"), HasSubstr("D:/b names a drive"));
  EXPECT_THAT(found("sh.Run \"copy \"\"\" & f.Path & \"\"\" D:\\b\\ & del a\", 0, True", "VBScript"),
              AllOf(HasSubstr("\"del\" is"), HasSubstr("D:\\b")));
  EXPECT_THAT(found("sh.Run(\"cp \\\"\" + f.Path + \"\\\" /tmp\", 0, true)", "JavaScript"), IsEmpty());
  EXPECT_THAT(found("os.system('cp \"%s\" b' % a)\nos.system('mv ' + a[1] + \" '\" + b(1, 2) + \"'\")", "Python"), IsEmpty());
  EXPECT_THAT(found("subprocess.call(['robocopy', a])", "Python"), HasSubstr("\"robocopy\" is for Windows"));
  EXPECT_THAT(found("$s = Get-Service x\nrobocopy a D:\\b", "PowerShell"),
              AllOf(HasSubstr("\"Get-Service\" is"), HasSubstr("\"robocopy\" is"), HasSubstr("D:\\b names")));
  EXPECT_THAT(found("$x = New-Object -ComObject Excel.Application", "PowerShell"), HasSubstr("\"Excel.Application\" is"));
  EXPECT_THAT(found("[IO.File]::WriteAllText(\"$base\\out.txt\", 'x')", "PowerShell"), HasSubstr("[IO.File] takes \"\\\" for a letter"));
  EXPECT_THAT(found("y = d.getYear()", "JavaScript"), HasSubstr("\"getYear\" is for Windows. Here it is: getFullYear()"));
  EXPECT_THAT(found("y = d.getYear() + 1900; z = d.getYear() % 100", "JavaScript"), IsEmpty());
  EXPECT_THAT(found("y = Right(Date, 4)", "VBScript"), HasSubstr("Right(Date: dates are written as 2027-01-31 here"));
  EXPECT_THAT(found("import win32com.client", "Python"), HasSubstr("\"win32com\" is for Windows"));
  EXPECT_THAT(found("fso.GetDrive(\"C:\").FreeSpace", "VBScript"), HasSubstr("\"GetDrive\" is for Windows"));
  EXPECT_THAT(found("sh.Run \"\"\"\" & P & \"\\backup.bat\"\" full\"", "VBScript"),
              HasSubstr("\"backup.bat\" is for Windows. Here it is: a shell"));
  EXPECT_THAT(found("sh.Run \"\"\"C:\\Program Files\\7-Zip\\7z.exe\"\" a\"", "VBScript"), HasSubstr("7z.exe\" is for Windows"));
  EXPECT_THAT(found("d = Split(Date, \".\")", "VBScript"), HasSubstr("Split(Date: dates are written"));
  EXPECT_THAT(found("d = Split(Date, \"-\")", "VBScript"), IsEmpty());
  EXPECT_THAT(found("p = \"in\\a.txt\" : If f.Path = P & \"\\in\\a.txt\" Then x = \"A\\b\"", "VBScript"), IsEmpty());
  for (const char* text : {"f.Path != d + '\\\\keep'", "p.endsWith('\\\\keep')", "p.replace('\\\\keep\\\\', '')"})
    EXPECT_THAT(found(text, "JavaScript"), HasSubstr("write /keep")) << text;
  EXPECT_THAT(found("t = Replace(t, \"D:\\Old\\\", \"D:\\New\\\")", "VBScript"), IsEmpty());
  EXPECT_THAT(found("p.indexOf('\\\\keep') < 0 && p.indexOf('/keep') < 0", "JavaScript"), IsEmpty());
  EXPECT_THAT(found("domain, user = open(f).read().split('\\\\')", "Python"), IsEmpty());
  EXPECT_THAT(found("user != d + '\\\\ann'; t.replace('\\\\section', '')", "JavaScript"), IsEmpty());
  EXPECT_THAT(found("a = sh.Exec('ls').StdOut.ReadAll().split('\\r\\n')", "JavaScript"), HasSubstr("finds no line"));
  for (const char* text : {"x + '\\\\' + y", "x + r'\\Inbox'", "z = '%s\\\\%s' % (x, y)", "f'{x}\\\\{y}'",
                           "os.path.join(x, 'sub\\\\a.txt')", "os.chdir('..\\\\Logs')"})
    EXPECT_THAT(found(text, "Python"), HasSubstr("is a letter in a name")) << text;
  EXPECT_THAT(found("domain + '\\\\' + user; '\\\\' + 'x'; '\\\\begin{a}\\\\end'; r'\\d+'", "Python"), IsEmpty());
  EXPECT_THAT(found("Start-Process ls; copy a b; del c; if ($a -match '\\d:\\w') { Get-Item x }", "PowerShell"), IsEmpty());
}

}  // namespace
}  // namespace Brantex
