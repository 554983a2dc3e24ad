#include "Core/Actions/FlowControl/FlowControlBase.h"

namespace Brantex {

void TMwFlowControlAction::GetHiddenProperties(TStrings& list) {
  TMwAction::GetHiddenProperties(list);
  for (const char* name : {"MaxRetryAttempts", "RetryCount", "RetryPauseInterval"}) list.Add(name);
}

const TClass& TMwFlowControlAction::Class() {
  static const TClass& info = Describe<TMwFlowControlAction, TMwAction>("TMwFlowControlAction").Abstract();
  return info;
}

}  // namespace Brantex
