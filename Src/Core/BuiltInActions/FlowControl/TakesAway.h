#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// An action whose settings say whether it deletes or moves files. Of all others their class says it (Deletes in its table).
class ITakesAway {
 public:
  virtual ~ITakesAway() = default;
  virtual bool TakesAway() const = 0;
};

bool TakesAway(const TMwAction& action);
std::vector<PAction> StepsBelow(const TMwAction& action);  // that are enabled, also in the lists that it calls
bool TakesAwayBelow(const TMwAction& action);              // whether one of them deletes or moves files

}  // namespace Brantex
