/*
 * Writes builds into an SQLite file while they run: Log holds builds, action lists and actions as
 * a tree, MwMessages their lines, MwBuildHistory one entry per build. Receiver_StartBuild opens a
 * transaction and sets the current build and the next row numbers, on which the later Receiver_
 * calls rely; LeaveBuild commits and forgets the build. New actions and lines wait in FActions and
 * FLines to be inserted in batches, so code that needs them in the tables calls WriteWaitingRows
 * or WriteLines first. Events name an action by ID and instance, which GetLogIDofAction turns into
 * a LogID.
 */
#include "Core/Logging/ArchiveDB.h"

#include "Core/Logging/Utils.h"
#include "Platform/Guid.h"
#include "Platform/Threads.h"

namespace Brantex {
namespace {

constexpr TDateTime cTerminatedLogEnd{0};  // in the log; the history has cTerminatedEnd

// An id as the tables hold it.
class TID {
 public:
  // Upper case is what the tables hold. "{ab-1}" is copied and becomes "{AB-1}"; "{AB-1}" has no
  // lower case letter and is only viewed, without a copy. The text passed in must therefore
  // outlive this object.
  TID(std::string_view id) : FView(id) {
    if (std::none_of(id.begin(), id.end(), [](char c) { return c >= 'a' && c <= 'z'; })) return;
    FUpper = Text::Upper(id);
    FView = FUpper;
  }
  // FView may point into this object's own FUpper, so a member-wise copy would view the string of
  // the original.
  TID(const TID&) = delete;
  operator std::string_view() const { return FView; }

