#include "Core/BuiltInActions/FlowControl/WhileAction.h"

namespace Brantex {

bool TWhileAction::Execute() {
  ++FIterations;
  return true;
}

void TWhileAction::GetNextActionSource(TMwNextActionSourceState state, TMwNextAction& next) {
  if (state != TMwNextActionSourceState::nsAfterChildren) return;
  next = std::exchange(FExitLoop, false) ? TMwNextAction::naDelegateToParent : TMwNextAction::naSelf;
}

void TWhileAction::ResetBuildStatus() {
  TMwAction::ResetBuildStatus();
  FIterations = 0;
  FExitLoop = false;
}

// A While ends by being skipped; when it has run before, that is a completion.
std::string TWhileAction::GetStatusText() {
  if (GetActionStatus() == TMwActionStatus::bsSkipped && FIterations > 0) SetActionStatus(TMwActionStatus::bsCompleted);
  if (GetActionStatus() != TMwActionStatus::bsCompleted) return TMwAction::GetStatusText();
  return std::to_string(FIterations) + " Iterations";
}

std::string TWhileAction::GetFormattedDescription() {
  auto condition = GetCondition();
  if (!condition || condition->IsBlank()) return GetActionName() + " []";
  return GetActionName() + " [ " + Text::SplitLines(condition->GetScript()).front() + " ]";
}

// clang-format off
const TClass& TWhileAction::Class() {
  static const TClass& info = Describe<TWhileAction, TMwAction>("TWhileAction").StoredAs("action.while")
      .Title("While Loop").HelpPage(509, "While.html")
      .Summary("Runs its children again and again while its condition holds; without a condition until Exit Loop.")
      .Sample(R"(action.while
begin
  action.script
  begin
    name = Condition
    scriptlanguage = JavaScript
    script = "COUNT < 3"
  end
  action.variable.set
  begin
    variablename = COUNT
    modifier = smIncrement
    applytoexisting = true
  end
  action.ifthen
  begin
    value1 = "%NAME%"
    value2 = "ready"
    action.loop.exit
    begin
    end
  end
end)");
  return info;
}

}  // namespace Brantex
