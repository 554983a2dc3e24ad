#include "Core/Actions/MultiExecAction.h"

#include "Platform/Process.h"

namespace Brantex {

bool TMwMultiExecAction::Execute() {
  FStarted = std::chrono::steady_clock::now();
  FTimedOut = false;
  return true;
}

void TMwMultiExecAction::Loaded() {
  TMwAction::Loaded();
  FLoading = false;
}

void TMwMultiExecAction::SetProcessorAffinity(uint32_t value) { FProcessorAffinity = FLoading ? value : value & uint32_t(ProcessorMask()); }

std::string TMwMultiExecAction::ExpandUserSetting(const std::string& value, const char* what) {
  try {
    return ExpandExpression(value, true);
  } catch (const std::exception& e) {
    throw Exception(std::string("Could not expand variables in the impersonation ") + what + ": " + e.what());
  }
}

std::unique_ptr<TMwProcess> TMwMultiExecAction::NewActionProcess() {
  auto process = std::make_unique<TMwProcess>();
  process->ImpersonateUser = ImpersonateUser;
  process->ImpersonateUserNetCredsOnly = ImpersonateUseNetCredOnly;
  if (ImpersonateUser && ImpersonateUseNetCredOnly)
    LogWarning("Network credentials cannot be used on this system: the program runs as the current user.");
  if (ImpersonateUser) {
    process->ImpersonateUserName = ExpandUserSetting(ImpersonateUserName, "username");
    process->ImpersonateUserPassword = ExpandImpersonationToken ? ExpandUserSetting(ImpersonateToken, "password") : ImpersonateToken;
  }
  process->UseDialogMonitor = UseErrorDialogMonitor;
  process->ProcessorAffinity = FProcessorAffinity;
  process->ThreadPriority = ProcessPriority;
  process->TerminateEvent = GetRunEvent();
  process->OnOtherOutput = [this](const std::string& text) { LogUnseen(text); };
  if (EnableTimeout && TimeoutLength > 0) {
    auto used = std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - FStarted).count();
    int64_t left = int64_t(TimeoutLength) * 60000 - used;
    process->Timeout = unsigned(std::clamp<int64_t>(left, 1, INT32_MAX));
    process->TerminateOnTimeout = TerminateOnTimeout;
  }
  return process;
}

bool TMwMultiExecAction::CheckProcessCleanExit(TMwProcess& process) {
  std::string message;
  bool clean = CheckProcessCleanExit(process, message);
  if (!message.empty()) LogError(message);
  return clean;
}

bool TMwMultiExecAction::CheckProcessCleanExit(TMwProcess& process, std::string& message) {
  message.clear();
  FTimedOut = EnableTimeout && process.GetTimedOut();
  if (process.GetLastReturn() == TMwProcess::kTerminated) message = "Process was terminated.";
  if (FTimedOut) message += (message.empty() ? "" : "\r\n") + ("Execution timed out after " + std::to_string(TimeoutLength) + " minutes.");
  if (!message.empty()) return false;
  auto monitor = process.GetErrorDialogMonitor();
  if (!UseErrorDialogMonitor || !monitor || monitor->GetDialogState() == dsNoDialog) return true;
  bool closed = monitor->GetDialogState() == dsDialogClosed;
  message = closed ? "Process displayed a modal dialog, which was then closed." : "Process displayed a modal dialog, and was terminated.";
  if (std::string text = monitor->GetDialogText(); !text.empty()) {
    message += "\r\nThe following text was read from the dialog (may be incomplete):\r\n" + text;
  }
  return closed;
}

// clang-format off
const TClass& TMwMultiExecAction::Class() {
  static const TClass& info = Describe<TMwMultiExecAction, TMwAction>("TMwMultiExecAction")
      .Abstract()
      .Section("Timeout")
      .Published<&TMwMultiExecAction::TerminateOnTimeout>("TerminateOnTimeout").Default(false)
          .Help("If true, the executable will be terminated and the action will fail if it times out. If false, the program goes on and "
                "the run doesn't wait for it.")
      .Redeclare("ImpersonateUser").MakePublished().Default(false).Help("Enable this option to have the action run as a different user.")
      .Redeclare("ImpersonateToken").MakePublished()
      .Redeclare("ImpersonateUserName").MakePublished()
      .Redeclare("ImpersonateUseNetCredOnly").MakePublished().Default(false)
      .Redeclare("ExpandImpersonationToken").MakePublished().Default(false)
      .Section("Timeout")
      .Published<&TMwMultiExecAction::EnableTimeout>("EnableTimeout").Default(false).Caption("Enable Timeout")
          .Help("Enables a timeout on the executable.")
      .Published<&TMwMultiExecAction::TimeoutLength>("TimeoutLength").Default(2).Caption("Timeout Length")
          .Help("Timeout length in minutes. The process will be terminated if it has run for this many minutes without exiting.")
      .Section("Process")
      .Published<&TMwMultiExecAction::ProcessPriority>("ProcessPriority").Default(tpNormal).Caption("Priority")
          .Help("This specifies the priority at which the child process will run.")
      .Published<&TMwMultiExecAction::GetProcessorAffinity, &TMwMultiExecAction::SetProcessorAffinity>("ProcessorAffinity").Default(0)
          .Caption("Processor Affinity")
          .Help("The processors that the program may use, added up: 1 the first, 2 the second, 4 the third; 0: all")
      .Published<&TMwMultiExecAction::UseErrorDialogMonitor>("UseErrorDialogMonitor").Default(false).Caption("Monitor For Error Dialogs")
          .Help("Enable this option to automatically watch for an error dialog which has stalled the target process. The dialog will be "
                "closed, and if this is not possible the process will be terminated. This option will not work with all applications.");
  return info;
}

}  // namespace Brantex
