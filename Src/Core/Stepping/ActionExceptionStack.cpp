#include "Core/Stepping/ActionExceptionStack.h"

namespace Brantex {
namespace {

// The next sibling that takes part in the run.
PAction NextSignificant(const PAction& action) {
  PAction next = action->GetNextSibling();
  while (next && (!next->GetEnabled() || next->GetActionType() == TMwActionType::atCommentAction)) next = next->GetNextSibling();
  return next;
}

bool Is(const PAction& action, TMwActionType type) { return action && action->GetActionType() == type; }

}  // namespace

TMwExceptionFrame::TMwExceptionFrame(const PAction& tryAction) : FTryAction(tryAction) {
  Assert(tryAction != nullptr, "An exception frame needs a Try action");
  PAction next = NextSignificant(tryAction);
  if (!Is(next, TMwActionType::atCatchAction) && !Is(next, TMwActionType::atFinallyAction)) return;
  if (Is(next, TMwActionType::atCatchAction)) {
    FCatchAction = next;
    next = NextSignificant(next);
  }
  if (Is(next, TMwActionType::atFinallyAction)) {
    FFinallyAction = next;
    next = NextSignificant(next);
  }
  if (Is(next, TMwActionType::atEndAction)) FEndAction = next;
  // What an earlier pass through the block has left behind does not count.
  if (auto catchAction = Supports<IMwCatchAction>(FCatchAction)) catchAction->SetException(false);
  if (auto end = Supports<IMwEndAction>(FEndAction)) {
    end->SetException(false);
    end->SetStopBuild(false);
    end->SetRunResult(true);
    end->StoreErrors({}, {});
  }
}

void TMwExceptionFrame::StartBlock(const PAction& action) {
  Assert(action != nullptr, "A block needs its action");
  switch (action->GetActionType()) {
    case TMwActionType::atTryAction: FCurrentBlock = TMwExceptionBlockType::ebTry; break;
    case TMwActionType::atCatchAction: FCurrentBlock = TMwExceptionBlockType::ebCatch; break;
    case TMwActionType::atFinallyAction: FCurrentBlock = TMwExceptionBlockType::ebFinally; return;  // why it was entered counts at the End
    default: throw Exception("Invalid action passed to TMwExceptionFrame.StartBlock");
  }
  FExceptionOccurred = FExitOccurred = false;
  FLeftLoop = nullptr;
}

const PAction& TMwExceptionFrame::GetCurrentPart() const {
  return FCurrentBlock == TMwExceptionBlockType::ebCatch     ? FCatchAction
         : FCurrentBlock == TMwExceptionBlockType::ebFinally ? FFinallyAction
                                                             : FTryAction;
}

bool TMwExceptionFrame::IsFailing() const {
  auto end = Supports<IMwEndAction>(FEndAction);
  return FExceptionOccurred || FCurrentBlock == TMwExceptionBlockType::ebCatch || (end && !end->GetRunResult());
}

PAction TMwExceptionFrame::NextPart() const {
  switch (FCurrentBlock) {
    case TMwExceptionBlockType::ebTry:
    case TMwExceptionBlockType::ebCatch: return FFinallyAction ? FFinallyAction : FEndAction;
    case TMwExceptionBlockType::ebFinally: return FEndAction;
    case TMwExceptionBlockType::ebNone: break;
  }
  return nullptr;
}

PAction TMwExceptionFrame::HandleException(const std::string& errorActionDescription, const std::string& errors, bool isFatal) {
  FExceptionOccurred = true;
  if (FCurrentBlock == TMwExceptionBlockType::ebNone) return nullptr;
  if (FCurrentBlock == TMwExceptionBlockType::ebTry && FCatchAction && !isFatal) {
    if (auto catchAction = Supports<IMwCatchAction>(FCatchAction)) {
      catchAction->SetErrors(errorActionDescription, errors);
      catchAction->SetException(true);
    }
    FExceptionOccurred = false;
    return FCatchAction;
  }
  if (auto end = Supports<IMwEndAction>(FEndAction)) {
    end->StoreErrors(errorActionDescription, errors);
    end->SetException(true);
    end->SetRunResult(false);
  }
  return NextPart();
}

PAction TMwExceptionFrame::HandleStopBuild(bool runResult) {
  if (FCurrentBlock == TMwExceptionBlockType::ebNone) return nullptr;
  if (auto end = Supports<IMwEndAction>(FEndAction)) {
    end->SetStopBuild(true);
    end->SetRunResult(runResult);
  }
  return NextPart();
}

PAction TMwExceptionFrame::HandleAction_ExitActionList() {
  FExitOccurred = true;
  return NextPart();
}

PAction TMwExceptionFrame::HandleExitLoop(const PAction& loop) {
  FLeftLoop = loop;
  return NextPart();
}

}  // namespace Brantex