 private:
  std::string FUpper;
  std::string_view FView;
};

// A CR LF pair becomes one space and each quote another, so that a title of a"b, CR LF, c ends up
// as a b c. A lone line feed stays.
std::string SafeSQLString(const std::string& title) {
  std::string safe = Text::Replace(title, "\r\n", " ");
  for (char& c : safe) {
    if (c == '\'' || c == '"') c = ' ';
  }
  return safe;
}

template <class TMessage>
[[noreturn]] void RaiseNoParent(const TMessage& message, const std::string& details) {
  throw Exception("Unable to find parent id of action. ActionID: " + std::string(message.ActionID) + " Instance: " +
                  std::to_string(message.ActionInstance) + details + " PLEASE REPORT THIS ERROR WITH AS MUCH INFORMATION AS POSSIBLE");
}

}  // namespace

// Keeps one entry per action ID, that of the instance added last. At kMostRows different IDs the
// whole cache is emptied rather than single entries; this costs only time, as GetLogIDofAction
// then finds the rows in the table.
void TLogIdCache::Add(std::string_view actionID, int instance, int64_t logID) {
  auto found = FCache.find(actionID);
  // Clear leaves the iterator without a container element, hence the second assignment.
  if (found == FCache.end() && FCache.size() >= kMostRows) Clear(), found = FCache.end();
  if (found == FCache.end()) found = FCache.emplace(actionID, TEntry{}).first;
  found->second = {instance, logID};
}

// Answers -1 for an unknown ID and also for a known ID whose cached instance is another one.
// FLatest keeps the entry found last, so that a run of lines from the same action needs one
// comparison and no search.
int64_t TLogIdCache::TestCache(std::string_view actionID, int instance) const {
  if (!FLatest || FLatest->first != actionID) {
    const auto found = FCache.find(actionID);
    if (found == FCache.end()) return -1;
    FLatest = &*found;
  }
  return FLatest->second.Instance == instance ? FLatest->second.LogID : -1;
}

// ---- The file --------------------------------------------------------------------------------------------------------------------------

TMwLogArchiveDBImpl::TMwLogArchiveDBImpl(const std::string& fileName, bool readOnly, const TDBProgressCallback& progress)
    : FFileName(SanitiseLogFileName(fileName)), FReadOnly(readOnly) {
  CheckLogFileExtension(FFileName);
  Connect(readOnly, progress);
}

TMwLogArchiveDBImpl::~TMwLogArchiveDBImpl() {
  try {
    Commit();
  } catch (const EDatabaseError&) {  // the file keeps what was committed before
  }
}

// A read-only connection gets a transaction and none of the prepared statements below. The writing
// methods must thus not get past their FReadOnly test until Receiver_StartBuild has connected
// anew.
void TMwLogArchiveDBImpl::Connect(bool readOnly, const TDBProgressCallback& progress) {
  try {
    FDatabase = std::make_unique<TDatabase>(FFileName, readOnly ? TDatabase::ReadOnly : TDatabase::Exclusive);
    FConnectedReadOnly = readOnly;
    if (readOnly) return FDatabase->Execute("BEGIN");  // no run that begins gets between two reads
    FDatabase->Execute("PRAGMA cache_size = -16384");  // much more takes more time than it spares
    PrepareLogTables(*FDatabase, progress);
    // A failure needs no way back, which costs time: it ends the log of the build.
    auto insert = [&](const std::string& columns, const std::string& values, size_t rows) {
      // The first group of values is there already, so rows - 1 more are appended: 3 rows give
      // "(...), (...), (...)".
      std::string all = values;
      for (size_t i = 1; i < rows; ++i) all += ", " + values;
      return FDatabase->Prepare("INSERT OR FAIL INTO " + columns + " VALUES" + all);
    };
    const std::string actions =
        "Log(LogID, ParentID, BuildID, ActionID, OriginalActionID, Instance, LogType, StartTime, EndTime, Result, ItemName, ActionName, "
        "ActionType, Status, Hidden)";
    // LogType is fixed at 3 for an action; 1 is a build and 2 an action list. The 14 placeholders
    // must stay in the order in which WriteActions ties its values.
    const std::string action = "(?, ?, ?, ?, ?, ?, 3, ?, ?, ?, ?, ?, ?, ?, ?)", lines = "MwMessages(ParentID, Message, Tag)",
                      line = "(?, ?, ?)";
    FInsertAction = insert(actions, action, 1);
    FInsertActions = insert(actions, action, cAtOnce);
    FInsertLine = insert(lines, line, 1);
    FInsertLines = insert(lines, line, cLinesAtOnce);
    FFindRow = FDatabase->Prepare("SELECT LogID FROM Log WHERE BuildID = ? AND ActionID = ? AND Instance = ?");
    // The test of LogType keeps an update from touching a row of another kind. GetLogIDofAction
    // answers -1 for an unknown action, and as no row has that number the update then changes
    // nothing.
    FEndAction = FDatabase->Prepare("UPDATE Log SET EndTime = ?, Result = ?, Status = ? WHERE LogID = ? AND LogType = 3");
    FEndList = FDatabase->Prepare("UPDATE Log SET EndTime = ?, Result = ? WHERE LogID = ? AND LogType = 2");
    FSetTitle = FDatabase->Prepare("UPDATE Log SET ItemName = ? WHERE LogID = ? AND LogType = 3");
    FFailList = FDatabase->Prepare("UPDATE Log SET Result = 0 WHERE LogID = ? AND LogType = 2");
    FFlagChildErrors = FDatabase->Prepare("UPDATE Log SET HasChildErrors = 1 WHERE LogID IN (?, ?)");
    FSetTag = FDatabase->Prepare("UPDATE MwMessages SET Tag = ? WHERE MessageID = ?");
  } catch (const EDatabaseError& e) {
    if (e.Kind == EDatabaseError::Locked) throw EMwLogErrorException(e.Kind, cLogFileLocked);
    const bool isDamaged = e.Kind == EDatabaseError::Unfit;  // every archive has tables that fit the statements above
    throw EMwLogErrorException(isDamaged ? EDatabaseError::Damaged : e.Kind,
                               "Unable to open log file " + std::filesystem::path(FFileName).stem().string() + "\r\n" + e.Message());
  }
}

// Waiting rows go first, so that they are part of what is committed. No new transaction is begun
// here; a caller in the middle of a build has to do that itself.
void TMwLogArchiveDBImpl::Commit() {
  WriteWaitingRows();
  if (FDatabase->InTransaction()) FDatabase->Execute("COMMIT");
}

void TMwLogArchiveDBImpl::Receiver_CommitLog() {
  // Outside a build there is no transaction, and none may be begun here: an open one is what tells
  // DeleteBuildLog and PackLogfile that a build is running.
  if (FReadOnly || !FDatabase->InTransaction()) return;
  try {
    Commit();
    FDatabase->Execute("BEGIN");
  } catch (const EDatabaseError& e) {
    throw EMwLogErrorException(e.Kind, e.Message());
  }
}

void TMwLogArchiveDBImpl::PackLogfile(const TDBProgressCallback& progress) {
  if (FReadOnly) return;
  if (progress) progress("Packing Log File...", 0, false);
  // SQLite refuses VACUUM within a transaction. That of a running build is committed before and a
  // new one begun after, so the build goes on as before.
  bool building = FDatabase->InTransaction();
  Commit();
  FDatabase->Execute("VACUUM");
  if (building) FDatabase->Execute("BEGIN");
  if (progress) progress("", 100, true);
}

// ---- Builds ----------------------------------------------------------------------------------------------------------------------------

void TMwLogArchiveDBImpl::Receiver_StartBuild(const TCoreBuildStartMessage& message, int maxBuilds) {
  // Asked again for each build, as the file may have become writable or read-only since it was
  // opened.
  FReadOnly = IsLogFileReadOnly(FFileName);
  if (FReadOnly) return;
  // Ends the read transaction of a read-only connection, too. The reconnection and the VACUUM in
  // GiveRoomBack both have to come before the BEGIN below.
  Commit();
  if (FConnectedReadOnly) Connect(false, {});
  // The cache knows action IDs but not builds. Entries of the build before would send lines of
  // this one to the old rows.
  FLogIDCache.Clear();
  FMessageGroupStacks.clear();
  FCounters = {};
  GiveRoomBack();
  FDatabase->Execute("BEGIN");
  if (!message.IsRestart || !ContinueLatestBuild()) {
    try {
      // One less, to leave a place for the build about to start: with a maximum of 25, the 24
      // newest stay. A maximum of 0 gives -1, which CheckMaximumBuilds takes as 0.
      CheckMaximumBuilds(maxBuilds - 1);
    } catch (const EDatabaseError& e) {  // a disk may be too full for it, and yet have room for the new one
      if (e.Kind == EDatabaseError::Damaged) throw;
      if (FDatabase->InTransaction()) FDatabase->Execute("ROLLBACK");
      FDatabase->Execute("BEGIN");
    }
    StartNewBuild(message);
  }
  // From here on LogIDs are given out in memory, because a waiting action needs its number for its
  // children and lines before it is inserted. This must follow StartNewBuild, whose row is
  // numbered by the table: if that is 57, the first list or action gets 58.
  TStatement last = FDatabase->Prepare("SELECT max(LogID) FROM Log");
  FNextLogID = last.Open().Next() ? last.Int(0) + 1 : 1;
  last.Close();
  ReadNextMessageID();
  Receiver_CommitLog();  // a run that is killed at once was there all the same
}

void TMwLogArchiveDBImpl::StartNewBuild(const TCoreBuildStartMessage& message) {
  // Must come before the new ID is set, as it uses FCurrentBuildID and FCurrentBuildLogID for the
  // killed build.
  EndKilledBuild();
  FCurrentBuildID = NewGUIDString();
  FDatabase->Run("INSERT INTO Log(BuildID, LogType, StartTime, ItemName, Result) VALUES(?, 1, ?, ?, 1)", FCurrentBuildID,
                 message.MessageDateTime, message.ProjectFile);
  FCurrentBuildLogID = FDatabase->LastInsertID();
  // The entry says from the start that the log is incomplete. WriteHistoryEnd replaces that text,
  // so it remains only where no end was written.
  FDatabase->Run(
      "INSERT INTO MwBuildHistory(BuildID, LogID, StartTime, BuildTitle, BuildAutoStarted, Deleted, StartedBy, Result, LastError)"
      " VALUES(?, ?, ?, ?, ?, 0, ?, 1, ?)",
      FCurrentBuildID, FCurrentBuildLogID, message.MessageDateTime, message.ProjectFile, message.IsAutoStart, message.StartedBy,
      std::string(cLogIncomplete) + std::string(message.IsPart ? cOnlyPart : ""));
}

// Nobody else writes this file, so that the build before has come to its end: without one its process was killed.
void TMwLogArchiveDBImpl::EndKilledBuild() {
  // Looks only at the build with the highest LogID. When that one has no end, it becomes the
  // current build for WriteTermination, so the caller must set or drop the current build
  // afterwards, as StartNewBuild and DeleteBuildLog do.
  TStatement latest = FDatabase->Prepare(
      "SELECT BuildID, LogID FROM MwBuildHistory WHERE LogID = (SELECT max(LogID) FROM MwBuildHistory) AND EndTime IS NULL");
  if (!latest.Open().Next()) return;
  FCurrentBuildID = latest.Text(0);
  FCurrentBuildLogID = latest.Int(1);
  latest.Close();
  WriteTermination();
}

// For a restart: further rows go under the ID and the row of the newest build that still has its
// log. Its earlier actions aren't in the emptied cache and are found through the table. With no
// such build the caller starts a new one.
bool TMwLogArchiveDBImpl::ContinueLatestBuild() {
  TStatement latest = FDatabase->Prepare("SELECT BuildID, LogID FROM MwBuildHistory WHERE Deleted = 0 ORDER BY LogID DESC LIMIT 1");
  if (!latest.Open().Next()) return false;
  FCurrentBuildID = latest.Text(0);
  FCurrentBuildLogID = latest.Int(1);
  return true;
}

void TMwLogArchiveDBImpl::Receiver_EndBuild(const TCoreBuildEndMessage& message, int maxBuilds, bool isIncomplete) {
  if (FReadOnly) return;
  std::exception_ptr failure;
  try {
    // Has to precede GetLastActionErrorText, which reads the lines from the table and would miss
    // those still waiting.
    WriteWaitingRows();
  } catch (const EDatabaseError&) {
    failure = std::current_exception();  // the build has ended all the same
  }
  FDatabase->Run("UPDATE Log SET EndTime = ?, Result = ? WHERE LogID = ?", message.MessageDateTime, message.BuildResult,
                 FCurrentBuildLogID);
  std::string error = GetLastActionErrorText(message.ErrorActionID, message.ErrorActionInstance);
  // The reason is added only to a failed build, on a line of its own when the text of the failed
  // action comes before it.
  if (!message.BuildResult && !message.Failure.empty())
    error += (error.empty() ? "" : "\r\n") + (std::string(cFailedWith) + message.Failure);
  if (isIncomplete || failure) error += (error.empty() ? "" : "\r\n") + std::string(cLogIncomplete);
  WriteHistoryEnd({message.MessageDateTime, message.BuildResult, message.BuildStopped, message.ErrorActionID, error});
  // No log is to be kept, so the build that has just ended is up for deletion as well. Its history
  // entry is complete by now and survives that.
  if (maxBuilds <= 0) CheckMaximumBuilds(0);
  LeaveBuild();
  // Raised only now, when the end of the build is committed; the caller still learns that lines or
  // actions were lost.
  if (failure) std::rethrow_exception(failure);
}

void TMwLogArchiveDBImpl::Receiver_TerminateBuildNOW() {
  if (FReadOnly) return;
  // Rows still waiting aren't lost: the Commit in LeaveBuild writes them.
  WriteTermination();
  LeaveBuild();
}

void TMwLogArchiveDBImpl::WriteTermination() {
  FDatabase->Run("UPDATE Log SET EndTime = ?, Result = 0 WHERE LogID = ?", cTerminatedLogEnd, FCurrentBuildLogID);
  WriteHistoryEnd({cTerminatedEnd, false, true, {}, "BUILD TERMINATED"});
}

void TMwLogArchiveDBImpl::WriteHistoryEnd(const THistoryEnd& end) {
  // On the right of SET, LastError is still the old text. If that ended in cOnlyPart, the mark is
  // put behind the new text: "BUILD TERMINATED" becomes "BUILD TERMINATED" followed by cOnlyPart.
  // An empty ErrorActionID is stored as NULL.
  TStatement update = FDatabase->Prepare(
      "UPDATE MwBuildHistory SET EndTime = ?, Result = ?, BuildStopped = ?, ErrorActionID = nullif(?, ''),"
      " LastError = ? || CASE WHEN LastError LIKE '%' || ? THEN ? ELSE '' END,"
      " TotalActions = ?, SuccessfulActions = ?, SkippedActions = ?, ErrorActions = ?, IgnoredActions = ? WHERE BuildID = ?");
  update.Run(end.EndTime, end.Result, end.Stopped, TID(end.ErrorActionID), end.LastError, cOnlyPart, cOnlyPart, FCounters.Total,
             FCounters.Successful, FCounters.Skipped, FCounters.Error, FCounters.Ignored, FCurrentBuildID);
}

void TMwLogArchiveDBImpl::LeaveBuild() {
  // Must run before the ID is cleared, because WriteActions stores waiting rows under
  // FCurrentBuildID.
  Commit();
  FCurrentBuildID.clear();
  FCurrentBuildLogID = -1;
  FMessageGroupStacks.clear();
}

void TMwLogArchiveDBImpl::Receiver_SetLogTitle(const TCoreBuildSetLogTitleMessage& message) {
  if (FReadOnly) return;
  // The title is held twice, in the build's row and in its history entry; both change together.
  std::string title = SafeSQLString(message.LogTitle);
  FDatabase->Run("UPDATE Log SET ItemName = ? WHERE LogID = ?", title, FCurrentBuildLogID);
  FDatabase->Run("UPDATE MwBuildHistory SET BuildTitle = ? WHERE BuildID = ?", title, FCurrentBuildID);
}

// The newest lines of the action that ended the build, oldest first, below a line that names it.
std::string TMwLogArchiveDBImpl::GetLastActionErrorText(std::string_view actionID, int instance) {
  int64_t row = actionID.empty() ? -1 : GetLogIDofAction(actionID, instance);
  if (row < 0) return {};
  TStatement action = FDatabase->Prepare("SELECT ItemName, ActionName FROM Log WHERE LogID = ?");
  if (!action.Open(row).Next()) return {};
  std::vector<std::string> lines;
  TStatement messages = FDatabase->Prepare("SELECT Message FROM MwMessages WHERE ParentID = ? ORDER BY MessageID DESC LIMIT 20");
  for (messages.Open(row); messages.Next();) lines.push_back(messages.Text(0));
  // Goes in last because the list is turned round: m3, m2, m1 and this line become this line, m1,
  // m2, m3.
  lines.push_back("Action \"" + action.Text(0) + "\" [" + action.Text(1) + "] failed.");
  std::reverse(lines.begin(), lines.end());
  return Text::Join(lines, "\r\n");
}

// ---- Action lists and actions ----------------------------------------------------------------------------------------------------------

int64_t TMwLogArchiveDBImpl::GetLogIDofAction(std::string_view actionID, int instance) {
  // Tries the ID as it came, then in upper case, then the table, so the usual case costs no
  // conversion. The answer is -1 for an empty or unknown ID; some callers then raise, others fall
  // back to the build's row or update nothing.
  if (actionID.empty()) return -1;
  int64_t row = FLogIDCache.TestCache(actionID, instance);
  if (row >= 0) return row;
  TID id(actionID);
  row = FLogIDCache.TestCache(id, instance);
  // A negative instance names no single row, so the table isn't searched for it.
  if (row >= 0 || instance < 0) return row;
  // A waiting row can be missing from the cache, when a later instance took its entry or the cache
  // was emptied. The table shows it only once it is written.
  WriteWaitingRows();
  if (!FFindRow.Open(FCurrentBuildID, id, instance).Next()) return -1;
  row = FFindRow.Int(0);
  FFindRow.Close();
  FLogIDCache.Add(id, instance, row);
  return row;
}

void TMwLogArchiveDBImpl::Receiver_StartActionList(const TCoreActionListStartMessage& message) {
  if (FReadOnly) return;
  int64_t parent = GetLogIDofAction(message.ParentActionID, message.ParentActionInstance);
  TID id(message.TargetCurrentID), originalID(message.TargetID);
  // Lists are inserted at once and don't wait. The waiting actions have lower LogIDs and go in
  // before.
  WriteWaitingRows();
  FDatabase->Run(
      "INSERT INTO Log(LogID, BuildID, ActionID, OriginalActionID, ParentID, LogType, StartTime, ItemName, Instance, Result) "
      "VALUES(?, ?, ?, ?, ?, 2, ?, ?, ?, 1)",
      FNextLogID, FCurrentBuildID, id, originalID, parent >= 0 ? parent : FCurrentBuildLogID, message.MessageDateTime,
      message.ActionListName, message.ActionListInstance);
  FLogIDCache.Add(id, message.ActionListInstance, FNextLogID++);
}

void TMwLogArchiveDBImpl::Receiver_EndActionList(const TCoreActionListEndMessage& message) {
  if (FReadOnly) return;
  FEndList.Run(message.MessageDateTime, message.ActionListResult, GetLogIDofAction(message.TargetCurrentID, message.ActionListInstance));
}

// The parent action comes first, then the action list. The build's own row serves only when no
// parent action was named and the list is unknown; a named parent that can't be found along with
// its list is an error, as the action would appear in the wrong place.
int64_t TMwLogArchiveDBImpl::ParentOfAction(const TCoreActionStartMessage& m) {
  int64_t parent = GetLogIDofAction(m.ParentActionID, m.ParentActionInstance);
  if (parent < 0) parent = GetLogIDofAction(m.TargetCurrentID, m.TargetInstance);
  if (parent >= 0) return parent;
  if (m.ParentActionID.empty() && !m.TargetCurrentID.empty()) return FCurrentBuildLogID;
  throw Exception("Unable to find parent id of action. ActionID: " + std::string(m.ActionID) + " ActionListID: " +
                  std::string(m.TargetCurrentID) + " ParentActionID: " + std::string(m.ParentActionID) + " ActionName: " + m.ActionName +
                  " ActionType: " + std::string(m.ActionClassName) + " ActionStatus: " + std::to_string(int(m.ActionStatus)) +
                  " Instance: " + std::to_string(m.ActionInstance) + " Parent Instance: " + std::to_string(m.ParentActionInstance) +
                  " ActionList Instance: " + std::to_string(m.TargetInstance) + " Message: " + m.ActionLogTitle +
                  " DateTime: " + DateTimeToStr(m.MessageDateTime) + " PLEASE REPORT THIS ERROR WITH AS MUCH INFORMATION AS POSSIBLE");
}

void TMwLogArchiveDBImpl::Receiver_StartAction(const TCoreActionStartMessage& message) {
  if (FReadOnly) return;
  // Looked up before a slot is taken: the search may write the waiting rows, which moves the
  // slots, or it may raise.
  const int64_t parent = ParentOfAction(message);
  if (FWaitingActions == FActions.size()) WriteActions(cAtOnce);
  TActionRow& row = FActions[FWaitingActions++];
  row.LogID = FNextLogID++;
  row.Parent = parent;
  row.ActionID = TID(message.ActionID);
  row.OriginalActionID = TID(message.OriginalActionID);
  row.Title = message.ActionLogTitle;
  row.ActionName = message.ActionName;
  row.ActionType = message.ActionClassName;
  row.Instance = message.ActionInstance;
  row.StartTime = message.MessageDateTime;
  // Slots are used again, so every field has to be set. Without this the action would show the end
  // of an earlier one.
  row.EndTime.reset();
  row.Result = true;
  row.Hidden = message.ActionHidden;
  row.Status = message.ActionStatus;
  // Entered at once, so that the lines and the end of the action find its number without forcing
  // the batch out.
  FLogIDCache.Add(row.ActionID, row.Instance, row.LogID);
}

void TMwLogArchiveDBImpl::TCounters::Count(TMwActionStatus status) {
  // Statuses without a case below count here alone, so the other counters may add up to less than
  // Total.
  ++Total;
  switch (status) {
    case TMwActionStatus::bsSkipped:
    case TMwActionStatus::bsCompletedSkipped: ++Skipped; break;
    case TMwActionStatus::bsCompleted: ++Successful; break;
    case TMwActionStatus::bsError: ++Error; break;
    case TMwActionStatus::bsErrorIgnored: ++Ignored; break;
    default: break;
  }
}

void TMwLogArchiveDBImpl::Receiver_EndAction(const TCoreActionEndMessage& message) {
  if (FReadOnly) return;
  FCounters.Count(message.ActionStatus);
  int64_t row = GetLogIDofAction(message.ActionID, message.ActionInstance);
  // An action that ends while it still waits is completed in memory and inserted once, with no
  // update afterwards.
  if (TActionRow* waiting = FindWaitingAction(row)) {
    waiting->EndTime = message.MessageDateTime;
    waiting->Result = message.ActionResult;
    waiting->Status = message.ActionStatus;
  } else {
    FEndAction.Run(message.MessageDateTime, message.ActionResult, message.ActionStatus, row);
  }
  if (!message.ActionResult) FFailList.Run(GetLogIDofAction(message.TargetCurrentID, message.ActionListInstance));
  // Groups the action left open are dropped; their start lines keep the tag they have.
  if (!FMessageGroupStacks.empty()) FMessageGroupStacks.erase(row);
}

void TMwLogArchiveDBImpl::Receiver_ActionChildrenDone(const TCoreActionChildrenDoneMessage& message) {
  if (FReadOnly || !message.HasChildErrors) return;
  const int64_t action = GetLogIDofAction(message.ActionID, message.ActionInstance);
  const int64_t list = GetLogIDofAction(message.TargetCurrentID, message.ActionListInstance);
  // The flag is set in the table only and a waiting row has no field for it, so both rows must be
  // there before the update.
  WriteWaitingRows();
  FFlagChildErrors.Run(action, list);
}

void TMwLogArchiveDBImpl::Receiver_SetActionLogTitle(const TCoreActionSetLogTitleMessage& message) {
  if (FReadOnly) return;
  const std::string title = SafeSQLString(message.LogTitle);
  if (message.ActionInstance >= 0) {
    const int64_t row = GetLogIDofAction(message.ActionID, message.ActionInstance);
    if (TActionRow* waiting = FindWaitingAction(row)) waiting->Title = title;
    else FSetTitle.Run(title, row);
  } else {
    // A negative instance means all instances of the action in this build. Those still waiting
    // would escape the update if they weren't written first.
    WriteWaitingRows();
    FDatabase->Run("UPDATE Log SET ItemName = ? WHERE BuildID = ? AND ActionID = ? AND LogType = 3", title, FCurrentBuildID,
                   TID(message.ActionID));
  }
}

// ---- Rows that wait --------------------------------------------------------------------------------------------------------------------

TMwLogArchiveDBImpl::TActionRow* TMwLogArchiveDBImpl::FindWaitingAction(int64_t logID) {
  // Slots from FWaitingActions on hold rows already written and must not be found. The pointer
  // returned is good only until the next WriteActions, which moves the rows.
  const auto end = FActions.begin() + FWaitingActions;
  const auto found = std::find_if(FActions.begin(), end, [&](const TActionRow& row) { return row.LogID == logID; });
  return found == end ? nullptr : found;
}

void TMwLogArchiveDBImpl::WriteActions(size_t count) {
  if (count == 0) return;
  TFinally leave([&] {  // also when the database fails: nobody tries it once more
    // Brings the rows that stay to the front in their order: with a, b, c, d, e waiting and 3
    // written, d and e come first and FWaitingActions becomes 2.
    std::rotate(FActions.begin(), FActions.begin() + count, FActions.begin() + FWaitingActions);
    FWaitingActions -= count;
  });
  auto values = [this](const TActionRow& row) {
    return std::tie(row.LogID, row.Parent, FCurrentBuildID, row.ActionID, row.OriginalActionID, row.Instance, row.StartTime, row.EndTime,
                    row.Result, row.Title, row.ActionName, row.ActionType, row.Status, row.Hidden);
  };
  size_t written = 0;
  // Full batches first, then single rows: if cAtOnce were 8, 19 rows would take two batches and
  // three single inserts.
  for (; written + cAtOnce <= count; written += cAtOnce) {
    FInsertActions.RunFor(std::span<const TActionRow>(&FActions[written], cAtOnce), values);
  }
  for (; written < count; ++written) FInsertAction.RunFor(std::span<const TActionRow>(&FActions[written], 1), values);
}

// Returns the MessageID the line will have, which is counted here and not read back. It holds only
// while lines reach the table in the order they were added.
int64_t TMwLogArchiveDBImpl::AddLine(int64_t parent, std::string_view text, TStatusTag tag) {
  constexpr size_t kLongest = 4096;  // a longer one isn't worth a copy
  if (text.size() > kLongest) {
    // The shorter lines that wait were numbered earlier and must be inserted earlier.
    WriteLines();
    FInsertLine.Run(parent, text, tag);
    return FNextMessageID++;
  }
  TLineRow& row = FLines[FWaitingLines++];
  row.Parent = parent;
  row.Text = text;
  row.Tag = tag;
  const int64_t id = FNextMessageID++;
  if (FWaitingLines == FLines.size()) WriteLines();
  return id;
}

void TMwLogArchiveDBImpl::WriteLines() {
  // Set to 0 before the inserts, so that a failure drops these lines and the next ones start with
  // an empty buffer.
  const size_t count = std::exchange(FWaitingLines, 0);
  auto values = [](const TLineRow& row) { return std::tie(row.Parent, row.Text, row.Tag); };
  try {
    if (count == cLinesAtOnce) return FInsertLines.RunFor(std::span<const TLineRow>(FLines), values);
    for (size_t i = 0; i < count; ++i) FInsertLine.RunFor(std::span<const TLineRow>(&FLines[i], 1), values);
  } catch (const EDatabaseError&) {  // a full disk may have room again for the next lines
    // Part of the lines may have got in, so the count in memory no longer fits the table.
    ReadNextMessageID();
    throw;
  }
}

// The table numbers its rows itself, which is quicker than to do it here: each comes behind the last one that isn't deleted.
void TMwLogArchiveDBImpl::ReadNextMessageID() {
  // No line may be waiting at this point, or its number would be given out a second time.
  TStatement last = FDatabase->Prepare("SELECT max(MessageID) FROM MwMessages");
  const int64_t next = last.Open().Next() ? last.Int(0) + 1 : 1;
  // With its stack gone, Receiver_EndMessageGroup finds no start line to correct, instead of
  // changing the tag of some other line that now has the number.
  if (std::exchange(FNextMessageID, next) != next) FMessageGroupStacks.clear();  // they are gone, too
}

void TMwLogArchiveDBImpl::WriteWaitingRows() {
  // Actions go before the lines that name them as parent. If this raises, the lines keep waiting.
  WriteActions(FWaitingActions);
  WriteLines();
}

// ---- Logged lines ----------------------------------------------------------------------------------------------------------------------

void TMwLogArchiveDBImpl::Receiver_LogMessage(const TCoreActionStatusMessage& message) {
  if (FReadOnly) return;
  int64_t row = GetLogIDofAction(message.ActionID, message.ActionInstance);
  if (row < 0) RaiseNoParent(message, " Message: " + message.MessageText + " DateTime: " + DateTimeToStr(message.MessageDateTime));
  AddLine(row, message.MessageText, message.Status);
}

void TMwLogArchiveDBImpl::Receiver_LogTargetMessage(const TCoreTargetStatusMessage& message) {
  if (FReadOnly) return;
  // Unlike a line of an action, one whose target isn't known is no error; it goes to the build
  // itself.
  int64_t parent = GetLogIDofAction(message.ParentTargetID, message.ParentTargetInstance);
  AddLine(parent >= 0 ? parent : FCurrentBuildLogID, message.MessageText, message.Status);
}

void TMwLogArchiveDBImpl::Receiver_StartMessageGroup(const TCoreActionStartMessageGroupMessage& message) {
  if (FReadOnly) return;
  int64_t row = GetLogIDofAction(message.ActionID, message.ActionInstance);
  if (row < 0) RaiseNoParent(message, " Group: " + message.MessageGroupName);
  // The group is an ordinary line with a marked text: type 2 and name Tests give cStartGroup
  // followed by "2@Tests".
  const std::string title = std::string(cStartGroup) + std::to_string(int(message.MessageGroupType)) + "@" + message.MessageGroupName;
  const int64_t first = AddLine(row, title, message.Status);
  FMessageGroupStacks[row].push_back({first, message.Status});
}

void TMwLogArchiveDBImpl::Receiver_EndMessageGroup(const TCoreActionEndMessageGroupMessage& message) {
  if (FReadOnly) return;
  int64_t row = GetLogIDofAction(message.ActionID, message.ActionInstance);
  if (row < 0) RaiseNoParent(message, "");
  AddLine(row, cEndGroup, message.Status);
  auto open = FMessageGroupStacks.find(row);
  if (open != FMessageGroupStacks.end() && !open->second.empty()) {
    // Groups of an action may be nested, so an end belongs to the one opened last.
    const TOpenGroup group = open->second.back();
    open->second.pop_back();
    if (group.Tag == message.Status) return;
    // The start line takes the status with which the group ended. It may still wait, and the
    // update reaches only the table.
    WriteLines();
    FSetTag.Run(message.Status, group.MessageID);
  }
}

// ---- Old builds ------------------------------------------------------------------------------------------------------------------------

void TMwLogArchiveDBImpl::CheckMaximumBuilds(int maxBuilds) {
  std::vector<std::string> old;
  // By LogID, not by StartTime: a clock that was put back must not make the newest build the oldest.
  TStatement builds =
      FDatabase->Prepare("SELECT BuildID FROM MwBuildHistory WHERE LogID > 0 AND Deleted = 0 ORDER BY LogID DESC LIMIT -1 OFFSET ?");
  // Skips the newest ones: of 5 builds with a maximum of 3, the two oldest are collected. In
  // SQLite LIMIT -1 means no limit.
  for (builds.Open(std::max(maxBuilds, 0)); builds.Next();) old.push_back(builds.Text(0));
  // Thousands, after somebody has lowered the number: the next builds go on with them.
  const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(1);
  // Goes from the end of the list, so the oldest build is deleted first. At least two go if there
  // are as many, whatever the time, so that a backlog shrinks although each build adds one.
  for (size_t done = 0; done < old.size() && (done < 2 || std::chrono::steady_clock::now() < limit); ++done) {
    DeleteBuildLog(old[old.size() - 1 - done]);
  }
}

// The file keeps the room of deleted builds for new ones. When little else is left in a large one it is made anew, which copies what is left.
void TMwLogArchiveDBImpl::GiveRoomBack() {
  constexpr int64_t kLarge = 8192;  // pages, 64 MB
  TStatement pages = FDatabase->Prepare("SELECT freelist_count, page_count - freelist_count FROM pragma_freelist_count, pragma_page_count");
  // 40000 free and 5000 used pages meet all three tests. With 9000 used the file stays as it is,
  // since the copy would no longer be small.
  const bool isNearlyEmpty = pages.Open().Next() && pages.Int(0) > kLarge && pages.Int(0) > 4 * pages.Int(1) && pages.Int(1) < kLarge;
  pages.Close();
  if (!isNearlyEmpty) return;
  try {
    FDatabase->Execute("VACUUM");
  } catch (const EDatabaseError& e) {  // the disk may have no room for the copy
    if (e.Kind == EDatabaseError::Damaged) throw;
  }
}

void TMwLogArchiveDBImpl::DeleteBuildLog(const std::string& buildID) {
  if (FReadOnly) return;
  // The deletion joins the open transaction and is committed or rolled back with it.
  if (FDatabase->InTransaction()) return DeleteRowsOfBuild(buildID);  // of the running build
  FDatabase->Execute("BEGIN");
  try {
    EndKilledBuild();  // without its row in the log nobody could tell any more that it was one
    DeleteRowsOfBuild(buildID);
    // Commits, and drops the killed build that EndKilledBuild may have made the current one.
    LeaveBuild();
  } catch (const EDatabaseError&) {  // a full disk: all or nothing
    if (FDatabase->InTransaction()) FDatabase->Execute("ROLLBACK");
    throw;
  }
}

void TMwLogArchiveDBImpl::DeleteRowsOfBuild(const std::string& buildID) {
  WriteWaitingRows();
  TID id(buildID);
  TStatement range = FDatabase->Prepare("SELECT min(LogID), max(LogID) FROM Log WHERE BuildID = ?");
  // With no rows for the build, min and max are NULL and there is nothing to delete; the history
  // entry is still marked.
  if (range.Open(id).Next() && !range.IsNull(0)) {
    int64_t first = range.Int(0), last = range.Int(1);
    range.Close();
    // Lines carry no BuildID and are found by the LogIDs of their parents, say 101 to 180. This
    // works because one build at a time is written, with rising numbers, so that no other build
    // has rows in between.
    FDatabase->Run("DELETE FROM MwMessages WHERE ParentID BETWEEN ? AND ?", first, last);
    FDatabase->Run("DELETE FROM Log WHERE LogID BETWEEN ? AND ? AND BuildID = ?", first, last, id);
  }
  // The entry stays in the history. Deleted = 1 keeps it out of CheckMaximumBuilds and
  // ContinueLatestBuild.
  FDatabase->Run("UPDATE MwBuildHistory SET Deleted = 1, LogID = 0 WHERE BuildID = ?", id);
  ReadNextMessageID();
}

void TMwLogArchiveDBImpl::DeleteAllData() {
  if (FReadOnly) return;
  // Rows left waiting would otherwise be inserted after the deletion and reappear.
  WriteWaitingRows();
  FDatabase->Execute("DELETE FROM Log; DELETE FROM MwMessages; UPDATE MwBuildHistory SET Deleted = 1, LogID = 0");
  ReadNextMessageID();
}

}  // namespace Brantex
