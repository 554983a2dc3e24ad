#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Base of the actions that steer a run instead of doing work: they have no event scripts, and a failure of theirs always counts.
class TMwFlowControlAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwFlowControlAction)
  bool GetCanHaveScripts() override { return false; }
  bool GetCanIgnoreFailure() override { return false; }
  bool GetIsErrorFatal() override { return true; }
};

}  // namespace Brantex
