#include "Core/Logging/HistoryItem.h"

namespace Brantex {

TDateTime TMwBuildHistoryItem::GetRunTime() const {
  return TimeBetween(StartTime,
                     EndTime.Value == 0 ? Now() : EndTime);  // the end of a terminated build is a mark that lies before every start
}

}  // namespace Brantex
