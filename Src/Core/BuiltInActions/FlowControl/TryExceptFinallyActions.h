#pragma once
#include "Core/BuiltInActions/FlowControl/FlowControlBase.h"

// A protected block among the children of one parent: Try, then Catch or Finally or both, then End. The runner routes failures, stops and exits
// through the parts; the parts check their places and keep what passes through.
namespace Brantex {

struct EProjectStructure : Exception {
  using Exception::Exception;
};

class TMwExceptionBlockAction : public TMwFlowControlAction {
 public:
  CORVANE_CLASS(TMwExceptionBlockAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  virtual void CheckProjectStructure() = 0;  // raises EProjectStructure when the block around the action is malformed

 protected:
  virtual bool ExecuteBlock() { return true; }
};

// MaxRetryAttempts is how often the whole block runs again before its failure goes to the handlers.
class TMwTryAction : public TMwExceptionBlockAction, public IMwActionNeedsRuntimeReset {
 public:
  CORVANE_CLASS(TMwTryAction)
  TMwTryAction() { SetRetryPauseInterval(0); }
  TMwActionType GetActionType() override { return TMwActionType::atTryAction; }
  void CheckProjectStructure() override;
  void Reset() override { SetRetryCount(0); }

 protected:
  bool ExecuteBlock() override;
};

// Its children run when the protected block failed.
class TMwExceptAction : public TMwExceptionBlockAction, public IMwCatchAction {
 public:
  CORVANE_CLASS(TMwExceptAction)
  TMwActionType GetActionType() override { return TMwActionType::atCatchAction; }
  void CheckProjectStructure() override;
  void GetNextActionSource(TMwNextActionSourceState state, TMwNextAction& next) override;
  void ResetBuildStatus() override;

  void SetException(bool value) override { FException = value; }
  bool GetException() override { return FException; }
  void SetErrors(const std::string& errorActionDescription, const std::string& errors) override;

  TVariableName ErrorsVariableName, ErrorActionVariableName;
  bool AppendErrors = false;

 protected:
  bool ExecuteBlock() override;

 private:
  bool FException = false;
  std::string FCaughtErrors, FCaughtAction;
};

class TMwFinallyAction : public TMwExceptionBlockAction {
 public:
  CORVANE_CLASS(TMwFinallyAction)
  TMwActionType GetActionType() override { return TMwActionType::atFinallyAction; }
  void CheckProjectStructure() override;
};

// Reports what passed through the block and was not caught.
class TMwEndBlockAction : public TMwExceptionBlockAction, public IMwEndAction {
 public:
  CORVANE_CLASS(TMwEndBlockAction)
  TMwActionType GetActionType() override { return TMwActionType::atEndAction; }
  std::string GetErrors() override;
  std::string GetErrorActionDescription() override;
  void CheckProjectStructure() override;
  void ResetBuildStatus() override;

  void SetRunResult(bool value) override { FRunResult = value; }
  bool GetRunResult() override { return FRunResult; }
  void SetException(bool value) override { FException = value; }
  bool GetException() override { return FException; }
  void SetStopBuild(bool value) override { FStopBuild = value; }
  bool GetStopBuild() override { return FStopBuild; }
  void StoreErrors(const std::string& errorActionDescription, const std::string& errors) override;

 private:
  bool FRunResult = true, FException = false, FStopBuild = false;
  std::string FErrors, FErrorActionDescription;
};

// Always fails.
class TMwRaiseExceptionAction : public TMwFlowControlAction {
 public:
  CORVANE_CLASS(TMwRaiseExceptionAction)
  bool Execute() override;
  bool GetIsErrorFatal() override { return false; }
  std::string GetFormattedDescription() override { return GetActionName() + " [" + ExceptionMessage + "]"; }

  std::string ExceptionMessage = "Exception raised";
};

}  // namespace Brantex
