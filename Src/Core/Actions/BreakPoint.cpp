#include "Core/Actions/BreakPoint.h"

#include "Core/Actions/Base.h"

namespace Brantex {

std::shared_ptr<TActionBreakPoint> TActionBreakPoint::Clone() const {
  auto copy = std::make_shared<TActionBreakPoint>();
  copy->Enabled = Enabled;
  copy->PassCount = PassCount;
  copy->FHitCount = FHitCount;
  copy->SetCondition(GetCondition());
  copy->SetConditionLang(GetConditionLang());
  return copy;
}

std::shared_ptr<TActionBreakPoint> TActionBreakPointList::GetByAction(const TMwAction& action) const {
  for (const auto& item : FItems) {
    if (item->ActionID == action.GetObjectID()) return item;
  }
  return nullptr;
}

int TActionBreakPointList::IndexOf(const std::shared_ptr<TActionBreakPoint>& value) const {
  auto it = std::find(FItems.begin(), FItems.end(), value);
  return it == FItems.end() ? -1 : int(it - FItems.begin());
}

}  // namespace Brantex
