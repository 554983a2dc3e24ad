#include "Core/Process/FromWindows.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <unordered_set>

#include "Core/Process/CommandText.h"
#include "Core/Utils/Masks.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/RegularExpressions.h"
#include "Platform/Place.h"
#include "Platform/Text.h"

namespace Brantex::FromWindows {
namespace {

using enum TKind;
using TToken = TShellText::TToken;

// Each word of what is written is a mask. "/?" is a switch, and no file. A single word counts only where there is no program of that name.
struct TRow {
  TKind Kind;
  const char *Written, *Here;
};
// clang-format off
constexpr TRow kRows[] = {
    // Files and folders
    {Command, "attrib", "chmod u+w FILE for -r, chmod a-w FILE for +r"},
    {Command, "cacls", "chmod and chown"},
    {Command, "certutil -hashfile", "sha256sum FILE"},
    {Command, "copy *+*", "cat A B > TO"},
    {Command, "copy /? *+*", "cat A B > TO"},
    {Command, "copy", "cp FROM TO"},
    {Command, "del", "rm"},
    {Command, "dir /s", "find FOLDER"},
    {Command, "dir /?", "ls"},
    {Command, "erase", "rm"},
    {Command, "fc", "diff"},
    {Command, "find /?", "grep"},
    {Command, "findstr", "grep"},
    {Command, "forfiles", "find FOLDER -name '*.log' -mtime +30 -delete"},
    {Command, "icacls", "chmod and chown"},
    {Command, "md", "mkdir -p"},
    {Command, "mklink", "ln -s TARGET NAME"},
    {Command, "more /?", "cat"},
    {Command, "move", "mv"},
    {Command, "rd", "rm -r"},
    {Command, "ren", "mv"},
    {Command, "rename", "mv"},
    {Command, "rmdir /?", "rm -r"},
    {Command, "robocopy", "rsync -a --delete FROM/ TO, or the action Robocopy Mirror"},
    {Command, "sort /?", "sort, with -r for /r and -o FILE for /o"},
    {Command, "subst", "ln -s FOLDER NAME"},
    {Command, "takeown", "chown"},
    {Command, "tree /?", "find FOLDER"},
    {Command, "type *.csv", "cat"},
    {Command, "type *.log", "cat"},
    {Command, "type *.sql", "cat"},
    {Command, "type *.txt", "cat"},
    {Command, "type nul", ": (it makes an empty file, too: \": > FILE\")"},
    {Command, "xcopy", "cp -r FROM TO, or the action XCopy"},
    // What batch files do
    {Idle, "@echo", ""},
    {Command, "@?*", "the command behind the \"@\""},
    {Command, "if *==*", "if [ \"%NAME%\" = VALUE ]; then ...; fi"},
    {Command, "if * equ", "if [ $? -eq 0 ]; then ...; fi"},
    {Command, "if * geq", "if [ $? -ge 8 ]; then ...; fi"},
    {Command, "if * gtr", "if [ $? -gt 7 ]; then ...; fi"},
    {Command, "if * leq", "if [ $? -le 7 ]; then ...; fi"},
    {Command, "if * lss", "if [ $? -lt 8 ]; then ...; fi"},
    {Command, "if * neq", "if [ $? -ne 0 ]; then ...; fi"},
    {Command, "if errorlevel", "if [ $? -ge 1 ]; then ...; fi"},
    {Command, "if exist", "if [ -e FILE ]; then ...; fi"},
    {Command, "if not errorlevel", "if [ $? = 0 ]; then ...; fi"},
    {Command, "if not exist", "if [ ! -e FILE ]; then ...; fi"},
    {Command, "?:", "cd FOLDER"},
    {Command, "call ?*.bat", "a shell script in place of the batch file"},
    {Command, "call ?*.cmd", "a shell script in place of the batch file"},
    {Command, "call", "the command itself, without \"call\""},
    {Command, "cd /d", "cd FOLDER"},
    {Command, "chdir /d", "cd FOLDER"},
    {Command, "cmd", "the command behind it"},
    {Command, "%comspec%", "the command behind it"},
    {Command, "exit /b", "exit"},
    {Command, "for %*", "for f in *.txt; do ...; done"},
    {Command, "for /f", "NAME=$$(COMMAND), or: while read -r LINE; do ...; done < FILE"},
    {Command, "for /?", "for f in *.txt; do ...; done"},
    {Command, "goto", "if ...; then ...; fi"},
    {Command, "set *=*", "export NAME=value"},
    {Command, "set /?", "NAME=$$((1 + 2))"},
    {Command, "setx", "export NAME=value"},
    {Command, "start", "the program itself, with \"&\" behind it where nobody waits for it"},
    {Command, "ping -n [0-9]", "sleep 5"},
    {Command, "ping -n [0-9][0-9]", "sleep 5"},
    {Command, "timeout /?", "sleep 5"},
    {Command, "where", "command -v"},
    // The machine and its programs
    {Command, "?*.bat", "a shell script"},
    {Command, "?*.cmd", "a shell script"},
    {Command, "?*.exe", "the program's name alone, once it is installed"},
    {Command, "appcmd", "the tools of your web server"},
    {Command, "blat", "the action Send Email"},
    {Command, "cscript", "the action Run Script"},
    {Command, "date /?", "date +%%Y-%%m-%%d"},
    {Command, "devenv", "dotnet build"},
    {Command, "eventcreate", "logger"},
    {Command, "ftp -s:*", "the actions for FTP"},
    {Command, "iisreset", "systemctl restart NAME"},
    {Command, "ipconfig", "ip address"},
    {Command, "msbuild", "dotnet build"},
    {Command, "net start", "systemctl start NAME"},
    {Command, "net stop", "systemctl stop NAME"},
    {Command, "net use", "mount -t cifs //SERVER/SHARE FOLDER"},
    {Command, "powershell", "pwsh, or the action Run Script"},
    {Command, "reg", "the actions for the registry, which is one of Corvane's own"},
    {Command, "runas", "sudo -u USER"},
    {Command, "sc", "systemctl"},
    {Command, "schtasks", "crontab -e"},
    {Command, "shutdown /?", "shutdown -h now"},
    {Command, "signtool", "osslsigncode sign"},
    {Command, "taskkill", "pkill NAME"},
    {Command, "tasklist", "ps -e"},
    {Command, "time /?", "date +%%H:%%M"},
    {Command, "vssadmin", "rsync or tar"},
    {Command, "wbadmin", "rsync or tar"},
    {Command, "wevtutil", "journalctl"},
    {Command, "wmic", "df for disks, ps for programs"},
    {Command, "wscript", "the action Run Script"},
    // What the rest of a command does its work without
    {Idle, "::*", "#"},
    {Idle, ":[a-z]*", ""},
    {Idle, "> nul", "/dev/null"},
    {Idle, ">> nul", "/dev/null"},
    {Idle, "chcp", ""},
    {Idle, "cls", ""},
    {Idle, "color", ""},
    {Idle, "echo.", "echo"},
    {Idle, "endlocal", ""},
    {Idle, "pause", ""},
    {Idle, "rem", "#"},
    {Idle, "setlocal", ""},
    {Idle, "title", ""},

    {Variable, "~*", "%PROJECTDIR%"},
    {Variable, "allusersprofile", "/var/lib"},
    {Variable, "appdata", "%HOME%/.config"},
    {Variable, "cd", "$PWD in a command, else %PROJECTDIR%"},
    {Variable, "computername", "$$(hostname) in a command, whose logtovariable fills a variable for all else"},
    {Variable, "comspec", "%DOSCMD%"},
    {Variable, "date", "$$(date +%%Y-%%m-%%d) in a command, else a variable that Get DateTime fills"},
    {Variable, "errorlevel", "$? in a command"},
    {Variable, "homedrive", "%HOME%"},
    {Variable, "homepath", "%HOME%"},
    {Variable, "localappdata", "%HOME%/.local/share"},
    {Variable, "number_of_processors", "$$(nproc) in a command"},
    {Variable, "processor_architecture", "$$(uname -m) in a command"},
    {Variable, "programdata", "/var/lib"},
    {Variable, "programfiles*", "a program's name alone, which PATH finds"},
    {Variable, "public", "/srv"},
    {Variable, "random", "a variable that Generate Random Number fills"},
    {Variable, "systemdrive", "/"},
    {Variable, "systemroot", "a program's name alone, which PATH finds"},
    {Variable, "temp", "/tmp"},
    {Variable, "time", "$$(date +%%H:%%M) in a command, else a variable that Get DateTime fills"},
    {Variable, "tmp", "/tmp"},
    {Variable, "userdomain", "$$(hostname) in a command, whose logtovariable fills a variable for all else"},
    {Variable, "username", "$$(id -un) in a command, whose logtovariable fills a variable for all else"},
    {Variable, "userprofile", "%HOME%"},
    {Variable, "windir", "a program's name alone, which PATH finds"},

    {Object, "access.*", "a program such as mdbtools in Run DOS Command"},
    {Object, "adodb.*", "a program such as mysql, psql or sqlcmd in Run DOS Command"},
    {Object, "cdo.*", "the action Send Email"},
    {Object, "excel.*", "\"libreoffice --headless\" in Run DOS Command, or a CSV file"},
    {Object, "microsoft.xmldom", "a script in Python or PowerShell"},
    {Object, "microsoft.xmlhttp", "the action HTTP Get File"},
    {Object, "msxml*http*", "the action HTTP Get File"},
    {Object, "msxml*", "a script in Python or PowerShell"},
    {Object, "outlook.*", "the action Send Email"},
    {Object, "schedule.service", "\"crontab -e\" in a terminal"},
    {Object, "shell.application", "WScript.Shell, or zip in Run DOS Command"},
    {Object, "winhttp.*", "the action HTTP Get File"},
    {Object, "win32*", "a program in Run DOS Command"},
    {Object, "winreg", "the actions for the registry, which is one of Corvane's own"},
    {Object, "winmgmts", "df for disks, ps for programs, in Run DOS Command"},
    {Object, "word.*", "\"libreoffice --headless\" in Run DOS Command"},
    {Object, "wscript.network", "WScript.Shell with ExpandEnvironmentStrings(\"%USERNAME%\")"},

    {Cmdlet, "get-aduser", "ldapsearch"},
    {Cmdlet, "*-acl", "chmod and chown"},
    {Cmdlet, "*-eventlog", "journalctl, and logger to write"},
    {Cmdlet, "get-ciminstance", "df for disks, ps for programs"},
    {Cmdlet, "get-winevent", "journalctl"},
    {Cmdlet, "get-wmiobject", "df for disks, ps for programs"},
    {Cmdlet, "*-scheduledtask*", "\"crontab -e\" in a terminal"},
    {Cmdlet, "*-service", "systemctl"},
    {Cmdlet, "*-smb*", "mount -t cifs //SERVER/SHARE FOLDER"},
    {Cmdlet, "invoke-sqlcmd", "sqlcmd"},
    {Cmdlet, "out-printer", "lp FILE"},

    {Call, "getyear", "getFullYear()"},
    {Call, "regread", "the action Read Registry Value, whose registry is one of Corvane's own"},
    {Call, "specialfolders", "ExpandEnvironmentStrings(\"%HOME%\")"},
    {Call, "startfile", "xdg-open FILE in Run DOS Command"},

    {Switch, "/b", ""},
    {Switch, "/bytes", ""},
    {Switch, "/compress", ""},
    {Switch, "/copyall", "/COPY:DATSO"},
    {Switch, "/dcopy", ""},
    {Switch, "/dst", ""},
    {Switch, "/eta", ""},
    {Switch, "/j", ""},
    {Switch, "/mt", ""},
    {Switch, "/purge", "the action Robocopy Mirror"},
    {Switch, "/sec", "/COPY:DATS"},
    {Switch, "/unicode", ""},
    {Switch, "/unilog", "/LOG:FILE"},
    {Switch, "/xjd", "/XJ"},
    {Switch, "/xjf", "/XJ"},
    {Switch, "/zb", ""},

    {Action, "action.assemblyinfo.*", "Text Find / Replace"},
    {Action, "action.msbuild.*", "\"dotnet build\" in Run DOS Command"},
    {Action, "action.nant.*", "\"dotnet build\" in Run DOS Command"},
    {Action, "action.nunit.*", "\"dotnet test\" in Run DOS Command"},
    {Action, "tmw*compileraction", "\"dotnet build\" in Run DOS Command"},
};
// clang-format on

struct TEntry {
  const TRow* Row;
  std::vector<TMask> Words;
  bool Matches(const std::vector<std::string>& words) const {
    if (words.size() < Words.size()) return false;
    for (size_t i = 0; i < Words.size(); ++i) {
      if (!Words[i].Matches(words[i])) return false;
      const bool isFile = i > 0 && words[i].size() == 2 && words[i][0] == '/' &&
                          (!std::isalnum(uint8_t(words[i][1])) || access(words[i].c_str(), F_OK) == 0);
      if (isFile) return false;
    }
    return true;
  }
};

const TEntry* Find(const std::vector<std::string>& words, std::initializer_list<TKind> kinds) {
  static const std::vector<TEntry> entries = [] {
    std::vector<TEntry> made;
    for (const TRow& row : kRows) {
      made.push_back({&row, {}});
      for (const std::string& word : Text::Split(row.Written, ' ')) made.back().Words.emplace_back(word);
    }
    return made;
  }();
  for (const TEntry& entry : entries) {
    if (std::ranges::count(kinds, entry.Row->Kind) && entry.Matches(words)) return &entry;
  }
  return nullptr;
}

// "set", "rmdir /s", "net use": what the masks of single words have found isn't meant.
std::string Sentence(const std::vector<std::string>& words, const TRow& row) {
  std::string written = words[0];
  const std::vector<std::string> masks = Text::Split(row.Written, ' ');
  for (size_t i = 1; i < masks.size() && masks[i].find('*') == std::string::npos; ++i) written += " " + words[i];
  return "\"" + written + "\" is for Windows. " + (*row.Here ? "Here it is: " + std::string(row.Here) : "Leave it out");
}

std::string Plain(std::string_view word) { return Text::Replace(Text::Replace(word, "\"", ""), "'", ""); }

// A path of this machine may be there only once the command has built it or gone to its folder. If not, the shell says so.
bool IsProgramHere(const std::string& name, const TStart& start) {
  std::string path;
  const bool isPath = name.find('/') != name.npos && name.find_first_of("\\:") == name.npos;
  return isPath || name.find('$') != name.npos || TPathUtils::SearchPath(start.Path, name, path) ||
         TPathUtils::FileExists(TPathUtils::ExpandRelativePath(name, start.Folder));
}

const TEntry* FindCommand(const std::vector<std::string>& words, const TStart& start) {
  std::vector<std::string> names = words;
  if (Text::EndsWith(names[0], ".exe"))  // C:\Windows\System32\forfiles.exe
    names[0] = std::filesystem::path(Text::Replace(names[0], "\\", "/")).stem();
  const TEntry* entry = Find(names, {Command, Idle});
  if (!entry) entry = Find(words, {Command, Idle});
  return entry && (entry->Words.size() > 1 || !IsProgramHere(words[0], start)) ? entry : nullptr;
}

// ---- Commands --------------------------------------------------------------------------------------------------------------------------

std::vector<std::string> WordsFrom(const TShellText& command, size_t at) {
  std::vector<std::string> words;
  for (; at < command.Tokens().size() && words.size() < 3; ++at) {
    const TToken& token = command.Tokens()[at];
    if (token.Kind != TToken::Word && !words.empty()) break;
    words.push_back(Plain(command.TextOf(token)));
  }
  return words;
}

bool IsSign(const TShellText& command, size_t at, std::string_view sign) {
  return at < command.Tokens().size() && command.Tokens()[at].Kind == TToken::Sign && command.TextOf(command.Tokens()[at]) == sign;
}

// start() { ... }, a file of functions that is read before, another PATH, or a program that the command itself installs or looks for
bool IsKnownToCommand(const TShellText& command, size_t at) {
  const std::vector<TToken>& tokens = command.Tokens();
  const std::string_view name = command.TextOf(tokens[at]);
  for (size_t i = 0; i < tokens.size(); ++i) {
    const std::string_view word = command.TextOf(tokens[i]);
    if (word == name && IsSign(command, i + 1, "(") && IsSign(command, i + 2, ")")) return true;
    if (i >= at || tokens[i].Kind != TToken::Word) continue;
    const bool readsNames = tokens[i].IsFirst && (word == "." || word == "source" || word == "eval" || word == "alias");
    const bool isNamed = !tokens[i].IsFirst && std::filesystem::path(Plain(word)).filename() == name;
    if (readsNames || isNamed || word.starts_with("PATH=")) return true;
  }
  return false;
}

// xcopy a b || cp -r a b: the command knows both systems.
bool HasOtherWay(const TShellText& command, std::string_view here) {
  const std::vector<TToken>& tokens = command.Tokens();
  for (size_t i = 1; i < tokens.size(); ++i) {
    const std::string_view before = command.TextOf(tokens[i - 1]);
    const bool isBranch = before == "||" || before == "else" || before == "then" || before == ")";
    if (isBranch && tokens[i].IsFirst && command.TextOf(tokens[i]) == here.substr(0, here.find(' '))) return true;
  }
  return false;
}

// MKDIR is no program here, and mkdir is.
bool HasLostCapitals(const std::string& name, const TStart& start) {
  static const std::unordered_set<std::string> ofShell{"cd", "echo", "exit", "for", "if", "set"};
  const std::string lower = Text::Lower(name);
  if (name.size() < 2 || name != Text::Upper(name) || name == lower || IsProgramHere(name, start)) return false;
  return ofShell.contains(lower) || IsProgramHere(lower, start);
}

// Behind cmd /c and call stands a command, too.
bool IsCommandOfCommand(const TShellText& command, size_t at) {
  const std::string before = at > 0 ? Text::Lower(command.TextOf(command.Tokens()[at - 1])) : std::string();
  return before == "call" || (before == "/c" && at > 1 && command.Tokens()[at - 2].IsFirst);
}

// It would write a file of that name into the present folder.
bool IsWriter(std::string_view program) {
  static const std::unordered_set<std::string> writers{
      "7z",     "7za",          "7zr",   "cp",        "cpio", "dd",        "ffmpeg", "gzip",  "bzip2",   "install",    "libreoffice",
      "ln",     "mariadb-dump", "mkdir", "mongodump", "mv",   "mysqldump", "pandoc", "pdftk", "pg_dump", "pg_dumpall", "rar",
      "rclone", "rsync",        "scp",   "sort",      "tar",  "tee",       "touch",  "unzip", "wget",    "xz",         "zip"};
  return writers.contains(std::filesystem::path(program).filename().string());
}

// mysqldump shop > shop.sql & 7z a shop.7z shop.sql. Who only waits for a line in a log may look into it.
std::string FileReadTooEarly(const TShellText& command, size_t at) {
  const std::vector<TToken>& tokens = command.Tokens();
  if (at < 2 || command.Text().find("mkfifo") != std::string::npos || !IsSign(command, at - 2, ">")) return {};
  if (at + 1 == tokens.size() || !IsWriter(command.TextOf(tokens[at + 1]))) return {};
  const std::string_view file = command.TextOf(tokens[at - 1]);
  for (size_t i = at + 1; i < tokens.size() && tokens[i].Kind == TToken::Word; ++i) {
    if (command.TextOf(tokens[i]) == file) return std::string(file);
  }
  return {};
}

// Outside of quotes it begins with D:\x; two "\" are one that the project wants.
bool IsBareDrive(std::string_view word) {
  if (word.size() < 3 || !std::isalpha(uint8_t(word[0])) || word[1] != ':' || word[2] != '\\' || IsControlSign(word, 2) ||
      word.find(':', 2) != word.npos)
    return false;
  return word.size() == 3 || std::isalnum(uint8_t(word[3])) || std::string_view("_. ").find(word[3]) != std::string_view::npos;
}

// "D:\x", or the end of --file=D:\x; a share, too. To a program here that is the beginning of a name. PowerShell gets whole scripts as a word.
std::string PlaceIn(const std::string& word, const std::string& before, std::string_view program) {
  static const std::unordered_set<std::string> ofTexts{"--exclude", "--filter", "--include", "--post-data", "--rsync-path", "-x"};
  if (ofTexts.contains(before) || ofTexts.contains(word.substr(0, word.find('=')))) return {};
  static const TRegularExpression place(R"(^(?:-[\w-]*=?|of=)?((?:[A-Za-z]:\\|\\\\[A-Za-z][\w.-]*\\).*))", {});
  static const TRegularExpression inScript(R"((?:^|\s)((?:[A-Za-z]:\\|\\\\[A-Za-z][\w.-]*\\)[^\s;]*))", {});
  const bool isScript = program == "pwsh" || program.starts_with("powershell");
  return (isScript ? inScript : place).Match(word).GroupValue(1);
}

// All that these get are files and folders, or the commands that stand in their place.
bool TakesFiles(std::string_view program) {
  static const std::unordered_set<std::string_view> takers{"cat", "cd",   "chmod", "chown", "copy", "cp",    "del",  "gzip", "head",
                                                           "ls",  "move", "mv",    "rm",    "tail", "touch", "type", "wc",   "xcopy"};
  return takers.contains(program);
}

// copy "%IN%\*.csv" finds its files there. Here "*" is a letter between quotes, unless the program itself reads it, as find does, or $(ls *.csv) stands there.
std::string QuotedMask(std::string_view program, const std::string& written, const std::string& folder) {
  static const TRegularExpression reference(R"(\$\{[^{}]*\})", {});  // ${FILE%.*}
  const std::string word = reference.Replace(written, "$$A");
  static const TRegularExpression mask(R"re(^"([^"]*[\\/])?([^"\\/]*(?<!\$)\*[^"\\/]*)"$)re", {}), command(R"(\$\(|`)", {});
  const bool takesPattern = program == "grep" || program == "findstr";
  if (!TakesFiles(program) && !takesPattern) return {};
  const TMatch match = mask.Match(word);
  const bool isPattern = takesPattern && (match.GroupValue(1).empty() || !match.GroupValue(2).starts_with("*."));
  if (!match.Success() || isPattern || command.IsMatch(word) ||
      access(TPathUtils::ExpandRelativePath(Plain(word), folder).c_str(), F_OK) == 0)
    return {};
  return "\"*\" is a letter between quotes, and finds no files: end them before it, as in \"FOLDER/\"*.csv";
}

std::string NoPlace(const std::string& written) {
  const std::string path(Text::Trim(written)), why = WhyNoPlace(path);
  return path + (why.empty() ? " is " + Text::Replace(path, "\\", "/") + " here" : " " + why + ": name a folder");
}

}  // namespace

std::string HowHere(TKind kind, std::string_view written) {
  const TEntry* entry = Find({std::string(written.substr(0, written.find(':')))}, {kind});  // date:~-4
  return entry ? Sentence({std::string(written)}, *entry->Row) : "";
}

std::string WhyNoPlace(std::string_view path) {
  const bool hasDrive = path.size() > 2 && std::isalpha(uint8_t(path[0])) && path[1] == ':' && (path[2] == '\\' || path[2] == '/');
  if (hasDrive) return "names a drive, of which there is none here";
  const bool isShare = path.starts_with("\\\\") || path.starts_with("//");
  return isShare && !MissingPlace(Text::Replace(path, "\\", "/")).empty() ? "names a share, which isn't mounted here" : "";
}

std::vector<TFinding> FindIn(const TShellText& command, const TStart& start) {
  const std::vector<TToken>& tokens = command.Tokens();
  std::vector<TFinding> found;
  const auto add = [&](const TFinding& one) {
    if (std::ranges::none_of(found, [&](const TFinding& other) { return other.Text == one.Text; })) found.push_back(one);
  };
  // Not as in git log --format=%cd%n, nor in LIKE '%date%'.
  static const TRegularExpression variable(R"(%(?|(~)[a-z]*[0-9]|(\w+):~[^%]*%|(?<!'%)(\w{4,})%))", {});
  static const std::unordered_set<std::string> fillers{"awk", "egrep", "grep", "perl", "sed"},
      runners{"env", "exec", "ionice", "nice", "nohup", "sudo", "time", "timeout", "xargs"}, ofFiles{"-o", "<", "find"};
  std::string program;
  const TEntry* entry = nullptr;  // of the program
  for (size_t i = 0; i < tokens.size(); ++i) {
    const std::string word(command.TextOf(tokens[i]));
    const bool isWord = tokens[i].Kind == TToken::Word, isTarget = tokens[i].Kind == TToken::Sign && word.ends_with('>');
    const std::string before(i > 0 ? command.TextOf(tokens[i - 1]) : "");
    if (const std::string file = IsSign(command, i, "&") ? FileReadTooEarly(command, i) : ""; !file.empty())
      add({file + " isn't written yet: \"&\" doesn't wait here for the program before it, \"&&\" does", true, tokens[i].Start});
    const bool isFirst = tokens[i].IsFirst || (isWord && IsCommandOfCommand(command, i));
    const bool mayBeRun = isWord && (runners.contains(program) || before == "-exec") && !TShellText::IsAssignment(word);
    if (isFirst || (mayBeRun && IsProgramHere(word, start))) program = Plain(word);  // sudo -u ann tar -cf a.tar b
    if (isTarget || (isFirst && !TShellText::IsAssignment(word))) {
      const std::vector<std::string> words = WordsFrom(command, i);
      entry = FindCommand(words, start);
      if (entry && !IsKnownToCommand(command, i) && !HasOtherWay(command, entry->Row->Here))
        add({Sentence(words, *entry->Row), entry->Row->Kind == Command, tokens[i].Start, entry->Words.size() > 1 ? "" : words[0]});
      else if (!entry && isFirst && HasLostCapitals(words[0], start) && !IsKnownToCommand(command, i))
        add({"\"" + word + "\" is \"" + Text::Lower(word) + "\" here: capitals count", true, tokens[i].Start});
    }
    if (!isWord) continue;
    if (word == "^" && i + 1 < tokens.size() && tokens[i + 1].Kind == TToken::LineEnd && !fillers.contains(program))  // grep -c ^
      add({"\"^\" at the end of a line is for Windows. Here it is: \\", true, tokens[i].Start});
    if (const TMatch match = variable.Match(word); match.Success() && !fillers.contains(program)) {  // sed "s/%DATE%/.../" fills a form
      if (const TEntry* named = Find({match.GroupValue(1)}, {Variable}))
        add({Sentence({match.Value()}, *named->Row), match.Value().find('~') != std::string::npos, tokens[i].Start});
    }
    const bool isBare = IsBareDrive(word), isWritten = isBare || before.ends_with('>') || IsWriter(program);
    const std::string place = isBare ? word : isFirst ? "" : PlaceIn(Plain(word), before, program);
    const bool isFile = entry || program == "pwsh" || TakesFiles(program) || (ofFiles.contains(before) && !fillers.contains(program));
    if (!place.empty() && (isWritten || isFile)) add({NoPlace(place), isWritten, tokens[i].Start});
    // What follows mostly deletes the files. The last name may be a new one, and only the shell knows what $DIR holds.
    const bool isSource = (program == "cp" || program == "mv") && i + 1 < tokens.size() && tokens[i + 1].Kind == TToken::Word;
    if (const std::string fault = QuotedMask(program, word, start.Folder); !fault.empty())
      add({fault, isSource && word.find('$') == word.npos, tokens[i].Start});
  }
  return found;
}

std::vector<TFinding> FindIn(const std::string& program, const std::vector<std::string>& parameters, const TStart& start) {
  std::vector<TFinding> found;
  std::vector<std::string> words{program};
  words.insert(words.end(), parameters.begin(), parameters.end());
  if (const TEntry* entry = FindCommand(words, start)) found.push_back({Sentence(words, *entry->Row)});
  for (size_t i = 1; i < words.size() && IsWriter(program); ++i) {
    if (const std::string place = PlaceIn(words[i], words[i - 1], program); !place.empty()) found.push_back({NoPlace(place), true});
  }
  return found;
}

std::string WithPathsOfHere(std::string command) {
  static const TRegularExpression filter(R"(\b(?:[ef]?grep|awk|perl|sed)\b)");  // to which "\b" means something
  static const TRegularExpression name(R"(^(?:[\w*?.~@#%-]| +["'/-]))"), nameInPattern(R"(^\w[\w.-])");
  size_t path = command.npos;  // the last one in which a folder was found
  for (size_t at = command.find('\\', 1); at != command.npos; at = command.find('\\', at + 1)) {
    const std::string next = command.substr(at + 1, 2);
    for (const char* signs : {"\"'", "\"' \t\n=<>"}) {  // between quotes names have blanks
      size_t start = command.find_last_of(signs, at - 1) + 1;
      const char before = start > 0 ? command[start - 1] : ' ';
      const bool isEscaped = start > 1 && command[start - 2] == '\\';  // "{\"path\": \"/srv\"}"
      if (command[start] == '-') start += 2;                           // 7z x a.zip -o/srv/out
      std::error_code none;
      if (isEscaped || command[start] != '/' || at < start + 2) continue;
      if (start != path && !std::filesystem::is_directory(command.substr(start, at - start), none)) continue;
      const bool isAtEnd = next.empty() || (next[0] == before && before != ' ');
      if (!isAtEnd && !(filter.IsMatch(command) ? nameInPattern : name).IsMatch(next)) continue;
      command[at] = '/';
      path = start;
      break;
    }
  }
  return command;
}

std::set<std::string> NamesLikePlaces(const std::string& folder) {
  static const TRegularExpression place(R"(^(?:[A-Za-z]:|\\{1,2}[A-Za-z][\w.-]*)\\)", {});
  std::set<std::string> names;
  std::error_code none;
  for (const auto& entry : std::filesystem::directory_iterator(folder.empty() ? "." : folder, none)) {
    if (const std::string name = entry.path().filename(); place.IsMatch(name)) names.insert(name);
  }
  return names;
}

bool HasTakenPlaceOfRobocopy(const TShellText& command) {
  return std::ranges::any_of(command.Tokens(), [&](const TToken& token) {
    const std::string_view program = command.TextOf(token);
    return token.IsFirst && (program == "cp" || program == "mv" || program == "rsync" || program == "rclone");
  });
}

// ---- Scripts ---------------------------------------------------------------------------------------------------------------------------

namespace {

// Outside of PowerShell's own words a statement begins with a program: robocopy $from $to
std::string FaultOfStatement(const std::string& statement) {
  static const std::unordered_set<std::string> ofPowerShell{"copy", "del",  "dir", "erase", "fc",  "for",  "if",
                                                            "md",   "move", "rd",  "ren",   "set", "type", "where"};
  const std::vector<std::string> words = Text::Split(statement, ' ');
  const TEntry* entry = ofPowerShell.contains(Text::Lower(words[0])) ? nullptr : FindCommand(words, {});
  return entry && entry->Row->Kind == Command ? Sentence(words, *entry->Row) : std::string();
}

std::string FaultsOfCommand(const std::string& command) {
  std::vector<std::string> faults;
  for (const TFinding& found : FindIn(TShellText(command), {})) faults.push_back(found.Text);
  return Text::Join(faults, "; ");
}

std::string FaultOfPath(const std::string& path) {
  const std::string why = WhyNoPlace(path);
  return why.empty() ? why : path + " " + why;
}

// What a script of these languages may hold, and what is to be said of the first group.
struct TLook {
  std::string Languages;
  TRegularExpression What;
  std::string (*Say)(const std::string& written);
};

const std::vector<TLook>& Looks() {
  using enum RegExOption;
  static const std::string drive = R"re((?:[A-Za-z]:|\\\\\w[\w.-]*)\\)re", escapedDrive = R"re((?:[A-Za-z]:|\\\\\\\\\w[\w.-]*)\\\\)re";
  // clang-format off
  static const std::vector<TLook> looks = {
      {"VBScript PowerShell", TRegularExpression("\"(" + drive + "[^\"\\r\\n]*)\"", {}), FaultOfPath},
      {"VBScript", TRegularExpression("\\.(?:Run|Exec)\\b[^\\r\\n]*?\\s(" + drive + "[^\\s\"']*)", {IgnoreCase}), FaultOfPath},
      {"PowerShell", TRegularExpression("(?:^|[\\s,(=])'?(" + drive + "[^\\s\"';,|)]*)", {MultiLine}), FaultOfPath},
      {"Python", TRegularExpression("\\br[\"'](" + drive + "[^\"'\\r\\n]*)[\"']", {}), FaultOfPath},
      {"JavaScript Python", TRegularExpression("[\"'`](" + escapedDrive + "[^\"'`\\r\\n]*)[\"'`]", {}),  // not "n:\t"
       [](const std::string& path) { return FaultOfPath(Text::Replace(path, "\\\\", "\\")); }},
      {"JavaScript VBScript Python",
       TRegularExpression(R"re((?:\.(?:Run|Exec|system|popen)|subprocess\.\w+)\s*\(?\s*\[?["']((?:[^"'\r\n]|"")+)["'])re", {IgnoreCase}),
       [](const std::string& command) { return FaultsOfCommand(Text::Replace(command, "\"\"", "\"")); }},
      {"JavaScript VBScript Python", TRegularExpression(R"re(\.(\w+)\b(?!\(\)\s*(?:\+\s*1900|%)))re", {}),  // getYear() + 1900
       [](const std::string& name) { return HowHere(Call, name); }},
      {"VBScript", TRegularExpression(R"re(\b((?:Left|Mid|Right)\s*\(\s*(?:Date|Now|Time)\b))re", {IgnoreCase}),
       [](const std::string& call) { return call + ": dates are written as 2027-01-31 here. Year(Date), Month(Date) and Day(Date) are the same everywhere"; }},
      {"Python", TRegularExpression(R"re(\b(win\w+)\b)re", {}), [](const std::string& module) { return HowHere(Object, module); }},
      {"Python", TRegularExpression(R"re((?:\+\s*["']|%s|\})((?:\\\\[\w .-]{2,})+)(?:\\\\|["']))re", {}),  // base + "\\in\\*.csv"
       [](const std::string& path) { return "\"\\\" is a letter in a name here: write " + Text::Replace(path, "\\\\", "/"); }},
      {"PowerShell", TRegularExpression(R"re((\[(?:System\.)?IO\.\w+\])::\w+\([^\r\n]*(?<![:\\])\\\w)re", {}),  // a drive is named anyway
       [](const std::string& type) { return type + " takes \"\\\" for a letter in a name: write \"/\""; }},
      {"PowerShell", TRegularExpression(R"re(\b((?:Get|Set|New|Remove|Start|Stop|Restart|Register|Unregister|Enable|Disable|Invoke|Out|Write)-[A-Z]\w+))re", {IgnoreCase}),
       [](const std::string& name) { return HowHere(Cmdlet, name); }},
      {"PowerShell", TRegularExpression(R"re((?:^|[;{|=])[ \t]*(?:&[ \t]*)?([A-Za-z][\w.]*(?![\w.-])(?: [^\s;|}]+){0,2}))re", {MultiLine}), FaultOfStatement},
  };
  // clang-format on
  return looks;
}

}  // namespace

