#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Ends the innermost loop around it.
class TExitLoopAction : public TMwAction, public IMwExitLoopAction, public IMwActionNeedsRuntimeReset {
 public:
  CORVANE_CLASS(TExitLoopAction)
  bool Execute() override;
  PAction GetLoopAction() override;
  PAction GetNextAction(const std::shared_ptr<IMwActionContext>& context, const PAction& from) override;
  using TMwAction::GetNextAction;
  void Reset() override { FNextAction = nullptr; }
  TMwActionType GetActionType() override { return TMwActionType::atExitLoop; }

 private:
  PAction FNextAction;  // what follows the loop
};

}  // namespace Brantex
