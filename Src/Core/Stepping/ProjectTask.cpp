#include "Core/Stepping/ProjectTask.h"

#include "Core/Actions/Root.h"
#include "Core/Messaging/Channel.h"
#include "Core/Messaging/Messages.h"
#include "Core/Stepping/DependencyRunner.h"
#include "Platform/Machine.h"

namespace Brantex {
namespace {

void Tell(const IMessage& message) { ProjectRunnerMessageService().SendProjectMessage(message); }

}  // namespace

TProjectTask::TProjectTask(PApplicationInstance instance, PProject project) : FApplication(std::move(instance)), FProject(std::move(project)) {}

// ---- Setup -----------------------------------------------------------------------------------------------------------------------------

void TProjectTask::Setup(std::vector<PTarget> lists, const PAction& firstAction, TProjectStartMode mode) {
  FTargetsToRun = std::move(lists);
  std::erase(FTargetsToRun, nullptr);
  FRunFromAction = firstAction;
  FStartMode = mode;
  FSelectedActions.clear();
  IsAutoBuild = false;
  FSetupDone = true;
}

void TProjectTask::SetupForRun() { Setup({FProject->GetActionLists()->GetStartActionList()}, nullptr, TProjectStartMode::smRun); }
void TProjectTask::SetupForRunTargets(std::vector<PTarget> targetsToRun) { Setup(std::move(targetsToRun), nullptr, TProjectStartMode::smRun); }
void TProjectTask::SetupForRunActionList(const PTarget& actionList) { Setup({actionList}, nullptr, TProjectStartMode::smRunSelectedAction); }
void TProjectTask::SetupForRunFrom(const PTarget& actionList, const PAction& action) { Setup({actionList}, action, TProjectStartMode::smStartFromAction); }
void TProjectTask::SetupForRunRestart(const PTarget& actionList, const PAction& action) { Setup({actionList}, action, TProjectStartMode::smRunSelectedAction); }

void TProjectTask::Reset() {
  FSetupDone = false;
  FProject->ResetBuildStatus();
  PVariableNameSpace names = FApplication->GetVariableNameSpace();
  for (const char* name : {"IGNOREDERRORS", "ERRORCOUNT", "CVIGNOREDRUNERRORS", "CVRUNERRORS"}) names->SetVariableValue(name, 0);
}

PAction TProjectTask::GetFirstAction() const {
  if (FRunFromAction) return FRunFromAction;
  for (const PTarget& list : FTargetsToRun) {
    if (PAction first = list->GetRootAction()->GetFirstExcutableChildAction()) return first;
  }
  return nullptr;
}

// ---- The run ---------------------------------------------------------------------------------------------------------------------------

TRunOutcome TProjectTask::Run(const std::shared_ptr<IStepper>& stepper, TSteppingMode mode) {
  TRunOutcome outcome;
  SendStartMessage();
  try {
    RunTargets(stepper, mode, outcome);
  } catch (const std::exception& e) {
    outcome.RunResult = false;
    if (outcome.Errors.empty()) outcome.Errors = e.what();
    SendEndMessage(outcome);
    throw;
  }
  SendEndMessage(outcome);
  return outcome;
}

// A list that fails does not keep the next one from running, but the run has failed then. A stop ends them all.
void TProjectTask::RunTargets(const std::shared_ptr<IStepper>& stepper, TSteppingMode mode, TRunOutcome& outcome) {
  auto running = std::make_shared<TTargetsRunning>();
  auto chain = std::make_shared<TTargetDependencyChain>();
  bool first = true;
  for (const PTarget& list : FTargetsToRun) {
    if (stepper->GetStopToken().stop_requested()) {
      outcome.RunResult = outcome.BuildStoppedResult = false;
      outcome.BuildStopped = outcome.Interrupted = true;
    }
    if (outcome.BuildStopped) return;
    if (std::exchange(first, false)) FApplication->SetEntryActionListID(list->GetID());
    auto runner = NewTargetDependencyRunner({.Application = FApplication,
                                             .Project = FProject,
                                             .Target = list,
                                             .VariableNameSpace = FProject->GetVariables(),
                                             .Stepper = stepper,
                                             .RunningList = running,
                                             .DependencyChain = chain,
                                             .EnableBreakPoints = EnableBreakPoints});
    TRunOutcome one = stepper->ProcessCommands(runner, mode, FRunFromAction);
    one.RunResult &= outcome.RunResult;
    if (!outcome.Errors.empty()) {
      one.Errors = outcome.Errors;
      one.ErrorActionDescription = outcome.ErrorActionDescription;
    }
    if (!outcome.ErrorActionID.empty()) {
      one.ErrorActionID = outcome.ErrorActionID;
      one.ErrorActionInstance = outcome.ErrorActionInstance;
    }
    outcome = one;
  }
}

void TProjectTask::SendStartMessage() {
  const std::string file = FProject->GetFileName();
  if (auto channel = FApplication->GetActionMessageChannel()) {
    channel->Send(TCoreBuildStartMessage{.ProjectFile = file, .StartedBy = Machine::UserName(), .IsAutoStart = IsAutoBuild});
    channel->Send(TCoreBuildSetLogTitleMessage{.LogTitle = file.empty() ? "Unsaved Project" : std::filesystem::path(file).filename().string()});
  }
  Tell(TMessageWrapper(TProjectStartedMessage{FProject, FStartMode}));
}

void TProjectTask::SendEndMessage(const TRunOutcome& outcome) {
  if (auto channel = FApplication->GetActionMessageChannel()) {
    channel->Send(TCoreBuildEndMessage{.ErrorActionID = outcome.ErrorActionID, .ErrorActionInstance = outcome.ErrorActionInstance,
                                       .BuildResult = outcome.Succeeded(), .BuildStopped = outcome.BuildStopped});
  }
  Tell(TMessageWrapper(TProjectCompletedMessage{FProject, outcome.Succeeded()}));
}

}  // namespace Brantex
