#pragma once
#include "Core/Actions/BaseIterator.h"

namespace Brantex {

// Takes the items of a stack or queue one by one and runs its children for each, until none is left. What the children push counts too.
class TStackQueueIteratorAction : public TMwAction, public IMwIteratorAction, public IMwActionNeedsRuntimeReset {
 public:
  CORVANE_CLASS(TStackQueueIteratorAction)
  bool Execute() override;
  void GetNextActionSource(TMwNextActionSourceState state, TMwNextAction& next) override;
  void ExitLoop() override { FDone = true; }
  bool IsLoopAction() override { return true; }
  std::string GetItem() const override { return FItem; }
  void Reset() override;
  std::string GetFormattedDescription() override;
  std::vector<std::string> GetDoubts() const override { return DoubtsOfItem(*this, MwVariable); }

  TObjectName ListName;
  TVariableName MwVariable;
  bool ExpandVariables = false, VariableNotCompulsory = false, FailIfNoIterations = false;

 private:
  bool FDone = false;
  int FTaken = 0;
  std::string FItem;
};

}  // namespace Brantex
