#pragma once
#include "Core/Actions/BaseIterator.h"
#include "Core/Actions/Helpers.h"

namespace Brantex {

// Runs its child actions once for each line of a text file.
class TReadTextFileIterator : public TMwBaseIterator {
 public:
  CORVANE_CLASS(TReadTextFileIterator)
  bool Validate(TMwActionValidationError& error) override;

  TFileName TextFileName;

 protected:
  bool BeforeFirstIteration() override;
  TVariant GetCurrentValue() override { return FLines.at(size_t(GetCurrentIteration() - 1)); }
  void AfterLastIteration() override { FLines.clear(); }

 private:
  std::vector<std::string> FLines;
};

}  // namespace Brantex
