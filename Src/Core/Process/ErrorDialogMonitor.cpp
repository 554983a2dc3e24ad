#include "Core/Process/ErrorDialogMonitor.h"

#include <poll.h>
#include <signal.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <map>

#include "Core/Process/DialogFinder.h"
#include "Platform/FileHandle.h"
#include "Platform/Process.h"
#include "Platform/Threads.h"

namespace Brantex {
namespace {

std::string Content(const std::filesystem::path& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

// The fields of a "stat" file behind the program's name, which may hold anything.
std::string StatFields(const std::filesystem::path& folder) {
  std::string stat = Content(folder / "stat");
  size_t name = stat.rfind(") ");
  return name == stat.npos ? std::string() : stat.substr(name + 2);
}

class TMwDialogMonitor : public IMwDialogMonitor {
 public:
  TMwDialogMonitor(int processID, std::unique_ptr<IDialogFinder> finder)
      : FProcess(int(syscall(SYS_pidfd_open, processID, 0))),
        FFinder(std::move(finder)),
        FID(processID),
        FActive(FFinder && FProcess.IsOpen()) {}

  bool GetActive() const override { return FActive; }
  TMwDialogState GetDialogState() const override { return FState; }
  std::string GetDialogText() const override {
    std::lock_guard lock(FLock);
    return FText;
  }

  void Watch(std::chrono::milliseconds interval) {
    FPause = std::min(interval, std::chrono::milliseconds(1000));
    do Check();
    while (!Ended(interval));
    FActive = false;
  }

 private:
  struct TProgram {
    std::string Activity;
    bool WasShowingDialog = false;
  };

  bool Ended(std::chrono::milliseconds wait) const {
    pollfd ended{FProcess.Get(), POLLIN, 0};
    return poll(&ended, 1, int(wait.count())) > 0;
  }

  // Of a command the shell is the program, and what it runs shows the dialog.
  void Check() {
    std::map<int, TProgram> before = std::exchange(FPrograms, {});
    for (const int id : TreeOf(FID)) Check(id, FPrograms[id] = before[id]);
  }

  void Check(int id, TProgram& program) {
    if (!IsIdle(id, program)) return;
    std::optional<IDialogFinder::TWindow> window = FFinder->Find(id);
    if (window && program.WasShowingDialog) Close(id, *window);
    program.WasShowingDialog = window.has_value();
  }

  // No processor time, no input or output since the last look, and no thread that waits for a device.
  static bool IsIdle(int id, TProgram& program) {
    const std::filesystem::path folder("/proc/" + std::to_string(id));
    std::string stat = StatFields(folder);
    std::istringstream fields(stat);
    std::string field, activity = Content(folder / "io");
    for (int i = 3; fields >> field; ++i) {
      if (i == 14 || i == 15) activity += " " + field;
    }
    bool changed = std::exchange(program.Activity, activity) != activity;
    std::error_code error;
    for (const auto& thread : std::filesystem::directory_iterator(folder / "task", error))
      changed |= StatFields(thread.path()).starts_with('D');
    return !changed;
  }

  void Close(int id, IDialogFinder::TWindow window) {
    std::string text = FFinder->ReadText(window);
    {
      std::lock_guard lock(FLock);
      FText = text;
    }
    FState = std::max(FState.load(), dsDialogClosed);
    FFinder->AskToClose(window);
    if (Ended(FPause) || !FFinder->IsDialog(window)) return;
    FFinder->AskToQuit(window);
    if (Ended(FPause) || !FFinder->IsDialog(window)) return;
    FState = dsDialogKilled;
    kill(id, SIGKILL);  // it is there: it shows the dialog
  }

  const TFileHandle FProcess;
  const std::unique_ptr<IDialogFinder> FFinder;
  const int FID;
  std::chrono::milliseconds FPause;
  std::map<int, TProgram> FPrograms;  // by their IDs, as they were at the last look
  std::atomic<bool> FActive;
  std::atomic<TMwDialogState> FState = dsNoDialog;
  mutable std::mutex FLock;
  std::string FText;
};

}  // namespace

std::shared_ptr<IMwDialogMonitor> CreateDialogMonitor(int processID, std::unique_ptr<IDialogFinder> finder,
                                                      std::chrono::milliseconds interval) {
  auto monitor = std::make_shared<TMwDialogMonitor>(processID, std::move(finder));
  if (!monitor->GetActive()) return monitor;
  // The thread keeps the monitor: a program that nobody waits for is watched too.
  std::thread([monitor, interval] {
    SetThreadName("Dialog monitor");
    monitor->Watch(interval);
  }).detach();
  return monitor;
}

}  // namespace Brantex
