#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "Core/Types.h"

// What the log archive answers about stored builds: plain records, good also after the archive was closed.
namespace Brantex {

constexpr TDateTime cTerminatedEnd{2};  // what stands for the end of a build that was killed

struct TMwBuildHistoryItem {
  std::string BuildID, BuildTitle;
  std::string ErrorActionID, Failure;  // what has failed it; why, for people
  int64_t LogID = 0;                   // the build's row in the log; 0 once its log was deleted
  TDateTime StartTime, EndTime;
  bool Result = false, Deleted = false;
  bool Stopped = false;     // from outside
  bool Incomplete = false;  // something of it is missing in the log
  bool IsPart = false;      // somebody has tried some actions: no run of the project, which statistics count
  int TotalActions = 0, ErrorActions = 0, SuccessfulActions = 0, SkippedActions = 0, IgnoredErrors = 0;
  TDateTime GetRunTime() const;                                                    // up to now for a running build; 0 for a terminated one
  bool GetWasTerminated() const { return EndTime.Value == cTerminatedEnd.Value; }  // others may end before they start: clocks are put back
};

enum class TLogItemType { liAction, liActionList };

// One run of an action or of an action list.
struct TMwLogItem {
  int64_t LogID = 0, ParentLogID = 0;
  TLogItemType LogItemType = TLogItemType::liAction;
  std::string ActionID, LogTitle, ActionType;
  int Instance = 0;
  TDateTime StartTime, EndTime;
  bool Result = false;
  TMwActionStatus Status = TMwActionStatus::bsReady;
  TDateTime GetRunTime() const { return TimeBetween(StartTime, EndTime); }  // 0 until it has ended
};
using TMwLogItemCollection = std::vector<TMwLogItem>;

struct TMwLogMessageItem {
  std::string Text;  // one line
  TStatusTag StatusTag = TStatusTag::Information;
};
using TMwLogMessagesCollection = std::vector<TMwLogMessageItem>;

enum class TBuildStatsType { bsTimeOfDay, bsDayOfWeek, bsByDay, bsByWeek, bsByMonth };

// How many builds of one hour, day, week or month went well and how many failed.
struct TStatsObj {
  std::string Item;
  int Success = 0, Fail = 0;
};
using TStatsList = std::vector<TStatsObj>;

}  // namespace Brantex
