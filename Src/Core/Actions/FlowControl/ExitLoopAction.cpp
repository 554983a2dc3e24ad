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
  FNextAction = nullptr;
  PAction loop = GetLoopAction();
  if (!loop) {
    LogError("No loop found.. the Exit Loop action must be inside a loop or iterator.");
    return false;
  }
  Supports<IMwIteratorAction>(loop)->ExitLoop();
  FNextAction = loop->GetNextAction(GetActionContext(), loop->ChildActions().back());
  return true;
}

PAction TExitLoopAction::GetNextAction(const std::shared_ptr<IMwActionContext>& context, const PAction& from) {
  PAction next = std::exchange(FNextAction, nullptr);
  return GetActionStatus() == TMwActionStatus::bsCompleted ? next : TMwAction::GetNextAction(context, from);
}

// clang-format off
const TClass& TExitLoopAction::Class() {
  static const TClass& info = Describe<TExitLoopAction, TMwAction>("TExitLoopAction").StoredAs("action.loop.exit")
      .Title("Exit Loop")
      .Summary("Leaves the loop around it.");
  return info;
}

}  // namespace Brantex
