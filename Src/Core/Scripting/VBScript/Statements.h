#pragma once
#include "Core/Scripting/VBScript/Expressions.h"

namespace Brantex::VB {

// Runs the statements in order. An error goes to Err when the procedure says On Error Resume Next; the statement after the failed one
// follows.
TFlow RunBlock(const TBlock& block, TFrame& frame);

struct TAssign : TStatement {
  TAssign(std::unique_ptr<TAccess> target, TExpressionRef value, bool isSet);
  TFlow Run(TFrame& frame) const override;
  std::unique_ptr<TAccess> Target;
  TExpressionRef Value;
  bool IsSet;

 private:
  bool Append(TFrame& frame) const;
  const TConcat* FAppended = nullptr;  // the value of s = s & ..., which grows s in place
};

struct TCall : TStatement {
  explicit TCall(std::unique_ptr<TAccess> access) : Access(std::move(access)) {}
  TFlow Run(TFrame& frame) const override;
  std::unique_ptr<TAccess> Access;
};

struct TIf : TStatement {
  struct TBranch {
    TExpressionRef Condition;  // none: Else
    TBlock Body;
  };
  TFlow Run(TFrame& frame) const override;
  std::vector<TBranch> Branches;
};

struct TSelect : TStatement {
  struct TCase {
    TArguments Values;  // none: Case Else
    TBlock Body;
  };
  TFlow Run(TFrame& frame) const override;
  TExpressionRef Value;
  std::vector<TCase> Cases;
};

struct TLoop : TStatement {
  TFlow Run(TFrame& frame) const override;
  TExpressionRef Condition;  // none: for ever
  bool IsUntil = false;
  bool IsTestedFirst = true;
  bool IsWhile = false;  // While ... Wend, which Exit Do does not leave
  TBlock Body;

 private:
  bool GoesOn(TFrame& frame) const;
};

struct TFor : TStatement {
  TFlow Run(TFrame& frame) const override;
  std::unique_ptr<TNameAccess> Variable;
  TExpressionRef From, To, Step;  // no step: 1
  TBlock Body;
};

struct TForEach : TStatement {
  TFlow Run(TFrame& frame) const override;
  std::unique_ptr<TNameAccess> Variable;
  TExpressionRef Group;
  TBlock Body;
};

struct TWith : TStatement {
  TFlow Run(TFrame& frame) const override;
  size_t Slot;
  TExpressionRef Object;
  TBlock Body;
};

struct TReDim : TStatement {
  TFlow Run(TFrame& frame) const override;
  std::unique_ptr<TNameAccess> Variable;
  TArguments Bounds;
  bool Preserve = false;
};

struct TErase : TStatement {
  TFlow Run(TFrame& frame) const override;
  std::unique_ptr<TNameAccess> Variable;
};

struct TOnError : TStatement {
  explicit TOnError(bool resumeNext) : ResumeNext(resumeNext) {}
  TFlow Run(TFrame& frame) const override;
  bool ResumeNext;
};

struct TExit : TStatement {
  explicit TExit(TFlow flow) : Flow(flow) {}
  TFlow Run(TFrame& frame) const override;
  TFlow Flow;
};

}  // namespace Brantex::VB
