#pragma once
#include "Core/Types.h"
#include "Platform/DateTime.h"
#include "Platform/Variant.h"

// What a run reports while it goes: plain records, filled by name and sent to a message channel.
// A target tells them apart by MsgID, see IMessage::As.
namespace Brantex {

enum class TCoreEndActionMessageSubType { msNone, msEndSwitchList, msExceptionHandled };
enum class TCoreMetricType { mtInt, mtString };

struct TCoreBuildStartMessage {
  static constexpr uint32_t MsgID = 5121;
  std::string ProjectFile, ServerProjectID, StartedBy;
  bool IsAutoStart = false, IsRestart = false;
  TDateTime MessageDateTime = Now();
};
struct TCoreBuildEndMessage {
  static constexpr uint32_t MsgID = 5122;
  std::string ErrorActionID;
  int ErrorActionInstance = 0;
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
  std::string CallingActionID;
  TDateTime MessageDateTime = Now();
};
struct TCoreActionListStartMessage {
  static constexpr uint32_t MsgID = 5140;
  std::string TargetCurrentID, TargetID;
  int ActionListInstance = 0;
  std::string ActionListName, ParentActionID;
  int ParentActionInstance = 0;
  bool IsAsync = false;
  TDateTime MessageDateTime = Now();
  std::string ActionListInstanceID() const { return TargetCurrentID + std::to_string(ActionListInstance); }
  std::string ParentActionInstanceID() const { return ParentActionID + std::to_string(ParentActionInstance); }
};
struct TCoreActionListEndMessage {
  static constexpr uint32_t MsgID = 5141;
  std::string TargetCurrentID, TargetID;
  int ActionListInstance = 0;
  std::string ActionListName;
  bool IsAsync = false, ActionListResult = false;
  TDateTime MessageDateTime = Now();
  std::string ActionListInstanceID() const { return TargetCurrentID + std::to_string(ActionListInstance); }
};
struct TCoreTargetStatusMessage {
  static constexpr uint32_t MsgID = 5144;
  std::string TargetCurrentID, TargetID, MessageText;
  TStatusTag Status = TStatusTag::Information;
  int TargetInstance = 0;
  std::string TargetName, ParentTargetID;
  int ParentTargetInstance = 0;
  bool IsAsync = false;
  TDateTime MessageDateTime = Now();
  std::string ActionListInstanceID() const { return TargetCurrentID + std::to_string(TargetInstance); }
};
struct TCoreActionStartMessage {
  static constexpr uint32_t MsgID = 5150;
  std::string ActionID;
  int ActionInstance = 0, ActionImageIndex = -1;
  std::string ActionClassName, ActionName, ActionDescription, ActionLogTitle, OriginalActionID;
  TMwActionStatus ActionStatus = TMwActionStatus::bsReady;
  bool ActionHidden = false;
  std::string ParentActionID;
  int ParentActionInstance = 0;
  std::string TargetCurrentID, TargetID;
  int TargetInstance = 0;
  bool IsAsync = false, IgnoreErrors = false;
  TDateTime MessageDateTime = Now();
  std::string ActionInstanceID() const { return ActionID + std::to_string(ActionInstance); }
  std::string ActionListInstanceID() const { return TargetCurrentID + std::to_string(TargetInstance); }
  std::string ParentActionInstanceID() const { return ParentActionID + std::to_string(ParentActionInstance); }
};
struct TCoreActionEndMessage {
  static constexpr uint32_t MsgID = 5151;
  std::string ActionID;
  int ActionInstance = 0;
  bool ActionResult = false;
  TMwActionStatus ActionStatus = TMwActionStatus::bsReady;
  bool ActionHidden = false;
  std::string OriginalActionID, TargetCurrentID, TargetID;
  int ActionListInstance = 0;
  std::string ActionLogTitle, ParentActionID;
  int ParentActionInstance = 0;
  TCoreEndActionMessageSubType MessageSubType = TCoreEndActionMessageSubType::msNone;
  TDateTime MessageDateTime = Now();
  std::string ActionInstanceID() const { return ActionID + std::to_string(ActionInstance); }
  std::string ActionListInstanceID() const { return TargetCurrentID + std::to_string(ActionListInstance); }
  std::string ParentActionInstanceID() const { return ParentActionID + std::to_string(ParentActionInstance); }
};
struct TCoreActionEndGroupMessage {
  static constexpr uint32_t MsgID = 5152;
  std::string ActionID;
  int ActionInstance = 0;
  bool ActionResult = false;
  TMwActionStatus ActionStatus = TMwActionStatus::bsReady;
  std::string OriginalActionID, TargetCurrentID;
  int ActionListInstance = 0;
  std::string ParentActionID;
  int ParentActionInstance = 0;
  TCoreEndActionMessageSubType MessageSubType = TCoreEndActionMessageSubType::msNone;
  TDateTime MessageDateTime = Now();
  std::string ActionInstanceID() const { return ActionID + std::to_string(ActionInstance); }
  std::string ActionListInstanceID() const { return TargetCurrentID + std::to_string(ActionListInstance); }
  std::string ParentActionInstanceID() const { return ParentActionID + std::to_string(ParentActionInstance); }
};
struct TCoreActionBreakPointMessage {
  static constexpr uint32_t MsgID = 5153;
  std::string OriginalActionID, TargetID;
  TDateTime MessageDateTime = Now();
};
struct TCoreActionEndBreakPointMessage {
  static constexpr uint32_t MsgID = 5154;
  std::string OriginalActionID, TargetID;
  TDateTime MessageDateTime = Now();
};
struct TCoreActionStatusMessage {
  static constexpr uint32_t MsgID = 5155;
  std::string ActionID;
  int ActionInstance = 0;
  std::string ActionClassName, TargetCurrentID, TargetID;
  int ActionListInstance = 0;
  TStatusTag Status = TStatusTag::Information;
  std::string MessageText;
  bool ActionHidden = false, ActionIgnoreErrors = false;
  TDateTime MessageDateTime = Now();
  std::string ActionInstanceID() const { return ActionID + std::to_string(ActionInstance); }
  std::string ActionListInstanceID() const { return TargetCurrentID + std::to_string(ActionListInstance); }
};
struct TCoreActionProgressMessage {
  static constexpr uint32_t MsgID = 5156;
  std::string ActionID, OriginalActionID, TargetID, MessageText;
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
  std::string ActionID;
  int ActionInstance = 0;
  std::string TargetCurrentID;
  int ActionListInstance = 0;
  std::string LogTitle;
  TDateTime MessageDateTime = Now();
  std::string ActionInstanceID() const { return ActionID + std::to_string(ActionInstance); }
  std::string ActionListInstanceID() const { return TargetCurrentID + std::to_string(ActionListInstance); }
};
struct TCoreActionStartMessageGroupMessage {
  static constexpr uint32_t MsgID = 5160;
  std::string ActionID;
  int ActionInstance = 0;
  bool ActionHidden = false;
  std::string TargetCurrentID;
  int ActionListInstance = 0;
  TMessageGroupType MessageGroupType = TMessageGroupType::gtMessages;
  std::string MessageGroupName;
  TStatusTag Status = TStatusTag::Information;
  TDateTime MessageDateTime = Now();
  std::string ActionInstanceID() const { return ActionID + std::to_string(ActionInstance); }
  std::string ActionListInstanceID() const { return TargetCurrentID + std::to_string(ActionListInstance); }
};
struct TCoreActionEndMessageGroupMessage {
  static constexpr uint32_t MsgID = 5161;
  std::string ActionID;
  int ActionInstance = 0;
  bool ActionHidden = false;
  std::string TargetCurrentID;
  int ActionListInstance = 0;
  TStatusTag Status = TStatusTag::Information;
  std::string GroupName;
  TDateTime MessageDateTime = Now();
  std::string ActionInstanceID() const { return ActionID + std::to_string(ActionInstance); }
  std::string ActionListInstanceID() const { return TargetCurrentID + std::to_string(ActionListInstance); }
};
struct TCoreActionChildrenDoneMessage {
  static constexpr uint32_t MsgID = 5162;
  std::string ActionID;
  int ActionInstance = 0;
  bool ActionResult = false;
  TMwActionStatus ActionStatus = TMwActionStatus::bsReady;
  std::string OriginalActionID, TargetCurrentID, TargetID;
  int ActionListInstance = 0;
  std::string MessageText, ParentActionID;
  int ParentActionInstance = 0;
  TCoreEndActionMessageSubType MessageSubType = TCoreEndActionMessageSubType::msNone;
  TStatusTag Status = TStatusTag::Information;
  bool HasChildErrors = false;
  TDateTime MessageDateTime = Now();
  std::string ActionInstanceID() const { return ActionID + std::to_string(ActionInstance); }
  std::string ActionListInstanceID() const { return TargetCurrentID + std::to_string(ActionListInstance); }
  std::string ParentActionInstanceID() const { return ParentActionID + std::to_string(ParentActionInstance); }
};
struct TCoreMetricsDataMessage {
  static constexpr uint32_t MsgID = 5180;
  std::string ActionID;
  int ActionInstance = 0;
  TCoreMetricType MetricType = TCoreMetricType::mtInt;
  std::string StringValue;
  int IntValue = 0;
  double FloatValue = 0;
  bool Singleton = false;
  std::string Category, Name;
  TDateTime MessageDateTime = Now();
  std::string ActionInstanceID() const { return ActionID + std::to_string(ActionInstance); }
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
