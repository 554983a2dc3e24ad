#include "Core/Actions/FlowControl/ExitLoopAction.h"

namespace Brantex {

PAction TExitLoopAction::GetLoopAction() {
  for (PAction parent = GetParent(); parent; parent = parent->GetParent()) {
    auto loop = Supports<IMwIteratorAction>(parent);
    if (loop && loop->IsLoopAction()) return parent;
  }
  return nullptr;
}

bool TExitLoopAction::Execute() {
  if (GetLoopAction()) return true;
  LogError("No loop found.. the Exit Loop action must be inside a loop or iterator.");
  return false;
}

// clang-format off
const TClass& TExitLoopAction::Class() {
  static const TClass& info = Describe<TExitLoopAction, TMwAction>("TExitLoopAction").StoredAs("action.loop.exit")
      .Title("Exit Loop")
      .Summary("Leaves the loop around it.");
  return info;
}

}  // namespace Brantex
