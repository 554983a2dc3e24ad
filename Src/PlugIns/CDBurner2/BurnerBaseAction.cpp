#include "PlugIns/CDBurner2/BurnerBaseAction.h"

#include "Core/Process/MwProcess.h"
#include "PlugIns/CDBurner2/CDOptions.h"
#include "PlugIns/CDBurner2/Recorder.h"

namespace Brantex {
namespace {

struct TLineReader final : IStdIOCallback {
  void OnStdOutData(TMwProcess&, const std::string& text) override { Read(text); }
  void OnStdErrData(TMwProcess&, const std::string& text) override { Read(text); }
  void Read(const std::string& text) const {
    for (const std::string& line : Text::SplitLines(text)) OnLine(line);
  }
  std::function<void(const std::string&)> OnLine;
};

}  // namespace

bool TMwCDBurnerBaseAction::Execute() { return (!UseDrive() || InitBurner()) && !IsEnding() && DoAction(); }

void TMwCDBurnerBaseAction::SignalStop() {
  TMwAction::SignalStop();
  GetRunEvent()->Set();
}

void TMwCDBurnerBaseAction::Terminate() {
  const bool isFirst = !GetTerminated();
  TMwAction::Terminate();
  // Past monitors and scripts: a line of the run's thread may be in them.
  if (auto context = GetActionContext(); context && isFirst) context->SendMessage(*this, "Waiting to abort...", TStatusTag::Information);
}

bool TMwCDBurnerBaseAction::InitBurner() {
  const std::string name = CDOptions()->AliasToBurner(CDBurner);
  std::vector<TRecorder> recorders;
  auto address = TRecorders::AddressOf(name, recorders);  // of a file, without a look at the drives
  if (!address) address = TRecorders::AddressOf(name, recorders = TRecorders::Find(*this));
  if (address) {
    FDisc.emplace(*this, *address);
    LogInfo("Using burner [" + name + "]");
    return true;
  }
  LogError(TRecorders::IsName(name) ? "Unabled to match Burner Alias : [" + CDBurner +
                                          "] to a burner on this machine! Check your configured burner aliases in the options."
                                    : "Error : invalid Burner Alias format - please redefine your alias");
  for (const TRecorder& recorder : recorders) LogInfo("Burner on this machine : [" + recorder.Name() + "]");
  if (recorders.empty()) LogInfo("No CD Burners were found on this computer.");
  LogInfo("The machine's options name them in the section CDBurning, as BurnerAlias0=Writer and Burner0=/dev/sr0 DVD-RW DRIVE");
  return false;
}

bool TMwCDBurnerBaseAction::LookForMedium(bool (TDisc::*isFit)() const) {
  if (!FDisc->Look()) return FailWith(*this, {"Selected recorder is not supported by IMAPI2!"});
  if (!(*FDisc.*isFit)()) return FailWith(*this, {"No supported media loaded in drive!"});
  LogInfo("Media in drive is : [" + FDisc->TypeName() + "]");
  return true;
}

bool TMwCDBurnerBaseAction::Burn(const std::function<bool()>& write) {
  SendProgress("Starting Burn...", 0);
  LogInfo("Starting Burn....");
  if (TestWrite) LogInfo("Test Write mode active.. not actually burning.");
  const bool isWritten = TestWrite || write();
  if (IsEnding()) return FailWith(*this, {"Aborted."});
  if (!isWritten) return false;
  SendProgress("Burn successful.", 100);
  LogSuccess("Burn successful.");
  if (!EjectAfter) return true;
  Sleep(2000);
  LogInfo("Ejecting media...");
  if (!FDisc->Eject()) return false;
  LogSuccess("Media Ejected.");
  return true;
}

int TMwCDBurnerBaseAction::RunProgram(const std::string& name, const std::vector<std::string>& arguments,
                                      const std::function<void(const std::string&)>& onLine) {
  TLineReader reader;
  reader.OnLine = onLine;
  TMwProcess process;
  process.Executable = name;
  process.Arguments = arguments;
  process.EnvironmentVariables = {"LC_ALL=C.UTF-8"};  // it reads names of files by this
  process.CallBack = &reader;
  if (GetCanTerminate()) process.TerminateEvent = GetRunEvent();
  try {
    return process.Execute();
  } catch (const EProcessError& e) {
    throw EFailAction(std::string(e.what()) + "\r\nThis action needs the program " + Quoted(name) + " from the package of that name.");
  }
}

bool TMwCDBurnerBaseAction::RequireBurner(TMwActionValidationError& error) const {
  return Require(error, CDBurner, "CDBurner", "A CD/DVD Burner has not been selected");
}

void TMwCDBurnerBaseAction::GetReadOnlyProperties(TStrings& list) {
  TMwAction::GetReadOnlyProperties(list);
  AddLines(list, {"CDBurner"});  // chosen from the aliases that there are
}

const TClass& TMwCDBurnerBaseAction::Class() {
  static const TClass& info = Describe<TMwCDBurnerBaseAction, TMwAction>("TMwCDBurnerBaseAction");
  return info;
}

}  // namespace Brantex
