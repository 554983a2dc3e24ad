#pragma once
#include "Core/Stepping/ProjectRunnerMessageService.h"
#include "Core/Stepping/Stepper.h"

namespace Brantex {

// What a run of a project consists of. A host prepares it with one of the setup operations; without one the start list runs. The preparation
// holds for later runs too, until Reset.
class TProjectTask {
 public:
  TProjectTask(PApplicationInstance instance, PProject project);

  void SetupForRun();
  void SetupForRunTargets(std::vector<PTarget> targetsToRun);  // one after another, whatever the result of each
  void SetupForRunActionList(const PTarget& actionList);
  void SetupForRunFrom(const PTarget& actionList, const PAction& action);
  void SetupForRunRestart(const PTarget& actionList, const PAction& action);
  // Runs copies of the actions in a list of their own; a Try brings its Catch, Finally and End along.
  void SetupForRunSelected(const PTarget& actionList, const std::vector<PAction>& selectedActions, bool includeChildren);
  bool SetupDone() const { return FSetupDone; }
  void Reset();  // forgets the preparation, the actions' states and the error counters

  // The whole run, on the calling thread.
  TRunOutcome Run(const std::shared_ptr<IStepper>& stepper, TSteppingMode mode);
  PAction GetFirstAction() const;  // null when nothing would run

  std::vector<std::string> Warnings;  // of the host, for the log
  bool IsAutoBuild = false;
  bool EnableBreakPoints = true;

 private:
  void Setup(std::vector<PTarget> lists, const PAction& firstAction, TProjectStartMode mode);
  void RunTargets(const std::shared_ptr<IStepper>& stepper, TSteppingMode mode, const PProject& project, const std::vector<PTarget>& lists,
                  TRunOutcome& outcome);
  void RunSelection(const std::shared_ptr<IStepper>& stepper, TSteppingMode mode, TRunOutcome& outcome);
  void SendStartMessage(const std::stop_token& stop);
  void SendEndMessage(const TRunOutcome& outcome);
  TDateTime EndTime() const;

  PApplicationInstance FApplication;
  PProject FProject;
  std::vector<PTarget> FTargetsToRun;
  PAction FRunFromAction;
  std::vector<PAction> FSelectedActions;
  bool FSetupDone = false;
  TProjectStartMode FStartMode = TProjectStartMode::smRun;
  double FStart = 0, FStartSinceBoot = 0;  // in seconds
};

}  // namespace Brantex
