#include "Core/Packages/ActionService.h"
#include "Core/Serialization/Common.h"
#include "Platform/Threads.h"

namespace Brantex {

TCoreActionService& ActionService() {
  static auto* service = new TCoreActionService;
  return *service;
}

TCoreActionService::TCategory& TCoreActionService::Category(const std::string& name) {
  for (auto& category : FCategories) {
    if (Text::Same(category->Name, name)) return *category;
  }
  auto at = std::find_if(FCategories.begin(), FCategories.end(), [&](auto& c) { return c->Name >= name; });
  return **FCategories.insert(at, std::make_unique<TCategory>(TCategory{name, {}}));
}

void TCoreActionService::Notify(const std::function<void(IActionRegistrationNotifier&)>& call) {
  for (IActionRegistrationNotifier* notifier : FNotifiers) {
    notifier->BeginUpdate();
    TFinally end([&] { notifier->EndUpdate(); });
    call(*notifier);
  }
}

void TCoreActionService::Add(const std::shared_ptr<TMwActionTypeData>& type) {
  Category(type->Category).Types.push_back(type);
  {
    std::lock_guard lock(FLock);
    FByName[type->Name] = type;
    FByKey[type->ActionTypeID.empty() ? type->ActionClass->Name : type->ActionTypeID] = type;
  }
  Notify([&](IActionRegistrationNotifier& n) { n.ActionRegistered(*type); });
}

void TCoreActionService::RegisterAction(const std::string& category, const TClass& actionClass, const std::string& iconResourceName) {
  if (FByKey.contains(actionClass.Name)) return;
  Add(std::make_shared<TMwActionTypeData>(TMwActionTypeData{
      &actionClass, std::string(actionClass.Title), category, FCurrentPackage, {}, std::string(actionClass.Keywords), iconResourceName}));
  TSerializationRegistry::RegisterClass(actionClass);
}

std::shared_ptr<TMwActionTypeData> TCoreActionService::Find(const TNameMap<std::shared_ptr<TMwActionTypeData>>& types,
                                                            const std::string& name) const {
  std::shared_lock lock(FLock);
  auto it = types.find(name);
  return it == types.end() ? nullptr : it->second;
}

const TClass* TCoreActionService::GetActionClassByName(const std::string& name) const {
  const auto type = Find(FByName, name);
  return type ? type->ActionClass : nullptr;
}

std::string TCoreActionService::GetPackageByName(const std::string& name) const {
  const auto type = Find(FByName, name);
  return type ? type->Package : "";
}

std::string TCoreActionService::GetPackageByTypeKey(const std::string& key) const {
  const auto type = Find(FByKey, key);
  return type ? type->Package : "";
}

std::string TCoreActionService::GetNameByTypeKey(const std::string& key) const {
  const auto type = Find(FByKey, key);
  return type ? type->Name : "";
}

void TCoreActionService::AddNotifier(IActionRegistrationNotifier* notifier, bool replay) {
  FNotifiers.push_back(notifier);
  if (!replay) return;
  notifier->BeginUpdate();
  TFinally end([&] { notifier->EndUpdate(); });
  for (auto& category : FCategories) {
    for (auto& type : category->Types) notifier->ActionRegistered(*type);
  }
}

void TCoreActionService::RegisterPropertyPages(const TClass& actionClass, const std::vector<std::string>& pageClasses) {
  auto& pages = FPages[&actionClass];
  pages.insert(pages.end(), pageClasses.begin(), pageClasses.end());
}

std::vector<std::string> TCoreActionService::GetPropertyPages(const TClass& actionClass) const {
  auto it = FPages.find(&actionClass);
  return it == FPages.end() ? std::vector<std::string>() : it->second;
}

void TCoreActionService::BeginCustomActionChanges() {
  for (IActionRegistrationNotifier* notifier : FNotifiers) notifier->CustomActionsChanging();
}

void TCoreActionService::EndCustomActionChanges() {
  for (IActionRegistrationNotifier* notifier : FNotifiers) notifier->CustomActionsChanged();
}

void TCoreActionService::RegisterCustomAction(const TCustomActionRegoRec& rec) {
  if (FByKey.contains(rec.CustomActionID)) return;
  if (rec.SerializeAs.empty()) throw Exception("Action [" + rec.Name + "] had no serialize as value");
  TSerializationRegistry::RegisterProxy(*rec.ActionClass, rec.SerializeAs, rec.CustomActionID);
  Add(std::make_shared<TMwActionTypeData>(TMwActionTypeData{.ActionClass = rec.ActionClass,
                                                            .Name = rec.Name,
                                                            .Category = rec.Category,
                                                            .Package = rec.Package,
                                                            .ActionTypeID = rec.CustomActionID,
                                                            .Keywords = rec.SearchKeyWords,
                                                            .SerializeAs = rec.SerializeAs}));
}

void TCoreActionService::UnregisterCustomAction(const std::string& name, const std::string& category, const std::string& customActionID) {
  Notify([&](IActionRegistrationNotifier& n) { n.ActionUnregistered(customActionID); });
  auto& index = customActionID.empty() ? FByName : FByKey;
  auto it = index.find(customActionID.empty() ? name : customActionID);
  if (it == index.end() || it->second->ActionTypeID.empty()) return;  // built-in types stay
  auto type = it->second;
  TSerializationRegistry::UnregisterProxy(type->SerializeAs);
  std::erase_if(FByName, [&](auto& entry) { return entry.second == type; });
  std::erase_if(FByKey, [&](auto& entry) { return entry.second == type; });
  for (auto& c : FCategories) std::erase(c->Types, type);
}

}  // namespace Brantex
