#include "PlugIns/FileAndMiscPackage/MwCloseProcessAction.h"

#include <poll.h>
#include <signal.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include "Platform/FileHandle.h"
#include "Core/Actions/Helpers.h"
#include "Core/Process/DialogFinder.h"

namespace Brantex {
namespace {

constexpr int kInvalidID = 99999999;

// 0 would mean the engine's own group, -1 everybody and 1 the system itself.
bool IsClosable(int64_t id) { return id > 1 && id < kInvalidID && id != getpid(); }

bool IsOurChild(int process) {
  siginfo_t state{};
  return waitid(idtype_t(P_PIDFD), id_t(process), &state, WEXITED | WNOHANG | WNOWAIT) == 0;
}

}  // namespace

// Whoever is asked so may want to save something first.
static bool CloseWindow(int process) {
  const std::unique_ptr<IDialogFinder> screen = NewDialogFinder();
  const auto window = screen ? screen->FindMain(process) : std::nullopt;
  if (window) screen->AskToClose(*window);
  return window.has_value();
}

bool TMwCloseProcessAction::Signal(int process, int signal) {
  if (FGroup && signal) return kill(-FGroup, signal) == 0;
  return syscall(SYS_pidfd_send_signal, process, signal, nullptr, 0) == 0;
}

bool TMwCloseProcessAction::Validate(TMwActionValidationError& error) {
  return Require(error, ProcessID, "ProcessID", "The process to close has not been set");
}

bool TMwCloseProcessAction::Execute() {
  std::string text;
  if (!Expand("ProcessID", ProcessID, text)) return false;
  const int64_t id = TryStrToInt(text).value_or(kInvalidID);
  ProcessIDInt = uint32_t(id);
  if (!IsClosable(id)) return FailWith(*this, {"Invalid Process ID : " + std::to_string(id)});
  LogInfo("Closing Process with ID " + std::to_string(id));
  const TFileHandle process(int(syscall(SYS_pidfd_open, pid_t(id), 0)));  // stays this process's when its number is given to another
  if (!process.IsOpen() || !Signal(process.Get(), 0)) {
    return FailWith(*this, {"A window handle for the desired process ID could not be found."});
  }
  FGroup = IsOurChild(process.Get()) && getpgid(pid_t(id)) == id ? int(id) : 0;
  LogInfo(SendWMClose ? "Sending main window a WM_CLOSE message" : "Sending main window a WM_QUIT message");
  if (!SendWMClose || !CloseWindow(int(id))) Signal(process.Get(), SIGTERM);
  if (Timeout && !EndAfterTimeout(process.Get())) return false;
  LogSuccess("Success");
  return true;
}

bool TMwCloseProcessAction::EndAfterTimeout(int process) {
  if (HasEndedWithin(process, int64_t(TimeoutLimit) * 1000)) return true;
  if (IsEnding()) return false;
  LogInfo("Timed out waiting for process to close. Terminating process.");
  if (!Signal(process, SIGKILL) && errno != ESRCH) return FailWith(*this, {SystemMessage(errno)});
  FGroup = 0;  // what nobody reaps stays in it for ever
  return HasEndedWithin(process, 5000) || FailWith(*this, {SystemMessage(ETIMEDOUT)});
}

// A stop ends the wait too.
bool TMwCloseProcessAction::HasEndedWithin(int process, int64_t milliseconds) {
  constexpr int kSlice = 100;
  pollfd ended{process, POLLIN, 0};
  for (int64_t waited = 0; poll(&ended, 1, 0) == 0 || (FGroup && kill(-FGroup, 0) == 0); waited += kSlice) {
    if (waited > milliseconds || IsEnding()) return false;
    Sleep(kSlice);
  }
  return true;
}

std::string TMwCloseProcessAction::GetFormattedDescription() {
  return (SendWMClose ? "Close" : "Quit") + (" Process [ PID:" + (ProcessIDInt ? std::to_string(ProcessIDInt) : ProcessID) + " ]");
}

// clang-format off
const TClass& TMwCloseProcessAction::Class() {
  using T = TMwCloseProcessAction;
  static const TClass& info = Describe<T, TMwAction>("TMwCloseProcessAction")
      .Title("Close Process", "kill program task end Window").HelpPage(5550, "Plugins\\CloseProcess.html")
      .StoredAs("tmwcloseprocessaction")
      .Summary("Asks a program to end.")
      .Sample(R"(tmwcloseprocessaction
begin
  processid = "%NAME%"
  timeout = true
end)")
      .Published<&T::ProcessIDInt>("ProcessIDInt").NotStored().Hidden()
      .Section("Close Process")
      .Published<&T::ProcessID>("ProcessID").Caption("Process ID")
          .Help("The number of the process, such as %PID%; the AfterAction script of Execute Program finds it in Action.ProcessID")
      .Published<&T::Timeout>("Timeout").Caption("Timeout")
          .Help("Whether the process is ended by force when it still runs after timeoutlimit")
      .Published<&T::TimeoutLimit>("TimeoutLimit").Caption("Timeout Limit").Help("How many seconds it gets to end by itself, with Timeout")
      .Published<&T::SendWMClose>("SendWMClose").Caption("Send Close")
          .Help("Whether its window is asked to close, so that the program may save its documents or ask what to do with them. One without a window "
                "is asked to end");
  return info;
}

}  // namespace Brantex
