#include "Core/BuiltInActions/FlowControl/TryExceptFinallyActions.h"

#include "Core/Actions/Validation.h"

namespace Brantex {
namespace {

// The nearest sibling that takes part in the run, in the direction of `step`.
PAction EffectiveSibling(const TMwAction& action, PAction (TMwAction::*step)() const) {
  PAction sibling = (action.*step)();
  while (sibling && (!sibling->GetEnabled() || sibling->GetActionType() == TMwActionType::atCommentAction)) sibling = (*sibling.*step)();
  return sibling;
}

PAction Next(const TMwAction& action) { return EffectiveSibling(action, &TMwAction::GetNextSibling); }
PAction Previous(const TMwAction& action) { return EffectiveSibling(action, &TMwAction::GetPrevSibling); }

bool Is(const PAction& action, TMwActionType type) { return action && action->GetActionType() == type; }

}  // namespace

// ---- All parts -------------------------------------------------------------------------------------------------------------------------

bool TMwExceptionBlockAction::Execute() {
  try {
    CheckProjectStructure();
    return ExecuteBlock();
  } catch (const std::exception& e) {
    LogError(e.what());
    return false;
  }
}

bool TMwExceptionBlockAction::Validate(TMwActionValidationError& error) {
  try {
    CheckProjectStructure();
    return true;
  } catch (const EProjectStructure& e) {
    error.AddError("Project Structure", e.what());
    return false;
  }
}

const TClass& TMwExceptionBlockAction::Class() {
  static const TClass& info =
      Describe<TMwExceptionBlockAction, TMwFlowControlAction>("TMwExceptionBlockAction").HelpPage(3060, "trycatchfinally.html").Abstract();
  return info;
}

// ---- Try -------------------------------------------------------------------------------------------------------------------------------

void TMwTryAction::CheckProjectStructure() {
  PAction next = Next(*this);
  if (!Is(next, TMwActionType::atCatchAction) && !Is(next, TMwActionType::atFinallyAction)) {
    throw EProjectStructure("A Catch or a Finally must stand right behind a Try");
  }
  if (Is(next, TMwActionType::atCatchAction)) next = Next(*next);
  if (Is(next, TMwActionType::atFinallyAction)) {
    next = Next(*next);
    if (Is(next, TMwActionType::atCatchAction)) throw EProjectStructure("A Catch must stand before the Finally");
  }
  if (!Is(next, TMwActionType::atEndAction)) throw EProjectStructure("The Try has no End");
}

bool TMwTryAction::ExecuteBlock() {
  if (GetRetryCount() > 0) {
    LogInfo("Retrying Try block (try " + std::to_string(GetRetryCount() + 1) + " of " + std::to_string(int64_t(GetMaxRetryAttempts()) + 1) +
            ")...");
    Sleep(GetRetryPauseInterval());
  }
  return true;
}

// clang-format off
const TClass& TMwTryAction::Class() {
  static const TClass& info = Describe<TMwTryAction, TMwExceptionBlockAction>("TMwTryAction").StoredAs("action.try")
      .Title("Try", "Try Catch Finally End retry on error")
      .Summary("Runs its children. When one fails, Catch and Finally behind it say what follows. An End closes them.")
      .Sample(R"(action.try
begin
  action.group
  begin
    description = "What may fail"
  end
end
action.catch
begin
  errorsvariablename = NAME
  action.group
  begin
    description = "What to do when it has failed: %NAME%"
  end
end
action.finally
begin
  action.group
  begin
    description = "What to do in any case"
  end
end
action.end
begin
end)")
      .Published<&TMwTryAction::GetMaxRetryAttempts, &TMwTryAction::SetMaxRetryAttempts>("MaxRetryAttempts").Default(0).Caption("Retry Attempts")
          .Help("How often the whole block runs again before its failure goes to Catch and Finally")
      .Published<&TMwTryAction::GetRetryPauseInterval, &TMwTryAction::SetRetryPauseInterval>("RetryPauseInterval").Default(0)
          .Caption("Retry Pause Interval").Help("How many ms to wait before the block runs again");
  return info;
}
// clang-format on

// ---- Catch -----------------------------------------------------------------------------------------------------------------------------

void TMwExceptAction::CheckProjectStructure() {
  if (!Is(Previous(*this), TMwActionType::atTryAction)) throw EProjectStructure("A Catch must stand right behind a Try");
}

void TMwExceptAction::SetErrors(const std::string& errorActionDescription, const std::string& errors) {
  FCaughtAction = errorActionDescription;
  FCaughtErrors = errors;
}

bool TMwExceptAction::ExecuteBlock() {
  const std::string errors = std::exchange(FCaughtErrors, {});
  if (!FException) {
    SetActionStatus(TMwActionStatus::bsCompletedSkipped);
    return true;
  }
  if (!AppendErrors) SetVariable(ErrorsVariableName, errors);
  else if (PVariableNameSpace names = GetVariableNameSpace())
    names->AppendToVariable(ErrorsVariableName, "\r\n", {errors, TOrigin::Outside});
  SetVariable(ErrorActionVariableName, FCaughtAction);
  return true;
}

void TMwExceptAction::GetNextActionSource(TMwNextActionSourceState state, TMwNextAction& next) {
  if (state == TMwNextActionSourceState::nsBeforeChildren && !std::exchange(FException, false)) next = TMwNextAction::naDelegateToParent;
}

void TMwExceptAction::ResetBuildStatus() {
  TMwExceptionBlockAction::ResetBuildStatus();
  FException = false;
}

// clang-format off
const TClass& TMwExceptAction::Class() {
  static const TClass& info = Describe<TMwExceptAction, TMwExceptionBlockAction>("TMwExceptAction")
      .StoredAs("action.catch")
      .Title("Catch", "Try Catch Finally End Except on error failure")
      .Summary("Runs its children when the Try before it failed. The run goes on as a success, unless one of them fails. A stop isn't caught, nor is "
               "Stop Run.")
      .Published<&TMwExceptAction::ErrorsVariableName>("ErrorsVariableName").Caption("Variable for the error").Help("Gets the lines of the error")
      .Published<&TMwExceptAction::ErrorActionVariableName>("ErrorActionVariableName").Caption("Variable for the name of the action that failed").Help("Gets the title of the action that failed")
      .Published<&TMwExceptAction::AppendErrors>("AppendErrors").Help("Whether the lines go behind what the variable holds");
  return info;
}
// clang-format on

// ---- Finally ---------------------------------------------------------------------------------------------------------------------------

void TMwFinallyAction::CheckProjectStructure() {
  PAction previous = Previous(*this);
  if (!Is(previous, TMwActionType::atTryAction) && !Is(previous, TMwActionType::atCatchAction)) {
    throw EProjectStructure("A Finally must stand right behind a Try or its Catch");
  }
}

// clang-format off
const TClass& TMwFinallyAction::Class() {
  static const TClass& info = Describe<TMwFinallyAction, TMwExceptionBlockAction>("TMwFinallyAction").StoredAs("action.finally")
      .Title("Finally", "Try Catch Finally End")
      .Summary("Runs its children behind a Try or its Catch, whether that failed or not. An End must follow it.");
  return info;
}
// clang-format on

// ---- End -------------------------------------------------------------------------------------------------------------------------------

void TMwEndBlockAction::CheckProjectStructure() {
  PAction previous = Previous(*this);
  if (!Is(previous, TMwActionType::atCatchAction) && !Is(previous, TMwActionType::atFinallyAction)) {
    throw EProjectStructure("An End must stand right behind a Catch or a Finally");
  }
}

void TMwEndBlockAction::StoreErrors(const std::string& errorActionDescription, const std::string& errors) {
  FErrorActionDescription = errorActionDescription;
  FErrors = errors;
}

std::string TMwEndBlockAction::GetErrors() { return FErrors.empty() ? TMwExceptionBlockAction::GetErrors() : FErrors; }

std::string TMwEndBlockAction::GetErrorActionDescription() {
  return FErrorActionDescription.empty() ? TMwExceptionBlockAction::GetErrorActionDescription() : FErrorActionDescription;
}

void TMwEndBlockAction::ResetBuildStatus() {
  TMwExceptionBlockAction::ResetBuildStatus();
  FRunResult = true;
  FException = FStopBuild = false;
  StoreErrors({}, {});
}

// clang-format off
const TClass& TMwEndBlockAction::Class() {
  static const TClass& info = Describe<TMwEndBlockAction, TMwExceptionBlockAction>("TMwEndBlockAction").StoredAs("action.end")
      .Title("End", "Try Catch Finally End")
      .Summary("Closes a Try with its Catch and Finally. Without it the Try fails.");
  return info;
}
// clang-format on

// ---- Raise Exception -------------------------------------------------------------------------------------------------------------------

bool TMwRaiseExceptionAction::Execute() {
  std::string message;
  if (Expand("ExceptionMessage", ExceptionMessage, message, MayBeEmpty) && !message.empty()) LogError(message);
  return false;
}

// clang-format off
const TClass& TMwRaiseExceptionAction::Class() {
  static const TClass& info = Describe<TMwRaiseExceptionAction, TMwFlowControlAction>("TMwRaiseExceptionAction")
      .StoredAs("action.raise")
      .Title("Raise Exception", "throw fail error Try Catch Finally End Raise").HelpPage(3190, "RaiseException.html")
      .Summary("Fails with a message. A Try around it catches that like any other failure.")
      .Sample(R"(action.raise
begin
  exceptionmessage = "No backup of %NAME%"
end)")
      .Published<&TMwRaiseExceptionAction::ExceptionMessage>("ExceptionMessage").Caption("Exception Message")
          .Help("The message, perhaps with variables: No backup of %NAME%");
  return info;
}

}  // namespace Brantex
