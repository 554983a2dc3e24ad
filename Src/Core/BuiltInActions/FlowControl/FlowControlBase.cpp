#include "Core/BuiltInActions/FlowControl/FlowControlBase.h"

#include "Core/Actions/ActionLog.h"

namespace Brantex {

bool HoldsForPaths(TMwAction& action, const std::string& left, const std::string& right, bool isRegEx,
                   const std::function<bool(const std::string& left, const std::string& right)>& holds) {
  const bool result = holds(left, right);
  if (!left.starts_with('/') && !left.starts_with("./") && !left.starts_with("../")) return result;
  const std::string leftPath = Text::Replace(left, "\\", "/"), rightPath = Text::Replace(right, isRegEx ? "\\\\" : "\\", "/");
  if ((leftPath == left && rightPath == right) || holds(leftPath, rightPath) == result) return result;
  action.ActionLog().WarnOnce("path", "The values were compared as paths: \"\\\" means \"/\".");
  return !result;
}

// clang-format off
const TClass& TMwFlowControlAction::Class() {
  static const TClass& info = Describe<TMwFlowControlAction, TMwAction>("TMwFlowControlAction")
      .Abstract()
      .Redeclare("IgnoreFailure").Hidden()
      .Redeclare("MaxRetryAttempts").Hidden()
      .Redeclare("RetryCount").Hidden()
      .Redeclare("RetryPauseInterval").Hidden();
  return info;
}

}  // namespace Brantex
