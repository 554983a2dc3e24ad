#pragma once
#include "Core/Actions/BaseIterator.h"

namespace Brantex {

// Visits the files whose change started the run. Projects of the server hold it; it is not among the offered action types.
class TTrigerFilesIteratorAction : public TMwBaseIterator {
 public:
  CORVANE_CLASS(TTrigerFilesIteratorAction)
  const TVariableName& GetFileNameVariable() const { return FFileNameVariable; }
  void SetFileNameVariable(const TVariableName& value);  // it is the loop variable too

  TVariableName VersionVariable, UserNameVariable, CommentVariable, ActionVariable;

 protected:
  bool BeforeFirstIteration() override;
  TVariant GetCurrentValue() override;
  TOrigin GetValueOrigin() override { return TOrigin::FileName; }

 private:
  TVariableName FFileNameVariable;
};

}  // namespace Brantex
