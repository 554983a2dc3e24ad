#include "Core/Actions/Root.h"

#include "Core/Actions/FlowControl/GroupAction.h"

namespace Brantex {

PVariableNameSpace TRootAction::GetVariableNameSpace() {
  if (PVariableNameSpace names = FNameSpace.lock()) return names;
  PProject project = GetProject();
  return project ? project->GetVariables() : nullptr;
}

void TRootAction::SetVariableNameSpace(const PVariableNameSpace& value) {
  FNameSpace = value;
  if (!value) return;
  std::function<void(TMwAction&)> tell = [&](TMwAction& action) {
    if (auto owner = dynamic_cast<TGroupAction*>(&action)) owner->UpdateNamespaceParent();
    for (const PAction& child : action.ChildActions()) tell(*child);
  };
  tell(*this);
}

// clang-format off
const TClass& TRootAction::Class() {
  static const TClass& info = Describe<TRootAction, TMwAction>("TRootAction")
      .StoredAs("rootaction")
      .AlsoReadAs("trootaction")
      .OldClassName("TMwAction")
      .Redeclare("ID").NotStored();
  return info;
}

}  // namespace Brantex
