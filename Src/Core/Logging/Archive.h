#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Core/Logging/Export.h"
#include "Core/Logging/History.h"
#include "Core/Messaging/Channel.h"
#include "Platform/FileHandle.h"
#include "Platform/Threads.h"

namespace Brantex {

class TMwLogArchiveDBImpl;
struct TCoreBuildEndMessage;
struct TCoreBuildStartMessage;
struct TLogExportRequest;

// The log of a project's builds in one file. Any thread may call it; one call runs at a time. On a closed archive every operation does
// nothing and answers empty. A failure raises.
class TMwLogArchive {
 public:
  TMwLogArchive();  // closed
  ~TMwLogArchive();

  // Makes the file when there is none. A damaged file is renamed (build.log5 to build.1.log5), reported and replaced by a new one; any
  // other failure, such as another program that has the archive open, is reported and raised.
  bool Open(const std::string& fileName, bool readOnly, const TDBProgressCallback& progress = {});
  void Close();
  bool GetIsOpen();
  std::string GetFileName();      // as the file is named on disk, see SanitiseLogFileName
  std::string GetErrorMessage();  // why the last Open failed
  // Copies the archive and goes on with the copy. Under its own name it is only closed; open it again.
  bool SaveAs(const std::string& newName, bool overwriteExisting);
  void PackLogfile(const TDBProgressCallback& progress = {});
  // What Open does about a failure, for one that came later.
  bool RecoverFromBrokenLogFile(const EDatabaseError& error);

  // How many builds keep their log; older ones keep only their history entry.
  int GetMaxEntries() { return FMaxEntries; }
  void SetMaxEntries(int value) { FMaxEntries = value; }
  void Clear();  // deletes the log of every build
  void DeleteBuildLog(const std::string& buildID);

  // Builds.
  int GetLogCount() { return Ask(&TMwLogHistory::GetBuildCount); }  // those whose log is still there
  std::vector<std::string> GetBuildHistoryIDs(bool getDeletedBuilds, bool byDateDesc) {
    return Ask(&TMwLogHistory::GetBuildIDs, getDeletedBuilds, byDateDesc);
  }
  std::optional<TMwBuildHistoryItem> GetBuildHistoryItemByID(const std::string& buildID) {  // raises when there is none
    return Ask(&TMwLogHistory::GetBuild, buildID);
  }
  std::optional<TMwBuildHistoryItem> GetLatestBuildHistoryItem() { return Ask(&TMwLogHistory::GetLatestBuild); }
  int GetActionCountOfLastGoodBuild() { return Ask(&TMwLogHistory::GetActionCountOfLastGoodBuild); }
  // Only builds that started within the dates count; a date of 0 is no limit.
  void GetBuildSuccessRatio(int& goodBuilds, int& badBuilds, TDateTime fromDate, TDateTime toDate) {
    Ask(&TMwLogHistory::GetBuildSuccessRatio, goodBuilds, badBuilds, fromDate, toDate);
  }
  TStatsList GetBuildHistoryStats(TBuildStatsType statsType, bool showSuccess, bool showFail, TDateTime fromDate, TDateTime toDate) {
    return Ask(&TMwLogHistory::GetBuildHistoryStats, statsType, showSuccess, showFail, fromDate, toDate);
  }

