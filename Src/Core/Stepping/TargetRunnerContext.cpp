#include "Core/Stepping/TargetRunner.h"

#include "Core/BuiltInActions/System/RunStatus.h"
#include "Core/Application.h"
#include "Core/Variables/Secrets.h"

// What the runner says about its actions. All of it is shown and stored, so no value of a password variable leaves this file, and no password of an address.
namespace Brantex {
namespace {

TShortText ClassNameFor(TMwAction& action) {
  const std::string& type = action.GetActionTypeID();
  return type.empty() ? TShortText(action.ClassName()) : TShortText(type);  // a custom action goes by its definition
}

std::string Shown(TMwAction& action, const std::string& text) { return MaskLogins(action.MaskPasswords(text)); }

int ParentInstance(TMwAction& action) {
  PAction parent = action.GetParent();
  return parent ? parent->GetRunCount() : 0;
}

}  // namespace

TActionMail& TTargetRunner::GetActionMail() { return FCall.Application->GetActionMail(); }

// ---- The life of an action -------------------------------------------------------------------------------------------------------------

void TTargetRunner::SendActionStart(TMwAction& action) {
  std::string parentID = action.GetParentActionID();
  const bool isBranch = parentID.empty() && FTarget->GetIsPseudoActionList();
  if (const PAction parent = isBranch ? action.GetParent() : nullptr) parentID = parent->GetObjectID();
  Post(TCoreActionStartMessage{.ActionID = action.GetObjectID(),
                               .ActionInstance = action.GetRunCount(),
                               .ActionImageIndex = action.GetImageIndex(),
                               .ActionClassName = ClassNameFor(action),
                               .ActionName = action.InternalGetActionName(),
                               .ActionDescription = Shown(action, action.GetDescription()),
                               .ActionLogTitle = action.GetShownLogTitle(),
                               .OriginalActionID = action.GetOriginalActionID(),
                               .ActionStatus = action.GetActionStatus(),
                               .ActionHidden = action.GetHideActionFromLog(),
                               .ParentActionID = parentID,
                               .ParentActionInstance = ParentInstance(action),
                               .TargetCurrentID = FTarget->GetID(),
                               .TargetID = FTarget->GetTargetID(),
                               .TargetInstance = FTarget->GetRunInstance(),
                               .IsAsync = FCall.IsAsync,
                               .IsBranch = isBranch,
                               .IgnoreErrors = action.IgnoresFailure()});
}

void TTargetRunner::SendActionEnd(TMwAction& action, const std::string& title, bool result) {
  bool handled = action.GetActionType() == TMwActionType::atCatchAction && action.GetActionStatus() == TMwActionStatus::bsCompleted;
  Post(TCoreActionEndMessage{
      .ActionID = action.GetObjectID(),
      .ActionInstance = action.GetRunCount(),
      .ActionResult = result,
      .ActionStatus = action.GetActionStatus(),
      .ActionHidden = action.GetHideActionFromLog(),
      .OriginalActionID = action.GetOriginalActionID(),
      .TargetCurrentID = FTarget->GetID(),
      .TargetID = FTarget->GetTargetID(),
      .ActionListInstance = FTarget->GetRunInstance(),
      .ActionLogTitle = title,
      .ParentActionID = action.GetParentActionID(),
      .ParentActionInstance = ParentInstance(action),
      .MessageSubType = handled ? TCoreEndActionMessageSubType::msExceptionHandled : TCoreEndActionMessageSubType::msNone});
  if (!FCall.Application->GetIsInteractive()) return;
  const TMwActionStatus status = action.GetActionStatus();
  const std::string text = action.GetStatusText();  // makes a While that has ended a completed one
  Post(TStepStatusMessage{.ActionID = action.GetObjectID(), .Text = text, .Status = action.GetActionStatus()});
  action.SetActionStatus(status);  // the run goes as it does at night
}

void TTargetRunner::SendChildrenDone(TMwAction& action, const std::string& title) {
  Post(TCoreActionChildrenDoneMessage{.ActionID = action.GetObjectID(),
                                      .ActionInstance = action.GetRunCount(),
                                      .ActionResult = action.GetActionStatus() != TMwActionStatus::bsError,
                                      .ActionStatus = action.GetActionStatus(),
                                      .OriginalActionID = action.GetOriginalActionID(),
                                      .TargetCurrentID = FTarget->GetID(),
                                      .TargetID = FTarget->GetTargetID(),
                                      .ActionListInstance = FTarget->GetRunInstance(),
                                      .MessageText = title,
                                      .ParentActionID = action.GetParentActionID(),
                                      .ParentActionInstance = ParentInstance(action),
                                      .HasChildErrors = action.GetHasChildErrors(),
                                      .HasIgnoredErrors = action.HasIgnoredChildErrors(),
                                      .HasBrokenOff = FBreaksOff || IsInterrupted()});
}

void TTargetRunner::SendActionGroupEndMessage(TMwAction& action, bool result) {
  Post(TCoreActionEndGroupMessage{.ActionID = action.GetObjectID(),
                                  .ActionInstance = action.GetRunCount(),
                                  .ActionResult = result,
                                  .ActionStatus = action.GetActionStatus(),
                                  .OriginalActionID = action.GetOriginalActionID(),
                                  .TargetCurrentID = FTarget->GetID(),
                                  .ActionListInstance = FTarget->GetRunInstance(),
                                  .ParentActionID = action.GetParentActionID(),
                                  .ParentActionInstance = ParentInstance(action)});
}

// ---- Lines, groups, progress and metrics -----------------------------------------------------------------------------------------------

void TTargetRunner::SendMessage(TMwAction& action, const std::string& text, TStatusTag tag) {
  if (action.GetSuppressStatusMessages()) return;
  std::string shown = Shown(action, text);
  {
    std::lock_guard lock(FProgram.Lock);
    if (FProgram.IsTalking) FProgram.Said.Add(shown);
  }
  Post(TCoreActionStatusMessage{.ActionID = action.GetObjectID(),
                                .ActionInstance = action.GetRunCount(),
                                .ActionClassName = ClassNameFor(action),
                                .TargetCurrentID = FTarget->GetID(),
                                .TargetID = FTarget->GetTargetID(),
                                .ActionListInstance = FTarget->GetRunInstance(),
                                .Status = tag,
                                .MessageText = std::move(shown),
                                .ActionHidden = action.GetHideActionFromLog(),
                                .ActionIgnoreErrors = action.IgnoresFailure()});
}

void TTargetRunner::SetIsProgramTalking(bool value) {
  std::lock_guard lock(FProgram.Lock);
  if (value) FProgram.Said = {};  // another try
  FProgram.IsTalking = value;
}

void TTargetRunner::SendStartMessageGroup(TMwAction& action, const std::string& name, TMessageGroupType groupType, TStatusTag tag) {
  FGroupNames.push_back(Shown(action, name));
  SetIsProgramTalking(groupType == TMessageGroupType::gtConsole);
  Post(TCoreActionStartMessageGroupMessage{.ActionID = action.GetObjectID(),
                                           .ActionInstance = action.GetRunCount(),
                                           .ActionHidden = action.GetHideActionFromLog(),
                                           .TargetCurrentID = FTarget->GetID(),
                                           .ActionListInstance = FTarget->GetRunInstance(),
                                           .MessageGroupType = groupType,
                                           .MessageGroupName = FGroupNames.back(),
                                           .Status = tag});
}

void TTargetRunner::SendEndMessageGroup(TMwAction& action, TStatusTag tag) {
  SetIsProgramTalking(false);
  std::string name;
  if (!FGroupNames.empty()) {
    name = FGroupNames.back();
    FGroupNames.pop_back();
  }
  Post(TCoreActionEndMessageGroupMessage{.ActionID = action.GetObjectID(),
                                         .ActionInstance = action.GetRunCount(),
                                         .ActionHidden = action.GetHideActionFromLog(),
                                         .TargetCurrentID = FTarget->GetID(),
                                         .ActionListInstance = FTarget->GetRunInstance(),
                                         .Status = tag,
                                         .GroupName = name});
}

void TTargetRunner::SendProgress(TMwAction& action, const std::string& text, int percent) {
  Post(TCoreActionProgressMessage{.ActionID = action.GetObjectID(),
                                  .OriginalActionID = action.GetOriginalActionID(),
                                  .TargetID = FTarget->GetTargetID(),
                                  .MessageText = Shown(action, text),
                                  .Progress = std::clamp(percent, 0, 100)});
}

void TTargetRunner::SendMetricInt(TMwAction& action, const std::string& category, const std::string& metric, int value, bool singleton) {
  Post(TCoreMetricsDataMessage{.ActionID = action.GetObjectID(),
                               .ActionInstance = action.GetRunCount(),
                               .MetricType = TCoreMetricType::mtInt,
                               .IntValue = value,
                               .Singleton = singleton,
                               .Category = category,
                               .Name = metric});
}

void TTargetRunner::SendMetricString(TMwAction& action, const std::string& category, const std::string& metric, const std::string& value,
                                     bool singleton) {
  Post(TCoreMetricsDataMessage{.ActionID = action.GetObjectID(),
                               .ActionInstance = action.GetRunCount(),
                               .MetricType = TCoreMetricType::mtString,
                               .StringValue = Shown(action, value),
                               .Singleton = singleton,
                               .Category = category,
                               .Name = metric});
}

// ---- Pauses, titles, exports -----------------------------------------------------------------------------------------------------------

void TTargetRunner::SendActionPausingMessage(TMwAction& action) {
  Post(TCoreActionPausingMessage{.Milliseconds = action.GetPauseInterval()});
}

void TTargetRunner::SendActionContinuingMessage(TMwAction&) { Post(TCoreActionContinuingMessage{}); }

void TTargetRunner::SendSetLogTitleMessage(const std::string& title) { Post(TCoreBuildSetLogTitleMessage{.LogTitle = title}); }

void TTargetRunner::SendSetActionLogTitleMessage(TMwAction& action, const std::string& title) {
  Post(TCoreActionSetLogTitleMessage{.ActionID = action.GetObjectID(),
                                     .ActionInstance = action.GetRunCount(),
                                     .TargetCurrentID = FTarget->GetID(),
                                     .ActionListInstance = FTarget->GetRunInstance(),
                                     .LogTitle = Shown(action, title)});
}

void TTargetRunner::SendExportLogMessage() {
  Post(TCoreBuildExportLogMessage{.CallingActionID = FNextAction ? FNextAction->GetObjectID() : std::string()});
}

void TTargetRunner::LockObject(const std::string& id) {
  if (!NamedLocks::Acquire(id, FStop.get_token())) throw EFailAction("Stopped while waiting for the lock " + id);
}

}  // namespace Brantex
