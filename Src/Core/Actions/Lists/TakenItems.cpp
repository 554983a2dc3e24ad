#include "Core/Actions/Lists/TakenItems.h"

#include "Core/Actions/FlowControl/BaseIterator.h"
#include "Core/Actions/Stepping.h"

namespace Brantex {

TTakenItems& TTakenItems::Of(TMwListObject& list) {
  if (!list.Taken.has_value()) list.Taken = TTakenItems();
  return *std::any_cast<TTakenItems>(&list.Taken);
}

// What fails behind a pass of the loop doesn't undo it.
bool TTakenItems::TItem::IsDone() const {
  const PAction loop = Loop.lock();
  return loop && loop->GetDoneCount() != Pass;
}

void TTakenItems::PutBack(const TMwAction& action, TMwListObject& list) {
  if (FItems.empty()) return;
  const TTries tries(action);
  for (size_t i = FItems.size(); i-- > 0;) {
    const TItem& item = FItems[i];
    if (!tries.Repeat(item.Tries)) continue;
    const bool isBack = list.GetAddedCount() != item.AddedBefore && list.Contains(item.Value.Value.Text());  // by a Catch
    if (!item.IsDone() && !isBack) list.Insert(item.Value, 0);
    FItems.erase(FItems.begin() + std::ptrdiff_t(i));
  }
}

TVariableValue TTakenItems::Take(TMwAction& action, TMwListObject& list) {
  const TVariableValue value = list.Pop();
  const TTries tries(action);
  const std::string taker = action.GetOriginalActionID();
  const IStepper* const branch = action.GetActionContext()->GetStepper().get();
  std::erase_if(FItems, [&](const TItem& item) { return item.Taker == taker && (item.Branch == branch || item.IsDone()); });
  if (tries.IsOne()) return value;
  const PAction loop = InnermostLoop(action);
  FItems.push_back({taker, branch, tries, value, list.GetAddedCount(), loop, loop ? loop->GetDoneCount() : 0});
  return value;
}

}  // namespace Brantex
