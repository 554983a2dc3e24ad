#pragma once
#include <cstdint>
#include <utility>
#include <vector>

namespace Brantex {

class TMwAction;

// Which try this is of all that may be tried again: the action itself, the Try blocks around it, and the steps that have called its list.
class TTries {
 public:
  explicit TTries(const TMwAction& action);  // that runs just now
  bool IsOne() const { return FTries.empty(); }
  bool Repeat(const TTries& before) const;  // what was done then is to be done again now, and is no further pass or call

 private:
  std::vector<std::pair<uint64_t, int>> FTries;  // from the outermost in: when the first one began, and how many came since
};

}  // namespace Brantex
