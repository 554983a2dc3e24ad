#pragma once
#include <functional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "Core/Process/ShellText.h"

// What people have written on Windows, and what this machine has for it. All words of Windows stand in one table, in FromWindowsTable.cpp: a new one is a row
// there. FromWindows.cpp finds them in commands, FromWindowsScripts.cpp in scripts, and FromWindowsPaths.cpp tells what a path with "\" or a drive is here.
namespace Brantex::FromWindows {

enum class TKind {
  Command,   // the first words of a command that can't do here what it says
  Idle,      // the same, where all the rest does its work without it
  Variable,  // %NAME%
  Object,    // that scripts create
  Cmdlet,    // a command of PowerShell
  Call,      // of a script's object
  Switch,    // of Robocopy
  Action     // the stored type of an action
};
std::string HowHere(TKind kind, std::string_view written);  // a sentence that says what to write; empty for what isn't in the table

// "names a drive, of which there is none here"; empty for a path that may lead to something.
std::string WhyNoPlace(std::string_view path);
std::string NoPlace(const std::string& written);  // a sentence that says it of this path, and what to write

// What to write for Backup\a.zip, which a program here would put beside the folder Backup; empty for a name that is right.
std::string WhyOtherName(const std::string& path, const std::string& folder);

struct TFinding {
  std::string Text;
  // Nothing may begin: the command can't do what it says, or would do it to a file called D:\Backup beside the project.
  bool IsFault = false;
  size_t At = 0;             // in the text
  std::string Program = {};  // of which there is none here: until the command runs, a step may install it
  bool IsTarget = false;     // the command can't run, and would copy or pack, or write to this drive or share
};
// Where it starts and looks for programs; what is empty is as for the engine. And the values in its variables, as TShellCommand has them.
struct TStart {
  std::string Folder = {}, Path = {};
  std::vector<std::string> Environment = {};
};
std::vector<TFinding> FindIn(const TShellText& command, const TStart& start);
// What isn't installed here. Where that makes files nothing may begin: a shell would go on with the next line, and the next step deletes what was to be saved.
// Other programs are only worth a word when somebody checks the project.
std::vector<TFinding> FindMissing(const TShellText& command, const TStart& start);
bool MayInstall(const std::string& text);  // apt-get install p7zip-full, bash setup.sh: nobody can tell which programs that brings
// Of a program that no shell starts. One that isn't there fails by itself.
std::vector<TFinding> FindIn(const std::string& program, const std::vector<std::string>& parameters, const TStart& start);
// One for each line.
using TCanCreate = std::function<bool(const std::string& object)>;
std::vector<TFinding> FindIn(const std::string& script, const std::string& language, const TCanCreate& canCreate);

// In what scripts give a program "\" parts folders behind one of this machine that is written with its full path: "/srv/in\*", /srv/out\a.zip. All else is
// what the shell and the program make of it, as in grep "/usr\|/opt".
std::string WithPathsOfHere(std::string command);

// What lies there under a name such as D:\Backup, or Backup\a.zip, where such a name stands in the text: a program has taken the place for a name.
std::set<std::string> NamesLikePlaces(const std::string& folder, const std::string& text);

// Return codes below 8 are Robocopy's successes, and a project may say so. What copies in its place fails with 1.
// A check says it before somebody has replaced that.
bool HasTakenPlaceOfRobocopy(const TShellText& command, bool isCheck);

}  // namespace Brantex::FromWindows
