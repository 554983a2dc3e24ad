#pragma once
#include "Core/Interfaces.h"
#include "Core/Variables/TargetParamValues.h"

namespace Brantex {

class TTargetDependency : public TSerializableObject, public ITargetDependency {
 public:
  CORVANE_CLASS(TTargetDependency)
  TTargetDependency() = default;
  TTargetDependency(const std::string& targetID, const std::shared_ptr<TTargetParamValueList>& params, bool resetDependencyChain,
                    bool enabled);
  void GetChildren(const TSerializeChildProc& proc) override { FParams->GetChildren(proc); }
  void AddChildObject(const TSerializable& child) override { FParams->AddChildObject(child); }

  bool GetEnabled() const override { return FEnabled; }
  void SetEnabled(bool value) override { FEnabled = value; }
  bool GetResetDependencyChain() const override { return FResetDependencyChain; }
  void SetResetDependencyChain(bool value) override { FResetDependencyChain = value; }
  std::string GetTargetID() const override { return FTargetID; }
  void SetTargetID(const std::string& value) override { FTargetID = value; }
  std::shared_ptr<TTargetParamValueList> GetParams() const override { return FParams; }
  void SetParams(const std::shared_ptr<TTargetParamValueList>& value) override;  // takes over the items; they are shared
  std::shared_ptr<ITargetDependency> Clone() const override {
    return New<TTargetDependency>(FTargetID, FParams, FResetDependencyChain, FEnabled);
  }

 private:
  std::string FTargetID;
  std::shared_ptr<TTargetParamValueList> FParams = New<TTargetParamValueList>();
  bool FResetDependencyChain = false, FEnabled = true;
};

// The lists that must run before an action list, in the user's order.
class TTargetDependencies : public TSerializableObject, public ITargetDependencies {
 public:
  CORVANE_CLASS(TTargetDependencies)
  void GetChildren(const TSerializeChildProc& proc) override;
  void AddChildObject(const TSerializable& child) override;

  int GetCount() const override { return int(FItems.size()); }
  const std::vector<std::shared_ptr<ITargetDependency>>& GetItems() const override { return FItems; }
  std::shared_ptr<ITargetDependency> GetItem(int index) const override { return FItems.at(size_t(index)); }
  void SetItem(int index, const std::shared_ptr<ITargetDependency>& value) override { FItems.at(size_t(index)) = value; }
  void Assign(const std::shared_ptr<ITargetDependencies>& source) override { FItems = std::vector(source->GetItems()); }
  int IndexOf(const std::string& targetID) const override;
  void Clear() override { FItems.clear(); }
  void Delete(const std::shared_ptr<ITargetDependency>& value) override { std::erase(FItems, value); }
  void Add(const std::string& targetID, const std::shared_ptr<TTargetParamValueList>& params, bool resetDependencyChain,
           bool enabled) override {
    FItems.push_back(New<TTargetDependency>(targetID, params, resetDependencyChain, enabled));
  }
  std::shared_ptr<ITargetDependencies> Clone() const override;

 private:
  std::vector<std::shared_ptr<ITargetDependency>> FItems;
};

}  // namespace Brantex
