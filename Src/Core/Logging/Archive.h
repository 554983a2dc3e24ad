#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Core/Logging/Export.h"
#include "Core/Logging/HistoryItem.h"
#include "Core/Messaging/Channel.h"
#include "Platform/Database.h"

namespace Brantex {

// The log of a project's builds in one file. Any thread may call it; one call runs at a time. On a closed archive every operation does
// nothing and answers empty. A failure raises.
class IMwLogArchive {
 public:
  virtual ~IMwLogArchive() = default;

  // Makes the file when there is none. A damaged file is renamed (build.log5 to build.1.log5), reported and replaced by a new one; any
  // other failure, such as another program that has the archive open, is reported and raised.
  virtual bool Open(const std::string& fileName, bool readOnly, const TDBProgressCallback& progress = {}) = 0;
  virtual void Close() = 0;
  virtual bool GetIsOpen() = 0;
  virtual std::string GetFileName() = 0;      // as the file is named on disk, see SanitiseLogFileName
  virtual std::string GetErrorMessage() = 0;  // why the last Open failed
  // Copies the archive and goes on with the copy. Under its own name it is only closed; open it again.
  virtual bool SaveAs(const std::string& fileName, bool overwriteExisting) = 0;
  virtual void PackLogfile(const TDBProgressCallback& progress = {}) = 0;
  // What Open does about a failure, for one that came later.
  virtual bool RecoverFromBrokenLogFile(const EDatabaseError& error) = 0;

  // How many builds keep their log; older ones keep only their history entry.
  virtual int GetMaxEntries() = 0;
  virtual void SetMaxEntries(int value) = 0;
  virtual void Clear() = 0;  // deletes the log of every build
  virtual void DeleteBuildLog(const std::string& buildID) = 0;

  // Builds.
  virtual int GetLogCount() = 0;  // those whose log is still there
  virtual std::vector<std::string> GetBuildHistoryIDs(bool getDeletedBuilds, bool byDateDesc) = 0;
  virtual std::optional<TMwBuildHistoryItem> GetBuildHistoryItemByID(const std::string& buildID) = 0;  // raises when there is none
  virtual std::optional<TMwBuildHistoryItem> GetLatestBuildHistoryItem() = 0;
  virtual int GetActionCountOfLastGoodBuild() = 0;
  // Only builds that started within the dates count; a date of 0 is no limit.
  virtual void GetBuildSuccessRatio(int& goodBuilds, int& badBuilds, TDateTime fromDate, TDateTime toDate) = 0;
  virtual TStatsList GetBuildHistoryStats(TBuildStatsType statsType, bool showSuccess, bool showFail, TDateTime fromDate,
                                          TDateTime toDate) = 0;

  // What happened in one build. The children of a build's own LogID are its action lists.
  virtual TMwLogItemCollection GetLogItems(const std::string& buildID, int64_t parentLogID, bool includeHidden) = 0;
  virtual std::optional<TMwLogItem> GetLogEntry(const std::string& buildID, int64_t actionLogID) = 0;
  virtual TMwLogMessagesCollection GetMessagesForLogItem(const std::string& buildID, int64_t logID) = 0;
  virtual TMwLogItemCollection GetLogsForAction(const std::string& buildID, const std::string& actionID) = 0;
  virtual TMwLogItemCollection GetActionsInError(const std::string& buildID,
                                                 int limit) = 0;  // limit 0: all, 1: the last, else the first ones
  virtual TMwLogItemCollection GetLastErrorAction(const std::string& buildID) = 0;
  virtual TMwLogItemCollection GetIgnoredActionsInError(const std::string& buildID) = 0;
  // "action:text" searches the titles, "message:text" the logged lines, a plain text both.
  virtual TMwLogItemCollection FindActionsWithDescription(const std::string& buildID, const std::string& searchText) = 0;

  // As XML or text. An empty output file name is replaced by that of a new temporary file. An empty title stands for the build's own.
  virtual bool ExportBuildLog(TExportFormat format, const std::string& buildID, const std::string& logTitle,
                              const std::string& projectFileName, std::string& outputFileName, TMwLogExportOptions options) = 0;
  virtual bool ExportBuildLogTarget(TExportFormat format, const std::string& buildID, const std::string& logTitle,
                                    const std::string& projectFileName, const std::string& targetID, std::string& outputFileName,
                                    TMwLogExportOptions options) = 0;
  virtual bool ExportBuildLogAction(TExportFormat format, const std::string& buildID, const std::string& logTitle,
                                    const std::string& projectFileName, const std::string& actionID, bool recurse,
                                    std::string& outputFileName, TMwLogExportOptions options) = 0;

  // The running build, fed by the log receiver with each record of the run; those that no log keeps are passed over. After a failure the rest of
  // that build is not written; the next one is.
  virtual void Write(const IMessage& message) = 0;
  virtual void Receiver_TerminateBuildNOW() = 0;  // for a host that must end at once
  virtual void WaitForBuildFinish() = 0;
  virtual bool GetIsIncomplete() = 0;  // something of the latest build could not be written
};

std::shared_ptr<IMwLogArchive> NewLogArchive();  // closed

// Writes the messages of an instance's action channel into an archive.
class IMwLogReceiver {
 public:
  virtual ~IMwLogReceiver() = default;
  virtual void SetArchive(const std::shared_ptr<IMwLogArchive>& value) = 0;
  virtual std::shared_ptr<IMwLogArchive> GetArchive() = 0;
  virtual bool GetFinished() = 0;  // false from a build's start until its end is written
  // Waits until all that was logged so far is written; an export of the running build calls it first. False when no build is being written.
  virtual bool WaitForExportReady() = 0;
  virtual bool GetIsIncomplete() = 0;  // something of the last run could not be written
  virtual bool GetHasBuild() = 0;      // false when nothing of the last run was written: the archive's latest build is an earlier one
};

std::shared_ptr<IMwLogReceiver> NewLogReceiver(const PApplicationInstance& instance);
// `isDisabled` is asked at each build's start; true keeps that build out of the archive.
std::shared_ptr<IMwLogReceiver> NewLogReceiver(const std::shared_ptr<IMessageChannel>& channel, std::function<bool()> isDisabled);

}  // namespace Brantex
