#pragma once
#include "Core/Actions/Base.h"
#include "Core/Actions/Stepping.h"

namespace Brantex {

enum class TMwExceptionBlockType { ebNone, ebTry, ebCatch, ebFinally };

// One Try block that a run has entered: its parts, which of them runs, and where the run goes on when it is left early.
class TMwExceptionFrame {
 public:
  explicit TMwExceptionFrame(const PAction& tryAction);  // finds the parts among the siblings that follow
  const PAction& GetTryAction() const { return FTryAction; }
  const PAction& GetCatchAction() const { return FCatchAction; }
  const PAction& GetFinallyAction() const { return FFinallyAction; }
  const PAction& GetEndAction() const { return FEndAction; }
  TMwExceptionBlockType GetCurrentBlock() const { return FCurrentBlock; }
  const PAction& GetCurrentPart() const;                         // the Try, Catch or Finally whose children run
  bool ExceptionOccurred() const { return FExceptionOccurred; }  // and no Catch took it
  bool IsFailing() const;                                 // a failure or a stop passes through the block, or its Catch has yet to end well
  bool GetExitOccurred() const { return FExitOccurred; }  // an Exit Action List leaves through the block
  const PAction& GetLeftLoop() const { return FLeftLoop; }  // an Exit Loop leaves this loop through the block

  void StartBlock(const PAction& action);  // the run enters the Try, its Catch or its Finally
  // The part where the run goes on after a failure, a stop or an exit inside the block; null leaves the block at once.
  PAction HandleException(const std::string& errorActionDescription, const std::string& errors, bool isFatal);
  PAction HandleStopBuild(bool runResult);
  PAction HandleAction_ExitActionList();
  PAction HandleExitLoop(const PAction& loop);

  TRunOutcome Failure;   // the one that the End passes on
  bool IsFatal = false;  // no Catch takes that
  uint32_t Retries = 0;  // kept here because a reset of the list clears the count of the Try

 private:
  PAction NextPart() const;
  PAction FTryAction, FCatchAction, FFinallyAction, FEndAction, FLeftLoop;
  TMwExceptionBlockType FCurrentBlock = TMwExceptionBlockType::ebNone;
  bool FExceptionOccurred = false, FExitOccurred = false;
};

}  // namespace Brantex
