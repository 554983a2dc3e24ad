#include "Core/Process/FromWindows.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <span>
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

// Each word of what is written is a mask, or several with "|" between them, and "**" stands for any words. "/?" is a switch, and no file. A name that has a
// row for itself alone counts only where there is no program of that name. The first row that fits counts. MASK becomes the mask that is written there.
struct TRow {
  TKind Kind;
  const char *Written, *Here;
};
// clang-format off
constexpr TRow kRows[] = {
    // Files and folders
    {Command, "attrib", "chmod u+w FILE for -r, chmod a-w FILE for +r"},
    {Command, "cacls|icacls", "chmod and chown"},
    {Command, "certutil -hashfile * md5", "md5sum FILE"},
    {Command, "certutil -hashfile * sha256", "sha256sum FILE"},
    {Command, "certutil -hashfile", "sha1sum FILE"},
    {Command, "certutil -urlcache", "curl -o FILE ADDRESS"},
    {Command, "comp", "cmp A B"},
    {Command, "copy ** +|*[!+]+[!+]*", "cat A B > TO, or cat B >> A where TO is A"},
    {Command, "copy ** prn|lpt[0-9]", "lp FILE"},
    {Command, "copy ** nul", ": > FILE"},
    {Command, "copy ** *[*]* [!*]*.csv|[!*]*.txt", "cat FILES > TO"},
    {Command, "copy ** *[*?]*", "the action Copy File(s), or find FOLDER -maxdepth 1 -type f -iname 'MASK' -exec cp -pt TO {} +"},
    {Command, "copy", "cp -p FROM TO"},
    {Command, "del|erase ** /s", "find FOLDER -type f -iname 'MASK' -perm -200 -delete, without -perm -200 for /f"},
    {Command, "del|erase ** *[*?]*", "the action Delete File(s), or find FOLDER -maxdepth 1 -type f -iname 'MASK' -perm -200 -delete"},
    {Command, "del|erase ** /f", "rm -f FILE"},
    {Command, "del|erase", "rm -f FILE, which takes read-only ones, too"},
    {Command, "dir ** /s", "find FOLDER -iname 'MASK'"},
    {Command, "dir ** /o-d*|/o:-d*|/b/o-d*", "ls -t FOLDER, or (cd FOLDER && ls -t *.txt)"},
    {Command, "dir ** /od*|/o:d*|/b/od*", "ls -tr FOLDER, or (cd FOLDER && ls -tr *.txt)"},
    {Command, "dir ** /o-s*|/o:-s*|/b/o-s*", "ls -S FOLDER, or (cd FOLDER && ls -S *.txt)"},
    {Command, "dir ** /os*|/o:s*|/b/os*", "ls -Sr FOLDER, or (cd FOLDER && ls -Sr *.txt)"},
    {Command, "dir ** /o-n*|/o:-n*|/b/o-n*", "ls -r FOLDER, or (cd FOLDER && ls -r *.txt)"},
    {Command, "dir ** /ad|/a:d|/b/ad", "ls -d FOLDER/*/"},
    {Command, "dir ** /a-d|/a:-d|/b/a-d", "find FOLDER -maxdepth 1 -type f"},
    {Command, "dir ** /[a-z]", "ls FOLDER, or (cd FOLDER && ls *.txt)"},
    {Command, "expand *.cab|*.??_", "cabextract FILE"},
    {Command, "fc", "diff A B"},
    {Command, "find ** /[cinv]", "grep -F, with -c for /c, -i for /i and -v for /v"},
    {Command, "| find [!$-/~]*", "| grep -F 'TEXT'"},
    {Command, "find [!$-/~]* [!*]*.log|[!*]*.txt", "grep -F 'TEXT' FILE"},
    {Command, "findstr ** /c:*", "grep -F 'TEXT' FILE"},
    {Command, "findstr", "grep -E 'ONE|OTHER' FILE"},
    {Command, "forfiles ** /s ** *del?*@*", "find FOLDER -type f -iname 'MASK' -mtime +30 -delete"},
    {Command, "forfiles ** *del?*@*", "find FOLDER -maxdepth 1 -type f -iname 'MASK' -mtime +30 -delete"},
    {Command, "forfiles ** *rd?/s*@*", "find FOLDER -mindepth 1 -maxdepth 1 -type d -mtime +30 -exec rm -r {} +"},
    {Command, "forfiles ** /s", "find FOLDER -type f -iname 'MASK' -mtime +30 -exec COMMAND {} ';'"},
    {Command, "forfiles", "find FOLDER -maxdepth 1 -type f -iname 'MASK' -mtime +30 -exec COMMAND {} ';'"},
    {Command, "makecab", "tar -czf"},
    {Command, "md", "mkdir -p FOLDER"},
    {Command, "mklink ** /h", "ln TARGET NAME"},
    {Command, "mklink", "ln -sfT TARGET NAME"},
    {Command, "more /?", "cat FILE"},
    {Command, "more +1", "tail -n +2 FILE"},
    {Idle, "more +[2-9]*", "tail -n +3 FILE, where +2 left out two lines"},
    {Command, "move ** *[*?]*", "the action Move File(s), or find FOLDER -maxdepth 1 -type f -iname 'MASK' -exec mv -t TO {} +"},
    {Command, "move", "mv FROM TO"},
    {Command, "rd|rmdir ** /s", "rm -rf FOLDER"},
    {Command, "rd|rmdir ** /q", "rmdir FOLDER"},
    {Command, "rd", "rmdir FOLDER"},
    {Command, "ren ** *[*]*", "for f in FOLDER/*.txt; do mv -nT \"$f\" \"${f%%.*}.old\"; done"},
    {Command, "ren|rename", "[ ! -e FOLDER/NEW ] && mv FOLDER/OLD FOLDER/NEW"},
    {Command, "replace", "the action Copy File(s)"},
    {Command, "robocopy ** /mir|/purge", "the action Robocopy Mirror or rsync with options that mean the same"},
    {Command, "robocopy ** /mov", "the action Move File(s)"},
    {Command, "robocopy ** /move", "the action Robocopy Move"},
    {Command, "robocopy", "the action Robocopy or rsync with options that mean the same"},
    {Command, "sort ** /+[0-9]*", "sort -k1.10 FILE"},
    {Command, "sort ** /unique", "sort -u FILE"},
    {Command, "sort ** /[or]", "sort, with -r for /r and -o FILE for /o"},
    {Command, "subst ** /d", "rm NAME"},
    {Command, "subst", "ln -sfT FOLDER NAME"},
    {Command, "takeown", "chown"},
    {Idle, "tar xf|-xf|-x*f *.zip", "unzip ARCHIVE.zip, unless tar itself has made it"},
    {Command, "tar ** -a ** -*f *.zip", "zip -r ARCHIVE.zip FILES"},  // where "-a" makes what the name says
    {Command, "tar ** -a*f|-[a-z]*a*f *.zip", "zip -r ARCHIVE.zip FILES"},
    {Command, "tree /?", "find FOLDER"},
    {Command, "type *.csv|*.log|*.sql|*.txt", "cat FILE"},
    {Command, "type nul", ": (it makes an empty file, too: \": > FILE\")"},
    {Command, "xcopy ** /exclude:*", "the action XCopy"},
    {Command, "xcopy ** *[*?]* ** /[es]", "the action XCopy, or mkdir -p TO && cp -rp FROM/. TO for all files"},
    {Command, "xcopy ** /d", "mkdir -p TO && cp -rpu FROM/. TO, or the action XCopy"},
    {Command, "xcopy ** /[es]", "mkdir -p TO && cp -rp FROM/. TO, or the action XCopy"},
    {Command, "xcopy", "mkdir -p TO && cp -p FILES TO, or the action XCopy"},
    // Left behind a program of this machine
    {Command, "cp ** +", "cat A B > TO, or cat B >> A where TO is A"},
    {Command, "cp ** /y", "cp -p FROM TO"},
    {Command, "mv ** /y", "mv FROM TO"},
    {Command, "rm ** /[fqs]", "rm -f FILES, or rm -rf FOLDER"},
    // What batch files do. What follows the words of an "if" is a command again.
    {Idle, "@echo", ""},
    {Command, "@?*", "the command behind the \"@\""},
    {Command, "if %errorlevel% == *", "if [ $? -eq 0 ]; then ...; fi"},
    {Command, "if %errorlevel%==*", "if [ $? -eq 0 ]; then ...; fi"},
    {Command, "if not %errorlevel% == *", "if [ $? -ne 0 ]; then ...; fi"},
    {Command, "if not %errorlevel%==*", "if [ $? -ne 0 ]; then ...; fi"},
    {Command, "if * == *", "if [ \"%NAME%\" = VALUE ]; then ...; fi"},
    {Command, "if *==*", "if [ \"%NAME%\" = VALUE ]; then ...; fi"},
    {Command, "if /i * == *", "if [ \"%NAME%\" = VALUE ]; then ...; fi"},
    {Command, "if /i *==*", "if [ \"%NAME%\" = VALUE ]; then ...; fi"},
    {Command, "if not * == *", "if [ \"%NAME%\" != VALUE ]; then ...; fi"},
    {Command, "if not *==*", "if [ \"%NAME%\" != VALUE ]; then ...; fi"},
    {Command, "if * equ *", "if [ $? -eq 0 ]; then ...; fi"},
    {Command, "if * geq *", "if [ $? -ge 8 ]; then ...; fi"},
    {Command, "if * gtr *", "if [ $? -gt 7 ]; then ...; fi"},
    {Command, "if * leq *", "if [ $? -le 7 ]; then ...; fi"},
    {Command, "if * lss *", "if [ $? -lt 8 ]; then ...; fi"},
    {Command, "if * neq *", "if [ $? -ne 0 ]; then ...; fi"},
    {Command, "if defined *", "if [ -n \"$NAME\" ]; then ...; fi"},
    {Command, "if errorlevel *", "if [ $? -ge 1 ]; then ...; fi"},
    {Command, "if exist ?:|?:/|?:\\|?:\\[!a-z0-9_.$%]*", "if mountpoint -q FOLDER; then ...; fi"},
    {Command, "if exist *[*]*", "if ls FILES > /dev/null 2>&1; then ...; fi"},
    {Command, "if exist *", "if [ -e FILE ]; then ...; fi"},
    {Command, "if not defined *", "if [ -z \"$NAME\" ]; then ...; fi"},
    {Command, "if not errorlevel *", "if [ $? = 0 ]; then ...; fi"},
    {Command, "if not exist ?:|?:/|?:\\|?:\\[!a-z0-9_.$%]*", "if ! mountpoint -q FOLDER; then ...; fi"},
    {Command, "if not exist *[*]*", "if ! ls FILES > /dev/null 2>&1; then ...; fi"},
    {Command, "if not exist *", "if [ ! -e FILE ]; then ...; fi"},
    {Command, "[a-z]:", "cd FOLDER"},
    {Command, "call ?*.bat|?*.cmd", "a shell script in place of the batch file"},
    {Command, "call", "the command itself, without \"call\""},
    {Command, "cd|chdir /d", "cd FOLDER"},
    {Command, "cd..", "cd .."},
    {Command, "cd\\*", "cd FOLDER"},
    {Command, "cd \\[a-z]*", "cd /FOLDER"},
    {Command, "choice", "sleep 5"},
    {Command, "cmd|%comspec%", "the command behind it"},
    {Command, "exit /b", "exit"},
    {Command, "for /d", "for f in FOLDER/*/; do [ -e \"$f\" ] || continue; ...; done, with \"$f\" for %%F"},
    {Command, "for /f", "NAME=$$(COMMAND), or: tr -d '\\r' < FILE | while read -r f || [ \"$f\" ]; do ...; done, with \"$f\" for %%F"},
    {Command, "for /l", "for i in $$(seq 1 10); do ...; done, with \"$i\" for %%I"},
    {Command, "for /r", "find FOLDER -type f -iname 'MASK' -exec COMMAND {} ';'"},
    {Command, "for %*", "for f in *.txt; do [ -e \"$f\" ] || continue; ...; done, with \"$f\" for %%F"},
    {Command, "goto :eof", "exit"},
    {Command, "goto", "if ...; then ...; fi"},
    {Command, "set /a", "NAME=$$((1 + 2))"},
    {Command, "set /p", "read -r NAME < FILE"},
    {Command, "set *=*", "export NAME=\"VALUE\", and \"$NAME\" in place of %NAME%"},
    {Command, "setx", "export NAME=\"VALUE\""},
    {Command, "start http*", "curl ADDRESS"},
    {Command, "start ** /wait", "the program itself"},
    {Command, "start", "the program itself, with \"&\" behind it where nobody waits for it"},
    {Command, "ping ** -n 1", "ping -c 1 HOST, which writes ttl= in small letters"},
    {Command, "ping ** -n [0-9]|[0-9][0-9]", "sleep 5"},
    {Command, "timeout /?", "sleep 5"},
    {Command, "timeout * /nobreak", "sleep 5"},
    {Command, "where", "command -v"},
    // The machine and its programs
    {Command, "?*.bat|?*.cmd", "a shell script"},
    {Command, "?*.exe", "the program's name alone, once it is installed"},
    {Command, "appcmd", "the tools of your web server"},
    {Command, "bitsadmin", "curl -o FILE ADDRESS"},
    {Command, "blat|msg", "the action Send Email"},
    {Command, "chkdsk", "fsck DISK"},
    {Command, "compact|defrag|explorer|gpupdate|notepad|regsvr32|rundll32", ""},
    {Command, "cscript|wscript", "the action Run Script"},
    {Command, "date /?", "date +%%Y-%%m-%%d"},
    {Command, "devenv|msbuild", "dotnet build"},
    {Command, "eventcreate", "logger"},
    {Command, "ftp ** -s:*", "the actions for FTP"},
    {Command, "gswin*", "gs"},
    {Command, "iexplore", "curl ADDRESS"},
    {Command, "iisreset", "systemctl restart NAME"},
    {Command, "ipconfig", "ip address"},
    {Command, "msiexec|winget", "apt-get install NAME"},
    {Command, "mstest|vstest.console", "dotnet test"},
    {Command, "net start", "systemctl start NAME"},
    {Command, "net stop", "systemctl stop NAME"},
    {Command, "net use ** /d*", "umount FOLDER"},
    {Command, "net use", "mountpoint -q FOLDER || mount -t cifs //SERVER/SHARE FOLDER || exit 1"},
    {Command, "netsh", "ip for addresses, nft for the firewall"},
    {Command, "ntbackup|vssadmin|wbadmin", "rsync or tar"},
    {Command, "nuget", "dotnet restore"},
    {Command, "osql", "sqlcmd"},
    {Command, "powershell", "pwsh, or the action Run Script"},
    {Command, "print|acrord32", "lp FILE"},
    {Command, "pscp", "scp"},
    {Command, "psexec|plink", "ssh HOST COMMAND"},
    {Command, "psftp", "the actions for SFTP"},
    {Command, "py|python", "python3"},
    {Command, "rar", "7z a ARCHIVE.7z FILES, or rar itself, once it is installed"},
    {Command, "reg", "the actions for the registry, which is one of Corvane's own"},
    {Command, "runas", "sudo -u USER"},
    {Command, "sc query", "systemctl is-active --quiet NAME, without a find behind it"},
    {Command, "sc", "systemctl"},
    {Command, "schtasks", "crontab -e"},
    {Command, "shutdown ** /a", "shutdown -c"},
    {Command, "shutdown ** /r", "shutdown -r now"},
    {Command, "shutdown ** /[ps]", "shutdown -h now"},
    {Command, "signtool", "osslsigncode sign"},
    {Command, "systeminfo|ver", "uname -a"},
    {Command, "taskkill ** /pid", "kill NUMBER"},
    {Command, "taskkill", "pkill -x NAME"},
    {Command, "tasklist", "ps -e"},
    {Command, "time /?", "date +%%H:%%M"},
    {Command, "tracert", "traceroute"},
    {Command, "w32tm", "timedatectl"},
    {Command, "wevtutil", "journalctl"},
    {Command, "winrar", "7z a ARCHIVE.7z FILES"},
    {Command, "winscp*", "the actions for SFTP"},
    {Command, "wmic", "df for disks, ps for programs"},
    {Command, "wzunzip", "unzip ARCHIVE.zip -d FOLDER"},
    {Command, "wzzip", "zip -r ARCHIVE.zip FILES"},
    // What the rest of a command does its work without
    {Idle, "::*|rem", "#"},
    {Idle, ">|>> nul", "/dev/null"},
    {Idle, ":[a-z]*", ""},
    {Idle, "chcp|cls|color|endlocal|pause|setlocal|title", ""},
    {Idle, "echo.", "echo"},

    {Variable, "%?", "\"$f\""},  // of a loop
    {Variable, "%~dp?", "$$(dirname \"$f\")/"},
    {Variable, "%~n?", "$$(basename \"$f\" .txt)"},
    {Variable, "%~nx?", "$$(basename \"$f\")"},
    {Variable, "%~*", "\"$f\""},
    {Variable, "~*", "%PROJECTDIR%"},
    {Variable, "allusersprofile|programdata", "/var/lib"},
    {Variable, "appdata", "%HOME%/.config"},
    {Variable, "cd", "$PWD in a command, else %PROJECTDIR%"},
    {Variable, "computername|userdomain", "$$(hostname) in a command, whose logtovariable fills a variable for all else"},
    {Variable, "comspec", "%DOSCMD%"},
    {Variable, "date", "$$(date +%%Y-%%m-%%d) in a command, else a variable that Get DateTime fills"},
    {Variable, "errorlevel", "$? in a command"},
    {Variable, "homedrive|homepath|userprofile", "%HOME%"},
    {Variable, "localappdata", "%HOME%/.local/share"},
    {Variable, "number_of_processors", "$$(nproc) in a command"},
    {Variable, "processor_architecture", "$$(uname -m) in a command"},
    {Variable, "programfiles*|systemroot|windir", "a program's name alone, which PATH finds"},
    {Variable, "public", "/srv"},
    {Variable, "random", "a variable that Generate Random Number fills"},
    {Variable, "systemdrive", "/"},
    {Variable, "temp|tmp", "/tmp"},
    {Variable, "time", "$$(date +%%H:%%M) in a command, else a variable that Get DateTime fills"},
    {Variable, "username", "$$(id -un) in a command, whose logtovariable fills a variable for all else"},

    {Object, "access.*", "a program such as mdbtools in Run DOS Command"},
    {Object, "adodb.stream", "CreateTextFile of Scripting.FileSystemObject, which writes UTF-8"},
    {Object, "adodb.*", "a program such as mysql, psql or sqlcmd in Run DOS Command"},
    {Object, "cdo.*|outlook.*", "the action Send Email"},
    {Object, "excel.*", "\"libreoffice --headless\" in Run DOS Command, or a CSV file"},
    {Object, "microsoft.xmldom", "a script in Python or PowerShell"},
    {Object, "microsoft.xmlhttp|msxml*http*|winhttp.*", "the action HTTP Get File"},
    {Object, "msxml*", "a script in Python or PowerShell"},
    {Object, "schedule.service", "\"crontab -e\" in a terminal"},
    {Object, "shell.application", "WScript.Shell, or zip in Run DOS Command"},
    {Object, "win32*", "a program in Run DOS Command"},
    {Object, "winreg", "the actions for the registry, which is one of Corvane's own"},
    {Object, "winmgmts", "df for disks, ps for programs, in Run DOS Command"},
    {Object, "word.*", "\"libreoffice --headless\" in Run DOS Command"},
    {Object, "wscript.network", "WScript.Shell with ExpandEnvironmentStrings(\"%USERNAME%\")"},

    {Cmdlet, "get-aduser", "ldapsearch"},
    {Cmdlet, "*-acl", "chmod and chown"},
    {Cmdlet, "*-eventlog", "journalctl, and logger to write"},
    {Cmdlet, "get-ciminstance|get-wmiobject", "df for disks, ps for programs"},
    {Cmdlet, "get-winevent", "journalctl"},
    {Cmdlet, "*-scheduledtask*", "\"crontab -e\" in a terminal"},
    {Cmdlet, "*-service", "systemctl"},
    {Cmdlet, "*-smb*", "mount -t cifs //SERVER/SHARE FOLDER"},
    {Cmdlet, "invoke-sqlcmd", "sqlcmd"},
    {Cmdlet, "out-printer", "lp FILE"},

    {Call, "createshortcut", "ln -s TARGET NAME in Run DOS Command"},
    {Call, "driveexists", "FolderExists(\"/srv/backup\")"},
    {Call, "drives", "df in Run DOS Command"},
    {Call, "getdrive", "Exec(\"df -m --output=avail /srv | tail -1\").StdOut.ReadAll of WScript.Shell, which has the free space in MB"},
    {Call, "getyear", "getFullYear()"},
    {Call, "mapnetworkdrive", "the folder where /etc/fstab mounts the share"},
    {Call, "popup", "Action.Echo"},
    {Call, "regread", "the action Read Registry Value, whose registry is one of Corvane's own"},
    {Call, "regwrite", "the action Write Registry Value, whose registry is one of Corvane's own"},
    {Call, "scriptfullname", "ProjectDir, which is the folder of the project"},
    {Call, "sendkeys", "the options of the program itself"},
    {Call, "shortname", "Name"},
    {Call, "shortpath", "Path"},
    {Call, "specialfolders", "ExpandEnvironmentStrings(\"%HOME%\")"},
    {Call, "startfile", "xdg-open FILE in Run DOS Command"},
    {Call, "type", "GetExtensionName"},

    {Switch, "/b|/bytes|/compress|/dcopy|/dst|/eta|/j|/mt|/unicode|/zb", ""},
    {Switch, "/copyall", "/COPY:DATSO"},
    {Switch, "/purge", "the action Robocopy Mirror"},
    {Switch, "/sec", "/COPY:DATS"},
    {Switch, "/unilog", "/LOG:FILE"},
    {Switch, "/xjd|/xjf", "/XJ"},

    {Action, "action.assemblyinfo.*", "Text Find / Replace"},
    {Action, "action.msbuild.*|action.nant.*|tmw*compileraction", "\"dotnet build\" in Run DOS Command"},
    {Action, "action.nunit.*", "\"dotnet test\" in Run DOS Command"},
};
// clang-format on

