#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Runs its children again and again while its own condition holds.
class TWhileAction : public TMwAction, public IMwIteratorAction {
 public:
  CORVANE_CLASS(TWhileAction)
  bool Execute() override;
  void GetNextActionSource(TMwNextActionSourceState state, TMwNextAction& next) override;
  void ExitLoop() override { FExitLoop = true; }
  bool IsLoopAction() override { return true; }
  void ResetBuildStatus() override;
  std::string GetStatusText() override;
  std::string GetFormattedDescription() override;

 private:
  int FIterations = 0;
  bool FExitLoop = false;
};

}  // namespace Brantex
