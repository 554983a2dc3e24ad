#pragma once
#include <functional>
#include <memory>
#include <shared_mutex>
#include <string>
#include <vector>

#include "Platform/ClassTable.h"

namespace Brantex {

// The pictures that every host has; the place of one is its image index. Action types bring their own only in an editor.
enum class TMwImageType {
  aiBuild,
  aiActionList,
  aiStatusRunning,
  aiStatusCompleted,
  aiStatusError,
  aiStatusErrorIgnored,
  aiStatusSkipped,
  aiTextNode,
  aiBreakPoint,
  aiDisabledBreakPoint,
  aiCurrentBreakPoint,
  aiWarning,
  aiProgramOutput,
  aiOtherMessages,
  aiExecuteCondition,
};

// One kind of action that a project may hold.
struct TMwActionTypeData {
  const TClass* ActionClass = nullptr;
  std::string Name, Category, Package;
  std::string ActionTypeID;  // empty but for custom action types
  std::string Keywords;
  std::string Icon;         // the name of its picture
  std::string SerializeAs;  // of custom action types
};

struct TCustomActionRegoRec {
  std::string Name, Category, Package;
  const TClass* ActionClass = nullptr;
  std::string CustomActionID, SerializeAs, SearchKeyWords;
};

// Told about changes, for a host that shows the action types.
class IActionRegistrationNotifier {
 public:
  virtual ~IActionRegistrationNotifier() = default;
  virtual void CustomActionsChanging() {}
  virtual void BeginUpdate() {}
  virtual void ActionRegistered(const TMwActionTypeData& type) {}
  virtual void ActionUnregistered(const std::string& customActionID) {}
  virtual void EndUpdate() {}
  virtual void CustomActionsChanged() {}
};

// The catalogue of all action types. The core and each package fill it on the host's thread before projects are read. Packages that a run loads fill it later:
// then any thread may ask for a name or a package, and nobody goes through the categories.
class TCoreActionService {
 public:
  struct TCategory {
    std::string Name;
    std::vector<std::shared_ptr<TMwActionTypeData>> Types;  // in the order of registration
  };

  // Registers a class once; a second call for it changes nothing.
  void RegisterAction(const std::string& category, const TClass& actionClass, const std::string& iconResourceName = {});
  template <class T>
  void RegisterAction(const std::string& category, const std::string& iconResourceName = {}) {
    RegisterAction(category, T::Class(), iconResourceName);
  }
  const TClass* GetActionClassByName(const std::string& name) const;                            // by display name; null when there is none
  const std::vector<std::unique_ptr<TCategory>>& GetCategories() const { return FCategories; }  // by name

  void AddNotifier(IActionRegistrationNotifier* notifier, bool replay);
  void RemoveNotifier(IActionRegistrationNotifier* notifier) { std::erase(FNotifiers, notifier); }

  std::string GetPackageByName(const std::string& name) const;
  std::string GetPackageByTypeKey(const std::string& key) const;  // the class name, or a custom action's ID
  std::string GetNameByTypeKey(const std::string& key) const;
  const std::string& GetCurrentPackage() const { return FCurrentPackage; }
  void SetCurrentPackage(const std::string& value) { FCurrentPackage = value; }  // recorded with the types registered from now on

  // The names of the editor pages of an action class; an editor host would make them.
  void RegisterPropertyPages(const TClass& actionClass, const std::vector<std::string>& pageClasses);
  std::vector<std::string> GetPropertyPages(const TClass& actionClass) const;

  void BeginCustomActionChanges();
  void RegisterCustomAction(const TCustomActionRegoRec& rec);
  void UnregisterCustomAction(const std::string& name, const std::string& category, const std::string& customActionID);
  void EndCustomActionChanges();

 private:
  template <class V>
  using TNameMap = std::unordered_map<std::string, V, Text::HashNoCase, Text::EqualNoCase>;
  TCategory& Category(const std::string& name);
  void Add(const std::shared_ptr<TMwActionTypeData>& type);
  void Notify(const std::function<void(IActionRegistrationNotifier&)>& call);

  std::shared_ptr<TMwActionTypeData> Find(const TNameMap<std::shared_ptr<TMwActionTypeData>>& types, const std::string& name) const;

  mutable std::shared_mutex FLock;  // of the maps
  std::vector<std::unique_ptr<TCategory>> FCategories;
  TNameMap<std::shared_ptr<TMwActionTypeData>> FByName, FByKey;
  std::unordered_map<const TClass*, std::vector<std::string>> FPages;
  std::vector<IActionRegistrationNotifier*> FNotifiers;
  std::string FCurrentPackage = "Core";
};

// The process's one catalogue.
TCoreActionService& ActionService();

}  // namespace Brantex
