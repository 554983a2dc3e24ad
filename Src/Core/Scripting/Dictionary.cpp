#include "Core/Scripting/Dictionary.h"

#include "Core/Scripting/RuntimeObjects.h"
#include "Core/Utils/Path.h"
#include "Platform/Threads.h"

namespace Brantex {

using namespace ScriptErrors;

std::string TDictionary::Fold(const TVariant& key) const {
  if (key.IsText()) {
    const std::string text = FNoCase ? Text::LowerAll(key.Text()) : key.Text();
    return "t" + (TPathUtils::IsPathOfHere(text) ? Text::Replace(text, "\\", "/") : text);  // as VBScript compares paths
  }
  if (key.IsNumber() || key.IsBoolean() || key.IsDate()) {
    double number = key.ToDouble() + 0.0;  // -0 is 0
    return std::string("n").append(reinterpret_cast<const char*>(&number), sizeof number);
  }
  if (key.IsArray()) FailScript(TypeMismatch);
  if (key.IsObject()) return "o" + std::to_string(reinterpret_cast<uintptr_t>(key.ToObject().get()));
  return key.IsNull() ? "0" : "";
}

// Where an object ends, a script may run that uses other dictionaries, as scripts of parallel branches may that wait for this one.
TVariant TDictionary::Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) {
  TEntries removed;  // goes last, when the lock is free
  std::lock_guard guard(FUse);
  TFinally take([&] { removed.swap(FRemoved); });
  return TScriptState::Invoke(id, kind, arguments);
}

TDictionary::TEntries::iterator TDictionary::Find(const TVariant& key) {
  auto it = FIndex.find(Fold(key));
  if (it == FIndex.end()) FailScript(ElementNotFound);
  return it->second;
}

void TDictionary::Add(TVariant key, TVariant item) {
  std::string folded = Fold(key);
  if (FIndex.contains(folded)) FailScript(KeyExists);
  FIndex.emplace(std::move(folded), FEntries.emplace(FEntries.end(), std::move(key), std::move(item)));
}

void TDictionary::Remove(TVariant key) {
  auto entry = Find(key);
  FIndex.erase(Fold(key));
  FRemoved.splice(FRemoved.end(), FEntries, entry);
}

void TDictionary::RemoveAll() {
  FIndex.clear();
  FRemoved.splice(FRemoved.end(), FEntries);
}

TVariant TDictionary::Keys() {
  std::vector<TVariant> keys;
  Enumerate(keys);
  return TVariant::Array(std::move(keys));
}

TVariant TDictionary::Items() {
  std::vector<TVariant> items;
  for (auto& [key, item] : FEntries) items.push_back(item);
  return TVariant::Array(std::move(items));
}

void TDictionary::SetCompareMode(int mode) {
  if (!FEntries.empty() || mode < 0 || mode > 2) FailScript(InvalidCall);
  FNoCase = mode == 1;
}

TVariant TDictionary::GetItem(TVariant key) {
  if (!Exists(key)) Add(key, TVariant());
  return Find(key)->second;
}

void TDictionary::SetItem(TVariant key, TVariant item) {
  if (!Exists(key)) return Add(std::move(key), std::move(item));
  FRemoved.emplace_back(TVariant(), std::exchange(Find(key)->second, std::move(item)));
}

void TDictionary::SetKey(TVariant key, TVariant newKey) {
  auto entry = Find(key);
  std::string folded = Fold(newKey);
  if (FIndex.contains(folded) && FIndex[folded] != entry) FailScript(KeyExists);
  FIndex.erase(Fold(key));
  FIndex[folded] = entry;
  FRemoved.emplace_back(std::exchange(entry->first, std::move(newKey)), TVariant());
}

bool TDictionary::Enumerate(std::vector<TVariant>& items) {
  std::lock_guard guard(FUse);
  for (auto& [key, item] : FEntries) items.push_back(key);
  return true;
}

// clang-format off
const TClass& TDictionary::Class() {
  static const TClass& info = Describe<TDictionary>("Dictionary")
      .Summary("Values that are found by a key.")
      .Published<&TDictionary::GetCount>("Count")
          .Help("The number of its entries")
      .Published<&TDictionary::GetCompareMode, &TDictionary::SetCompareMode>("CompareMode")
          .Help("1 finds keys in any letters, 0 only as they are written. It can be set as long as there are no entries")
      .Indexed<&TDictionary::GetItem, &TDictionary::SetItem>("Item(key): The value of a key. Reading one that is not there adds it with an empty value: ask "
          "Exists first", true)
      .Indexed<&TDictionary::GetKey, &TDictionary::SetKey>("Key(key): To be set: gives an entry another key")
      .Method<&TDictionary::Add>("Add(key, item): Adds an entry; fails when there is one with this key")
      .Method<&TDictionary::Exists>("Exists(key): Whether there is an entry with this key")
      .Method<&TDictionary::Keys>("Keys(): All keys, in the order in which they came")
      .Method<&TDictionary::Items>("Items(): All values, in the order in which they came")
      .Method<&TDictionary::Remove>("Remove(key): Takes an entry away; fails when there is none with this key")
      .Method<&TDictionary::RemoveAll>("RemoveAll(): Takes all entries away");
  return info;
}

}  // namespace Brantex
