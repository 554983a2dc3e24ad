#include "Core/BuiltInActions/FlowControl/ParallelActionGroupAction.h"

#include "Core/Actions/ActionLog.h"
#include "Core/Actions/Stepping.h"
#include "Core/BuiltInActions/FlowControl/GroupAction.h"
#include "Core/BuiltInActions/FlowControl/SharedVariables.h"
#include "Core/Project/Root.h"
#include "Core/Project/Target.h"

namespace Brantex {
namespace {

void SetParentForRun(const PAction& child, const PAction& parent) {
  child->InternalSetParent(parent);
  if (auto owner = Supports<TGroupAction>(child)) owner->UpdateNamespaceParent();
}

PAction FindBanned(const TMwAction& action) {
  for (const PAction& child : action.ChildActions()) {
    if (!child->CanRunUnderAsync()) return child;
    if (PAction found = FindBanned(*child)) return found;
  }
  return nullptr;
}

void Append(std::string& texts, const char* separator, const std::string& text) { texts += (texts.empty() ? "" : separator) + text; }

}  // namespace

// A child in a list of its own. It comes back to the group when the branch has ended, in whatever way.
struct TMwParallelGroupAction::TBranch {
  TBranch(const PAction& group, const PAction& child, PTarget target) : Group(group), Child(child), Target(std::move(target)) {
    SetParentForRun(Child, Target->GetRootAction());
    Target->GetRootAction()->AddChildAction(Child);
  }
  ~TBranch() {
    Thread.reset();  // waits for its end
    Target->GetRootAction()->RemoveChildAction(Child);
    SetParentForRun(Child, Group);
  }
  const PAction Group, Child;
  const PTarget Target;
  std::unique_ptr<ITargetRunnerThread> Thread;
};

void TMwParallelGroupAction::Init() {
  TGroupAction::Init();
  GetVariableNameSpace()->SetName("Async Group");
  SetCanTerminate(true);
}

// ---- The run ---------------------------------------------------------------------------------------------------------------------------

bool TMwParallelGroupAction::Execute() {
  FRanAsync = FBuildStopped = false;
  FResult = true;
  FBranchErrors.clear();
  FBranchErrorActions.clear();
  if (!CheckChildren()) return false;
  if (DisableAsync || GetActionContext()->GetStepper()->GetStepMode() == TSteppingMode::SteppingInto) {
    LogInfo("Async disabled - running child actions sequentially");
    return true;
  }
  LogInfo("Running child actions asynchronously");
  if (LimitThreads) LogInfo("Thread Limit: " + std::to_string(FMaxThreads));
  if (ThreadStartDelayMs > 0) LogInfo("Delay Start: " + std::to_string(ThreadStartDelayMs) + "ms");
  FRanAsync = true;
  for (const std::string& variable : VariablesOfSeveralBranches(*this)) ActionLog().WarnOnce(variable, SeveralBranchesText(variable));
  RunBranches();
  return FResult && !GetTerminated();
}

std::string TMwParallelGroupAction::WhyNoPlaceFor(TMwAction& child) {
  using enum TMwActionType;
  const TMwActionType type = child.GetActionType();
  if ((type < atTryAction || type > atEndAction) && type != atElseAction && type != atExitActionListAction) return {};
  return "Action : " + child.GetDescription() + " - cannot be an immediate child of an async group!";
}

bool TMwParallelGroupAction::CheckChildren() {
  bool result = true;
  for (const PAction& child : ChildActions()) {
    const std::string fault = WhyNoPlaceFor(*child);
    if (fault.empty()) continue;
    LogError(fault);
    result = false;
  }
  if (!result) return false;
  if (PAction banned = FindBanned(*this)) {
    LogError("Action : " + banned->GetDescription() + " - cannot run under async groups!");
    LogError("Unsupported actions found under ASync action group.");
    return false;
  }
  return true;
}

std::vector<PAction> TMwParallelGroupAction::ChildrenToRun() const {
  std::vector<PAction> children;
  std::copy_if(ChildActions().begin(), ChildActions().end(), std::back_inserter(children),
               [](const PAction& child) { return child->GetIsRunable(); });
  return children;
}

// All decisions are made on this thread; the branches and whoever ends the group only wake it.
void TMwParallelGroupAction::RunBranches() {
  const std::vector<PAction> children = ChildrenToRun();
  const size_t limit = LimitThreads ? size_t(FMaxThreads) : children.size();
  std::vector<std::unique_ptr<TBranch>> branches(children.size());
  std::vector<TRunOutcome> outcomes(children.size());
  size_t started = 0, running = 0;
  bool stopTold = false, terminateTold = false;
  while (true) {
    for (size_t i = 0; i < started; ++i) {
      if (!branches[i] || !branches[i]->Thread->GetFinished()) continue;
      outcomes[i] = branches[i]->Thread->WaitFor();
      branches[i].reset();
      --running;
    }
    const bool stop = IsStopSignalled(), terminate = GetTerminated();
    const bool tellStop = stop && !std::exchange(stopTold, stop), tellTerminate = terminate && !std::exchange(terminateTold, terminate);
    for (const auto& branch : branches) {
      if (branch && tellStop) branch->Thread->SignalStop();
      if (branch && tellTerminate) branch->Thread->Terminate();
    }
    if (started < children.size() && running < limit && !stop && !terminate) {
      branches[started] = StartBranch(children[started]);
      ++running;
      if (started++ < limit && ThreadStartDelayMs > 0) Sleep(ThreadStartDelayMs);
    } else if (running > 0) {
      FChanged.Wait();
    } else {
      break;
    }
  }
  for (const TRunOutcome& outcome : outcomes) AddOutcome(outcome);
}

std::unique_ptr<TMwParallelGroupAction::TBranch> TMwParallelGroupAction::StartBranch(const PAction& child) {
  IMwActionContext& context = *GetActionContext();
  PTarget list = context.GetCurrentActionList(), target = NewPseudoTarget(list->GetTargetID(), GetVariableNameSpace());
  target->GetRootAction()->SetObjectID(GetObjectID());
  target->GetRootAction()->SetRunCount(GetRunCount());
  target->SetRunInstance(list->GetRunInstance());
  auto branch = std::make_unique<TBranch>(Self<TMwAction>(), child, target);
  branch->Thread = NewTargetRunnerThread(context, target, GetVariableNameSpace(), [this] { FChanged.Set(); });
  branch->Thread->Start();
  return branch;
}

void TMwParallelGroupAction::AddOutcome(const TRunOutcome& outcome) {
  FResult &= outcome.RunResult;
  if (!outcome.RunResult) {
    Append(FBranchErrors, "\r\n\r\n", outcome.Errors);
    Append(FBranchErrorActions, "\r\n\n\n", outcome.ErrorActionDescription);
  }
  if (!outcome.BuildStopped) return;
  FBuildStopped = true;
  FResult &= outcome.BuildStoppedResult;
}

void TMwParallelGroupAction::SignalStop() {
  TGroupAction::SignalStop();
  FChanged.Set();
}

void TMwParallelGroupAction::Terminate() {
  TGroupAction::Terminate();
  FChanged.Set();
}

// The branches have run the children already.
void TMwParallelGroupAction::GetNextActionSource(TMwNextActionSourceState state, TMwNextAction& next) {
  TGroupAction::GetNextActionSource(state, next);
  if (FRanAsync) next = TMwNextAction::naDelegateToParent;
}

std::string TMwParallelGroupAction::GetErrors() { return FBranchErrors.empty() ? TGroupAction::GetErrors() : FBranchErrors; }

std::string TMwParallelGroupAction::GetErrorActionDescription() {
  return FBranchErrorActions.empty() ? TGroupAction::GetErrorActionDescription() : FBranchErrorActions;
}

std::string TMwParallelGroupAction::GetFormattedDescription() {
  std::string settings;
  if (DisableAsync) settings = "Async Disabled";
  else if (LimitThreads) settings = "Thread Limit: " + std::to_string(FMaxThreads);
  if (!DisableAsync && ThreadStartDelayMs > 0) Append(settings, ", ", "Delay Start: " + std::to_string(ThreadStartDelayMs) + "ms");
  return GetActionName() + " " + (settings.empty() ? "" : "[" + settings + "]");
}

// clang-format off
const TClass& TMwParallelGroupAction::Class() {
  static const TClass& info = Describe<TMwParallelGroupAction, TGroupAction>("TMwParallelGroupAction")
      .StoredAs("action.group.parallel")
      .Title("ASync Action Group", "Parallel Thread Multiple branch at once").HelpPage(5280, "Async.html")
      .Summary("Runs its children at the same time and waits for all of them. A loop is one child: its passes run one after another. Children share the "
               "project's variables: what one of them sets for itself belongs to a variable of its own group.")
      .Sample(R"(action.group.parallel
begin
  trundoscmdaction
  begin
    command = "..."
  end
  trundoscmdaction
  begin
    command = "..."
  end
end)")
      .Published<&TMwParallelGroupAction::DisableAsync>("DisableAsync").Help("Whether the children run one after another all the same")
      .Published<&TMwParallelGroupAction::GetThreadStartDelay, &TMwParallelGroupAction::SetThreadStartDelay>("ThreadStartDelay").NotStored()
          .Help("How long to wait between the starts, in whole seconds")
      .Published<&TMwParallelGroupAction::ThreadStartDelayMs>("ThreadStartDelayMs").Help("How long to wait between the starts, in ms")
      .Published<&TMwParallelGroupAction::LimitThreads>("LimitThreads").Help("Whether only some of the children run at a time")
      .Published<&TMwParallelGroupAction::GetMaxThreads, &TMwParallelGroupAction::SetMaxThreads>("MaxThreads")
          .Help("How many children run at a time, at least 2; needs limitthreads. disableasync runs one after another").Needs("limitthreads");
  return info;
}

}  // namespace Brantex
