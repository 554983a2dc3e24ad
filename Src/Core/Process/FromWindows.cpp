#include "Core/Process/FromWindows.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <span>
#include <unordered_set>

#include "Core/Process/CommandText.h"
#include "Core/Process/FromWindowsTable.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/RegularExpressions.h"
#include "Platform/Text.h"

namespace Brantex::FromWindows {
namespace {

using enum TKind;
using TToken = TShellText::TToken;

void AddOnce(std::vector<TFinding>& found, const TFinding& one) {
  if (std::ranges::find(found, one.Text, &TFinding::Text) == found.end()) found.push_back(one);
}

// ---- What programs do with their words --------------------------------------------------------------------------------------------------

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

bool StartsOthers(const std::string& program) {
  static const std::unordered_set<std::string> runners{"env", "exec", "ionice", "nice", "nohup", "sudo", "time", "timeout", "xargs"};
  return runners.contains(program);
}

// Makes files. D:\a.zip would be the name of one in the present folder.
bool IsWriter(std::string_view program) {
  static const std::unordered_set<std::string> writers{
      "7z",     "7za",      "7zr",           "borg",    "bzip2",       "cabextract",  "convert", "cp",        "cpio",     "dd",
      "ffmpeg", "flac",     "gpg",           "gs",      "gzip",        "img2pdf",     "install", "lame",      "lftp",     "libreoffice",
      "ln",     "magick",   "mariadb-dump",  "mkdir",   "mongodump",   "mongoexport", "mv",      "mysqldump", "ocrmypdf", "pandoc",
      "pdftk",  "pdfunite", "pg_basebackup", "pg_dump", "pg_dumpall",  "pigz",        "qpdf",    "rar",       "rclone",   "restic",
      "rsync",  "scp",      "sftp",          "soffice", "sort",        "sox",         "sqlite3", "tar",       "tee",      "tesseract",
      "touch",  "unrar",    "unzip",         "wget",    "wkhtmltopdf", "xz",          "zip",     "zstd"};
  return writers.contains(NameOf(program));
}

// The same for programs of Windows.
bool IsWriterThere(std::string_view program) {
  static const std::unordered_set<std::string> writers{"copy", "md", "move", "robocopy", "xcopy"};
  return IsWriter(program) || writers.contains(Text::Lower(NameOf(program)));
}

// All that these get are files and folders.
bool TakesFiles(std::string_view program) {
  static const std::unordered_set<std::string_view> takers{"cat", "cd", "chmod", "chown", "cp",    "gzip", "head",
                                                           "ls",  "mv", "rm",    "tail",  "touch", "wc"};
  return takers.contains(program);
}

// To which "^" and "%" mean something.
bool TakesPatterns(const std::string& program) {
  static const std::unordered_set<std::string> takers{"awk", "egrep", "grep", "perl", "sed"};
  return takers.contains(program);
}

// What follows these options.
bool TakesText(const std::string& option) {
  static const std::unordered_set<std::string> takers{"--accept-regex", "--exclude",      "--filter",     "--include", "--out-format",
                                                      "--post-data",    "--reject-regex", "--rsync-path", "-x"};
  return takers.contains(option);
}

// "\*" behind it is a mask for the program itself: zip -r a.zip . -x logs\* old\*
bool TakesMasks(const std::string& word) { return word == "unzip" || word == "--wildcards" || TakesText(word); }

// A name that only Windows has.
bool HasOwnRow(const std::string& name) {
  const TEntry* const entry = Find({name}, {Command, Idle});
  return entry && entry->Words.size() == 1 && entry->Words[0].find('*') == name.npos;
}

// MKDIR is no program here, and mkdir is.
bool HasLostCapitals(const std::string& name, const TStart& start) {
  const std::string lower = Text::Lower(name);
  if (name.size() < 2 || name != Text::Upper(name) || name == lower || IsProgramHere(name, start)) return false;
  return IsOfShell(lower) || IsProgramHere(lower, start);
}

// ---- Parts of a command -----------------------------------------------------------------------------------------------------------------

std::vector<std::string> WordsFrom(const TShellText& command, size_t at) {
  std::vector<std::string> words;
  static const TRegularExpression joined(R"(^(?:/[a-z]){2,}$)", {RegExOption::IgnoreCase});  // xcopy /s/e
  for (; at < command.Tokens().size(); ++at) {
    const TToken& token = command.Tokens()[at];
    if (token.Kind != TToken::Word && !words.empty()) break;
    const std::string word = TShellText::Plain(command.TextOf(token));
    if (!joined.IsMatch(word)) words.push_back(word);
    else
      for (size_t i = 0; i < word.size(); i += 2) words.push_back(word.substr(i, 2));
  }
  return words;
}

// Behind cmd /c and call stands a command, too.
bool IsCommandOfCommand(const TShellText& command, size_t at) {
  const std::string before = at > 0 ? Text::Lower(command.TextOf(command.Tokens()[at - 1])) : std::string();
  return before == "call" || (before == "/c" && at > 1 && command.Tokens()[at - 2].IsFirst);
}

// start() { ... }, a file of functions that is read before, another PATH, or a program that the command itself installs or looks for
bool IsKnownToCommand(const TShellText& command, size_t at) {
  const std::vector<TToken>& tokens = command.Tokens();
  const std::string_view name = command.TextOf(tokens[at]);
  for (size_t i = 0; i < tokens.size(); ++i) {
    const std::string_view word = command.TextOf(tokens[i]);
    if (word == name && command.IsSign(i + 1, "(") && command.IsSign(i + 2, ")")) return true;
    if (i >= at || tokens[i].Kind != TToken::Word) continue;
    const bool readsNames = tokens[i].IsFirst && (word == "." || word == "source" || word == "eval" || word == "alias");
    const bool isNamed = !tokens[i].IsFirst && std::filesystem::path(TShellText::Plain(word)).filename() == name;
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

// Whether somebody asks how it went, or wants it only under a condition: that may never hold here. Of what stands before a pipe no shell tells.
bool IsAskedFor(const TShellText& command, size_t at) {
  static const std::unordered_set<std::string_view> opening{"if", "case", "for", "select", "while", "until"}, ending{"fi", "esac", "done"},
      tests{"[", "[[", "test", "ls", "grep", "find", "cmp", "diff", "pgrep", "stat", "which"};
  static const TRegularExpression endsItself(R"(\bset -\w*e|\berrexit\b)", {}), seesPipes(R"(pipefail|PIPESTATUS)", {}),
      isSilent(R"((2|&)>\s*/dev/null|>\s*/dev/null 2>&1)", {});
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
  const size_t after = end < tokens.size() ? tokens[end].End : command.Text().size();
  if (isSilent.IsMatch(command.Text().substr(tokens[at].Start, after - tokens[at].Start))) return true;
  const std::string_view next = std::string_view(command.Text()).substr(after);
  return endsItself.IsMatch(command.Text()) || next.substr(0, next.find('\n')).find("$?") != next.npos;
}

// echo Done (all) >> log.txt, which no shell reads; but !(*.txt) is a mask.
bool OpensGroupInText(const TShellText& command, size_t at) {
  const TToken& before = command.Tokens()[at - 1];
  return before.Kind == TToken::Word && !before.IsFirst && strchr("?*+@!", command.Text()[command.Tokens()[at].Start - 1]) == nullptr;
}

// mysqldump shop > shop.sql & 7z a shop.7z shop.sql. Who only waits for a line in a log may look into it.
std::string FileReadTooEarly(const TShellText& command, size_t at) {
  const std::vector<TToken>& tokens = command.Tokens();
  if (at < 2 || command.Text().find("mkfifo") != std::string::npos || !command.IsSign(at - 2, ">")) return {};
  if (at + 1 == tokens.size() || !IsWriter(command.TextOf(tokens[at + 1])) || command.TextOf(tokens[at + 1]) == "ln") return {};
  const std::string_view file = command.TextOf(tokens[at - 1]);
  for (size_t i = at + 1; i < tokens.size() && tokens[i].Kind == TToken::Word; ++i) {
    if (command.TextOf(tokens[i]) == file) return std::string(file);
  }
  return {};
}

// ---- Names and paths in it --------------------------------------------------------------------------------------------------------------

// Outside of quotes it begins with D:\x; two "\" are one that the project wants.
bool IsBareDrive(std::string_view word) {
  if (word.size() < 3 || !std::isalpha(uint8_t(word[0])) || word[1] != ':' || word[2] != '\\' || IsControlSign(word, 2) ||
      word.find(':', 2) != word.npos)
    return false;
  return word.size() == 3 || std::isalnum(uint8_t(word[3])) || std::string_view("_. ").find(word[3]) != std::string_view::npos;
}

// "D:\x", or the end of --file=D:\x; a share, too. To a program here that is the beginning of a name. PowerShell gets whole scripts as a word.
std::string PlaceIn(const std::string& word, const std::string& before, std::string_view program) {
  if (TakesText(before) || TakesText(word.substr(0, word.find('=')))) return {};
  static const TRegularExpression place(R"(^(?:-[\w-]*=?|of=)?((?:[A-Za-z]:\\|\\\\[A-Za-z][\w.-]*\\).*))", {});
  static const TRegularExpression inScript(R"((?:^|\s)((?:[A-Za-z]:\\|\\\\[A-Za-z][\w.-]*\\)[^\s;]*))", {});
  const bool isScript = program == "pwsh" || program.starts_with("powershell");
  return (isScript ? inScript : place).Match(word).GroupValue(1);
}

// What a program gets of the word, where a "\" in it may part folders.
std::string NameIn(const std::string& word, const TStart& start) {
  if (word.find("${") != word.npos) return WithValues(Text::Replace(TShellText::Plain(word), "\\\\", "\\"), start.Environment);
  const bool isQuoted = word.find_first_of("\"'") != word.npos;
  const std::string name = isQuoted ? Text::Replace(TShellText::Plain(word), "\\\\", "\\") : word;
  if (name.size() > 1 && name[0] == '.' && std::isalpha(uint8_t(name[1])) && name.find(' ') != name.npos)
    return NameIn(name.substr(name.rfind(' ') + 1), start);  // sqlite3 ".backup in\a.db"
  const size_t letter = name.find('\\');
  const char next = letter == name.npos ? 0 : name[std::min(letter + 1, name.size() - 1)];
  return std::isalnum(uint8_t(next)) || uint8_t(next) >= 0x80 || strchr("_.*\\", next) ? name : "";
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
      access(TPathUtils::ExpandRelativePath(TShellText::Plain(word), folder).c_str(), F_OK) == 0)
    return {};
  const std::string own = MaskIn({{}, TShellText::Plain(word)});
  return "\"*\" is a letter between quotes, and finds no files: end them before it, as in \"FOLDER/\"" + (own == "MASK" ? "*.csv" : own);
}

// %F and %~nF of a loop over f, and %OUT% where the command itself has set OUT. Not as in mkdir -p "$(date +%Y/%m/%d)" or out/%d.png.
std::string ShellsOwnReference(const TShellText& command, const std::string& name) {
  static const TRegularExpression ofLoop(R"((?|(%~[A-Za-z]+)(?![0-9])|^(?:.*[\\/])?(%[A-Za-z])(?:[.\\/].*)?$))", {}),
      other(R"(%(\w+)%)", {}), date(R"(\$\(|`|[+:]%)", {});
  if (date.IsMatch(name)) return {};
  const std::string inLoop = ofLoop.Match(name).GroupValue(1), set = other.Match(name).GroupValue(1);
  const std::vector<TToken>& tokens = command.Tokens();
  for (size_t i = 1; i < tokens.size() && !inLoop.empty(); ++i) {
    if (command.TextOf(tokens[i - 1]) == "for" && Text::Same(command.TextOf(tokens[i]), inLoop.substr(inLoop.size() - 1)))
      return Sentence({inLoop}, *Find({inLoop}, {Variable}));
  }
  const auto sets = [&](const TToken& token) { return TShellText::Plain(command.TextOf(token)).starts_with(set + "="); };
  const bool isSet = !set.empty() && std::ranges::any_of(command.Tokens(), sets);
  return isSet ? "\"%" + set + "%\" is for Windows. Here it is: \"$" + set + "\"" : "";
}

// mkdir "Backup/2027/01" in the first night, unless the command has made Backup/2027.
bool LacksFolderAbove(const TShellText& command, size_t at, const TStart& start) {
  const std::vector<TToken>& tokens = command.Tokens();
  const auto nameOf = [&](const TToken& token) { return WithValues(TShellText::Plain(command.TextOf(token)), start.Environment); };
  const std::string name = nameOf(tokens[at]), above = name.substr(0, name.rfind('/') + 1);
  const auto isAbove = [&](const TToken& token) { return nameOf(token) + "/" == above || command.TextOf(token) == "cd"; };
  return !above.empty() && !name.starts_with('-') && above.find_first_of("$`~{*") == above.npos &&
         !TPathUtils::DirectoryExists(TPathUtils::ExpandRelativePath(above, start.Folder)) &&
         std::none_of(tokens.begin(), tokens.begin() + std::ptrdiff_t(at), isAbove);
}

// ---- The whole command ------------------------------------------------------------------------------------------------------------------

// Goes through a command. Each word counts as what its program makes of it.
class TReading {
 public:
  TReading(const TShellText& command, const TStart& start)
      : FCommand(command), FTokens(command.Tokens()), FStart(start), FFolder(start.Folder) {}

  std::vector<TFinding> Find() {
    static const TRegularExpression wholeInQuotes(R"re(^\s*""[^\s";|&])re", {});  // ""C:\7z.exe" a "x.7z" "in""
    if (wholeInQuotes.IsMatch(FCommand.Text())) Add("The quotes around the whole command are for Windows. Leave them out", true);
    for (; FAt < FTokens.size(); ++FAt) {
      FWord = FCommand.TextOf(FTokens[FAt]);
      FBefore = FAt > 0 ? FCommand.TextOf(FTokens[FAt - 1]) : "";
      const bool isWord = FTokens[FAt].Kind == TToken::Word;
      FIsFirst = FTokens[FAt].IsFirst || (isWord && (FAt == FBehindIf || IsCommandOfCommand(FCommand, FAt)));
      LookAtProgram(isWord);
      if (!isWord) {
        LookAtSign();
        continue;
      }
      LookAtWord();
      const bool isPlace = LookAtPlace();
      LookAtName(isPlace);
      if (FProgram == "cd" && !FIsFirst) FFolder = TPathUtils::ExpandRelativePath(TShellText::Plain(FWord), FFolder);
    }
    if (FIsFromWindows) LookAtEachAnd();
    const bool canRun = std::ranges::none_of(FFound, &TFinding::IsFault);  // xcopy a "D:\b" || cp a /srv/b
    for (TFinding& one : FFound) one.IsTarget &= !canRun;
    return std::move(FFound);
  }

 private:
  void Add(const std::string& text, bool isFault, bool isTarget = false) {
    if (!text.empty()) AddOnce(FFound, {.Text = text, .IsFault = isFault, .At = FTokens[FAt].Start, .IsTarget = isTarget});
  }

  void LookAtProgram(bool isWord) {
    const bool isAssignment = TShellText::IsAssignment(FWord);
    const bool mayBeRun = isWord && !isAssignment && (StartsOthers(FProgram) || FBefore == "-exec");  // sudo -u ann tar -cf a.tar b
    const bool isProgram = FIsFirst || (mayBeRun && IsProgramHere(FWord, FStart));
    if (isProgram) FProgram = NameOf(TShellText::Plain(FWord));
    FTakesMasks = (FTakesMasks && !isProgram) || TakesMasks(FWord);
    const bool hasRows = FTokens[FAt].Kind == TToken::Sign && (FWord.ends_with('>') || FWord == "|");  // "> nul", "| find"
    if (!hasRows && (!FIsFirst || isAssignment)) return;
    const std::vector<std::string> words = WordsFrom(FCommand, FAt);
    FEntry = FindCommand(words, {FFolder, FStart.Path});
    if (FEntry && FEntry->Words[0] == "if") FBehindIf = FAt + FEntry->Words.size();
    const bool isNamed = FEntry && !IsKnownToCommand(FCommand, FAt) && !HasOtherWay(FCommand, FAt, FEntry->Here);
    FIsMissing = isNamed && FEntry->Kind == Command;
    FIsFromWindows |= isNamed;
    if (isNamed)
      AddOnce(FFound, {Sentence(words, *FEntry), FIsMissing, FTokens[FAt].Start, HasOwnRow(words[0]) ? words[0] : "",
                       FIsMissing && IsWriterThere(words[0])});
    else if (!FEntry && FIsFirst && HasLostCapitals(words[0], FStart) && !IsKnownToCommand(FCommand, FAt))
      Add("\"" + FWord + "\" is \"" + Text::Lower(FWord) + "\" here: capitals count", true);
  }

  void LookAtSign() {
    if (FWord == "&") {
      if (const std::string file = FileReadTooEarly(FCommand, FAt); !file.empty())
        Add(file + " isn't written yet: \"&\" doesn't wait here for the program before it, \"&&\" does", true);
    }
    if (FWord == "(" && FProgram == "echo" && OpensGroupInText(FCommand, FAt))
      Add("\"(\" is a sign of the shell: write the whole text of \"echo\" between quotes", true);
  }

  void LookAtWord() {
    if (FWord.starts_with('"') && FWord.find(' ') != FWord.npos && IsCommandOfCommand(FCommand, FAt)) {  // cmd /c "copy a b"
      for (const TFinding& inner : FindIn(TShellText(TShellText::Plain(FWord)), FStart)) AddOnce(FFound, inner);
    }
    if (TakesPatterns(FProgram)) return;  // grep -c ^, and sed "s/%DATE%/.../" fills a form
    if (FWord == "^" && FAt + 1 < FTokens.size() && FTokens[FAt + 1].Kind == TToken::LineEnd)
      Add("\"^\" at the end of a line is for Windows. Here it is: \\", true);
    // Not as in git log --format=%cd%n, nor in LIKE '%date%'.
    static const TRegularExpression variable(R"(%(?|(~)[a-z]*[0-9]|(\w+):~[^%]*%|(?<!'%)(?<!'%%)(\w{4,})%))", {});
    const TMatch match = variable.Match(FWord);
    const TEntry* const named = match.Success() ? FromWindows::Find({match.GroupValue(1)}, {Variable}) : nullptr;
    if (named) Add(Sentence({match.Value()}, *named), match.Value().find('~') != std::string::npos);
  }

  // On a drive or share. What goes there would become a file of that name.
  bool LookAtPlace() {
    const bool isBare = IsBareDrive(FWord), hasLetter = FWord.find("}:") != FWord.npos;  // %DRIVE%:\Backup
    const std::string plain = hasLetter ? WithValues(TShellText::Plain(FWord), FStart.Environment) : TShellText::Plain(FWord);
    const std::string place = isBare ? FWord.substr(0, FWord.find(' ')) : FIsFirst ? "" : PlaceIn(plain, FBefore, FProgram);
    if (place.empty()) return false;
    const bool isWritten = isBare || FIsMissing || IsRedirected() || IsWriter(FProgram);
    const bool isBehindOption = (FBefore == "-o" || FBefore == "<" || FBefore == "find") && !TakesPatterns(FProgram);
    if (isWritten || FEntry || FProgram == "pwsh" || TakesFiles(FProgram) || isBehindOption)
      Add(NoPlace(place), isWritten, !FIsFirst && (IsRedirected() || IsWriterThere(FProgram)));
    return true;
  }

  void LookAtName(bool isPlace) {
    const bool isMask = TakesText(FBefore) || (FTakesMasks && FWord.find("\\*") != FWord.npos);
    const bool isName = IsRedirected() || (!FIsFirst && (IsWriter(FProgram) || TakesFiles(FProgram)) && !isMask);
    if (isName) Add(ShellsOwnReference(FCommand, TShellText::Plain(FWord)), true);
    if (const std::string fault = QuotedMask(FProgram, FWord, FStart.Folder); !fault.empty()) {
      // What follows mostly deletes the files. The last name may be a new one, and only the shell knows what $DIR holds.
      const bool isSource = (FProgram == "cp" || FProgram == "mv") && FAt + 1 < FTokens.size() && FTokens[FAt + 1].Kind == TToken::Word;
      Add(fault, isSource && FWord.find('$') == FWord.npos);
    } else if (isName && !isPlace) {
      Add(WhyOtherName(NameIn(FWord, FStart), FFolder), true);
    }
  }

  // On Windows "a & b" is "a; b".
  void LookAtEachAnd() {
    if (std::ranges::any_of(FTokens, [&](const TToken& token) { return FCommand.TextOf(token) == "wait"; })) return;
    for (FAt = 0; FAt + 1 < FTokens.size(); ++FAt) {
      if (FCommand.IsSign(FAt, "&") && FTokens[FAt + 1].Kind == TToken::Word)
        Add("\"&\" doesn't wait here for what stands before it: write \";\", or \"&&\" where what follows needs that", true);
    }
  }

  bool IsRedirected() const { return FBefore.ends_with('>'); }

  const TShellText& FCommand;
  const std::vector<TToken>& FTokens;
  const TStart& FStart;
  std::vector<TFinding> FFound;
  size_t FAt = 0;  // the present word or sign
  std::string FWord, FBefore;
  bool FIsFirst = false;           // it is a program
  std::string FProgram, FFolder;   // to which the word goes, and where that works
  bool FTakesMasks = false;        // which reads "\*" as a mask
  const TEntry* FEntry = nullptr;  // of this program
  bool FIsMissing = false;         // it is one of Windows
  bool FIsFromWindows = false;     // so is something up to here
  size_t FBehindIf = 0;            // where the command behind its condition begins
};

}  // namespace

std::vector<TFinding> FindIn(const TShellText& command, const TStart& start) {
  // On Windows copy "a.txt" "D:\In\" ends there.
  static const TRegularExpression pathEnd(R"re(((?<!\\)"(?:[^"\n]*\\[^"\n]*|[A-Za-z]:))\\"(?=[ \t\r\n;|&)]|$))re", {});
  const std::string text = pathEnd.Replace(command.Text(), "$1/\"");
  return text == command.Text() ? TReading(command, start).Find() : FindIn(TShellText(text), start);
}

