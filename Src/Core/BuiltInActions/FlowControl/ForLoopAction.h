#pragma once
#include "Core/Actions/BaseIterator.h"

namespace Brantex {

// Counts from one number to another. Each of the three numbers may come from a variable, which is read again before every pass; a child that
// changes the loop variable changes where the loop goes on.
class TMwForLoop : public TMwBaseIterator {
 public:
  CORVANE_CLASS(TMwForLoop)
  TMwForLoop() { VariableNotCompulsory = true; }
  std::string GetFormattedDescription() override;
  std::vector<std::string> GetDoubts() const override;
  std::string GetItem() const override { return {}; }

  int FromValue = 0, ToValue = 0, StepValue = 1;
  bool UseFromVariable = false, UseToVariable = false, UseStepVariable = false;
  TVariableName FromVariable, ToVariable, StepVariable;
  bool SubtractOneFromVar = false;  // from the value of the To variable
  bool LoopValueInLogTitle = true;

 protected:
  bool BeforeFirstIteration() override;
  TVariant GetCurrentValue() override;
  void AfterEachIteration() override;
  bool NoMoreIterations() override;

 private:
  void ReadRange();
  bool MayEndWithoutStep() const;
  int64_t ReadVariable(const TVariableName& name);
  int64_t GetLoopValue();
  void SetLoopValue(int64_t value);

  // Wider than the numbers, so that a step over the end of their range does not come back at the other end.
  int64_t FFrom = 0, FTo = 0, FStep = 0, FLoopValue = 0;
};

}  // namespace Brantex