  // What happened in one build. The children of a build's own LogID are its action lists.
  TMwLogItemCollection GetLogItems(const std::string& buildID, int64_t parentLogID, bool includeHidden) {
    return Ask(&TMwLogHistory::GetLogItems, buildID, parentLogID, includeHidden);
  }
  std::optional<TMwLogItem> GetLogEntry(const std::string&, int64_t actionLogID) { return Ask(&TMwLogHistory::GetLogItem, actionLogID); }
  TMwLogMessagesCollection GetMessagesForLogItem(const std::string&, int64_t logID) {
    return Ask(&TMwLogHistory::GetMessagesForLogItem, logID);
  }
  TMwLogItemCollection GetLogsForAction(const std::string& buildID, const std::string& actionID) {
    return Ask(&TMwLogHistory::GetLogsForAction, buildID, actionID);
  }
  TMwLogItemCollection GetActionsInError(const std::string& buildID, int limit) {  // limit 0: all, 1: the last, else the first ones
    return Ask(&TMwLogHistory::GetActionsInError, buildID, limit);
  }
  TMwLogItemCollection GetLastErrorAction(const std::string& buildID) { return GetActionsInError(buildID, 1); }
  TMwLogItemCollection GetIgnoredActionsInError(const std::string& buildID) {
    return Ask(&TMwLogHistory::GetIgnoredActionsInError, buildID);
  }
  // "action:text" searches the titles, "message:text" the logged lines, a plain text both.
  TMwLogItemCollection FindActionsWithDescription(const std::string& buildID, const std::string& searchText) {
    return Ask(&TMwLogHistory::FindActionsWithDescription, buildID, searchText);
  }

  // As XML or text. An empty output file name is replaced by that of a new temporary file. An empty title stands for the build's own.
  bool ExportBuildLog(TExportFormat format, const std::string& buildID, const std::string& logTitle, const std::string& projectFileName,
                      std::string& outputFileName, TMwLogExportOptions options);
  bool ExportBuildLogTarget(TExportFormat format, const std::string& buildID, const std::string& logTitle,
                            const std::string& projectFileName, const std::string& targetID, std::string& outputFileName,
                            TMwLogExportOptions options);
  bool ExportBuildLogAction(TExportFormat format, const std::string& buildID, const std::string& logTitle,
                            const std::string& projectFileName, const std::string& actionID, bool recurse, std::string& outputFileName,
                            TMwLogExportOptions options);

  // The running build, fed by the log receiver with each record of the run; those that no log keeps are passed over. After a failure the rest of
  // that build is not written; the next one is.
  void Write(const IMessage& message);
  void Receiver_TerminateBuildNOW();  // for a host that must end at once
  void WaitForBuildFinish();
  bool GetIsIncomplete();  // something of the latest build could not be written

 private:
  using TLock = std::unique_lock<std::recursive_mutex>;  // a progress callback may ask the archive

  template <class F, class... A>
  auto Ask(F question, A&&... about) -> decltype((std::declval<TMwLogHistory>().*question)(about...)) {
    TLock lock(FLock);
    TDatabase* database = DatabaseToRead();
    if (!database) return decltype((std::declval<TMwLogHistory>().*question)(about...))();
    return (TMwLogHistory(*database).*question)(about...);
  }
  TDatabase* DatabaseToRead();  // with all that was logged so far; none in a closed archive
  template <class F>
  void With(F work);
  template <class... T>
  void WriteByKind(const IMessage& message, void (TMwLogArchiveDBImpl::*... operations)(const T&));
  template <class... P, class... A>
  void WriteBy(void (TMwLogArchiveDBImpl::*operation)(P...), const A&... message);

  void InnerOpen(const std::string& fileName, bool readOnly, const TDBProgressCallback& progress);
  void Reopen(const std::string& fileName);
  bool ReplaceDamagedFile(std::vector<std::string>& report);
  bool Export(const TLogExportRequest& request, std::string& outputFileName);
  void StartBuild(const TCoreBuildStartMessage& message);
  void EndBuild(const TCoreBuildEndMessage& message);
  void KeepWhatWasDeleted();
  bool RemoveOlderState(const std::string& name);
  void CommitInTime(const std::stop_token& stop);

  std::recursive_mutex FLock;
  std::unique_ptr<TMwLogArchiveDBImpl> FLogArchiveDBImpl;
  std::string FFileName, FErrorMessage;
  TFileHandle FFile;  // as the running build found it; none for a temporary one
  std::atomic<int> FMaxEntries = 25;
  std::atomic<bool> FBuildRunning = false;
  int FDBErrorCount = 0;
  std::condition_variable_any FBuildChanged;
  std::jthread FCommitter;  // last: it ends before what it uses
};

}  // namespace Brantex
