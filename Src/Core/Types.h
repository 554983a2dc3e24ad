#pragma once
#include "Platform/ClassTable.h"

// The enumerations that several layers share. Their ordinals travel in messages, files and the log archive: members keep their places.
namespace Brantex {

enum class TVariableType { btVariant, btString, btInteger, btDouble, btDateTime, btBoolean, btPassword };
CORVANE_ENUM(TVariableType, "btVariant", "btString", "btInteger", "btDouble", "btDateTime", "btBoolean", "btPassword")
using TVariableTypes = TSet<TVariableType>;

enum class TVariableScope { vtLocal, vtParameters, vtProject, vtSystem, vtEnvironment, vtInvalid };
CORVANE_ENUM(TVariableScope, "vtLocal", "vtParameters", "vtProject", "vtSystem", "vtEnvironment", "vtInvalid")
using TVariableScopes = TSet<TVariableScope>;

// The run status of one action. The two retired members are never assigned.
enum class TMwActionStatus {
  bsReady,
  bsBreak,
  bsDoNotUseRemoved_CheckCondition,
  bsRunning,
  bsSkipped,
  bsCompleted,
  bsError,
  bsErrorIgnored,
  bsDoNotUseRemoved_SwitchingList,
  bsCompletedSkipped,
};
CORVANE_ENUM(TMwActionStatus, "bsReady", "bsBreak", "bsDoNotUseRemoved_CheckCondition", "bsRunning", "bsSkipped", "bsCompleted", "bsError",
             "bsErrorIgnored", "bsDoNotUseRemoved_SwitchingList", "bsCompletedSkipped")

// What the runner must treat specially.
enum class TMwActionType {
  atStandardAction,
  atCommentAction,
  atTryAction,
  atCatchAction,
  atFinallyAction,
  atEndAction,
  atIfThenAction,
  atSwitchAction,
  atCaseAction,
  atElseAction,
  atAsyncAction,
  atStopAction,
  atExitActionListAction,
  atRunActionListAction,
  atIteratorAction,
  atCheckIfAction,
  atCustomAction,
  atExitLoop,
  atIncludeProjectAction,
};
CORVANE_ENUM(TMwActionType, "atStandardAction", "atCommentAction", "atTryAction", "atCatchAction", "atFinallyAction", "atEndAction",
             "atIfThenAction", "atSwitchAction", "atCaseAction", "atElseAction", "atAsyncAction", "atStopAction", "atExitActionListAction",
             "atRunActionListAction", "atIteratorAction", "atCheckIfAction", "atCustomAction", "atExitLoop", "atIncludeProjectAction")

// Tags every log line; the order is also the escalation order of message groups.
enum class TStatusTag { Information, Success, Warning, Error, Debug };
CORVANE_ENUM(TStatusTag, "Information", "Success", "Warning", "Error", "Debug")

enum class TMessageGroupType { gtMessages, gtConsole, gtActionProperties, gtTestResults, gtExecuteCondition, gtOther };
CORVANE_ENUM(TMessageGroupType, "gtMessages", "gtConsole", "gtActionProperties", "gtTestResults", "gtExecuteCondition", "gtOther")

enum class TIncludedAttributes { FilesOnly, DirectoriesOnly, FilesAndDirectories };
CORVANE_ENUM(TIncludedAttributes, "FilesOnly", "DirectoriesOnly", "FilesAndDirectories")

// The two stored forms of encrypted texts.
enum class TCryptoAlgorithm { Blowfish, AES256 };
CORVANE_ENUM(TCryptoAlgorithm, "Blowfish", "AES256")

}  // namespace Brantex
