#pragma once
#include <chrono>
#include <memory>
#include <string>

namespace Brantex {

class IDialogFinder;

enum TMwDialogState { dsNoDialog, dsDialogClosed, dsDialogKilled };

// What is known about the error dialogs of one program that runs unattended. Safe on every thread.
class IMwDialogMonitor {
 public:
  virtual ~IMwDialogMonitor() = default;
  virtual bool GetActive() const = 0;  // true while the program is being watched
  virtual TMwDialogState GetDialogState() const = 0;
  virtual std::string GetDialogText() const = 0;
};

// Looks at the program at every interval until it ends. When it is idle and shows a dialog at two looks in a row, the dialog's text is read and the
// dialog closed; one that won't close costs the program its life. Without a finder nothing is watched.
std::shared_ptr<IMwDialogMonitor> CreateDialogMonitor(int processID, std::unique_ptr<IDialogFinder> finder,
                                                      std::chrono::milliseconds interval = std::chrono::seconds(5));

}  // namespace Brantex
