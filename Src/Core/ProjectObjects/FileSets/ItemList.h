#pragma once
#include "Core/Serialization/Common.h"

namespace Brantex {

// What the lists of a file set have in common: stored items in their order, which scripts may change.
template <class T>
class TFileSetItemList : public TSerializableObject {
 public:
  const std::vector<std::shared_ptr<T>>& Items() const { return FItems; }
  void Add(const std::shared_ptr<T>& item) { FItems.push_back(item); }
  int GetCount() const { return int(FItems.size()); }
  void Clear() { FItems.clear(); }
  void Delete(int index) {
    if (Has(index)) FItems.erase(FItems.begin() + index);
  }
  int IndexOf(const std::shared_ptr<TObject>& item) const {  // -1 when it is none of them
    auto at = std::find(FItems.begin(), FItems.end(), item);
    return at == FItems.end() ? -1 : int(at - FItems.begin());
  }
  std::shared_ptr<T> GetItem(int index) const { return Has(index) ? FItems[size_t(index)] : nullptr; }
  TVariant GetItemForScript(int index) const { return Has(index) ? TVariant(FItems[size_t(index)]) : TVariant::Missing(); }

  void GetChildren(const TSerializeChildProc& proc) override {
    for (const auto& item : FItems) proc(item);
  }
  void AddChildObject(const TSerializable& child) override {
    if (auto item = Supports<T>(child)) Add(item);
  }

 private:
  bool Has(int index) const { return index >= 0 && index < GetCount(); }
  std::vector<std::shared_ptr<T>> FItems;
};

}  // namespace Brantex
