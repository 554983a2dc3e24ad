#pragma once
#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace Brantex {

enum TMwDialogState { dsNoDialog, dsDialogClosed, dsDialogKilled };

// What is known about the error dialogs of one program that runs unattended. Safe on every thread.
class IMwDialogMonitor {
 public:
  virtual ~IMwDialogMonitor() = default;
  virtual bool GetActive() const = 0;  // true while the program is being watched
  virtual TMwDialogState GetDialogState() const = 0;
  virtual std::string GetDialogText() const = 0;
};

// Finds and closes the dialogs of a program on whatever screen there is.
class IDialogFinder {
 public:
  using TWindow = uint64_t;
  virtual ~IDialogFinder() = default;
  virtual std::optional<TWindow> Find(int processID) = 0;
  virtual bool IsDialog(TWindow window) = 0;     // still
  virtual std::string ReadText(TWindow window) = 0;  // lines ended by CR LF
  virtual void AskToClose(TWindow window) = 0;
  virtual void AskToQuit(TWindow window) = 0;
};

// The finder for this machine's screen; none where there is no screen.
std::unique_ptr<IDialogFinder> NewDialogFinder();

// Looks at the program at every interval until it ends. When it is idle and shows a dialog at two looks in a row, the dialog's text is read and the
// dialog closed; one that won't close costs the program its life. Without a finder nothing is watched.
std::shared_ptr<IMwDialogMonitor> CreateDialogMonitor(int processID, std::unique_ptr<IDialogFinder> finder,
                                                      std::chrono::milliseconds interval = std::chrono::seconds(5));

}  // namespace Brantex
