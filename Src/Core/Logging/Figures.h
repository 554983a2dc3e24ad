#pragma once
#include "Core/Logging/HistoryItem.h"

namespace Brantex {

// Counts the builds of each hour, day, week or month that went well, and those that failed.
class TBuildCounter {
 public:
  explicit TBuildCounter(TBuildStatsType type);
  void Count(TDateTime start, bool result);  // days must come by date
  TStatsList Entries;

 private:
  TStatsObj& EntryOf(TDateTime start);
  const TBuildStatsType FType;
};

// As people read them: of weeks and months the last year, which ends with the present one.
TStatsList CountForPeople(const std::vector<TMwBuildHistoryItem>& builds, TBuildStatsType type, TDateTime now);

}  // namespace Brantex
