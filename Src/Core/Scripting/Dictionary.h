#pragma once
#include <list>
#include <string>
#include <unordered_map>

#include "Core/Classes/ScriptObject.h"

namespace Brantex {

// "Scripting.Dictionary": items by key, in the order in which they came. Reading an unknown key adds it.
class TDictionary : public TScriptState {
 public:
  CORVANE_CLASS(TDictionary)
  void Add(TVariant key, TVariant item);  // raises KeyExists
  bool Exists(TVariant key) { return FIndex.contains(Fold(key)); }
  void Remove(TVariant key);
  void RemoveAll();
  TVariant Keys();
  TVariant Items();
  int GetCount() { return int(FEntries.size()); }
  int GetCompareMode() { return FNoCase; }
  void SetCompareMode(int mode);  // 1 finds texts without case; only while the dictionary is empty
  TVariant GetItem(TVariant key);
  void SetItem(TVariant key, TVariant item);
  TVariant GetKey(TVariant key) { return Find(key)->first; }
  void SetKey(TVariant key, TVariant newKey);
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override;
  bool Enumerate(std::vector<TVariant>& items) override;

 private:
  using TEntries = std::list<std::pair<TVariant, TVariant>>;
  std::string Fold(const TVariant& key) const;  // equal for equal keys
  TEntries::iterator Find(const TVariant& key);
  TEntries FEntries;
  TEntries FRemoved;  // by the call that runs
  std::unordered_map<std::string, TEntries::iterator> FIndex;
  bool FNoCase = false;
};

}  // namespace Brantex
