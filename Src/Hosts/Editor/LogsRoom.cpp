#include "Hosts/Editor/LogsRoom.h"

namespace Brantex {

TLogsRoom::TLogsRoom(TWorkspace& space) : TRoom(space) {
  FSpace.AddItem(FSpace.ViewMenu, "&Earlier runs…", QKeySequence("Ctrl+Shift+L"), [this] { Show(); });
}

void TLogsRoom::BeginProject() { delete FRuns; }

void TLogsRoom::Show() {
  const QString project = FSpace.Document ? Q(FSpace.Document->FileName()) : QString();
  if (project.isEmpty()) return void(QMessageBox::information(&FSpace.Window, "Corvane", "A project has runs when it is saved."));
  if (FRuns && FRuns->Project() != project) delete FRuns;  // it was saved under another name
  if (FRuns) FRuns->Refresh();
  else FRuns = new TEarlierRuns(&FSpace.Window, project);
  FRuns->show();
  FRuns->raise();
  FRuns->activateWindow();
}

}  // namespace Brantex
