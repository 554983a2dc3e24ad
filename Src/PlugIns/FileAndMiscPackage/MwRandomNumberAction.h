#pragma once
#include "Core/Actions/Helpers.h"

namespace Brantex {

// Puts a random number into a variable: a whole one between two bounds, or a real one from 0 up to 1.
class TMwRandomNumberAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwRandomNumberAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;

  TVariableName Variable;
  bool RandInt = true;
  int LowerRange = 0;
  int Range = 100;  // the upper bound, which never comes out unless both are equal
};

}  // namespace Brantex
