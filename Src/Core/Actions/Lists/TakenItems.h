#pragma once
#include "Core/Actions/Tries.h"
#include "Core/ProjectObjects/ListObject.h"

namespace Brantex {

class IStepper;

// What was taken from a stack or queue by steps that may be tried again. When they are, what they had not done with is in it again.
class TTakenItems {
 public:
  static TTakenItems& Of(TMwListObject& list);
  void PutBack(const TMwAction& action, TMwListObject& list);  // for any look at the list: perhaps it is another try
  TVariableValue Take(TMwAction& action, TMwListObject& list);

 private:
  struct TItem {
    std::string Taker;  // in a list that is called anew it is another object
    const IStepper* Branch;
    TTries Tries;
    TVariableValue Value;
    int AddedBefore;
    std::weak_ptr<TMwAction> Loop;  // around the taker, or itself
    int Pass;
    bool IsDone() const;
  };
  std::vector<TItem> FItems;  // the last one of each taker
};

}  // namespace Brantex
