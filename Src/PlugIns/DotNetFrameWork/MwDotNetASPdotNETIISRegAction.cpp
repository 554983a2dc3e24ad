/*
 * Runs the tool that registers ASP.NET and judges the run by its output as well as by its exit
 * code. GetCommandLine sets a flag, the two output handlers may clear it, and the run succeeds
 * only if the flag is still set and the exit code is 0.
 */
#include "PlugIns/DotNetFrameWork/MwDotNetASPdotNETIISRegAction.h"

#include "Core/Actions/Helpers.h"

namespace Brantex {

bool TASPIISRegGeneric::GetCommandLine(TCommandLine& builder) {
  // An earlier run of the same object may have left the flag false, which would make this run fail
  // too.
  FIsOutputGood = true;
  return TToolOptionsAction::GetCommandLine(builder);
}

void TASPIISRegGeneric::OnStdOutData(TMwProcess& process, const std::string& text) {
  const bool isHelp = text.find("ASP.NET REGISTRATION OPTIONS") != text.npos;
  // exchange returns the old value, so of several matching texts only the first logs an error.
  if ((isHelp || text.find("Invalid arguments") != text.npos) && FIsOutputGood.exchange(false))
    LogError(isHelp ? "The tool shows its help: it has no such option." : "The tool doesn't understand its options.");
  TToolOptionsAction::OnStdOutData(process, text);
}

void TASPIISRegGeneric::OnStdErrData(TMwProcess& process, const std::string& text) {
  // Output on the error stream fails the run even when the exit code is 0.
  FIsOutputGood = false;
  TToolOptionsAction::OnStdErrData(process, text);
}

bool TASPIISRegGeneric::Validate(TMwActionValidationError& error) {
  // The base's result is kept until the end, so that one pass can report both problems.
  const bool isValid = TToolOptionsAction::Validate(error);
  return Require(error, StartDir, "StartDir", "Working folder has not been set") && isValid;
}

// clang-format off
const TClass& TASPIISRegGeneric::Class() {
  static const TClass& info = Describe<TASPIISRegGeneric, TToolOptionsAction>("TASPIISRegGeneric")
      .StoredAs("taspiisreggeneric")
      .Title("ASP.Net IIS Registration").HelpPage(2760, "Plugins\\DotNetASPIISReg.html")
      .Summary("Registers ASP.NET with the web server. Mono has no tool for that: without another one the action fails.")
      .Sample(R"(taspiisreggeneric
begin
  options = "-i -enable"
  startdir = "%PROJECTDIR%"
end)")
      .Redeclare("Options").Help("What the tool gets, as one would type it, such as -i -enable");
  return info;
}

}  // namespace Brantex
