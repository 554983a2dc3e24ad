#pragma once
#include "Core/Logging/Archive.h"

namespace Brantex {

// The builds of a project, as its instance offers them to the history views of a host.
class TMwBuildHistoryCollection {
 public:
  std::shared_ptr<TMwLogArchive> GetLogArchive() const { return FLogArchive; }
  void SetLogArchive(const std::shared_ptr<TMwLogArchive>& value) { FLogArchive = value; }
  void DeleteBuildLog(const std::string& buildID) { FLogArchive->DeleteBuildLog(buildID); }
  int GetCount() { return FLogArchive->GetLogCount(); }
  std::optional<TMwBuildHistoryItem> GetBuildHistoryItemByID(const std::string& buildID) {
    return FLogArchive->GetBuildHistoryItemByID(buildID);
  }
  void ClearHistory() { FLogArchive->Clear(); }

 private:
  std::shared_ptr<TMwLogArchive> FLogArchive;
};

}  // namespace Brantex