bool MayInstall(const std::string& text) {
  static const TRegularExpression installer(R"(\binstall|\bapk +add\b|\bpacman +-S|(?:^|[|;&\n])\s*(?:sudo +)?(?:ba)?sh\b)", {});
  return installer.IsMatch(text);
}

std::vector<TFinding> FindMissing(const TShellText& command, const TStart& start) {
  static const TRegularExpression plain(R"(^\w[\w.+-]*$)", {});
  std::vector<TFinding> found;
  std::string program;
  std::set<std::string> here;  // what has been looked for
  const auto isHere = [&](const std::string& name) {
    return here.contains(name) || (IsProgramHere(name, start) && here.insert(name).second);
  };
  for (size_t i = 0; i < command.Tokens().size(); ++i) {
    const TToken& token = command.Tokens()[i];
    if (i > 0 && command.TextOf(command.Tokens()[i - 1]) == "mkdir" && LacksFolderAbove(command, i, start))
      AddOnce(found, {"\"mkdir\" makes no folders above the new one, as it does on Windows. Here it is: mkdir -p FOLDER"});
    const std::string name = WithValues(TShellText::Plain(command.TextOf(token)), start.Environment);
    const bool mayBeRun = !token.IsFirst && StartsOthers(program) && command.TextOf(command.Tokens()[i - 1]) != "-u";
    const bool isStarted = mayBeRun && (IsWriter(name) || IsProgramHere(name, start));
    if (token.Kind != TToken::Word || TShellText::IsAssignment(name) || !(token.IsFirst || isStarted)) continue;
    const std::string before = std::exchange(program, name);
    const bool isOfSign = token.End < command.Text().size() && std::isdigit(uint8_t(name[0])) && command.Text()[token.End] == '>';  // 2>&1
    if (isOfSign || !plain.IsMatch(name) || IsOfShell(name) || isHere(name) || IsKnownToCommand(command, i) ||
        FindCommand(WordsFrom(command, i), start))
      continue;
    if (before == "echo" && command.IsSign(i - 1, ";") && command.Tokens()[i - 1].End == token.Start)
      AddOnce(found, {"\";\" ends a command here: write the whole text of \"echo\" between quotes", true, token.Start});
    else
      AddOnce(found, {"\"" + name + "\" isn't installed here",
                      IsWriter(name) && name != "wget" && before != "xargs" && before != "find" && !IsAskedFor(command, i) &&
                          !MayInstall(command.Text().substr(0, token.Start)),
                      token.Start, name});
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
  bool takesMasks = false;
  for (size_t i = 1; i < words.size() && (isTarget || TakesFiles(program) || isPowerShell); ++i) {
    takesMasks |= TakesMasks(words[i - 1]);
    const std::string place = PlaceIn(words[i], words[i - 1], name),
                      other = isPowerShell ? "" : WhyOtherName(NameIn(words[i], start), start.Folder);
    if (!place.empty()) found.push_back({.Text = NoPlace(place), .IsFault = isWriter, .IsTarget = isTarget});
    else if (!other.empty() && !TakesText(words[i - 1]) && !(takesMasks && words[i].ends_with("\\*"))) found.push_back({other, true});
  }
  return found;
}

bool HasTakenPlaceOfRobocopy(const TShellText& command, bool isCheck) {
  return std::ranges::any_of(command.Tokens(), [&](const TToken& token) {
    const std::string program(command.TextOf(token));
    const bool isToGo = isCheck && Text::Same(program, "robocopy") && !IsProgramHere(program, {});
    return token.IsFirst && (isToGo || program == "cp" || program == "mv" || program == "rsync" || program == "rclone");
  });
}

}  // namespace Brantex::FromWindows
