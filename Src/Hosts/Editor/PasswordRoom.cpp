#include "Hosts/Editor/PasswordRoom.h"

#include "Forms/ProjectForms.h"

namespace Brantex {

// The first change has been made: whoever doesn't know the password gets back what there was.
void TPasswordRoom::Ask() {
  if (FSpace.Document->Password().empty() || !FSpace.Document->IsModified() || std::exchange(FIsAsking, true)) return;
  QTimer::singleShot(0, this, [this] {  // what has changed the project has more to do
    TPasswordForm form(FSpace.Document->Password());
    if (TPageView::ShowDialog(&FSpace.Window, form)) {
      FSpace.Document->Unlock();
    } else {
      const std::string chosen = FSpace.ChosenID();
      FSpace.Pages->Show(nullptr);  // its action is about to go
      FSpace.Try([&] { FSpace.Document->UndoAll(); });
      FSpace.ShowProject(chosen);
    }
    FIsAsking = false;
  });
}

}  // namespace Brantex
