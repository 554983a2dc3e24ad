#include "Core/ProjectObjects/List.h"

#include <algorithm>
#include <condition_variable>
#include <map>
#include <thread>

#include "Platform/StopScope.h"

namespace Brantex {
namespace {

// Who holds which object and who waits for one. A branch may hold objects of several lists, so there is one table for all of them.
class TObjectLocks {
 public:
  static TObjectLocks& All() {
    static TObjectLocks locks;
    return locks;
  }

  void Acquire(const PProjectObject& object, const std::string& name) {
    const std::thread::id self = std::this_thread::get_id();
    std::unique_lock guard(FGuard);
    TLock& lock = FLocks[object];
    if (!WaitsFor(lock, self)) {
      ++lock.Waiters;
      FWaiting[self] = &lock;
      const bool isFree = lock.Freed.wait(guard, TStopScope::Current(), [&] { return lock.Holders.empty(); });
      FWaiting.erase(self);
      --lock.Waiters;
      if (!isFree) throw EStopped("Stopped while another branch was using " + name);
    }
    ++lock.Holders[self];
  }

  bool Release(const PProjectObject& object) {
    std::lock_guard guard(FGuard);
    auto it = FLocks.find(object);
    if (it == FLocks.end()) return false;
    TLock& lock = it->second;
    auto holder = lock.Holders.find(std::this_thread::get_id());
    if (holder == lock.Holders.end()) return false;
    if (--holder->second == 0) lock.Holders.erase(holder);
    if (!lock.Holders.empty()) return true;
    if (lock.Waiters > 0) lock.Freed.notify_one();
    else FLocks.erase(it);
    return true;
  }

 private:
  struct TLock {
    std::map<std::thread::id, int> Holders;  // and how often each one has it; several where one lends it
    int Waiters = 0;
    std::condition_variable_any Freed;
  };

  // Whether a holder is the thread itself, or waits for something of it.
  bool WaitsFor(const TLock& lock, std::thread::id self) const {
    return std::any_of(lock.Holders.begin(), lock.Holders.end(), [&](const auto& holder) {
      auto next = FWaiting.find(holder.first);
      return holder.first == self || (next != FWaiting.end() && WaitsFor(*next->second, self));
    });
  }

  std::mutex FGuard;
  std::map<PProjectObject, TLock> FLocks;  // only of objects that are held or waited for
  std::map<std::thread::id, const TLock*> FWaiting;
};

}  // namespace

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

PProjectObject TMwProjectObjectList::AcquireObject(const std::string& name, const std::string& category) {
  PProjectObject object = GetObjectByName(name, category);
  if (object) TObjectLocks::All().Acquire(object, name);
  return object;
}

bool TMwProjectObjectList::ReleaseObject(const PProjectObject& object) { return TObjectLocks::All().Release(object); }

// clang-format off
const TClass& TMwProjectObjectList::Class() {
  static const TClass& info = Describe<TMwProjectObjectList>("TMwProjectObjectList")
      .Published<&TMwProjectObjectList::GetCount>("Count")
      .Method<&TMwProjectObjectList::GetCount>("Get_Count")
      .Method<&TMwProjectObjectList::FindObjectByName>("FindObjectByName", {"name"})
      .Method<&TMwProjectObjectList::ProjectObjects>("ProjectObjects", {"index"});
  return info;
}

}  // namespace Brantex
