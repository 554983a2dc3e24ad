#pragma once
#include <string>
#include <vector>

#include "Core/Process/ShellText.h"

// What a project's command means to the shells of this machine.
namespace Brantex::ShellCommand {

// The command ends where a line that only changes the folder fails: what follows belongs to the other folder.
std::string EndingWhereCdFails(const std::string& command);

// Why the command can't do here what it says, since it was written for Windows; empty when it can. `folder`: in which it starts.
std::string FaultOf(const TShellText& command, const std::string& folder);

// What it probably doesn't mean so: a sentence for each.
std::vector<std::string> DoubtsOf(const TShellText& command);

// Signs among a program's parameters that only a shell understands; empty when there are none.
std::string SignForShell(const std::string& program, const std::string& parameters);

}  // namespace Brantex::ShellCommand
