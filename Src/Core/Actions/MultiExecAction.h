#pragma once
#include "Core/Actions/Base.h"
#include "Core/Process/MwProcess.h"

namespace Brantex {

// Base of actions that start programs in their own way. All programs of one execution share its time limit.
class TMwMultiExecAction : public TMwAction, public IMwTimeoutAction {
 public:
  CORVANE_CLASS(TMwMultiExecAction)
  bool Execute() override;  // call it first
  void Loaded() override;
  bool CanImpersonateUser() override { return true; }
  bool GetCanTimeout() override { return true; }
  bool GetTimedOut() override { return FTimedOut; }
  bool GetEnableTimeout() override { return EnableTimeout; }
  void SetEnableTimeout(bool value) override { EnableTimeout = value; }
  uint32_t GetTimeoutLength() override { return TimeoutLength; }
  void SetTimeoutLength(uint32_t value) override { TimeoutLength = value; }
  uint32_t GetProcessorAffinity() { return FProcessorAffinity; }
  void SetProcessorAffinity(uint32_t value);  // keeps only processors that the machine has

  bool EnableTimeout = false;
  uint32_t TimeoutLength = 2;  // minutes
  bool TerminateOnTimeout = false;
  TMwExecuteThreadPriority ProcessPriority = tpNormal;
  bool UseErrorDialogMonitor = false;

 protected:
  // A process with the action's user, priority, time left and terminate event.
  std::unique_ptr<TMwProcess> NewActionProcess();
  // How the program ended: false when it was terminated or took too long. The first form logs the message, the second hands it over.
  bool CheckProcessCleanExit(TMwProcess& process);
  bool CheckProcessCleanExit(TMwProcess& process, std::string& message);

  bool FTimedOut = false;

 private:
  void EndWhatGoesOn();
  std::string ExpandUserSetting(const std::string& value, const char* what);
  uint32_t FProcessorAffinity = 0;
  bool FLoading = true;
  std::chrono::steady_clock::time_point FStarted;
};

}  // namespace Brantex
