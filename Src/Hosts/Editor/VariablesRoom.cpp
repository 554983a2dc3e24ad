#include "Hosts/Editor/VariablesRoom.h"

#include "Forms/ProjectForms.h"
#include "Hosts/Editor/UnusedVariables.h"

namespace Brantex {

TVariablesRoom::TVariablesRoom(TWorkspace& space) : TRoom(space) {
  FSpace.Left->Add(FVariables, 400);
  FVariables->OnChange = [this](const std::string& old, const std::string& name, const std::string& value) {
    if (!old.empty() && !FSpace.Document->Project()->GetVariables()->ContainsVariable(old)) return Show();  // it was deleted meanwhile
    ChangeVariable(old, name, [&] { old.empty() ? FSpace.Document->AddVariable(name, value) : FSpace.Document->SetVariable(name, value); });
  };
  FVariables->Place = [this] { return TNameQuestion{.Project = FSpace.Document->Project()}; };
  FVariables->OnRemove = [this](const std::string& name) {
    FSpace.Change([&] { FSpace.Document->RemoveVariable(name); });
    Show();
  };
  FVariables->OnRemoveUnused = [this] {
    FSpace.Change([&] {
      for (const std::string& name : UnusedVariables(FSpace.Document->Project())) FSpace.Document->RemoveVariable(name);
    });
    Show();
  };
  FMarkLater.setSingleShot(true);
  FMarkLater.setInterval(300);
  connect(&FMarkLater, &QTimer::timeout, this, &TVariablesRoom::MarkUnused);
  FVariables->OnSettings = [this](const std::string& name) { EditVariable(name); };
  FSpace.Pages->OnNewVariable = [this](const std::string& name) {
    const bool isNew = FSpace.Change([&] { FSpace.Document->AddVariable(name, {}); });
    Show();
    return isNew;
  };
  FSpace.OnShowVariable = [this](const std::string& name) { FVariables->Choose(name, 1); };
  FSpace.OnRenameVariable = [this](const std::string& name) { return FVariables->BeginRenaming(name); };
  FSpace.Pages->OnShowVariables = [this] { FVariables->BeginNew(); };
}

void TVariablesRoom::Show() {
  if (FSpace.HaltedAt) FVariables->ShowValues(*FSpace.HaltedAt);
  else FVariables->Show(FSpace.Document->Project()->GetVariables()->Variables(), FKept = FSpace.Document->KeptValues()), FMarkLater.start();
}

// A run at night has kept others.
void TVariablesRoom::ReadAnew() {
  if (FSpace.Document && FKept != FSpace.Document->KeptValues()) ShowVariables();
}

void TVariablesRoom::MarkUnused() {
  if (!FVariables->ShowsValues()) FVariables->MarkUnused(UnusedVariables(FSpace.Document->Project()));
}

void TVariablesRoom::ShowVariables() {
  const QWidget* field = QApplication::focusWidget();
  if (field == FVariables || !FVariables->isAncestorOf(field)) Show();  // not while somebody writes there
}

void TVariablesRoom::EditVariable(const std::string& name) {
  PVariableNameSpace names = FSpace.Document->Project()->GetVariables();
  const TDocument::TKeptValues values = FSpace.Document->KeptValues();
  const PVariable variable = names->GetVariable(name);
  const auto kept = values.find(name);
  const bool wasOwn = variable->GetIsPassword() && variable->GetIsPersistent() && !FSpace.Document->FileName().empty();
  TVariableForm form(names, variable, kept != values.end() ? std::optional(kept->second) : wasOwn ? std::optional("") : std::nullopt);
  const bool hasLines = form.Find("edtValue").Text().find('\n') != std::string::npos;  // for which the table has no room
  if (!FSpace.Edit(form, [&](TPageView& page) {
        if (hasLines) page.FocusField(&form.Find("edtValue"));
      }))
    return;
  const std::string newName = form.Find("edtName").Text();
  const bool isKeptChanged = form.Find("edtKept").IsChanged();
  ChangeVariable(name, newName, [&] {
    form.Store();
    if (isKeptChanged) FSpace.Document->Keep(newName, form.Find("edtKept").Text());
    if (!wasOwn) FSpace.Document->KeepPassword(newName);
  });
}

// Another name reaches all that uses the variable, in the same step.
void TVariablesRoom::ChangeVariable(const std::string& oldName, const std::string& name, const std::function<void()>& change) {
  std::vector<std::string> left;
  FSpace.Change([&] {
    if (!oldName.empty()) left = FSpace.Document->RenameVariable(oldName, name);
    change();
  });
  if (oldName.empty() || oldName == name) Show(), FSpace.Pages->ShowValues();
  else FSpace.ShowProject(FSpace.ChosenID());
  FSpace.ShowLeft(left);
}

}  // namespace Brantex
