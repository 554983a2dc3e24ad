#include "Hosts/Editor/TypesRoom.h"

namespace Brantex {

TTypesRoom::TTypesRoom(TWorkspace& space) : TRoom(space) {
  FSpace.Left->Add(FTypes, 460, true);
  FSpace.AddItem(FSpace.EditMenu, "Find an &action type", QKeySequence("Ctrl+Shift+A"), [this] {
    if (FSpace.Document) FTypes->Begin({});
  });
  FTypes->OnAdd = [this](const TMwActionTypeData& type, bool inside) { AddNew(type, inside); };
  FTypes->OnLeave = [this] { FSpace.Tree->setFocus(); };
  FSpace.Tree->OnType = [this](const QString& text) { FTypes->Begin(text); };
  FSpace.Tree->OnDrop = [this](const PAction& parent, int index, bool isNew) {
    if (!isNew) FSpace.Insert(FSpace.Tree->Chosen(), parent, index);
    else if (const TMwActionTypeData* type = FTypes->Current()) InsertNew(FSpace.Document->NewActions(*type, FSpace.List()), parent, index);
  };
}

void TTypesRoom::AddNew(const TMwActionTypeData& type, bool inside) {
  const std::vector<PAction> actions = FSpace.Document->NewActions(type, FSpace.List());
  const auto [parent, index] = TDocument::PlaceAt(FSpace.Tree->Current(), FSpace.List(), actions[0], inside);
  InsertNew(actions, parent, index);
}

void TTypesRoom::InsertNew(const std::vector<PAction>& actions, const PAction& parent, int index) {
  if (!FSpace.Insert(actions, parent, index, true)) return;
  FSpace.Tree->Choose(actions[0]->GetObjectID());  // without those that come with it
  FSpace.Pages->FocusProblem();
}

}  // namespace Brantex
