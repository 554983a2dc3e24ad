#pragma once
#include <memory>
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

}  // namespace Brantex
