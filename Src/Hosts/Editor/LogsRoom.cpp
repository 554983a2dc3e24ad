#include "Hosts/Editor/LogsRoom.h"

namespace Brantex {

TLogsRoom::TLogsRoom(TWorkspace& space) : TRoom(space) {
  FSpace.AddItem(FSpace.ViewMenu, "&Earlier runs…", QKeySequence("Ctrl+Shift+L"), [this] { Show(); });
}

void TLogsRoom::BeginProject() { delete FRuns; }

void TLogsRoom::MakeWindow(const QString& project) {
  FRuns = new TEarlierRuns(&FSpace.Window, project);
  FRuns->winId();
  FRuns->windowHandle()->setTransientParent(nullptr);  // else it would stay above the step to which it leads
  FRuns->OnStep = [this](const std::string& actionID) {
    if (!FSpace.Document->Find(actionID)) return false;
    FSpace.ChooseAnywhere(actionID);
    FSpace.Window.raise();
    FSpace.Window.activateWindow();
    FSpace.Tree->setFocus();
    return true;
  };
}

void TLogsRoom::Show() {
  const QString project = FSpace.Document ? Q(FSpace.Document->FileName()) : QString();
  if (project.isEmpty()) return void(QMessageBox::information(&FSpace.Window, "Corvane", "A project has runs when it is saved."));
  if (FRuns && FRuns->Project() != project) delete FRuns;  // it was saved under another name
  if (FRuns) FRuns->Refresh();
  else MakeWindow(project);
  FRuns->show();
  FRuns->raise();
  FRuns->activateWindow();
}

}  // namespace Brantex
