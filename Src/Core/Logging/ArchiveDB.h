#pragma once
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

// The log rows of the latest instance of each action and action list of a build.
class TLogIdCache {
 public:
  void Add(std::string_view actionID, int instance, int64_t logID);
  int64_t TestCache(std::string_view actionID, int instance) const;  // -1 when it is not here
  void Clear() { FCache.clear(); }

 private:
  struct TEntry {
    int Instance = 0;
    int64_t LogID = 0;
  };
  struct THash : std::hash<std::string_view> {
    using is_transparent = void;
  };
  std::unordered_map<std::string, TEntry, THash, std::equal_to<>> FCache;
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

  // With the archive read-only, these do nothing. A message about an action or list that was never started raises.
  void Receiver_StartBuild(const TCoreBuildStartMessage& message);
  void Receiver_EndBuild(const TCoreBuildEndMessage& message, int maxBuilds);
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
    std::string ErrorActionID, LastError;
  };

  void Connect(bool readOnly, const TDBProgressCallback& progress);
  void StartNewBuild(const TCoreBuildStartMessage& message);
  bool ContinueLatestBuild();
  void EndKilledBuild();
  void WriteTermination();
  void WriteHistoryEnd(const THistoryEnd& end);
  void LeaveBuild();
  void CheckMaximumBuilds(int maxBuilds);
  void DeleteRowsOfBuild(const std::string& buildID);
  void Commit();

  int64_t GetLogIDofAction(const std::string& actionID, int instance);  // -1 when there is none
  int64_t ParentOfAction(const TCoreActionStartMessage& message);
  std::string GetLastActionErrorText(const std::string& actionID, int instance);

  std::string FFileName;
  std::unique_ptr<TDatabase> FDatabase;
  // Prepared once; they must go before the database.
  TStatement FInsertAction, FInsertMessage, FFindRow, FEndAction, FEndList, FSetTitle, FFailList, FFlagChildErrors, FSetTag;
  bool FReadOnly = false, FConnectedReadOnly = false;
  std::string FCurrentBuildID;
  int64_t FCurrentBuildLogID = -1;
  TCounters FCounters;
  TLogIdCache FLogIDCache;
  std::unordered_map<int64_t, std::vector<int64_t>> FMessageGroupStacks;  // log row -> the start rows of its open groups
};

}  // namespace Brantex
