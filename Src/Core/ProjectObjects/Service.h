#pragma once
#include "Core/ProjectObjects/FileSet.h"
#include "Core/ProjectObjects/List.h"
#include "Core/ProjectObjects/PropertySet.h"

// What actions, scripts and expressions ask for a project's named objects. Each looks into the own list first and then, for a part of a
// project that runs under a proxy, into the project behind it.
namespace Brantex {

// Registers objects and hands them out.
class TMwProjectObjectServiceImpl : public TObject {
 public:
  CORVANE_CLASS(TMwProjectObjectServiceImpl)
  TMwProjectObjectServiceImpl() = default;
  TMwProjectObjectServiceImpl(std::shared_ptr<TMwProjectObjectList> list, PProject rootProject)
      : FList(std::move(list)), FRootProject(std::move(rootProject)) {}

  void RegisterObject(const PProjectObject& object) { FList->AddObject(object); }  // nothing when the key is taken
  void UnRegisterObject(const PProjectObject& object);                             // removes the entry with the object's key
  PProjectObject GetRegisteredObject(const std::string& name, const std::string& category);
  // In the own list only.
  bool IsDuplicateObject(const std::string& name, const std::string& category) { return FList->IsDuplicateObject(name, category); }
  // The object, held by the calling thread until it calls ReleaseObject as often; null when there is none. Waits while another thread holds it.
  PProjectObject AcquireProjectObject(const std::string& name, const std::string& category);
  void ReleaseObject(const PProjectObject& object);

  // For the actions that define objects.
  void DropObject(const PProjectObject& object) { FList->DropObject(object); }  // only this very one: another may bear its name by now
  void DefineObject(const PProjectObject& object);  // its action runs: from now on its name means it, see TObjectPlace
  PProjectObject GetDefinedObject(const std::string& name, const std::string& category);
  static TMwProjectObjectServiceImpl* Of(const PProject& project);  // null without a project

 private:
  std::shared_ptr<TMwProjectObjectList> FList = New<TMwProjectObjectList>();
  PProject FRootProject;
};

// Acquires on construction and releases on every way out.
template <class T>
class TAcquiredObject {
 public:
  TAcquiredObject(const std::shared_ptr<TMwProjectObjectServiceImpl>& service, const std::string& name, const std::string& category)
      : FObject(service ? service->AcquireProjectObject(name, category) : nullptr) {}
  explicit TAcquiredObject(const PProjectObject& object) : FObject(TMwProjectObjectList::AcquireObject(object)) {}
  ~TAcquiredObject() {
    if (FObject) TMwProjectObjectList::ReleaseObject(FObject);
  }
  TAcquiredObject(const TAcquiredObject&) = delete;
  TAcquiredObject& operator=(const TAcquiredObject&) = delete;
  std::shared_ptr<T> Get() const { return std::dynamic_pointer_cast<T>(FObject); }
  explicit operator bool() const { return Get() != nullptr; }
  T* operator->() const { return Get().get(); }

 private:
  const PProjectObject FObject;
};

// The own objects, then those of the root project that no own one hides. Of several with one name it is the one that the name means here.
std::vector<PProjectObject> MergedObjects(const TMwProjectObjectList& own, const PProject& rootProject);

// The objects of one kind by name and position.
template <class T>
class TObjectsOfKind {
 public:
  TObjectsOfKind(std::shared_ptr<TMwProjectObjectList> list, PProject rootProject)
      : FList(std::move(list)), FRootProject(std::move(rootProject)) {}

  std::vector<std::shared_ptr<T>> All() const {
    std::vector<std::shared_ptr<T>> out;
    for (const PProjectObject& object : MergedObjects(*FList, FRootProject)) {
      if (auto found = Supports<T>(object)) out.push_back(found);
    }
    return out;
  }
  int IndexOf(const std::string& name) const {
    auto all = All();
    auto it = std::find_if(all.begin(), all.end(), [&](const auto& item) { return Text::Same(item->GetName(), name); });
    return it == all.end() ? -1 : int(it - all.begin());
  }
  std::shared_ptr<T> At(int index) const {
    auto all = All();
    return index >= 0 && size_t(index) < all.size() ? all[size_t(index)] : nullptr;
  }

 private:
  std::shared_ptr<TMwProjectObjectList> FList;
  PProject FRootProject;
};

// Objects of one kind as scripts get them together.
template <class T>
class TScriptObjectList : public TObject {
 public:
  explicit TScriptObjectList(std::vector<std::shared_ptr<T>> items = {}) : FItems(std::move(items)) {}
  int GetCount() const { return int(FItems.size()); }
  std::shared_ptr<T> GetItem(int index) const { return index >= 0 && index < GetCount() ? FItems[size_t(index)] : nullptr; }
  std::shared_ptr<T> FindByName(const std::string& name) const {
    for (const auto& item : FItems) {
      if (Text::Same(item->GetName(), name)) return item;
    }
    return nullptr;
  }

 private:
  std::vector<std::shared_ptr<T>> FItems;
};

class TMwPropertySetList : public TScriptObjectList<IPropertySet> {
 public:
  CORVANE_CLASS(TMwPropertySetList)
  using TScriptObjectList::TScriptObjectList;
};

class TMwFileSetList : public TScriptObjectList<IMwFileSet> {
 public:
  CORVANE_CLASS(TMwFileSetList)
  using TScriptObjectList::TScriptObjectList;
};

class TMwPropertySetServiceImpl : public TObject {
 public:
  CORVANE_CLASS(TMwPropertySetServiceImpl)
  TMwPropertySetServiceImpl(std::shared_ptr<TMwProjectObjectList> list, PProject rootProject)
      : FOwnSets(list, nullptr), FSets(std::move(list), std::move(rootProject)) {}
  std::vector<std::shared_ptr<IPropertySet>> GetPropertySets() { return FSets.All(); }
  std::shared_ptr<IPropertySet> GetPropertySetByName(const std::string& name) { return FSets.At(FSets.IndexOf(name)); }
  std::shared_ptr<IPropertySet> GetPropertySetByIndex(int index) { return FSets.At(index); }
  int GetPropertySetIndex(const std::string& name) { return FSets.IndexOf(name); }
  // The own ones only; those whose names stand in the comma-separated text, unless it is empty.
  std::shared_ptr<TMwPropertySetList> GetPropertySetList(const std::string& names);

 private:
  TObjectsOfKind<IPropertySet> FOwnSets, FSets;
};

class TMwFileSetServiceImpl : public TObject {
 public:
  CORVANE_CLASS(TMwFileSetServiceImpl)
  TMwFileSetServiceImpl(std::shared_ptr<TMwProjectObjectList> list, PProject rootProject)
      : FOwnSets(list, nullptr), FSets(std::move(list), std::move(rootProject)) {}
  std::vector<std::shared_ptr<IMwFileSet>> GetFileSets() { return FSets.All(); }
  std::shared_ptr<IMwFileSet> GetFileSetByName(const std::string& name) { return FSets.At(FSets.IndexOf(name)); }
  std::shared_ptr<IMwFileSet> GetFileSetByIndex(int index) { return FSets.At(index); }
  int GetFileSetIndex(const std::string& name) { return FSets.IndexOf(name); }
  std::shared_ptr<TMwFileSetList> GetFileSetList() { return New<TMwFileSetList>(FOwnSets.All()); }  // the own ones only

 private:
  TObjectsOfKind<IMwFileSet> FOwnSets, FSets;
};

}  // namespace Brantex
