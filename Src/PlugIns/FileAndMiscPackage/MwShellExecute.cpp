#include "PlugIns/FileAndMiscPackage/MwShellExecute.h"

#include <unistd.h>

#include "Core/Actions/Helpers.h"
#include "Core/Process/CommandText.h"
#include "Core/Process/MwProcess.h"
#include "Core/Utils/Path.h"
#include "Platform/Process.h"

namespace Brantex {
namespace {

// The system's program for a verb; empty when there is none.
std::string HelperFor(const std::string& verb) {
  if (Text::Same(verb, "print")) return "lp";
  for (const char* known : {"open", "edit", "explore", "find"}) {
    if (Text::Same(verb, known)) return "xdg-open";
  }
  return {};
}

}  // namespace

void TMwShellExecute::SetFileSpec(const std::string& value) {
  if (!FileOps::HasWildcards(value)) {
    FFileSpec = value;
  } else if (value != FFileSpec) {
    std::fputs("Wildcards are not allowed.  Use with the FileIterator action to perform action on multiple files.\n", stderr);
  }
}

bool TMwShellExecute::Execute() {
  const std::string file = TPathUtils::ExpandRelativePath(Expand(FFileSpec));
  const TExpandedText parameters = Expand<TExpandedText>(Parameters);
  const std::string folder = Expand(WorkingDir);
  if (!FileOps::IsFile(file)) return FailWith(*this, {"File does not exist: " + FFileSpec});
  const std::string failed = "ShellExecute Failed with error: ";
  const bool isProgram = Text::Same(Action, "open") && access(file.c_str(), X_OK) == 0;
  TMwProcess process;
  process.Executable = isProgram ? file : HelperFor(Action);
  if (process.Executable.empty()) {
    return FailWith(*this, {failed + "No application is associated with the specified file for this operation"});
  }
  process.Arguments = isProgram ? SplitArguments(parameters) : std::vector{file};
  process.StartDir = folder;
  process.WaitForCompletion = WaitForCompletion;
  process.Timeout = 60000;
  process.TerminateOnTimeout = false;
  process.TerminateEvent = GetRunEvent();
  try {
    process.Execute();
  } catch (const EProcessError& e) {
    return FailWith(*this, {failed + e.what()});
  }
  if (!WaitForCompletion) return true;
  if (process.GetTimedOut()) return FailWith(*this, {"Timed Out waiting to " + Action + " " + file});
  if (process.GetLastReturn() == TMwProcess::kTerminated) return FailWith(*this, {"Process was terminated."});
  if (isProgram) LogInfo("Program returned code  : " + std::to_string(process.GetLastReturn()));
  if (isProgram || process.GetLastReturn() == 0) return true;
  return FailWith(*this, {failed + process.Executable + " returned " + std::to_string(process.GetLastReturn())});
}

bool TMwShellExecute::Validate(TMwActionValidationError& error) {
  return Require(error, FFileSpec, "FileSpec", "A filename has not been specified");
}

// clang-format off
const TClass& TMwShellExecute::Class() {
  using T = TMwShellExecute;
  static const TClass& info = Describe<T, TMwAction>("TMwShellExecute")
      .Summary("Opens or prints a file with the program that the system has for it.")
      .Sample(R"(tmwshellexecute
begin
  filespec = "%PROJECTDIR%/letter.pdf"
  action = print
end)")
      .Title("Shell Execute").HelpPage(3200, "Plugins\\ShellExecute.html")
      .StoredAs("tmwshellexecute")
      .Published<&T::GetFileSpec, &T::SetFileSpec>("FileSpec").Names<TFileName>()
          .Help("The file; it has no wildcards. With the action open a program is run")
      .Published<&T::Action>("Action").Help("print sends it to the printer; open, edit, explore and find open it on the desktop")
      .Published<&T::Parameters>("Parameters").Help("For a program that open runs")
      .Published<&T::WorkingDir>("WorkingDir").Help("The folder in which the program starts")
      .Published<&T::WaitForCompletion>("WaitForCompletion").Help("Whether the run waits until that is done, a minute at most. Whatever code a program returns is a success: Execute Program checks it");
  return info;
}

}  // namespace Brantex
