#include "Core/Process/FromWindowsTable.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "Core/Utils/Path.h"
#include "Platform/Text.h"

namespace Brantex::FromWindows {
namespace {

using enum TKind;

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
    {Command, "dir ** *[*?]*", "ls FOLDER | grep -i '[.]csv$$'"},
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
    {Idle, "tar ** -a ** -*f *.zip", "zip -r ARCHIVE.zip FILES"},  // where "-a" makes what the name says
    {Idle, "tar ** -a*f|-[a-z]*a*f *.zip", "zip -r ARCHIVE.zip FILES"},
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
    {Command, "acrord32", "lp FILE"},
    {Command, "print /d:*|*.pdf|*.txt", "lp FILE"},  // another one writes texts in ksh and zsh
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

bool IsFile(const std::vector<std::string>& words, size_t at) {
  const std::string& word = words[at];
  return at > 0 && word.size() == 2 && word[0] == '/' && (!std::isalnum(uint8_t(word[1])) || access(word.c_str(), F_OK) == 0);
}

}  // namespace

bool TEntry::Fits(size_t mask, const std::string& word) const {
  return std::ranges::any_of(Masks[mask], [&](const TMask& one) { return one.Matches(word); });
}

bool TEntry::Matches(const std::vector<std::string>& words, size_t mask, size_t at) const {
  if (mask == Masks.size()) return true;
  if (Words[mask] == "**") return Matches(words, mask + 1, at) || (at < words.size() && Matches(words, mask, at + 1));
  return at < words.size() && Fits(mask, words[at]) && !IsFile(words, at) && Matches(words, mask + 1, at + 1);
}

const TEntry* Find(const std::vector<std::string>& words, std::initializer_list<TKind> kinds) {
  static const std::vector<TEntry> entries = [] {
    std::vector<TEntry> made;
    for (const TRow& row : kRows) {
      made.push_back({row.Kind, Text::Split(row.Written, ' '), row.Here, {}, {}});
      for (const std::string& word : made.back().Words) {
        std::vector<TMask>& masks = made.back().Masks.emplace_back();
        for (const std::string& mask : word == "|" ? std::vector{word} : Text::Split(word, '|')) {
          masks.emplace_back(mask);
          if (made.back().Masks.size() == 1) made.back().Letters += mask[0];
        }
      }
    }
    return made;
  }();
  const char letter = words[0].empty() ? 0 : char(std::tolower(uint8_t(words[0][0])));  // long commands have many words
  for (const TEntry& entry : entries) {
    const bool mayFit = entry.Letters.find_first_of("*?[") != std::string::npos || entry.Letters.find(letter) != std::string::npos;
    if (mayFit && std::ranges::count(kinds, entry.Kind) && entry.Matches(words)) return &entry;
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
  const std::string here = Text::Replace(entry.Here, "MASK", MaskIn(words));
  return "\"" + written + "\" is for Windows. " + (here.empty() ? "Leave it out" : "Here it is: " + here);
}

std::string NameOf(std::string_view program) {
  const std::filesystem::path path = Text::Replace(program, "\\", "/");
  return Text::Same(path.extension().string(), ".exe") ? Text::Lower(path.stem().string()) : path.filename().string();
}

// A path of this machine may be there only once the command has built it or gone to its folder. If not, the shell says so.
bool IsProgramHere(const std::string& name, const TStart& start) {
  std::string path;
  const bool isBatch = name.starts_with('/') && (Text::EndsWith(name, ".bat") || Text::EndsWith(name, ".cmd"));
  const bool isPath = !isBatch && name.find('/') != name.npos && name.find_first_of("\\:") == name.npos;
  return isPath || name.find('$') != name.npos || TPathUtils::SearchPath(start.Path, name, path) ||
         TPathUtils::FileExists(TPathUtils::ExpandRelativePath(name, start.Folder));
}

const TEntry* FindCommand(const std::vector<std::string>& words, const TStart& start) {
  std::vector<std::string> names = words;
  if (Text::EndsWith(names[0], ".exe")) names[0] = NameOf(names[0]);
  const TEntry* entry = Find(names, {Command, Idle});
  if (!entry && names[0] != words[0]) entry = Find(words, {Command, Idle});
  if (!entry) return nullptr;
  const bool hasOption = std::ranges::any_of(words, [](const std::string& word) { return word.starts_with('-'); });  // find a.log -mtime +7
  const bool looksThere = words.size() > 1 && words[0] == "find" &&
                          (hasOption || TPathUtils::DirectoryExists(TPathUtils::ExpandRelativePath(words[1], start.Folder)));
  const bool isOfHere = looksThere || (Find({words[0]}, {Command, Idle}) && IsProgramHere(words[0], start));
  return isOfHere ? nullptr : entry;
}

std::string HowHere(TKind kind, std::string_view written) {
  const TEntry* entry = Find({std::string(written.substr(0, written.find(':')))}, {kind});  // date:~-4
  return entry ? Sentence({std::string(written)}, *entry) : "";
}

}  // namespace Brantex::FromWindows