struct TEntry {
  const TRow* Row;
  std::vector<std::string> Words;
  std::vector<std::vector<TMask>> Masks;
  bool Fits(size_t mask, const std::string& word) const {
    return std::ranges::any_of(Masks[mask], [&](const TMask& one) { return one.Matches(word); });
  }
  bool Matches(const std::vector<std::string>& words, size_t mask = 0, size_t at = 0) const {
    if (mask == Masks.size()) return true;
    if (Words[mask] == "**") return Matches(words, mask + 1, at) || (at < words.size() && Matches(words, mask, at + 1));
    return at < words.size() && Fits(mask, words[at]) && !IsFile(words, at) && Matches(words, mask + 1, at + 1);
  }
  static bool IsFile(const std::vector<std::string>& words, size_t at) {
    const std::string& word = words[at];
    return at > 0 && word.size() == 2 && word[0] == '/' && (!std::isalnum(uint8_t(word[1])) || access(word.c_str(), F_OK) == 0);
  }
};

const TEntry* Find(const std::vector<std::string>& words, std::initializer_list<TKind> kinds) {
  static const std::vector<TEntry> entries = [] {
    std::vector<TEntry> made;
    for (const TRow& row : kRows) {
      made.push_back({&row, Text::Split(row.Written, ' '), {}});
      for (const std::string& word : made.back().Words) {
        std::vector<TMask>& masks = made.back().Masks.emplace_back();
        for (const std::string& mask : word == "|" ? std::vector{word} : Text::Split(word, '|')) masks.emplace_back(mask);
      }
    }
    return made;
  }();
  for (const TEntry& entry : entries) {
    if (std::ranges::count(kinds, entry.Row->Kind) && entry.Matches(words)) return &entry;
  }
  return nullptr;
}

