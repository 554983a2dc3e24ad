#include "Hosts/Editor/TypesRoom.h"

namespace Brantex {

TTypesRoom::TTypesRoom(TWorkspace& space) : TRoom(space) {
  FSpace.Left->Add(FTypes, 600);
  FSpace.AddItem(FSpace.EditMenu, "Find an &action type", QKeySequence("Ctrl+Shift+A"), [this] {
    if (FSpace.Document) FTypes->Begin({});
  });
  FTypes->OnAdd = [this](const TMwActionTypeData& type, bool inside) { AddNew(type, inside); };
  FTypes->OnLeave = [this] { FSpace.Tree->setFocus(); };
  FSpace.Tree->OnType = [this](const QString& text) { FTypes->Begin(text); };
  FSpace.Tree->OnDrop = [this](const PAction& parent, int index, bool isNew) {
    if (!isNew) FSpace.ChooseWholeTries(), FSpace.Insert(FSpace.Tree->Chosen(), parent, index);
    else if (const TMwActionTypeData* type = FTypes->Current()) InsertNew(FSpace.Document->NewActions(*type, FSpace.List()), parent, index);
  };
}

void TTypesRoom::AddNew(const TMwActionTypeData& type, bool inside) {
  const std::vector<PAction> actions = FSpace.Document->NewActions(type, FSpace.List());
  const std::vector<PAction> chosen = inside ? std::vector<PAction>() : FSpace.Tree->ChosenTogether();
  if (Encloses(actions, chosen)) {
    const PAction parent = chosen[0]->GetParent();
    FSpace.ChooseWholeTries();
    return InsertNew(actions, parent, parent->GetChildActionIndexOf(chosen[0].get()), FSpace.Tree->Chosen());
  }
  const auto [parent, index] = TDocument::PlaceAt(FSpace.Tree->Current(), FSpace.List(), actions[0], inside);
  InsertNew(actions, parent, index);
}

// Several that are chosen, unless the new ones belong to an action around them, as a Catch does.
bool TTypesRoom::Encloses(const std::vector<PAction>& actions, const std::vector<PAction>& chosen) const {
  if (chosen.size() < 2 || !actions[0]->HoldsActions()) return false;
  const PAction parent = chosen[0]->GetParent(), place = TDocument::PlaceAt(chosen[0], FSpace.List(), actions[0], false).first;
  const bool isBeside = place == parent || place == chosen[0];
  return isBeside && FSpace.Document->CanInsert(actions, parent) && FSpace.Document->CanInsert(chosen, actions[0]);
}

void TTypesRoom::InsertNew(const std::vector<PAction>& actions, const PAction& parent, int index, const std::vector<PAction>& enclosed) {
  if (!FSpace.Insert(actions, parent, index, true, enclosed)) return;
  FSpace.Tree->Choose(actions[0]->GetObjectID());  // without those that come with it
  FSpace.Pages->FocusProblem();
}

}  // namespace Brantex
