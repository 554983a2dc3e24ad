#pragma once
#include "Core/Types.h"
#include "Platform/DateTime.h"
#include "Platform/ShortText.h"
#include "Platform/Variant.h"

// What a run reports while it goes: plain records, filled by name and sent to a message channel.
// A target tells them apart by MsgID, see IMessage::As.
namespace Brantex {

enum class TCoreEndActionMessageSubType { msNone, msEndSwitchList, msExceptionHandled };
enum class TCoreMetricType { mtInt, mtString };

// One run of an action or a list, among all those that it has in a build.
inline std::string InstanceID(std::string_view id, int instance) {
  std::string text;
  text.reserve(id.size() + 11);
  return text.append(id).append(std::to_string(instance));
}

struct TCoreBuildStartMessage {
  static constexpr uint32_t MsgID = 5121;
  std::string ProjectFile, ServerProjectID, StartedBy;
  bool IsAutoStart = false, IsRestart = false;
  bool IsPart = false;  // only chosen actions run, or those from one on
  TDateTime MessageDateTime = Now();
};
struct TCoreBuildEndMessage {
  static constexpr uint32_t MsgID = 5122;
  TShortText ErrorActionID;
  int ErrorActionInstance = 0;
  std::string Failure;  // what failed first and why, for people
  bool BuildResult = false, BuildStopped = false;
  TDateTime MessageDateTime = Now();
};
struct TCoreBuildPauseMessage {
  static constexpr uint32_t MsgID = 5123;
  TDateTime MessageDateTime = Now();
};
struct TCoreBuildContinueMessage {
  static constexpr uint32_t MsgID = 5124;
  TDateTime MessageDateTime = Now();
};
struct TCoreBuildSetLogTitleMessage {
  static constexpr uint32_t MsgID = 5125;
  std::string LogTitle;
  TDateTime MessageDateTime = Now();
};
struct TCoreBuildExportLogMessage {
  static constexpr uint32_t MsgID = 5127;
  TShortText CallingActionID;
  TDateTime MessageDateTime = Now();
};
struct TCoreActionListStartMessage {
  static constexpr uint32_t MsgID = 5140;
  TShortText TargetCurrentID, TargetID;
  int ActionListInstance = 0;
  std::string ActionListName;
  TShortText ParentActionID;
  int ParentActionInstance = 0;
  bool IsAsync = false;
  TDateTime MessageDateTime = Now();
  std::string ActionListInstanceID() const { return InstanceID(TargetCurrentID, ActionListInstance); }
  std::string ParentActionInstanceID() const { return InstanceID(ParentActionID, ParentActionInstance); }
};
struct TCoreActionListEndMessage {
  static constexpr uint32_t MsgID = 5141;
  TShortText TargetCurrentID, TargetID;
  int ActionListInstance = 0;
  std::string ActionListName;
  bool IsAsync = false, ActionListResult = false;
  TDateTime MessageDateTime = Now();
  std::string ActionListInstanceID() const { return InstanceID(TargetCurrentID, ActionListInstance); }
};
struct TCoreTargetStatusMessage {
  static constexpr uint32_t MsgID = 5144;
  TShortText TargetCurrentID, TargetID;
  std::string MessageText;
  TStatusTag Status = TStatusTag::Information;
  int TargetInstance = 0;
  std::string TargetName;
  TShortText ParentTargetID;
  int ParentTargetInstance = 0;
  bool IsAsync = false;
  TDateTime MessageDateTime = Now();
  std::string ActionListInstanceID() const { return InstanceID(TargetCurrentID, TargetInstance); }
};
struct TCoreActionStartMessage {
  static constexpr uint32_t MsgID = 5150;
  TShortText ActionID;
  int ActionInstance = 0, ActionImageIndex = -1;
  TShortText ActionClassName;
  std::string ActionName, ActionDescription, ActionLogTitle;
  TShortText OriginalActionID;
  TMwActionStatus ActionStatus = TMwActionStatus::bsReady;
  bool ActionHidden = false;
  TShortText ParentActionID;
  int ParentActionInstance = 0;
  TShortText TargetCurrentID, TargetID;
  int TargetInstance = 0;
  bool IsAsync = false, IsBranch = false;  // a branch is what a parallel group runs beside others
  bool IgnoreErrors = false;
  TDateTime MessageDateTime = Now();
  std::string ActionInstanceID() const { return InstanceID(ActionID, ActionInstance); }
  std::string ActionListInstanceID() const { return InstanceID(TargetCurrentID, TargetInstance); }
  std::string ParentActionInstanceID() const { return InstanceID(ParentActionID, ParentActionInstance); }
};
struct TCoreActionEndMessage {
  static constexpr uint32_t MsgID = 5151;
  TShortText ActionID;
  int ActionInstance = 0;
  bool ActionResult = false;
  TMwActionStatus ActionStatus = TMwActionStatus::bsReady;
  bool ActionHidden = false;
  TShortText OriginalActionID, TargetCurrentID, TargetID;
  int ActionListInstance = 0;
  std::string ActionLogTitle;
  TShortText ParentActionID;
  int ParentActionInstance = 0;
  TCoreEndActionMessageSubType MessageSubType = TCoreEndActionMessageSubType::msNone;
  TDateTime MessageDateTime = Now();
  std::string ActionInstanceID() const { return InstanceID(ActionID, ActionInstance); }
  std::string ActionListInstanceID() const { return InstanceID(TargetCurrentID, ActionListInstance); }
  std::string ParentActionInstanceID() const { return InstanceID(ParentActionID, ParentActionInstance); }
};
struct TCoreActionEndGroupMessage {
  static constexpr uint32_t MsgID = 5152;
  TShortText ActionID;
  int ActionInstance = 0;
  bool ActionResult = false;
  TMwActionStatus ActionStatus = TMwActionStatus::bsReady;
  TShortText OriginalActionID, TargetCurrentID;
  int ActionListInstance = 0;
  TShortText ParentActionID;
  int ParentActionInstance = 0;
  TCoreEndActionMessageSubType MessageSubType = TCoreEndActionMessageSubType::msNone;
  TDateTime MessageDateTime = Now();
  std::string ActionInstanceID() const { return InstanceID(ActionID, ActionInstance); }
  std::string ActionListInstanceID() const { return InstanceID(TargetCurrentID, ActionListInstance); }
  std::string ParentActionInstanceID() const { return InstanceID(ParentActionID, ParentActionInstance); }
};
struct TCoreActionBreakPointMessage {
  static constexpr uint32_t MsgID = 5153;
  TShortText OriginalActionID, TargetID;
  TDateTime MessageDateTime = Now();
};
struct TCoreActionEndBreakPointMessage {
  static constexpr uint32_t MsgID = 5154;
  TShortText OriginalActionID, TargetID;
  TDateTime MessageDateTime = Now();
};
struct TCoreActionStatusMessage {
  static constexpr uint32_t MsgID = 5155;
  TShortText ActionID;
  int ActionInstance = 0;
  TShortText ActionClassName, TargetCurrentID, TargetID;
  int ActionListInstance = 0;
  TStatusTag Status = TStatusTag::Information;
  std::string MessageText;
  bool ActionHidden = false, ActionIgnoreErrors = false;
  TDateTime MessageDateTime = Now();
  std::string ActionInstanceID() const { return InstanceID(ActionID, ActionInstance); }
  std::string ActionListInstanceID() const { return InstanceID(TargetCurrentID, ActionListInstance); }
};
struct TCoreActionProgressMessage {
  static constexpr uint32_t MsgID = 5156;
  TShortText ActionID, OriginalActionID, TargetID;
  std::string MessageText;
  int Progress = 0;
  TStatusTag Status = TStatusTag::Information;
  TDateTime MessageDateTime = Now();
};
struct TCoreActionPausingMessage {
  static constexpr uint32_t MsgID = 5157;
  uint32_t Milliseconds = 0;
  TDateTime MessageDateTime = Now();
};
struct TCoreActionContinuingMessage {
  static constexpr uint32_t MsgID = 5158;
  TDateTime MessageDateTime = Now();
};
struct TCoreActionSetLogTitleMessage {
  static constexpr uint32_t MsgID = 5159;
  TShortText ActionID;
  int ActionInstance = 0;
  TShortText TargetCurrentID;
  int ActionListInstance = 0;
  std::string LogTitle;
  TDateTime MessageDateTime = Now();
  std::string ActionInstanceID() const { return InstanceID(ActionID, ActionInstance); }
  std::string ActionListInstanceID() const { return InstanceID(TargetCurrentID, ActionListInstance); }
};
struct TCoreActionStartMessageGroupMessage {
  static constexpr uint32_t MsgID = 5160;
  TShortText ActionID;
  int ActionInstance = 0;
  bool ActionHidden = false;
  TShortText TargetCurrentID;
  int ActionListInstance = 0;
  TMessageGroupType MessageGroupType = TMessageGroupType::gtMessages;
  std::string MessageGroupName;
  TStatusTag Status = TStatusTag::Information;
  TDateTime MessageDateTime = Now();
  std::string ActionInstanceID() const { return InstanceID(ActionID, ActionInstance); }
  std::string ActionListInstanceID() const { return InstanceID(TargetCurrentID, ActionListInstance); }
};
struct TCoreActionEndMessageGroupMessage {
  static constexpr uint32_t MsgID = 5161;
  TShortText ActionID;
  int ActionInstance = 0;
  bool ActionHidden = false;
  TShortText TargetCurrentID;
  int ActionListInstance = 0;
  TStatusTag Status = TStatusTag::Information;
  std::string GroupName;
  TDateTime MessageDateTime = Now();
  std::string ActionInstanceID() const { return InstanceID(ActionID, ActionInstance); }
  std::string ActionListInstanceID() const { return InstanceID(TargetCurrentID, ActionListInstance); }
};
struct TCoreActionChildrenDoneMessage {
  static constexpr uint32_t MsgID = 5162;
  TShortText ActionID;
  int ActionInstance = 0;
  bool ActionResult = false;
  TMwActionStatus ActionStatus = TMwActionStatus::bsReady;
  TShortText OriginalActionID, TargetCurrentID, TargetID;
  int ActionListInstance = 0;
  std::string MessageText;
  TShortText ParentActionID;
  int ParentActionInstance = 0;
  TCoreEndActionMessageSubType MessageSubType = TCoreEndActionMessageSubType::msNone;
  TStatusTag Status = TStatusTag::Information;
  bool HasChildErrors = false, HasIgnoredErrors = false;
  bool HasBrokenOff = false;  // a failure or a stop has led the run out of it
  TDateTime MessageDateTime = Now();
  std::string ActionInstanceID() const { return InstanceID(ActionID, ActionInstance); }
  std::string ActionListInstanceID() const { return InstanceID(TargetCurrentID, ActionListInstance); }
  std::string ParentActionInstanceID() const { return InstanceID(ParentActionID, ParentActionInstance); }
};
struct TCoreMetricsDataMessage {
  static constexpr uint32_t MsgID = 5180;
  TShortText ActionID;
  int ActionInstance = 0;
  TCoreMetricType MetricType = TCoreMetricType::mtInt;
  std::string StringValue;
  int IntValue = 0;
  double FloatValue = 0;
  bool Singleton = false;
  std::string Category, Name;
  TDateTime MessageDateTime = Now();
  std::string ActionInstanceID() const { return InstanceID(ActionID, ActionInstance); }
};
struct TCoreVariableChangeMessage {
  static constexpr uint32_t MsgID = 5190;
  std::string Name;
  TVariant Value;
  TVariableScope VariableScope = TVariableScope::vtProject;
  bool IsReset = false;
  std::string ProjectID;
};

}  // namespace Brantex
