#include "Core/Actions/Tries.h"

#include "Core/Actions/Base.h"
#include "Core/Actions/Stepping.h"

namespace Brantex {

TTries::TTries(const TMwAction& action) {
  const auto context = action.GetActionContext();
  const auto stepper = context ? context->GetStepper() : nullptr;
  for (const PAction& level : stepper ? stepper->GetActionsAround() : std::vector<PAction>()) {
    const auto outer = std::ptrdiff_t(FTries.size());
    for (PAction around = level; around; around = around->GetParent()) {
      if (around->GetMaxRetryAttempts() > 0) FTries.insert(FTries.begin() + outer, {around->GetFirstTry(), around->GetRetryCount()});
    }
  }
}

bool TTries::Repeat(const TTries& before) const {
  const auto [now, then] = std::ranges::mismatch(FTries, before.FTries);
  return now != FTries.end() && then != before.FTries.end() && now->first == then->first && now->second > then->second;
}

}  // namespace Brantex
