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

// ---- Which object a name means ---------------------------------------------------------------------------------------------------------

static thread_local const TObjectPlace* tPlace = nullptr;

const TObjectPlace* TObjectPlace::Current() { return tPlace; }

TObjectPlace::TObjectPlace(TKind kind, std::string id, const TObjectPlace* outer)
    : FKind(kind), FID(std::move(id)), FLasting(std::make_shared<char>()), FOuter(outer), FReplaced(std::exchange(tPlace, this)) {}

TObjectPlace::~TObjectPlace() { tPlace = FReplaced; }

std::vector<const TObjectPlace*> TObjectPlace::ToSearch() const {
  std::vector<const TObjectPlace*> places;
  bool isAround = true;
  for (const TObjectPlace* place = this; place; place = place->FOuter) {
    const bool isBranch = place->FKind == TKind::Branch;
    if (isBranch || isAround) places.push_back(place);
    isAround = isBranch;
  }
  return places;
}

void TMwProjectObjectList::DefineObject(const PProjectObject& object) {
  const std::string name = object->GetName(), category = object->GetCategory();
  std::vector<TDefinition> ended;  // may close connections: only when the lock is free
  std::lock_guard guard(FGuard);
  const auto define = [&](const std::string& place, const std::weak_ptr<const void>& isPlaceThere) {
    for (size_t i = FDefined.size(); i-- > 0;) {
      TDefinition& old = FDefined[i];
      if (!old.Is(name, category) || (old.Place != place && !old.IsPlaceThere.expired())) continue;
      ended.push_back(std::move(old));
      FDefined.erase(FDefined.begin() + ptrdiff_t(i));
    }
    FDefined.push_back({place, name, category, object, isPlaceThere});
  };
  const TObjectPlace* const place = TObjectPlace::Current();
  if (!place) return define({}, {});
  for (const TObjectPlace* at = place; at; at = at->FOuter) {  // what a branch defines is not for the list around it
    if (at == place || at->FKind == TObjectPlace::TKind::Branch)
      define(at->FID, at->FKind == TObjectPlace::TKind::List ? std::weak_ptr<const void>(FLasting) : at->FLasting);
  }
}

void TMwProjectObjectList::ForgetDefinitions(const std::string& name, const std::string& category) {
  std::vector<TDefinition> ended;
  std::lock_guard guard(FGuard);
  const auto forgotten =
      std::stable_partition(FDefined.begin(), FDefined.end(), [&](const TDefinition& one) { return !one.Is(name, category); });
  std::move(forgotten, FDefined.end(), std::back_inserter(ended));
  FDefined.erase(forgotten, FDefined.end());
}

PProjectObject TMwProjectObjectList::GetDefinedObject(const std::string& name, const std::string& category) const {
  std::lock_guard guard(FGuard);
  std::vector<const TObjectPlace*> places;
  if (const TObjectPlace* place = FDefined.empty() ? nullptr : TObjectPlace::Current()) places = place->ToSearch();
  const TDefinition* found = nullptr;
  size_t nearest = places.size();
  for (const TDefinition& definition : FDefined) {
    if (!definition.Is(name, category)) continue;
    const auto place = std::find_if(places.begin(), places.end(), [&](const TObjectPlace* at) { return at->FID == definition.Place; });
    const size_t distance = size_t(place - places.begin());
    if (found && distance > nearest) continue;
    found = &definition;  // of several as near as this one the latest
    nearest = distance;
  }
  return found ? found->Object : nullptr;
}

// ---- The list --------------------------------------------------------------------------------------------------------------------------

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
  PProjectObject holder;
  Change([&](TItems& items) {
    auto it = std::find_if(items.begin(), items.end(), [&](const PProjectObject& item) { return IsObject(*item, name, category); });
    holder = it == items.end() ? nullptr : *it;
    if (holder) return false;
    items.push_back(object);
    return true;
  });
  if (!holder || holder == object) return;
  std::lock_guard guard(FGuard);
  std::erase_if(FNamesakes, [&](const auto& known) { return known.expired() || known.lock() == object; });
  FNamesakes.push_back(object);
}

void TMwProjectObjectList::DeleteObject(const std::string& name, const std::string& category) {
  Change([&](TItems& items) {
    auto it = std::find_if(items.begin(), items.end(), [&](const PProjectObject& item) { return IsObject(*item, name, category); });
    if (it == items.end()) return false;
    items.erase(it);
    return true;
  });
}

void TMwProjectObjectList::DropObject(const PProjectObject& object) {
  bool wasThere = false;
  Change([&](TItems& items) { return wasThere = std::erase(items, object) > 0; });
  if (!wasThere) return;
  for (const PProjectObject& other : Namesakes()) {
    if (other != object && IsObject(*other, object->GetName(), object->GetCategory())) return AddObject(other);
  }
}

TMwProjectObjectList::TItems TMwProjectObjectList::Namesakes() const {
  TItems items;
  std::lock_guard guard(FGuard);
  for (const auto& known : FNamesakes) {
    if (PProjectObject object = known.lock()) items.push_back(object);
  }
  return items;
}

void TMwProjectObjectList::Clear() {
  std::vector<TDefinition> ended;
  std::lock_guard guard(FGuard);
  ended.swap(FDefined);
  FNamesakes.clear();
  FItems = std::make_shared<TItems>();
}

void TMwProjectObjectList::ResetObjects() {
  std::vector<TDefinition> ended;
  {
    std::lock_guard guard(FGuard);
    ended.swap(FDefined);
  }
  for (const PProjectObject& item : *Items()) item->Reset();
  for (const PProjectObject& item : Namesakes()) item->Reset();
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
  return AcquireObject(GetObjectByName(name, category));
}

PProjectObject TMwProjectObjectList::AcquireObject(const PProjectObject& object) {
  if (object) TObjectLocks::All().Acquire(object, object->GetName());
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
