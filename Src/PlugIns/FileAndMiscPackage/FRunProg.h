#pragma once
#include "Core/Actions/ExecuteBaseAction.h"

namespace Brantex {

enum TMwRunReturnCodeComparator { rcLessThan, rcLessThanEqualTo, rcEqualTo, rcNotEqual, rcGreaterThanEqualTo, rcGreaterThan };
CORVANE_ENUM(TMwRunReturnCodeComparator, "rcLessThan", "rcLessThanEqualTo", "rcEqualTo", "rcNotEqual", "rcGreaterThanEqualTo",
             "rcGreaterThan")

// Runs what the project names, logs its output and judges its exit code.
class TCustomRunProgramAction : public TMwExecuteAbstractAction {
 public:
  CORVANE_CLASS(TCustomRunProgramAction)
  TCustomRunProgramAction() { RedirectStdErr = true; }
  uint32_t GetReturnCode() const { return FReturnCode; }  // of the last run
  void SetSuccessRC(uint32_t value);                      // older projects: the greatest exit code that is a success
  uint32_t GetReturnCodeToCheck() const { return ReturnCodeToCheck; }

  std::string Params, StartInDir;
  int OutputCodePage = kDefaultCodePage;
  bool EnableReturnCodeCheck = true;
  uint32_t ReturnCodeToCheck = 0;
  TMwRunReturnCodeComparator ReturnCodeComparator = rcEqualTo;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
  virtual std::string GetCommandLineParams() { return std::string(Text::Trim(ExpandExpression(Params, true))); }
  std::string GetStartingDir(const std::string& exe) override;
  void BeforeExecute(TCommandLine& builder) override;
  bool InterpretResult(int exitCode) override;
  void ReportResult(bool success) override;
  void OnFailure(int exitCode) override {}  // the log has said it

 private:
  static constexpr int kDefaultCodePage = 1;
  static constexpr uint32_t kNoReturnCode = INT32_MAX;
  bool IsReturnCodeGood() const;
  uint32_t FReturnCode = 0;
};

class TRunProgramAction : public TCustomRunProgramAction {
 public:
  CORVANE_CLASS(TRunProgramAction)
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + ProgramName + " ]"; }
  bool Validate(TMwActionValidationError& error) override;

  std::string ProgramName;

 protected:
  std::string GetExecutable() override;
};

// Hands a command to the command interpreter.
class TCustomRunDosCMDAction : public TCustomRunProgramAction {
 public:
  CORVANE_CLASS(TCustomRunDosCMDAction)
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + Params + " ]"; }
  bool Validate(TMwActionValidationError& error) override;

 protected:
  std::string GetExecutable() override { return "%DOSCMD%"; }
  bool GetCommandLine(TCommandLine& builder) override;
  std::string GetCommandLineParams() override;
  void BeforeExecute(TCommandLine& builder) override;
  std::string GetParametersStrToLog(TCommandLine& builder) override { return FParametersToLog; }

 private:
  std::string FParametersToLog;
};

class TRunDosCMDAction : public TCustomRunDosCMDAction {
 public:
  CORVANE_CLASS(TRunDosCMDAction)
};

}  // namespace Brantex
