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

bool TPasswordRoom::MayChange() {
  if (FSpace.Document->Password().empty()) return true;
  TPasswordForm form(FSpace.Document->Password());
  const bool isKnown = TPageView::ShowDialog(&FSpace.Window, form);
  if (isKnown) FSpace.Document->Unlock();
  return isKnown;
}

// The first change has been made: whoever doesn't know the password gets back what there was.
void TPasswordRoom::Ask() {
  if (QApplication::activeModalWidget()) return FLater.start(700);
  if (!FSpace.Document->IsModified() || MayChange()) return;  // another one may be open
  FSpace.Renew([this](std::string&) { FSpace.Document->UndoAll(); });
}

}  // namespace Brantex
