#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Fails an iterator with this message alone; an empty one logs nothing.
struct EIteratorException : Exception {
  using Exception::Exception;
};

bool IsLoop(TMwAction& action);  // of any kind
// In a run also those in which its list was called.
std::vector<PAction> LoopsAround(const TMwAction& action);
PAction InnermostLoop(const TMwAction& action);  // which it may be itself

// What every loop over a sequence does, for actions of any class.
// Each runs its event script, when there is one; a failing script is logged and raises an exception.
void CallOnFirstRunScriptEvent(TMwAction& action);
void CallOnAfterInitialisationEvent(TMwAction& action, int iterationCount);
void CallOnAfterEachIterationScript(TMwAction& action, int iteration);
void CallOnBeforeEachIterationScript(TMwAction& action, int iteration);
// Decides what follows an iterator and runs "OnBeforeEachIteration" before a pass; sets `resetChildren` when the loop ends, and `errorText` when the
// script failed: the iterator runs again then, to report it.
void GetNextActionSourceEx(TMwAction& action, TMwNextActionSourceState state, TMwNextAction& next, bool initialised, bool noMoreIterations,
                           int currentIteration, bool& resetChildren, std::string& errorText);
// A retry begins a loop anew, which would never end where the same pass fails each time. `restarts` is the loop's own count.
bool MayRestart(TMwAction& action, int& restarts);
std::string GetIteratorStatusText(bool finished, int currentIteration, bool countKnown, int iterationCount);

// What is odd about a loop whose Condition or BeforeAction chooses by the variable that the loop itself sets: they are asked before it gets its next item.
std::vector<std::string> DoubtsOfItem(const TMwAction& loop, const std::string& variable);

// Base of the actions that run their children once for each item of a sequence. It executes once for each pass, and once more to find the end. A
// descendant supplies the sequence.
class TMwBaseIterator : public TMwAction, public IMwActionNeedsRuntimeReset, public IMwIteratorAction {
 public:
  CORVANE_CLASS(TMwBaseIterator)
  bool Execute() override;
  void GetNextActionSource(TMwNextActionSourceState state, TMwNextAction& next) override;
  TMwActionType GetActionType() override { return TMwActionType::atIteratorAction; }
  std::string GetStatusText() override;
  void Reset() override;  // the next run starts the sequence again
  std::vector<std::string> GetDoubts() const override { return DoubtsOfItem(*this, FMwVariable); }
  void ExitLoop() override;
  bool IsLoopAction() override { return true; }
  std::string GetItem() const override { return FState.Item; }
  int GetItemsLeft() const override { return FState.Initialised && !FResetChildren ? FState.IterationCount - FState.CurrentIteration : 0; }

  const TVariableName& GetMwVariable() const { return FMwVariable; }
  virtual void SetMwVariable(const TVariableName& value) { FMwVariable = value; }
  int GetIterationCount() const { return FState.IterationCount; }
  void SetIterationCount(int value);                                   // the number is known from now on
  int GetCurrentIteration() const { return FState.CurrentIteration; }  // from 1

  bool FailIfNoIterations = false;
  bool VariableNotCompulsory = false;

 protected:
  virtual bool BeforeFirstIteration() { return true; }  // opens the sequence; false fails the action
  virtual TVariant GetCurrentValue() = 0;               // of the current iteration
  virtual TOrigin GetValueOrigin() { return TOrigin::Outside; }
  // The first name with a line break in a list, if a loop over files has given it: by lines it would be taken for two.
  static std::string BrokenNameIn(const std::string& list);
  virtual void AfterEachIteration() {}  // goes on to the next item
  virtual void AfterLastIteration() {}  // closes the sequence, also one that was left early
  virtual bool NoMoreIterations();      // iterators that don't know their number override it
  bool GetExitLoopCalled() const { return FState.ExitLoopCalled; }

 private:
  struct TState {
    int IterationCount = 0, CurrentIteration = 0;
    std::string Item;
    bool CountKnown = false, Initialised = false, ExitLoopCalled = false;
  };
  void InitialiseIterator();
  void IterateNext();
  void SetVariableToCurrentValue();
  void CloseSequence();
  bool Fail(const std::string& whatFailed, const std::string& message);
  void Mirror();

  TVariableName FMwVariable;
  TState FState;
  std::string FPendingError;
  int FRestarts = 0;
  bool FResetChildren = false, FSequenceIsOpen = false;
};

}  // namespace Brantex
