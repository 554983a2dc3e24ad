#include "PlugIns/FileAndMiscPackage/MwShellExecute.h"

#include <unistd.h>

#include "Core/Actions/Helpers.h"
#include "Core/Process/CommandText.h"
#include "Core/Process/MwProcess.h"
#include "Core/Utils/OwnFolder.h"
#include "Core/Utils/Path.h"
#include "Platform/Process.h"

namespace Brantex {
namespace {

const std::string kFailed = "ShellExecute Failed with error: ";
const std::string kNoApplication = kFailed + "No application is associated with the specified file for this operation";

bool IsOpenedOnDesktop(const std::string& verb) {
  return std::ranges::any_of(std::array{"open", "edit", "explore", "find"}, [&](const char* known) { return Text::Same(verb, known); });
}

// No printer knows these.
bool IsOfficeDocument(const std::string& file) {
  static const std::set<std::string, Text::LessNoCase> kinds = {".doc",  ".docx", ".odt", ".rtf",  ".xls",
                                                                ".xlsx", ".ods",  ".ppt", ".pptx", ".odp"};
  return kinds.contains(std::filesystem::path(file).extension().string());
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
  if (Text::Same(Action, "print")) return Print(file, folder);
  const bool isProgram = Text::Same(Action, "open") && access(file.c_str(), X_OK) == 0;
  if (!isProgram && !IsOpenedOnDesktop(Action)) return FailWith(*this, {kNoApplication});
  TMwProcess process;
  process.Executable = isProgram ? file : "xdg-open";
  process.Arguments = isProgram ? SplitArguments(parameters) : std::vector{file};
  process.StartDir = folder;
  process.WaitForCompletion = WaitForCompletion || !isProgram;
  process.Timeout = WaitForCompletion ? 60000 : 3000;  // the desktop says soon when it can't open a file
  process.TerminateOnTimeout = false;
  process.TerminateEvent = GetRunEvent();
  try {
    process.Execute();
  } catch (const EProcessError& e) {
    return FailWith(*this, {kFailed + e.what()});
  }
  const int code = process.GetLastReturn();
  if (!WaitForCompletion && code == TMwProcess::kStillActive) return true;
  if (process.GetTimedOut()) return FailWith(*this, {"Timed Out waiting to " + Action + " " + file});
  if (code == TMwProcess::kTerminated) return FailWith(*this, {"Process was terminated."});
  if (isProgram) LogInfo("Program returned code  : " + std::to_string(code));
  if (isProgram || code == 0) return true;
  return FailWith(*this, {code == 3 ? kNoApplication : kFailed + "xdg-open returned " + std::to_string(code)});
}

bool TMwShellExecute::Print(const std::string& file, const std::string& folder) {
  const TOwnFolder made;
  std::string printed = file, office;
  if (IsOfficeDocument(file) && TPathUtils::SearchPath({}, "soffice", office)) {
    const std::string settings = "-env:UserInstallation=file://" + made / "settings";  // one that is open would take the order, and return
    if (!Ask(office, {settings, "--headless", "--convert-to", "pdf", "--outdir", made.Path(), file}, folder)) return false;
    printed = made / (std::filesystem::path(file).stem().string() + ".pdf");
    if (!FileOps::IsFile(printed)) return FailWith(*this, {kFailed + "soffice has made no PDF of " + file});
  }
  const auto answer = Ask("lp", {printed}, folder);
  if (answer && !answer->empty()) LogInfo(*answer);
  return answer.has_value();
}

// What the program says; nothing when it fails, which the log has then.
std::optional<std::string> TMwShellExecute::Ask(const std::string& program, const std::vector<std::string>& arguments,
                                                const std::string& folder) {
  TMwProcess process;
  process.Executable = program;
  process.Arguments = arguments;
  process.StartDir = folder;
  process.Timeout = 60000;
  process.TerminateEvent = GetRunEvent();
  TStrings output;
  std::string failure;
  try {
    process.Execute(output);
  } catch (const EProcessError& e) {
    failure = kFailed + e.what();
  }
  const std::string answer(Text::Trim(output.GetText()));
  if (process.GetTimedOut()) failure = "Timed Out waiting to " + Action + " " + arguments.back();
  else if (process.GetLastReturn() == TMwProcess::kTerminated) failure = "Process was terminated.";
  else if (failure.empty() && process.GetLastReturn() != 0)
    failure = kFailed + (answer.empty() ? program + " returned " + std::to_string(process.GetLastReturn()) : answer);
  if (failure.empty()) return answer;
  LogError(failure);
  return {};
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
      .Published<&T::Action>("Action").Help("print sends it to the printer by lp, an Office document as the PDF that LibreOffice makes of it; open, edit, explore and find "
                "open it on the desktop")
      .Published<&T::Parameters>("Parameters").Help("For a program that open runs")
      .Published<&T::WorkingDir>("WorkingDir").Help("The folder in which the program starts")
      .Published<&T::WaitForCompletion>("WaitForCompletion").Help("Whether the run waits until the program has ended, a minute at most. Whatever code a program returns is a success: Execute "
                "Program checks it");
  return info;
}

}  // namespace Brantex