// The last part of report\\*.txt, as find takes it: there "*.*" leaves out names without a dot. What only the shell knows stays for people to fill in.
std::string MaskIn(const std::vector<std::string>& words) {
  for (size_t i = 1; i < words.size(); ++i) {
    std::string mask = words[i].substr(words[i].find_last_of("\\/") + 1);
    if (mask.find_first_of("*?") == mask.npos || mask.find_first_of("$%@ ") != mask.npos) continue;
    return mask.ends_with("*.*") ? mask.substr(0, mask.size() - 2) : mask;
  }
  return "MASK";
}

// "set", "rmdir /s", "net use": what a "*" has found isn't meant.
std::string Sentence(const std::vector<std::string>& words, const TEntry& entry) {
  std::string written = words[0];
  size_t at = 1;
  for (size_t i = 1; i < entry.Words.size(); ++i) {
    if (entry.Words[i] == "**") continue;
    if (entry.Words[i].find('*') != std::string::npos) break;
    while (!entry.Fits(i, words[at])) ++at;
    written += " " + words[at++];
  }
  const std::string here = Text::Replace(entry.Row->Here, "MASK", MaskIn(words));
  return "\"" + written + "\" is for Windows. " + (here.empty() ? "Leave it out" : "Here it is: " + here);
}

