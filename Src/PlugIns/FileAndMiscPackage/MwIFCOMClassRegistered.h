#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Runs its children when a class of objects can be made by its name. Those that scripts make by name are the registered ones; none of them
// is known by a class ID.
class TMwIfCOMClassRegistered : public TMwAction, public IDecisionAction {
 public:
  CORVANE_CLASS(TMwIfCOMClassRegistered)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  bool TestResult() override { return FRegistered != Invert; }
  TMwActionType GetActionType() override { return TMwActionType::atIfThenAction; }

  std::string CLSID, ProgID;
  bool UseProgID = true;
  bool Invert = false;
  bool FailIfNotRegistered = false;

 private:
  bool FRegistered = false;
};

}  // namespace Brantex
