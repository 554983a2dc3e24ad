#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace Brantex {

// Finds and closes the windows of a program on the screen that it uses.
class IDialogFinder {
 public:
  using TWindow = uint32_t;
  virtual ~IDialogFinder() = default;
  virtual std::optional<TWindow> Find(int processID) = 0;      // the first one that is shown
  virtual std::optional<TWindow> FindMain(int processID) = 0;  // the first one that is shown, is no dialog and can be asked to close
  virtual bool IsDialog(TWindow window) = 0;                   // shown, and a dialog
  virtual std::string ReadText(TWindow window) = 0;            // lines ended by CR LF
  virtual void AskToClose(TWindow window) = 0;
  virtual void AskToQuit(TWindow window) = 0;  // for one that doesn't listen
};

// The finder for the X server that DISPLAY names; none when there is none.
std::unique_ptr<IDialogFinder> NewDialogFinder();

}  // namespace Brantex