std::string Plain(std::string_view word) { return Text::Replace(Text::Replace(word, "\"", ""), "'", ""); }

// 7z of C:\Program Files\7-Zip\7z.exe
std::string NameOf(std::string_view program) {
  const std::filesystem::path path = Text::Replace(program, "\\", "/");
  return Text::Same(path.extension().string(), ".exe") ? Text::Lower(path.stem().string()) : path.filename().string();
}

// A path of this machine may be there only once the command has built it or gone to its folder. If not, the shell says so.
bool IsProgramHere(const std::string& name, const TStart& start) {
  std::string path;
  const bool isPath = name.find('/') != name.npos && name.find_first_of("\\:") == name.npos;
  return isPath || name.find('$') != name.npos || TPathUtils::SearchPath(start.Path, name, path) ||
         TPathUtils::FileExists(TPathUtils::ExpandRelativePath(name, start.Folder));
}

// A name that only Windows has.
bool HasOwnRow(const std::string& name) {
  const TEntry* const entry = Find({name}, {Command, Idle});
  return entry && entry->Words.size() == 1 && entry->Words[0].find('*') == name.npos;
}

const TEntry* FindCommand(const std::vector<std::string>& words, const TStart& start) {
  std::vector<std::string> names = words;
  if (Text::EndsWith(names[0], ".exe")) names[0] = NameOf(names[0]);
  const TEntry* entry = Find(names, {Command, Idle});
  if (!entry) entry = Find(words, {Command, Idle});
  const bool looksThere =
      words.size() > 1 && words[0] == "find" && TPathUtils::DirectoryExists(TPathUtils::ExpandRelativePath(words[1], start.Folder));
  const bool isOfHere = looksThere || (Find({words[0]}, {Command, Idle}) && IsProgramHere(words[0], start));
  return isOfHere ? nullptr : entry;
}

// ---- Commands --------------------------------------------------------------------------------------------------------------------------

