#pragma once
#include <string>
#include <vector>

#include "Core/Process/CommandText.h"
#include "Core/Process/FromWindows.h"

// What a project's command means to the shells of this machine.
namespace Brantex::ShellCommand {

bool IsShell(const std::string& program);  // others, such as python3, have a language of their own

bool IsDash(const std::string& shell);  // as /bin/sh is, mostly: it has none of bash's own signs

// The command ends where a line that only changes the folder fails: what follows belongs to the other folder. A part with a shell of its own, such as
// a loop behind a pipe, can't end the whole command: there this folder alone is left out, and a line is added to the file that `kMissedFolders` names.
std::string EndingWhereCdFails(const std::string& command);
constexpr const char* kMissedFolders = "CORVANE_MISSED_FOLDERS";  // a variable of the shell's environment

// The words that run this file, by what its first line names where it isn't marked as a program.
std::string CallOf(const std::string& file);

// A command that begins with the name of a script gets its whole path and, where it needs it, what runs it: people leave out "./" and "chmod +x". Raises an
// Exception for a script that doesn't say what runs it.
std::string NamingScript(const std::string& command, const std::vector<std::string>& environment, const std::string& folder);

// Why the command can't do here what it says, and what it probably doesn't mean so.
std::vector<FromWindows::TFinding> FindIn(const TShellText& command, const std::string& shell, const FromWindows::TStart& start);

bool TakesAway(const TShellText& command);  // it deletes files, by a program such as rm or an option such as --delete; mv keeps them

// Where an empty variable leads it elsewhere: "rm -rf /srv/%NAME%" to the folder above, "rm -rf %FOLDER%/*" to the whole machine, "cd %FOLDER%" to the home folder, and "rm -rf *" behind
// cd "%FOLDER%", or where the folder to start in has become empty, to the one where it happens to be. The places of these words in the command, each with
// what to say.
std::map<size_t, std::string> EmptiedDeletions(const TShellCommand& command, bool isFolderEmpty);

// Signs among a program's parameters that only a shell understands; empty when there are none.
std::string SignForShell(const std::string& program, const std::string& parameters);

}  // namespace Brantex::ShellCommand
