#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Platform/Exception.h"
#include "Platform/Text.h"

namespace Brantex {

// Texts that each carry an object, in the order in which they were added; texts compare without case. For texts alone there is TStrings.
template <class T>
class TInterfacedStringList {
 public:
  using TObjectRef = std::shared_ptr<T>;

  int Count() const { return int(FEntries.size()); }
  const std::string& GetString(int index) const { return Entry(index).first; }
  const TObjectRef& GetObject(int index) const { return Entry(index).second; }
  void SetString(int index, std::string_view s) { Entry(index).first = s; }
  void SetObject(int index, TObjectRef object) { Entry(index).second = std::move(object); }

  int AddObject(std::string_view s, TObjectRef object) { return FEntries.emplace_back(s, std::move(object)), Count() - 1; }
  void InsertObject(int index, std::string_view s, TObjectRef object) {
    if (index != Count()) Entry(index);
    FEntries.emplace(FEntries.begin() + index, s, std::move(object));
  }
  void Exchange(int index1, int index2) { std::swap(Entry(index1), Entry(index2)); }
  void Delete(int index) {  // an index that doesn't exist is ignored
    if (index >= 0 && index < Count()) FEntries.erase(FEntries.begin() + index);
  }
  void Remove(const TObjectRef& object) { Delete(IndexOfObject(object)); }  // the first entry that carries it
  void Clear() { FEntries.clear(); }

  int IndexOf(std::string_view s) const {  // -1 when absent
    return Find([&](auto& entry) { return Text::Same(entry.first, s); });
  }
  int IndexOfObject(const TObjectRef& object) const {
    return Find([&](auto& entry) { return entry.second == object; });
  }

  auto begin() const { return FEntries.begin(); }
  auto end() const { return FEntries.end(); }

 private:
  using TEntry = std::pair<std::string, TObjectRef>;
  const TEntry& Entry(int index) const {
    if (index < 0 || index >= Count()) throw Exception("List index out of bounds (" + std::to_string(index) + ")");
    return FEntries[size_t(index)];
  }
  TEntry& Entry(int index) { return const_cast<TEntry&>(std::as_const(*this).Entry(index)); }
  template <class F>
  int Find(F test) const {
    auto at = std::find_if(FEntries.begin(), FEntries.end(), test);
    return at == FEntries.end() ? -1 : int(at - FEntries.begin());
  }
  std::vector<TEntry> FEntries;
};

}  // namespace Brantex
