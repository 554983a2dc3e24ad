#include "Core/Project/TargetDependency.h"

namespace Brantex {

TTargetDependency::TTargetDependency(const std::string& targetID, const std::shared_ptr<TTargetParamValueList>& params,
                                     bool resetDependencyChain, bool enabled)
    : FTargetID(targetID), FResetDependencyChain(resetDependencyChain), FEnabled(enabled) {
  if (params) SetParams(params);
}

void TTargetDependency::SetParams(const std::shared_ptr<TTargetParamValueList>& value) {
  if (value != FParams) FParams->Apply(*value);
}

// clang-format off
const TClass& TTargetDependency::Class() {
  static const TClass& info = Describe<TTargetDependency, TSerializableObject>("TTargetDependency")
      .StoredAs("target.dependency")
      .Published<&TTargetDependency::GetTargetID, &TTargetDependency::SetTargetID>("TargetID")
          .Help("The name of the list that must run first, or its ID")
      .Published<&TTargetDependency::GetParams, &TTargetDependency::SetParams>("Params")
      .Published<&TTargetDependency::GetEnabled, &TTargetDependency::SetEnabled>("Enabled").Help("Whether it counts")
      .Published<&TTargetDependency::GetResetDependencyChain, &TTargetDependency::SetResetDependencyChain>("ResetDependencyChain")
          .Help("Whether it runs again though it ran earlier in this run");
  return info;
}
// clang-format on

void TTargetDependencies::GetChildren(const TSerializeChildProc& proc) {
  for (const auto& item : FItems) proc(item);
}

void TTargetDependencies::AddChildObject(const TSerializable& child) {
  if (auto dependency = Supports<TTargetDependency>(child)) FItems.push_back(dependency);
}

int TTargetDependencies::IndexOf(const std::string& targetID) const {
  auto it = std::find_if(FItems.begin(), FItems.end(), [&](const auto& item) { return Text::Same(item->GetTargetID(), targetID); });
  return it == FItems.end() ? -1 : int(it - FItems.begin());
}

std::shared_ptr<TTargetDependencies> TTargetDependencies::Clone() const {
  auto copy = New<TTargetDependencies>();
  for (const auto& item : FItems) copy->FItems.push_back(item->Clone());
  return copy;
}

const TClass& TTargetDependencies::Class() {
  static const TClass& info = Describe<TTargetDependencies, TSerializableObject>("TTargetDependencies").StoredAs("target.dependencies");
  return info;
}

}  // namespace Brantex
