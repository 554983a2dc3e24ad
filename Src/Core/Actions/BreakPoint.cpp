#include "Core/Actions/BreakPoint.h"

#include "Core/Actions/ActionScripts.h"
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

bool TActionBreakPoint::IsLike(const TActionBreakPoint& other) const {
  return Enabled == other.Enabled && PassCount == other.PassCount && GetCondition() == other.GetCondition() &&
         GetConditionLang() == other.GetConditionLang();
}

bool TActionBreakPoint::Evaluate(TMwAction& action, const std::stop_token& stop) {
  ++FHitCount;
  Error.clear();
  bool result = true;
  if (!GetCondition().empty()) {
    auto scripts = ActionScripts();
    if (!scripts) throw EScriptEngineNotAvailable("No script engine registered for language : " + GetConditionLang());
    result = scripts->Evaluate(action, *FScript, stop);
  }
  return PassCount == 0 ? result : FHitCount >= PassCount;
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