std::vector<std::string> WordsFrom(const TShellText& command, size_t at) {
  std::vector<std::string> words;
  static const TRegularExpression joined(R"(^(?:/[a-z]){2,}$)", {RegExOption::IgnoreCase});  // xcopy /s/e
  for (; at < command.Tokens().size(); ++at) {
    const TToken& token = command.Tokens()[at];
    if (token.Kind != TToken::Word && !words.empty()) break;
    const std::string word = Plain(command.TextOf(token));
    if (!joined.IsMatch(word)) words.push_back(word);
    else
      for (size_t i = 0; i < word.size(); i += 2) words.push_back(word.substr(i, 2));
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

// xcopy a b || cp -r a b; if ...; then xcopy a b; else cp -r a b; fi: the command knows both systems.
bool HasOtherWay(const TShellText& command, size_t at, const std::string& here) {
  const std::vector<TToken>& tokens = command.Tokens();
  const auto ends = [&](const TToken& token, bool isLine) {
    const std::string_view word = command.TextOf(token);
    return word == "fi" || word == "esac" || (isLine && (token.Kind == TToken::LineEnd || word == ";"));
  };
  for (size_t i = 1; i < tokens.size(); ++i) {
    const std::string before(command.TextOf(tokens[i - 1])), word(command.TextOf(tokens[i]));
    const bool isBranch = (before == "||" && i > at) || before == "else" || before == "then" || before == ")";
    const bool isOther = isBranch && tokens[i].IsFirst && word != "do" && word != command.TextOf(tokens[at]);
    const auto between = std::span(tokens).subspan(std::min(i, at), std::max(i, at) - std::min(i, at));
    if (isOther && (" " + here + " ").find(" " + word + " ") != here.npos &&
        std::ranges::none_of(between, [&](const TToken& token) { return ends(token, before == "||"); }))
      return true;
  }
  return false;
}

bool IsOfShell(const std::string& word) {
  static const std::unordered_set<std::string> words{
      "alias",     "bg",       "bind",   "break",  "builtin", "caller", "case",     "cd",      "command", "continue", "coproc",  "declare",
      "dirs",      "disown",   "do",     "done",   "echo",    "elif",   "else",     "enable",  "esac",    "eval",     "exec",    "exit",
      "export",    "false",    "fc",     "fg",     "fi",      "for",    "function", "getopts", "hash",    "help",     "history", "if",
      "in",        "jobs",     "kill",   "let",    "local",   "logout", "mapfile",  "popd",    "printf",  "pushd",    "pwd",     "read",
      "readarray", "readonly", "return", "select", "set",     "shift",  "shopt",    "source",  "suspend", "test",     "then",    "time",
      "times",     "trap",     "true",   "type",   "typeset", "ulimit", "umask",    "unalias", "unset",   "until",    "wait",    "while"};
  return words.contains(word);
}

// MKDIR is no program here, and mkdir is.
bool HasLostCapitals(const std::string& name, const TStart& start) {
  const std::string lower = Text::Lower(name);
  if (name.size() < 2 || name != Text::Upper(name) || name == lower || IsProgramHere(name, start)) return false;
  return IsOfShell(lower) || IsProgramHere(lower, start);
}

// Behind cmd /c and call stands a command, too.
bool IsCommandOfCommand(const TShellText& command, size_t at) {
  const std::string before = at > 0 ? Text::Lower(command.TextOf(command.Tokens()[at - 1])) : std::string();
  return before == "call" || (before == "/c" && at > 1 && command.Tokens()[at - 2].IsFirst);
}

bool StartsOthers(const std::string& program) {
  static const std::unordered_set<std::string> runners{"env", "exec", "ionice", "nice", "nohup", "sudo", "time", "timeout", "xargs"};
  return runners.contains(program);
}

// It would write a file of that name into the present folder.
bool IsWriter(std::string_view program) {
  static const std::unordered_set<std::string> writers{
      "7z",          "cabextract", "img2pdf", "ocrmypdf", "pdfunite", "tesseract",     "unrar", "7za",       "7zr", "borg",
      "bzip2",       "convert",    "cp",      "cpio",     "dd",       "ffmpeg",        "flac",  "gpg",       "gs",  "gzip",
      "install",     "lame",       "lftp",    "ln",       "magick",   "libreoffice",   "mkdir", "mongodump", "mv",  "mariadb-dump",
      "mongoexport", "mysqldump",  "pandoc",  "pdftk",    "pg_dump",  "pg_basebackup", "pigz",  "qpdf",      "rar", "pg_dumpall",
      "rclone",      "restic",     "rsync",   "scp",      "sftp",     "soffice",       "sort",  "sox",       "tar", "sqlite3",
      "tee",         "touch",      "unzip",   "wget",     "xz",       "wkhtmltopdf",   "zip",   "zstd"};
  return writers.contains(NameOf(program));
}

// It would write if it were here.
bool IsWriterThere(std::string_view program) {
  static const std::unordered_set<std::string> writers{"copy", "md", "move", "robocopy", "xcopy"};
  return IsWriter(program) || writers.contains(Text::Lower(NameOf(program)));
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

// echo Done (all) >> log.txt, which no shell reads; but !(*.txt) is a mask.
bool OpensGroupInText(const TShellText& command, size_t at) {
  const TToken& before = command.Tokens()[at - 1];
  return before.Kind == TToken::Word && !before.IsFirst && strchr("?*+@!", command.Text()[command.Tokens()[at].Start - 1]) == nullptr;
}

// What follows these options.
bool TakesText(const std::string& option) {
  static const std::unordered_set<std::string> takers{"--exclude",   "--filter",     "--include", "--out-format",
                                                      "--post-data", "--rsync-path", "-x"};
  return takers.contains(option);
}

// What a program gets of the word, where a "\" in it may part folders.
std::string NameIn(const std::string& word, const TStart& start) {
  if (word.find("${") != word.npos) return WithValues(Text::Replace(Plain(word), "\\\\", "\\"), start.Environment);
  const bool isQuoted = word.find_first_of("\"'") != word.npos;
  const std::string name = isQuoted ? Text::Replace(Plain(word), "\\\\", "\\") : word;
  if (name.size() > 1 && name[0] == '.' && std::isalpha(uint8_t(name[1])) && name.find(' ') != name.npos)
    return NameIn(name.substr(name.rfind(' ') + 1), start);  // sqlite3 ".backup in\a.db"
  const size_t letter = name.find('\\');
  const char next = letter == name.npos ? 0 : name[std::min(letter + 1, name.size() - 1)];
  return std::isalnum(uint8_t(next)) || uint8_t(next) >= 0x80 || strchr("_.*\\", next) ? name : "";
}

// "D:\x", or the end of --file=D:\x; a share, too. To a program here that is the beginning of a name. PowerShell gets whole scripts as a word.
std::string PlaceIn(const std::string& word, const std::string& before, std::string_view program) {
  if (TakesText(before) || TakesText(word.substr(0, word.find('=')))) return {};
  static const TRegularExpression place(R"(^(?:-[\w-]*=?|of=)?((?:[A-Za-z]:\\|\\\\[A-Za-z][\w.-]*\\).*))", {});
  static const TRegularExpression inScript(R"((?:^|\s)((?:[A-Za-z]:\\|\\\\[A-Za-z][\w.-]*\\)[^\s;]*))", {});
  const bool isScript = program == "pwsh" || program.starts_with("powershell");
  return (isScript ? inScript : place).Match(word).GroupValue(1);
}

// All that these get are files and folders.
bool TakesFiles(std::string_view program) {
  static const std::unordered_set<std::string_view> takers{"cat", "cd", "chmod", "chown", "cp",    "gzip", "head",
                                                           "ls",  "mv", "rm",    "tail",  "touch", "wc"};
  return takers.contains(program);
}

// On Windows "%IN%\*.csv" finds files. Here "*" is a letter between quotes, unless the program itself reads it, as find does, or $(ls *.csv) stands there.
std::string QuotedMask(std::string_view program, const std::string& written, const std::string& folder) {
  static const TRegularExpression reference(R"(\$\{[^{}]*\})", {});  // ${FILE%.*}
  const std::string word = reference.Replace(written, "$$A");
  static const TRegularExpression mask(R"re(^"([^"]*[\\/])?([^"\\/]*(?<!\$)\*[^"\\/]*)"$)re", {}), command(R"(\$\(|`)", {});
  const bool takesPattern = program == "grep";
  if (!TakesFiles(program) && !takesPattern) return {};
  const TMatch match = mask.Match(word);
  const bool isPattern = takesPattern && (match.GroupValue(1).empty() || !match.GroupValue(2).starts_with("*."));
  if (!match.Success() || isPattern || command.IsMatch(word) ||
      access(TPathUtils::ExpandRelativePath(Plain(word), folder).c_str(), F_OK) == 0)
    return {};
  const std::string own = MaskIn({{}, Plain(word)});
  return "\"*\" is a letter between quotes, and finds no files: end them before it, as in \"FOLDER/\"" + (own == "MASK" ? "*.csv" : own);
}

// mkdir "Backup/2027/01" in the first night, unless the command has made Backup/2027.
bool LacksFolderAbove(const TShellText& command, size_t at, const TStart& start) {
  const std::vector<TToken>& tokens = command.Tokens();
  const auto nameOf = [&](const TToken& token) { return WithValues(Plain(command.TextOf(token)), start.Environment); };
  const std::string name = nameOf(tokens[at]), above = name.substr(0, name.rfind('/') + 1);
  const auto isAbove = [&](const TToken& token) { return nameOf(token) + "/" == above || command.TextOf(token) == "cd"; };
  return !above.empty() && !name.starts_with('-') && above.find_first_of("$`~{*") == above.npos &&
         !TPathUtils::DirectoryExists(TPathUtils::ExpandRelativePath(above, start.Folder)) &&
         std::none_of(tokens.begin(), tokens.begin() + std::ptrdiff_t(at), isAbove);
}

// %F and %~nF of a loop, and %ZIEL% where the command itself has set ZIEL.
std::string ShellsOwnReference(const TShellText& command, const std::string& name, std::string_view program) {
  static const TRegularExpression ofLoop(R"((?|(%~[A-Za-z]+)(?![0-9])|^(?:.*[\\/])?(%[A-Za-z])(?:[.\\/].*)?$))", {}),
      other(R"(%(\w+)%)", {});
  const std::string inLoop = ofLoop.Match(name).GroupValue(1), set = other.Match(name).GroupValue(1);
  const bool isCounter = inLoop == "%d" && !TakesFiles(program);  // ffmpeg ... "%d.png"
  if (!inLoop.empty() && !isCounter) return Sentence({inLoop}, *Find({inLoop}, {Variable}));
  const auto sets = [&](const TToken& token) { return Plain(command.TextOf(token)).starts_with(set + "="); };
  const bool isSet = !set.empty() && std::ranges::any_of(command.Tokens(), sets);
  return isSet ? "\"%" + set + "%\" is for Windows. Here it is: \"$" + set + "\"" : "";
}

std::string NoPlace(const std::string& written) {
  const std::string path(Text::Trim(written)), why = WhyNoPlace(path);
  return path + (why.empty() ? " is " + Text::Replace(path, "\\", "/") + " here" : " " + why + ": name a folder");
}

}  // namespace

std::string HowHere(TKind kind, std::string_view written) {
  const TEntry* entry = Find({std::string(written.substr(0, written.find(':')))}, {kind});  // date:~-4
  return entry ? Sentence({std::string(written)}, *entry) : "";
}

std::string WhyNoPlace(std::string_view path) {
  const bool hasDrive = path.size() > 2 && std::isalpha(uint8_t(path[0])) && path[1] == ':' && (path[2] == '\\' || path[2] == '/');
  const bool mayBeAway = hasDrive && path.size() == 3 && std::toupper(path[0]) != 'C';
  if (mayBeAway) return "names a drive, of which there is none here (where a disk may be away, /etc/fstab must name its folder)";
  if (hasDrive) return "names a drive, of which there is none here";
  const bool isShare = path.starts_with("\\\\") || path.starts_with("//");
  return isShare && !MissingPlace(Text::Replace(path, "\\", "/")).empty() ? "names a share, which isn't mounted here" : "";
}

std::string WhyOtherName(const std::string& path, const std::string& folder) {
  const size_t letter = path.find('\\');
  if (letter == path.npos || letter == 0 || path[letter - 1] == '/' || IsControlSign(path, letter)) return {};
  const std::filesystem::path whole = std::filesystem::path(folder) / path, before = std::filesystem::path(folder) / path.substr(0, letter);
  std::error_code none;
  const bool isOther = access(whole.c_str(), F_OK) != 0 && std::filesystem::is_directory(before, none);
  return isOther ? "\"\\\" is a letter in a name here: write " + Text::Replace(path, "\\", "/") : "";
}

std::vector<TFinding> FindIn(const TShellText& command, const TStart& start) {
  // On Windows copy "a.txt" "D:\In\" ends there.
  static const TRegularExpression pathEnd(R"re(((?<!\\)"(?:[^"\n]*\\[^"\n]*|[A-Za-z]:))\\"(?=[ \t\r\n;|&)]|$))re", {});
  if (const std::string text = pathEnd.Replace(command.Text(), "$1/\""); text != command.Text()) return FindIn(TShellText(text), start);
  const std::vector<TToken>& tokens = command.Tokens();
  std::vector<TFinding> found;
  const auto add = [&](const TFinding& one) {
    if (std::ranges::none_of(found, [&](const TFinding& other) { return other.Text == one.Text; })) found.push_back(one);
  };
  static const TRegularExpression wholeInQuotes(R"re(^\s*""[^\s";|&])re", {});  // ""C:\7z.exe" a "x.7z" "in""
  if (wholeInQuotes.IsMatch(command.Text())) add({"The quotes around the whole command are for Windows. Leave them out", true});
  // Not as in git log --format=%cd%n, nor in LIKE '%date%'.
  static const TRegularExpression variable(R"(%(?|(~)[a-z]*[0-9]|(\w+):~[^%]*%|(?<!'%)(?<!'%%)(\w{4,})%))", {});
  static const std::unordered_set<std::string> fillers{"awk", "egrep", "grep", "perl", "sed"}, ofFiles{"-o", "<", "find"};
  std::string program, folder = start.Folder;
  const TEntry* entry = nullptr;  // of the program
  size_t behindIf = 0;
  bool isMissing = false, isFromWindows = false;  // the program; anything up to here
  for (size_t i = 0; i < tokens.size(); ++i) {
    const std::string word(command.TextOf(tokens[i]));
    const bool isWord = tokens[i].Kind == TToken::Word, isTarget = tokens[i].Kind == TToken::Sign && (word.ends_with('>') || word == "|");
    const std::string before(i > 0 ? command.TextOf(tokens[i - 1]) : "");
    if (const std::string file = IsSign(command, i, "&") ? FileReadTooEarly(command, i) : ""; !file.empty())
      add({file + " isn't written yet: \"&\" doesn't wait here for the program before it, \"&&\" does", true, tokens[i].Start});
    const bool isFirst = tokens[i].IsFirst || (isWord && (i == behindIf || IsCommandOfCommand(command, i)));
    const bool mayBeRun = isWord && (StartsOthers(program) || before == "-exec") && !TShellText::IsAssignment(word);
    if (isFirst || (mayBeRun && IsProgramHere(word, start))) program = NameOf(Plain(word));  // sudo -u ann tar -cf a.tar b
    if (isTarget || (isFirst && !TShellText::IsAssignment(word))) {
      const std::vector<std::string> words = WordsFrom(command, i);
      entry = FindCommand(words, {folder, start.Path});
      if (entry && entry->Words[0] == "if") behindIf = i + entry->Words.size();
      const bool isNamed = entry && !IsKnownToCommand(command, i) && !HasOtherWay(command, i, entry->Row->Here);
      isMissing = isNamed && entry->Row->Kind == Command;
      isFromWindows |= isNamed;
      if (isNamed)
        add({Sentence(words, *entry), isMissing, tokens[i].Start, HasOwnRow(words[0]) ? words[0] : "", isMissing && IsWriterThere(words[0])});
      else if (!entry && isFirst && HasLostCapitals(words[0], start) && !IsKnownToCommand(command, i))
        add({"\"" + word + "\" is \"" + Text::Lower(word) + "\" here: capitals count", true, tokens[i].Start});
    }
    if (isWord && word.starts_with('"') && word.find(' ') != word.npos && IsCommandOfCommand(command, i)) {  // cmd /c "copy a b"
      for (const TFinding& inner : FindIn(TShellText(Plain(word)), start)) add(inner);
    }
    if (program == "echo" && word == "(" && OpensGroupInText(command, i))
      add({"\"(\" is a sign of the shell: write the whole text of \"echo\" between quotes", true, tokens[i].Start});
    if (!isWord) continue;
    if (word == "^" && i + 1 < tokens.size() && tokens[i + 1].Kind == TToken::LineEnd && !fillers.contains(program))  // grep -c ^
      add({"\"^\" at the end of a line is for Windows. Here it is: \\", true, tokens[i].Start});
    if (const TMatch match = variable.Match(word); match.Success() && !fillers.contains(program)) {  // sed "s/%DATE%/.../" fills a form
      if (const TEntry* named = Find({match.GroupValue(1)}, {Variable}))
        add({Sentence({match.Value()}, *named), match.Value().find('~') != std::string::npos, tokens[i].Start});
    }
    const bool isBare = IsBareDrive(word), isWritten = isBare || isMissing || before.ends_with('>') || IsWriter(program);
    const bool hasLetter = word.find("}:") != word.npos;  // %DRIVE%:\Backup
    const std::string plain = hasLetter ? WithValues(Plain(word), start.Environment) : Plain(word);
    const std::string place = isBare ? word.substr(0, word.find(' ')) : isFirst ? "" : PlaceIn(plain, before, program);
    const bool isFile = entry || program == "pwsh" || TakesFiles(program) || (ofFiles.contains(before) && !fillers.contains(program));
    const bool isOutput = !isFirst && (before.ends_with('>') || IsWriterThere(program));
    if (!place.empty() && (isWritten || isFile))
      add({.Text = NoPlace(place), .IsFault = isWritten, .At = tokens[i].Start, .IsTarget = isOutput});
    const bool isName = before.ends_with('>') || (!isFirst && (IsWriter(program) || TakesFiles(program)) && !TakesText(before));
    if (const std::string fault = isName ? ShellsOwnReference(command, Plain(word), program) : ""; !fault.empty())
      add({fault, true, tokens[i].Start});
    // What follows mostly deletes the files. The last name may be a new one, and only the shell knows what $DIR holds.
    const bool isSource = (program == "cp" || program == "mv") && i + 1 < tokens.size() && tokens[i + 1].Kind == TToken::Word;
    if (const std::string fault = QuotedMask(program, word, start.Folder); !fault.empty())
      add({fault, isSource && word.find('$') == word.npos, tokens[i].Start});
    else if (const std::string other = isName && place.empty() ? WhyOtherName(NameIn(word, start), folder) : ""; !other.empty())
      add({other, true, tokens[i].Start});
    if (program == "cd" && !isFirst) folder = TPathUtils::ExpandRelativePath(Plain(word), folder);
  }
  const bool waits = std::ranges::any_of(tokens, [&](const TToken& token) { return command.TextOf(token) == "wait"; });
  for (size_t i = 0; isFromWindows && !waits && i + 1 < tokens.size(); ++i) {
    if (IsSign(command, i, "&") && tokens[i + 1].Kind == TToken::Word)
      add({"\"&\" doesn't wait here for what stands before it: write \";\", or \"&&\" where what follows needs that", true,
           tokens[i].Start});
  }
  const bool canRun = std::ranges::none_of(found, &TFinding::IsFault);  // xcopy a "D:\b" || cp a /srv/b
  for (TFinding& one : found) one.IsTarget &= !canRun;
  return found;
}

// Whether somebody asks how it went, or wants it only under a condition: that may never hold here. Of what stands before a pipe no shell tells.
static bool IsAskedFor(const TShellText& command, size_t at) {
  static const std::unordered_set<std::string_view> opening{"if", "case", "for", "select", "while", "until"}, ending{"fi", "esac", "done"},
      tests{"[", "[[", "test"};
  static const TRegularExpression endsItself(R"(\bset -\w*e|\berrexit\b)", {}), seesPipes(R"(pipefail|PIPESTATUS)", {});
  const std::vector<TToken>& tokens = command.Tokens();
  const auto textAt = [&](size_t i) { return command.TextOf(tokens[i]); };
  std::vector<std::string_view> open;
  bool isTested = false;  // [ -f a.zip ] && unzip a.zip
  for (size_t i = 0; i < at; ++i) {
    const std::string_view word = textAt(i);
    if (tokens[i].Kind == TToken::LineEnd || word == ";") isTested = false;
    if (!tokens[i].IsFirst) continue;
    isTested |= tests.contains(word);
    if (opening.contains(word)) open.push_back(word == "for" || word == "select" ? "do" : word);
    else if (!open.empty() && ending.contains(word)) open.pop_back();
    else if (!open.empty() && word == "do") open.back() = word;  // a loop's commands aren't under a condition
  }
  if (isTested || std::ranges::any_of(open, [](std::string_view word) { return word != "do"; })) return true;
  size_t end = at + 1;
  for (; end < tokens.size() && tokens[end].Kind != TToken::LineEnd && textAt(end) != ";"; ++end) {
    if (textAt(end) == "||") return true;
    if (textAt(end).starts_with('|') && !seesPipes.IsMatch(command.Text())) return false;
  }
  const std::string_view next = std::string_view(command.Text()).substr(end < tokens.size() ? tokens[end].End : command.Text().size());
  return endsItself.IsMatch(command.Text()) || next.substr(0, next.find('\n')).find("$?") != next.npos;
}

bool MayInstall(const std::string& text) {
  static const TRegularExpression installer(R"(\binstall|\bapk +add\b|\bpacman +-S|(?:^|[|;&\n])\s*(?:sudo +)?(?:ba)?sh\b)", {});
  return installer.IsMatch(text);
}

std::vector<TFinding> FindMissing(const TShellText& command, const TStart& start) {
  static const TRegularExpression plain(R"(^\w[\w.+-]*$)", {});
  std::vector<TFinding> found;
  std::string program;
  const auto add = [&](const TFinding& one) {
    if (std::ranges::find(found, one.Text, &TFinding::Text) == found.end()) found.push_back(one);
  };
  for (size_t i = 0; i < command.Tokens().size(); ++i) {
    const TToken& token = command.Tokens()[i];
    if (i > 0 && command.TextOf(command.Tokens()[i - 1]) == "mkdir" && LacksFolderAbove(command, i, start))
      add({"\"mkdir\" makes no folders above the new one, as it does on Windows. Here it is: mkdir -p FOLDER"});
    const std::string name = WithValues(Plain(command.TextOf(token)), start.Environment);
    const bool mayBeRun = !token.IsFirst && StartsOthers(program) && command.TextOf(command.Tokens()[i - 1]) != "-u";
    const bool isStarted = mayBeRun && (IsWriter(name) || IsProgramHere(name, start));
    if (token.Kind != TToken::Word || TShellText::IsAssignment(name) || !(token.IsFirst || isStarted)) continue;
    const std::string before = std::exchange(program, name);
    const bool isOfSign = token.End < command.Text().size() && std::isdigit(uint8_t(name[0])) && command.Text()[token.End] == '>';  // 2>&1
    if (isOfSign || !plain.IsMatch(name) || IsOfShell(name) || IsProgramHere(name, start) || IsKnownToCommand(command, i) ||
        FindCommand(WordsFrom(command, i), start))
      continue;
    if (before == "echo" && IsSign(command, i - 1, ";") && command.Tokens()[i - 1].End == token.Start)
      add({"\";\" ends a command here: write the whole text of \"echo\" between quotes", true, token.Start});
    else
      add({"\"" + name + "\" isn't installed here",
           IsWriter(name) && name != "wget" && !IsAskedFor(command, i) && !MayInstall(command.Text().substr(0, token.Start)), token.Start,
           name});
  }
  return found;
}

std::vector<TFinding> FindIn(const std::string& program, const std::vector<std::string>& parameters, const TStart& start) {
  static const TRegularExpression one(R"(: (\w+) ([a-z]+)$)", {}), several(R"(Here it is: (?!the |a )(?=[^ ,]+ ))", {});
  std::vector<TFinding> found;
  std::vector<std::string> words{program};
  words.insert(words.end(), parameters.begin(), parameters.end());
  const TEntry* entry = FindCommand(words, start);
  if (entry) {
    const std::string text = one.Replace(Sentence(words, *entry), ": $1, with $2 as its first parameter");
    found.push_back({.Text = text.ends_with(" parameter") ? text : several.Replace(text, "In Run DOS Command it is: "),
                     .IsTarget = IsWriterThere(program)});
  }
  if (entry && words.size() > 2 && Text::Same(words[1], "/c")) {  // cmd /c copy a b
    std::string command = words[2];
    for (size_t i = 3; i < words.size(); ++i) command += words[i].find(' ') == std::string::npos ? " " + words[i] : " \"" + words[i] + "\"";
    std::ranges::move(FindIn(TShellText(command), start), std::back_inserter(found));
    return found;
  }
  const bool isWriter = IsWriter(program), isTarget = isWriter || (entry && IsWriterThere(program));
  const std::string name = NameOf(program);
  const bool isPowerShell = name == "pwsh" || name == "powershell";  // to which "\" parts folders
  for (size_t i = 1; i < words.size() && (isTarget || TakesFiles(program) || isPowerShell); ++i) {
    const std::string place = PlaceIn(words[i], words[i - 1], name),
                      other = isPowerShell ? "" : WhyOtherName(NameIn(words[i], start), start.Folder);
    if (!place.empty()) found.push_back({.Text = NoPlace(place), .IsFault = isWriter, .IsTarget = isTarget});
    else if (!other.empty() && !TakesText(words[i - 1])) found.push_back({other, true});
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

std::set<std::string> NamesLikePlaces(const std::string& folder, const std::string& text) {
  static const TRegularExpression place(R"(^(?:[A-Za-z]:|\\{1,2}[A-Za-z][\w.-]*)\\)", {}),
      written(R"re((?|"([^"\n]*\\[^"\n]*)"|([^\s"'<>|;&]+\\[^\s"'<>|;&]*)))re", {});
  const std::filesystem::path start = folder.empty() ? "." : folder;
  std::set<std::string> names;
  std::error_code none;
  for (const TMatch& match : written.Matches(text)) {
    const std::string name = match.GroupValue(1);
    if (name.find('/') == name.npos && std::filesystem::exists(start / name, none)) names.insert(name);
  }
  if (text.find(":\\") == text.npos && text.find("\\\\") == text.npos) return names;
  for (const auto& entry : std::filesystem::directory_iterator(start, none)) {
    if (const std::string name = entry.path().filename(); place.IsMatch(name)) names.insert(name);
  }
  return names;
}

bool HasTakenPlaceOfRobocopy(const TShellText& command, bool isCheck) {
  return std::ranges::any_of(command.Tokens(), [&](const TToken& token) {
    const std::string program(command.TextOf(token));
    const bool isToGo = isCheck && Text::Same(program, "robocopy") && !IsProgramHere(program, {});
    return token.IsFirst && (isToGo || program == "cp" || program == "mv" || program == "rsync" || program == "rclone");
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
  return entry && entry->Row->Kind == Command ? Sentence(words, *entry) : std::string();
}

// The command that a script puts together, up to its next parameter: "_" stands for what isn't written there.
std::string CommandIn(const std::string& written, bool hasEscapes) {
  std::string command;
  char quote = 0;
  bool isBehindText = true;
  int depth = 0;
  for (size_t i = 0; i < written.size() && depth >= 0; ++i) {
    const char c = written[i];
    if (quote && ((hasEscapes && c == '\\') || (!hasEscapes && written.compare(i, 2, "\"\"") == 0))) {
      if (++i < written.size()) command += written[i];
    } else if (quote) {
      c == quote ? void(quote = 0) : void(command += c);
    } else if (c == '"' || (hasEscapes && c == '\'')) {
      quote = c;
      isBehindText = true;
    } else if (c == ',' && depth == 0) {
      break;
    } else {
      depth += c == '(' || c == '[' ? 1 : c == ')' || c == ']' ? -1 : 0;
      if (std::isalnum(uint8_t(c)) && std::exchange(isBehindText, false)) command += '_';
    }
  }
  return command;
}

template <bool HasEscapes>
std::string FaultsOfCommand(const std::string& written) {
  std::vector<std::string> faults;
  const std::string command = Text::Replace(CommandIn(written, HasEscapes), "%s", "_");
  for (const TFinding& found : FindIn(TShellText(command), {}))
    if (!found.Text.starts_with("\"_")) faults.push_back(found.Text);
  return Text::Join(faults, "; ");
}

std::string FaultOfPath(const std::string& path) {
  const TEntry* program = FindCommand({path}, {});  // C:\Program Files\7-Zip\7z.exe
  return program ? Sentence({path}, *program) : WhyNoPlace(path).empty() ? std::string() : NoPlace(path);
}

std::string WithSlashes(const std::string& path) { return Text::Replace(Text::Replace(path, "\\\\", "/"), "\\", "/"); }
std::string NotInPaths(const std::string& name) { return "paths that a run gives have no \"\\\": write " + WithSlashes(name); }
std::string LetterInName(const std::string& path) { return "\"\\\" is a letter in a name here: write " + WithSlashes(path); }

// What a script of these languages may hold, and what is to be said of the first group.
struct TLook {
  std::string Languages;
  TRegularExpression What;
  std::string (*Say)(const std::string& written);
};

const std::vector<TLook>& Looks() {
  using enum RegExOption;
  static const std::string drive = R"re((?:[A-Za-z]:[\\/]|\\\\\w[\w.-]*\\(?!\\)))re";  // not a pattern such as "\\keep\\"
  static const std::string escapedDrive = R"re((?:[A-Za-z]:(?:\\\\|/)|\\\\\\\\\w[\w.-]*\\\\))re";
  // clang-format off
  static const std::vector<TLook> looks = {
      {"VBScript PowerShell", TRegularExpression("\"(" + drive + "[^\"\\r\\n]*)\"", {}), FaultOfPath},
      {"VBScript", TRegularExpression("\\.(?:Run|Exec)\\b[^\\r\\n]*?\\s(" + drive + "[^\\s\"']*)", {IgnoreCase}), FaultOfPath},
      {"PowerShell", TRegularExpression("(?:^|[\\s,(=])'?(" + drive + "[^\\s\"';,|)]*)", {MultiLine}), FaultOfPath},
      {"Python", TRegularExpression("\\br[\"'](" + drive + "[^\"'\\r\\n]*)[\"']", {}), FaultOfPath},
      {"JavaScript Python", TRegularExpression("[\"'`](" + escapedDrive + "[^\"'`\\r\\n]*)[\"'`]", {}),  // not "n:\t"
       [](const std::string& path) { return FaultOfPath(Text::Replace(path, "\\\\", "\\")); }},
      {"VBScript", TRegularExpression(R"re(\.(?:Run|Exec)\s*\(?\s*("[^\r\n]*))re", {IgnoreCase}), FaultsOfCommand<false>},
      {"JavaScript Python", TRegularExpression(R"re((?:\.(?:Run|Exec|system|popen)|subprocess\.\w+)\s*\(\s*\[?(["'][^\r\n]*))re", {IgnoreCase}), FaultsOfCommand<true>},
      {"JavaScript VBScript Python", TRegularExpression(R"re(\.(?![Tt]ype\b)(\w+)\b(?!\(\)\s*(?:\+\s*1900|%)))re", {}),  // getYear() + 1900
       [](const std::string& name) { return HowHere(Call, name); }},
      {"JavaScript VBScript Python", TRegularExpression(R"re((?:\.(?:Run|Exec|system|popen)\b|subprocess\.\w+)[^\r\n]*?["'\\/]([\w .-]+\.(?:bat|cmd))\b)re", {IgnoreCase}),
       [](const std::string& name) { return HowHere(Command, name); }},
      {"VBScript", TRegularExpression(R"re(\b((?:Left|Mid|Right)\s*\(\s*(?:Date|Now|Time)\b|Split\s*\(\s*(?:Date|Now|FormatDateTime\s*\([^()]*\))(?=(?:\(\))?\s*,\s*"[./]")))re", {IgnoreCase}),
       [](const std::string& call) { return call + ": dates are written as 2027-01-31 here. Year(Date), Month(Date) and Day(Date) are the same everywhere"; }},
      {"Python", TRegularExpression(R"re(\b(win\w+)\b)re", {}), [](const std::string& module) { return HowHere(Object, module); }},
      {"Python", TRegularExpression(R"re((?:\+\s*["']|%s|(?<!\w)\{[\w.]*\})((?:\\\\[\w .-]{2,})+)(?:\\\\|["']))re", {}), LetterInName},  // base + "\\in\\*.csv"
      {"Python", TRegularExpression(R"re(\+\s*r["']((?:\\[\w .-]{2,})+)["'])re", {}), LetterInName},
      {"Python", TRegularExpression(R"re((?:\+\s*["']|%s|(?<!\w)\{[\w.]*\})(\\\\)(?:["']\s*\+(?!\s*["']|\s*\w*(?:user|login|account))|%s|\{))re", {IgnoreCase}), LetterInName},
      {"Python", TRegularExpression(R"re(\bjoin\([^)\r\n]*["']([\w .-]+\\{1,2}[\w .-]{2,})["'])re", {}), LetterInName},
      {"Python", TRegularExpression(R"re(["'](\.\.\\{1,2}[\w .-]{2,}(?:\\{1,2}[\w .-]+)*)["'])re", {}), LetterInName},  // os.chdir("..\\Logs")
      {"JavaScript", TRegularExpression(R"re(StdOut\.ReadAll\(\)[^}]*?\.(split\(["']\\r\\n["']\)))re", {}),
       [](const std::string& call) { return call + " finds no line in what programs write here: split(\"\\n\") does"; }},
      {"JavaScript Python", TRegularExpression(R"re(\.(?:(?:replace|indexOf|includes|find)\(\s*["'](?=[^"']*\\["'])|(?:startsWith|endsWith)\(\s*["'])(\\\\[\w .-]{2,}(?:\\\\)?)["'])re", {IgnoreCase}), NotInPaths},
      {"JavaScript", TRegularExpression(R"re((?|(?:[!=]==?|\[)\s*[\w.]+\s*\+\s*["']((?:\\\\[\w .-]{2,}){2,})["']|\.Path\s*[!=]==?\s*[\w.]+\s*\+\s*["'](\\\\[\w .-]{2,})["']))re", {}), NotInPaths},
      {"JavaScript Python", TRegularExpression(R"re((?:[=(,!]\s*/|\bre\.\w+\(\s*r["'])(?:\.\*)?(\\\\[\w .-]{2,}\\\\))re", {}), NotInPaths},
      {"Python", TRegularExpression(R"re(["'](\\\\[\w .-]{2,}\\\\)["']\s*(?:not\s+)?in\b)re", {}), NotInPaths},
      {"PowerShell", TRegularExpression(R"re((\[(?:System\.)?IO\.\w+\])::\w+\([^,\r\n]*(?<![:\\])\\\w)re", {}),  // a drive is named anyway
       [](const std::string& type) { return type + " takes \"\\\" for a letter in a name: write \"/\""; }},
      {"PowerShell", TRegularExpression(R"re(\b((?:Get|Set|New|Remove|Start|Stop|Restart|Register|Unregister|Enable|Disable|Invoke|Out|Write)-[A-Z]\w+))re", {IgnoreCase}),
       [](const std::string& name) { return HowHere(Cmdlet, name); }},
      {"PowerShell", TRegularExpression(R"re((?:^|[;{|=])[ \t]*(?:&[ \t]*)?([A-Za-z][\w.]*(?![\w.-])(?: [^\s;|}]+)*))re", {MultiLine}), FaultOfStatement},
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
  static const TRegularExpression separator(R"re((?<!read\(\)\.|line\(\)\.|strip\(\)\.|\]\.)\b(r?split|rpartition|rfind|LastIndexOf)\s*\(\s*["']\\{1,2}["'](?!\)\.join))re",
                                            {IgnoreCase});
  // t = Replace(t, "D:\Old\", "D:\New\") changes a text for Windows
  static const TRegularExpression inText(R"re(\b(\w+)\s*=\s*(?:Replace\(\s*\1\s*,|\1\.replace\()\s*["'][A-Z]:\\[^"']*["']\s*,\s*["'][A-Z]:\\)re",
                                         {IgnoreCase});
  std::vector<TFinding> found;
  const auto look = [&](const TRegularExpression& what, const std::function<std::string(const std::string&)>& say) {
    for (const TMatch& match : what.Matches(script)) {
      const size_t line = script.rfind('\n', match.ByteStart()) + 1;
      if (comment.IsMatch(script.substr(line, match.ByteStart() - line))) continue;
      if (match.GroupValue(1).substr(1, 2) == ":\\" && inText.IsMatch(script.substr(line, script.find('\n', line) - line))) continue;
      if (const std::string text = say(match.GroupValue(1)); !text.empty()) found.push_back({text, false, match.ByteStart()});
    }
  };
  // Who also looks for "/keep/" knows the paths of this machine.
  const auto unlessKnown = [&](const std::string& name) { return script.find(WithSlashes(name)) == script.npos ? NotInPaths(name) : ""; };
  for (const TLook& one : Looks()) {
    if (Text::Lower(one.Languages).find(Text::Lower(language)) == std::string::npos) continue;
    one.Say == NotInPaths ? look(one.What, unlessKnown) : look(one.What, one.Say);
  }
  look(object, [&](const std::string& name) {
    const std::string how = HowHere(Object, name);
    return canCreate(name) ? std::string() : how.empty() ? name + " can't be created here" : how;
  });
  const bool knowsBoth = script.find("\"/\"") != script.npos || script.find("'/'") != script.npos;
  if (!Text::Same(language, "VBScript") && !Text::Same(language, "JavaScript") && !knowsBoth)  // which find it in a path of this machine
    look(separator, [](const std::string& name) { return name + " looks for \"\\\", and the paths that a run gives have \"/\""; });
  std::ranges::stable_sort(found, {}, &TFinding::At);
  return found;
}

}  // namespace Brantex::FromWindows
