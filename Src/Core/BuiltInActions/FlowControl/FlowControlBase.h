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

// Where the left one of two compared values names a file of this machine, "\" may mean "/" in both, as it does wherever a project names files. Asks
// `holds` again for the pair that is meant then; its answer counts, and where it differs the action warns.
bool HoldsForPaths(TMwAction& action, const std::string& left, const std::string& right, bool isRegEx,
                   const std::function<bool(const std::string& left, const std::string& right)>& holds);

}  // namespace Brantex
