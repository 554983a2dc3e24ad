#include "Core/BuiltInActions/Lists/TakenItems.h"

#include "Core/Actions/BaseIterator.h"
#include "Core/Actions/Stepping.h"
#include "Core/Actions/Tries.h"

namespace Brantex {
namespace {

struct TTakenItem {
  std::string Taker;  // in a list that is called anew it is another object
  const IStepper* Branch;
  TTries Tries;
  TVariableValue Value;
  int AddedBefore;
  std::weak_ptr<TMwAction> Loop;  // around the taker, or itself
  int Pass;

  // What fails behind a pass of the loop doesn't undo it.
  bool IsDone() const {
    const PAction loop = Loop.lock();
    return loop && loop->GetDoneCount() != Pass;
  }
};

using TTakenItems = std::vector<TTakenItem>;  // the last one of each taker

TTakenItems& TakenFrom(TMwListObject& list) {
  if (!list.Taken.has_value()) list.Taken = TTakenItems();
  return *std::any_cast<TTakenItems>(&list.Taken);
}

}  // namespace

TVariableValue TakeItem(TMwAction& action, TMwListObject& list) {
  const TVariableValue value = list.Pop();
  const TTries tries(action);
  const std::string taker = action.GetOriginalActionID();
  const IStepper* const branch = action.GetActionContext()->GetStepper().get();
  TTakenItems& taken = TakenFrom(list);
  std::erase_if(taken, [&](const TTakenItem& item) { return item.Taker == taker && (item.Branch == branch || item.IsDone()); });
  if (tries.IsOne()) return value;
  const PAction loop = InnermostLoop(action);
  taken.push_back({taker, branch, tries, value, list.GetAddedCount(), loop, loop ? loop->GetDoneCount() : 0});
  return value;
}

void PutBackForAnotherTry(const TMwAction& action, TMwListObject& list) {
  TTakenItems& taken = TakenFrom(list);
  if (taken.empty()) return;
  const TTries tries(action);
  for (size_t i = taken.size(); i-- > 0;) {
    const TTakenItem& item = taken[i];
    if (!tries.Repeat(item.Tries)) continue;
    const bool isBack = list.GetAddedCount() != item.AddedBefore && list.Contains(item.Value.Value.Text());  // by a Catch
    if (!item.IsDone() && !isBack) list.Insert(item.Value, 0);
    taken.erase(taken.begin() + std::ptrdiff_t(i));
  }
}

}  // namespace Brantex
