#include "Hosts/Editor/PasswordRoom.h"

#include "Forms/ProjectForms.h"

namespace Brantex {

TPasswordRoom::TPasswordRoom(TWorkspace& space) : TRoom(space) {
  FLater.setSingleShot(true);
  connect(&FLater, &QTimer::timeout, this, &TPasswordRoom::Ask);
}

// Not while somebody types: his letters would go to the question.
void TPasswordRoom::AskSoon() {
  if (!FSpace.Document->Password().empty() && FSpace.Document->IsModified()) FLater.start(700);
}

// The first change has been made: whoever doesn't know the password gets back what there was.
void TPasswordRoom::Ask() {
  if (QApplication::activeModalWidget()) return FLater.start(700);
  if (FSpace.Document->Password().empty() || !FSpace.Document->IsModified()) return;  // another one is open
  TPasswordForm form(FSpace.Document->Password());
  if (TPageView::ShowDialog(&FSpace.Window, form)) return FSpace.Document->Unlock();
  const std::string chosen = FSpace.ChosenID();
  FSpace.Pages->Show(nullptr);  // its action is about to go
  FSpace.Try([&] { FSpace.Document->UndoAll(); });
  FSpace.ShowProject(chosen);
}

}  // namespace Brantex
