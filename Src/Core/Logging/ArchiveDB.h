#pragma once
#include <array>
#include <optional>
#include <unordered_map>
#include <vector>

#include "Core/Logging/Archive.h"
#include "Core/Logging/Tables.h"
#include "Core/Messaging/Messages.h"
#include "Platform/Text.h"

namespace Brantex {

// An archive that can't be opened or written.
struct EMwLogErrorException : EDatabaseError {
  using EDatabaseError::EDatabaseError;
};

// The log rows of the latest instance of each action and action list of a build. What runs as a copy has other IDs each time, so it forgets: who
// misses a row here finds it in the file.
class TLogIdCache {
 public:
  void Add(std::string_view actionID, int instance, int64_t logID);
  int64_t TestCache(std::string_view actionID, int instance) const;  // -1 when it is not here
  void Clear() {
    FLatest = nullptr;
    FCache.clear();
  }

 private:
  struct TEntry {
    int Instance = 0;
    int64_t LogID = 0;
  };
  struct THash : std::hash<std::string_view> {
    using is_transparent = void;
  };
  static constexpr size_t kMostRows = 50'000;
  std::unordered_map<std::string, TEntry, THash, std::equal_to<>> FCache;
  mutable decltype(FCache)::const_pointer FLatest = nullptr;  // most messages are of the same action as the one before
};

// One open archive file: writes the running build and keeps the number of stored builds small. Its caller holds the lock of the archive.
// From a build's start to its end a transaction is open; Receiver_CommitLog writes what it holds and begins the next.
class TMwLogArchiveDBImpl {
 public:
  // Makes the file when there is none. Raises EMwLogErrorException.
  TMwLogArchiveDBImpl(const std::string& fileName, bool readOnly, const TDBProgressCallback& progress);
  ~TMwLogArchiveDBImpl();

  const std::string& GetFileName() const { return FFileName; }
  TDatabase& GetDatabase() { return *FDatabase; }
  void WriteWaitingRows();  // before anybody reads

  // With the archive read-only, these do nothing. A message about an action or list that was never started raises.
  // Old builds go now and not at the end: nobody waits for it, and a file that turns out to be damaged is replaced before the build is in it.
  void Receiver_StartBuild(const TCoreBuildStartMessage& message, int maxBuilds);
  void Receiver_EndBuild(const TCoreBuildEndMessage& message, int maxBuilds, bool isIncomplete);
  void Receiver_SetLogTitle(const TCoreBuildSetLogTitleMessage& message);
  void Receiver_StartActionList(const TCoreActionListStartMessage& message);
  void Receiver_EndActionList(const TCoreActionListEndMessage& message);
  void Receiver_LogTargetMessage(const TCoreTargetStatusMessage& message);
  void Receiver_StartAction(const TCoreActionStartMessage& message);
  void Receiver_EndAction(const TCoreActionEndMessage& message);
  void Receiver_ActionChildrenDone(const TCoreActionChildrenDoneMessage& message);
  void Receiver_LogMessage(const TCoreActionStatusMessage& message);
  void Receiver_StartMessageGroup(const TCoreActionStartMessageGroupMessage& message);
  void Receiver_EndMessageGroup(const TCoreActionEndMessageGroupMessage& message);
  void Receiver_SetActionLogTitle(const TCoreActionSetLogTitleMessage& message);
  void Receiver_CommitLog();
  void Receiver_TerminateBuildNOW();

  void DeleteBuildLog(const std::string& buildID);
  void DeleteAllData();
  void PackLogfile(const TDBProgressCallback& progress);

 private:
  struct TCounters {
    int Total = 0, Successful = 0, Skipped = 0, Error = 0, Ignored = 0;
    void Count(TMwActionStatus status);
  };
  struct THistoryEnd {
    TDateTime EndTime;
    bool Result, Stopped;
    TShortText ErrorActionID;
    std::string LastError;
  };

  // One statement for several rows takes half the time of one for each. So rows wait for each other, and mostly an action has ended when its row is
  // written. All is there before anybody looks for it, and with each commit.
  struct TActionRow {
    int64_t LogID = 0, Parent = 0;
    std::string ActionID, OriginalActionID, Title, ActionName, ActionType;
    int Instance = 0;
    TDateTime StartTime;
    std::optional<TDateTime> EndTime;
    bool Result = true, Hidden = false;
    TMwActionStatus Status = TMwActionStatus::bsReady;
  };
  struct TLineRow {
    int64_t Parent = 0;
    std::string Text;
    TStatusTag Tag = TStatusTag::Information;
  };
  TActionRow* FindWaitingAction(int64_t logID);
  void WriteActions(size_t count);                                         // the first of those that wait
  int64_t AddLine(int64_t parent, std::string_view text, TStatusTag tag);  // its MessageID
  void WriteLines();
  void ReadNextMessageID();

  void Connect(bool readOnly, const TDBProgressCallback& progress);
  void StartNewBuild(const TCoreBuildStartMessage& message);
  bool ContinueLatestBuild();
  void EndKilledBuild();
  void WriteTermination();
  void WriteHistoryEnd(const THistoryEnd& end);
  void LeaveBuild();
  void CheckMaximumBuilds(int maxBuilds);
  void GiveRoomBack();
  void DeleteRowsOfBuild(const std::string& buildID);
  void Commit();

  int64_t GetLogIDofAction(std::string_view actionID, int instance);  // -1 when there is none
  int64_t ParentOfAction(const TCoreActionStartMessage& message);
  std::string GetLastActionErrorText(std::string_view actionID, int instance);

  std::string FFileName;
  std::unique_ptr<TDatabase> FDatabase;
  // Prepared once; they must go before the database.
  TStatement FInsertAction, FInsertActions, FInsertLine, FInsertLines, FFindRow, FEndAction, FEndList, FSetTitle, FFailList,
      FFlagChildErrors, FSetTag;
  bool FReadOnly = false, FConnectedReadOnly = false;
  std::string FCurrentBuildID;
  int64_t FCurrentBuildLogID = -1, FNextLogID = -1, FNextMessageID = -1;
  static constexpr size_t cAtOnce = 8, cLinesAtOnce = 32;
  std::array<TActionRow, 2 * cAtOnce> FActions;  // by LogID; those behind the ones that wait only keep their memory
  std::array<TLineRow, cLinesAtOnce> FLines;
  size_t FWaitingActions = 0, FWaitingLines = 0;
  TCounters FCounters;
  TLogIdCache FLogIDCache;
  struct TOpenGroup {
    int64_t MessageID;  // of its first row
    TStatusTag Tag;
  };
  std::unordered_map<int64_t, std::vector<TOpenGroup>> FMessageGroupStacks;  // by log row
};

}  // namespace Brantex
