#include "Core/Project/Root.h"

namespace Brantex {

PVariableNameSpace TRootAction::GetVariableNameSpace() {
  if (PVariableNameSpace names = FNameSpace.lock()) return names;
  PProject project = GetProject();
  return project ? project->GetVariables() : nullptr;
}

void TRootAction::SetVariableNameSpace(const PVariableNameSpace& value) {
  FNameSpace = value;
  if (!value) return;
  for (const PAction& child : ChildActions()) child->ParentChanged();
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