std::vector<TFinding> FindIn(const std::string& script, const std::string& language, const TCanCreate& canCreate) {
  using enum RegExOption;
  static const TRegularExpression comment(R"(^\s*(?:'|//|#|Rem\b))", {IgnoreCase});
  static const TRegularExpression object(R"re((?:(?:CreateObject|GetObject|ActiveXObject)\s*\(?\s*["']|-ComObject\s+["']?)([\w.]+))re",
                                         {IgnoreCase});
  static const TRegularExpression separator(R"re(\b(r?split|rpartition|rfind|LastIndexOf)\s*\(\s*["']\\{1,2}["'](?!\)\.join))re",
                                            {IgnoreCase});
  std::vector<TFinding> found;
  const auto add = [&](const std::string& text, size_t at) {
    if (std::ranges::none_of(found, [&](const TFinding& other) { return other.Text == text; })) found.push_back({text, false, at});
  };
  const auto look = [&](const TRegularExpression& what, const std::function<std::string(const std::string&)>& say) {
    for (const TMatch& match : what.Matches(script)) {
      const size_t line = script.rfind('\n', match.ByteStart()) + 1;
      if (comment.IsMatch(script.substr(line, match.ByteStart() - line))) continue;
      if (const std::string text = say(match.GroupValue(1)); !text.empty()) add(text, match.ByteStart());
    }
  };
  for (const TLook& one : Looks()) {
    if (Text::Lower(one.Languages).find(Text::Lower(language)) != std::string::npos) look(one.What, one.Say);
  }
  look(object, [&](const std::string& name) {
    const std::string how = HowHere(Object, name);
    return canCreate(name) ? std::string() : how.empty() ? name + " can't be created here" : how;
  });
  const bool knowsBoth = script.find("\"/\"") != script.npos || script.find("'/'") != script.npos;
  if (!Text::Same(language, "VBScript") && !knowsBoth) {
    look(separator, [&](const std::string& name) {
      const bool findsItself = Text::Same(language, "JavaScript") && name != "split";  // in a path of this machine
      return findsItself ? std::string() : name + " looks for \"\\\", and the paths that a run gives have \"/\"";
    });
  }
  std::ranges::stable_sort(found, {}, &TFinding::At);
  return found;
}

}  // namespace Brantex::FromWindows
