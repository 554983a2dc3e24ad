#pragma once
#include "Core/Interfaces.h"
#include "Core/Variables/TargetParamValues.h"

namespace Brantex {

// An action list that must run before another, with values for its parameters.
class TTargetDependency : public TSerializableObject {
 public:
  CORVANE_CLASS(TTargetDependency)
  TTargetDependency() = default;
  TTargetDependency(const std::string& targetID, const std::shared_ptr<TTargetParamValueList>& params, bool resetDependencyChain,
                    bool enabled);
  void GetChildren(const TSerializeChildProc& proc) override { FParams->GetChildren(proc); }
  void AddChildObject(const TSerializable& child) override { FParams->AddChildObject(child); }

  bool GetEnabled() const { return FEnabled; }
  void SetEnabled(bool value) { FEnabled = value; }
  bool GetResetDependencyChain() const { return FResetDependencyChain; }
  void SetResetDependencyChain(bool value) { FResetDependencyChain = value; }
  std::string GetTargetID() const { return FTargetID; }
  void SetTargetID(const std::string& value) { FTargetID = value; }
  std::shared_ptr<TTargetParamValueList> GetParams() const { return FParams; }
  void SetParams(const std::shared_ptr<TTargetParamValueList>& value);  // takes over the items; they are shared
  std::shared_ptr<TTargetDependency> Clone() const { return New<TTargetDependency>(FTargetID, FParams, FResetDependencyChain, FEnabled); }

 private:
  std::string FTargetID;
  std::shared_ptr<TTargetParamValueList> FParams = New<TTargetParamValueList>();
  bool FResetDependencyChain = false, FEnabled = true;
};

// The lists that must run before an action list, in the user's order.
class TTargetDependencies : public TSerializableObject {
 public:
  CORVANE_CLASS(TTargetDependencies)
  void GetChildren(const TSerializeChildProc& proc) override;
  void AddChildObject(const TSerializable& child) override;

  int GetCount() const { return int(FItems.size()); }
  const std::vector<std::shared_ptr<TTargetDependency>>& GetItems() const { return FItems; }
  std::shared_ptr<TTargetDependency> GetItem(int index) const { return FItems.at(size_t(index)); }
  void SetItem(int index, const std::shared_ptr<TTargetDependency>& value) { FItems.at(size_t(index)) = value; }
  void Assign(const std::shared_ptr<TTargetDependencies>& source) { FItems = std::vector(source->GetItems()); }
  int IndexOf(const std::string& targetID) const;
  void Clear() { FItems.clear(); }
  void Delete(const std::shared_ptr<TTargetDependency>& value) { std::erase(FItems, value); }
  void Add(const std::string& targetID, const std::shared_ptr<TTargetParamValueList>& params, bool resetDependencyChain, bool enabled) {
    FItems.push_back(New<TTargetDependency>(targetID, params, resetDependencyChain, enabled));
  }
  std::shared_ptr<TTargetDependencies> Clone() const;

 private:
  std::vector<std::shared_ptr<TTargetDependency>> FItems;
};

}  // namespace Brantex
