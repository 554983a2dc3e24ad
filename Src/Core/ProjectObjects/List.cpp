#include "Core/ProjectObjects/List.h"

namespace Brantex {

bool IsObject(const IProjectObject& object, std::string_view name, std::string_view category) {
  return Text::Same(object.GetCategory(), category) && Text::Same(object.GetName(), name);
}

std::shared_ptr<const TMwProjectObjectList::TItems> TMwProjectObjectList::Items() const {
  std::lock_guard guard(FGuard);
  return FItems;
}

// Works on a copy and begins again when another thread was quicker.
void TMwProjectObjectList::Change(const std::function<bool(TItems&)>& change) {
  for (;;) {
    std::shared_ptr<const TItems> before = Items();
    auto after = std::make_shared<TItems>(*before);
    if (!change(*after)) return;
    std::lock_guard guard(FGuard);
    if (FItems != before) continue;
    FItems = after;
    return;
  }
}

void TMwProjectObjectList::AddObject(const PProjectObject& object) {
  if (!object) return;
  std::string name = object->GetName(), category = object->GetCategory();
  Change([&](TItems& items) {
    for (const PProjectObject& item : items) {
      if (IsObject(*item, name, category)) return false;
    }
    items.push_back(object);
    return true;
  });
}

void TMwProjectObjectList::DeleteObject(const std::string& name, const std::string& category) {
  Change([&](TItems& items) {
    auto it = std::find_if(items.begin(), items.end(), [&](const PProjectObject& item) { return IsObject(*item, name, category); });
    if (it == items.end()) return false;
    items.erase(it);
    return true;
  });
}

void TMwProjectObjectList::Clear() {
  std::lock_guard guard(FGuard);
  FItems = std::make_shared<TItems>();
}

void TMwProjectObjectList::ResetObjects() {
  for (const PProjectObject& item : *Items()) item->Reset();
}

PProjectObject TMwProjectObjectList::GetObjectByName(const std::string& name, const std::string& category) const {
  for (const PProjectObject& item : *Items()) {
    if (IsObject(*item, name, category)) return item;
  }
  return nullptr;
}

PProjectObject TMwProjectObjectList::FindObjectByName(const std::string& name) {
  for (const PProjectObject& item : *Items()) {
    if (Text::Same(item->GetName(), name)) return item;
  }
  return nullptr;
}

PProjectObject TMwProjectObjectList::ProjectObjects(int index) {
  auto items = Items();
  if (index < 0 || size_t(index) >= items->size()) throw Exception("List index out of bounds (" + std::to_string(index) + ")");
  return (*items)[size_t(index)];
}

bool TMwProjectObjectList::WouldWaitForEver(PProjectObject object) const {
  for (bool isOther = false;; isOther = true) {
    auto lock = FLocks.find(object);
    if (lock == FLocks.end() || lock->second.Depth == 0) return false;
    if (lock->second.Owner == std::this_thread::get_id()) return isOther;
    auto next = FWaiting.find(lock->second.Owner);
    if (next == FWaiting.end()) return false;
    object = next->second;
  }
}

PProjectObject TMwProjectObjectList::AquireObject(const std::string& name, const std::string& category) {
  PProjectObject object = GetObjectByName(name, category);
  if (!object) return nullptr;
  const std::thread::id self = std::this_thread::get_id();
  std::unique_lock guard(FGuard);
  if (WouldWaitForEver(object)) throw Exception(name + " is in use by an action that waits for an object of this one");
  TLock& lock = FLocks[object];
  ++lock.Users;
  FWaiting[self] = object;
  lock.Freed.wait(guard, [&] { return lock.Depth == 0 || lock.Owner == self; });
  FWaiting.erase(self);
  lock.Owner = self;
  ++lock.Depth;
  return object;
}

bool TMwProjectObjectList::ReleaseObject(const PProjectObject& object) {
  std::lock_guard guard(FGuard);
  auto it = FLocks.find(object);
  if (it == FLocks.end() || it->second.Depth == 0 || it->second.Owner != std::this_thread::get_id()) return false;
  TLock& lock = it->second;
  if (--lock.Depth == 0) lock.Freed.notify_one();
  if (--lock.Users == 0) FLocks.erase(it);
  return true;
}

const TClass& TMwProjectObjectList::Class() {
  static const TClass& info = Describe<TMwProjectObjectList>("TMwProjectObjectList")
      .Published<&TMwProjectObjectList::GetCount>("Count")
      .Method<&TMwProjectObjectList::GetCount>("Get_Count")
      .Method<&TMwProjectObjectList::FindObjectByName>("FindObjectByName", {"name"})
      .Method<&TMwProjectObjectList::ProjectObjects>("ProjectObjects", {"index"});
  return info;
}

}  // namespace Brantex
