#pragma once
#include <optional>

#include "Core/Logging/HistoryItem.h"
#include "Platform/Database.h"

namespace Brantex {

// Answers what an archive tells about its builds, see TMwLogArchive for each operation. Made for one answer or a few; it keeps nothing.
class TMwLogHistory {
 public:
  explicit TMwLogHistory(TDatabase& database) : FDatabase(database) {}

  int GetBuildCount();
  std::vector<std::string> GetBuildIDs(bool getDeletedBuilds, bool byDateDesc);
  TMwBuildHistoryItem GetBuild(const std::string& buildID);  // raises when there is none
  std::optional<TMwBuildHistoryItem> GetLatestBuild();
  int GetActionCountOfLastGoodBuild();
  void GetBuildSuccessRatio(int& goodBuilds, int& badBuilds, TDateTime fromDate, TDateTime toDate);
  TStatsList GetBuildHistoryStats(TBuildStatsType statsType, bool showSuccess, bool showFail, TDateTime fromDate, TDateTime toDate);

  TMwLogItemCollection GetLogItems(const std::string& buildID, int64_t parentLogID, bool includeHidden);
  std::optional<TMwLogItem> GetLogItem(int64_t logID);
  TMwLogMessagesCollection GetMessagesForLogItem(int64_t logID);
  TMwLogItemCollection GetLogsForAction(const std::string& buildID, const std::string& actionID);
  TMwLogItemCollection GetActionsInError(const std::string& buildID, int limit);
  TMwLogItemCollection GetIgnoredActionsInError(const std::string& buildID);
  TMwLogItemCollection FindActionsWithDescription(const std::string& buildID, const std::string& searchText);

 private:
  template <class... A>
  TMwLogItemCollection SelectItems(const std::string& condition, const A&... values);
  TDatabase& FDatabase;
};

}  // namespace Brantex
