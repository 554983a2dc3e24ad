#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Ends the innermost loop around it.
class TExitLoopAction : public TMwAction, public IMwExitLoopAction {
 public:
  CORVANE_CLASS(TExitLoopAction)
  bool Execute() override;
  std::string WhyNotHere() override;
  PAction GetLoopAction() override;
  TMwActionType GetActionType() override { return TMwActionType::atExitLoop; }
};

}  // namespace Brantex
