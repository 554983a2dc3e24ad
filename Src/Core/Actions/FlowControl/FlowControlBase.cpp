#include "Core/Actions/FlowControl/FlowControlBase.h"

namespace Brantex {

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
