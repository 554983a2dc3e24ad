#include "Core/Logging/HistoryItem.h"

namespace Brantex {

TDateTime TMwBuildHistoryItem::GetRunTime() const {
  double end = EndTime.Value == 0 ? Now().Value : EndTime.Value;
  return {std::max(end - StartTime.Value, 0.0)};  // the end of a terminated build is a mark that lies before every start
}

}  // namespace Brantex
