#include "Hosts/Editor/WizardRoom.h"

#include "Core/Packages/ActionService.h"
#include "Core/Project/Target.h"

namespace Brantex {

const TClass& TWizardRoom::GetActionClass(const std::string& actionName) {
  const TClass* type = ActionService().GetActionClassByName(actionName);
  return type ? *type : IWizardService::GetActionClass(actionName);
}

bool TWizardRoom::InsertActionsInCurrentList(const std::vector<PAction>& actions) {
  if (!FSpace.Document) return false;
  const auto [parent, index] = TDocument::PlaceAt(FSpace.Tree->Current(), FSpace.List(), actions[0], false);
  return FSpace.Insert(actions, parent, index);
}

void TWizardRoom::DefineProjectVariable(const std::string& name, const std::string& groupName, const std::string& defaultValue) {
  if (!FSpace.Document) return;
  FSpace.Change([&] {
    FSpace.Document->AddVariable(name, defaultValue);
    FSpace.Document->Project()->GetVariables()->GetVariable(name)->SetGroupName(groupName);
  });
  FSpace.Tell(&TRoom::ShowVariables);
}

std::vector<PAction> TWizardRoom::GetActionsOfType(const TClass& actionClass) {
  std::vector<PAction> found;
  for (const PTarget& list : FSpace.Document ? FSpace.Document->Lists() : std::vector<PTarget>()) {
    ForEachAction(list->GetRootAction(), [&](const PAction& action) {
      if (action->ClassType().IsA(actionClass)) found.push_back(action);
    });
  }
  return found;
}

}  // namespace Brantex
