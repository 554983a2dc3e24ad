#include "Core/Options/Service.h"

#include "Core/Utils/ErrorReport.h"
#include "Core/Utils/ProductFiles.h"

namespace Brantex {

// ---- TMwOptionsList --------------------------------------------------------------------------------------------------------------------

POptionsObject TMwOptionsList::FindOptions(std::string_view category, std::string_view name) const {
  for (const POptionsObject& object : FOptions) {
    if (Text::Same(object->GetOptionsCategory(), category) && Text::Same(object->GetOptionsName(), name)) return object;
  }
  return nullptr;
}

POptionsObject TMwOptionsList::FindScriptOptions(std::string_view name) const {
  if (name.empty()) return nullptr;
  for (const POptionsObject& object : FOptions) {
    if (Text::Same(object->GetOptionsName(), name) || Text::Find(object->GetOptionKey(), name) != std::string::npos) return object;
  }
  return nullptr;
}

bool TMwOptionsList::IsModified() const {
  return std::any_of(FOptions.begin(), FOptions.end(), [](const POptionsObject& object) { return object->IsModified(); });
}

std::vector<std::string> TMwOptionsList::GetFaults() const {
  std::vector<std::string> faults;
  for (const POptionsObject& object : FOptions) {
    for (const auto& [name, fault] : object->GetUnreadable()) {
      faults.push_back("The setting " + name + " of \"" + object->GetOptionsName() + "\" in " +
                       TMwOptionsStore(object->GetOptionType()).GetFilename() + " can't be read: " + fault);
    }
  }
  return faults;
}

void TMwOptionsList::Load(TMwOptionsObject& object, TMwOptionsStore& store) {
  const std::string& oldKey = object.GetOldVersionOptionKey();
  object.FWasUpgraded = !store.HasKey(object.GetOptionKey()) && !oldKey.empty() && store.HasKey(oldKey);
  store.SetKey(object.FWasUpgraded ? oldKey : object.GetOptionKey(), false);
  object.LoadOptions(store);
  object.ClearModified();  // what it has found out by itself is no choice of the user
  object.FOldEntries.clear();
  if (!object.FWasUpgraded) return;
  const auto fresh = std::static_pointer_cast<TMwOptionsObject>(object.ClassType().Create());
  const auto defaults = fresh->Entries();
  for (const auto& entry : object.FUnmodified) {
    if (object.GetUnreadable().contains(entry.first)) object.FOldEntries.emplace_back(entry.first, store.ReadString(entry.first, {}));
    else if (std::find(defaults.begin(), defaults.end(), entry) == defaults.end()) object.FOldEntries.push_back(entry);
  }
}

std::string TMwOptionsList::LoadOptions() {
  std::string failures;
  for (TMwOptionType type : {TMwOptionType::ktUser, TMwOptionType::ktMachine}) {
    TMwOptionsStore store(type);
    for (const POptionsObject& object : FOptions) {
      if (object->GetOptionType() != type) continue;
      object->FLoadFailed = true;
      try {
        Load(*object, store);
        object->FLoadFailed = false;
      } catch (const std::exception& e) {
        failures +=
            "\r\nThe options \"" + object->GetOptionsName() + "\" could not be loaded from " + store.GetFilename() + ": " + e.what();
      }
    }
  }
  for (const std::string& fault : GetFaults()) failures += "\r\n" + fault;
  return failures.empty() ? failures : failures.substr(2);
}

void TMwOptionsList::Save(TMwOptionsObject& object, TMwOptionsStore& store) {
  store.Change([&] {
    if (object.FWasUpgraded) store.SetKey(object.GetOldVersionOptionKey(), true);
    store.SetKey(object.GetOptionKey(), false);
    for (const auto& [name, value] : object.FOldEntries) store.WriteUnchanged(name, value);
    object.SaveOptions(store);
  });
  object.FWasUpgraded = false;
  object.FOldEntries.clear();
}

void TMwOptionsList::SaveOptions(bool force, bool writeVersionStamp) {
  std::string failures;
  for (TMwOptionType type : {TMwOptionType::ktUser, TMwOptionType::ktMachine}) {
    TMwOptionsStore store(type);
    const bool isUser = type == TMwOptionType::ktUser, canWrite = isUser || force || IsStonemillINIWritable();
    for (const POptionsObject& object : FOptions) {
      if (object->GetOptionType() != type || object->FLoadFailed) continue;
      bool saved = false;
      try {
        if (canWrite) Save(*object, store);
        saved = canWrite;
      } catch (const std::exception&) {
        if (!isUser) throw;
      }
      if (!saved) failures += "\r\n" + object->GetOptionsName() + " (failed writing to Corvane" + (isUser ? " User INI)" : " INI)");
    }
    if (canWrite) store.Commit();
  }
  if (writeVersionStamp) {
    try {
      TMwOptionsStore store(TMwOptionType::ktMachine);
      store.SetKey("Stonemill", false);
      store.WriteString("MwVersion", "7.0.0.2101");
      store.Commit();
    } catch (const std::exception&) {
      // Only a note for whoever looks into the file.
    }
  }
  if (!force && !failures.empty()) throw Exception("\r\nThe following options could not be saved: " + failures);
}

// ---- TOptionsService -------------------------------------------------------------------------------------------------------------------

TOptionsService& OptionsService() {
  static auto* service = new TOptionsService;
  return *service;
}

void TOptionsService::RegisterOptions(std::function<POptionsObject()> make) {
  std::lock_guard lock(FLock);
  FRegistered.push_back(std::move(make));
}

void TOptionsService::ResetRegisteredOptionsList() {
  std::lock_guard lock(FLock);
  FList.reset();
  FMade = 0;
}

std::shared_ptr<TMwOptionsList> TOptionsService::OptionsList() {
  std::string failures;
  std::shared_ptr<TMwOptionsList> list;
  {
    std::lock_guard lock(FLock);
    if (FList && FMade == FRegistered.size()) return FList;
    std::vector<POptionsObject> options, added;
    if (FList) options = FList->FOptions;
    while (FMade < FRegistered.size()) {
      POptionsObject object = FRegistered[FMade++]();
      if (TMwOptionsList(options).FindOptions(object->GetOptionsCategory(), object->GetOptionsName())) continue;
      options.push_back(object);
      added.push_back(object);
    }
    list = FList = std::make_shared<TMwOptionsList>(std::move(options));
    failures = TMwOptionsList(std::move(added)).LoadOptions();
  }
  if (!failures.empty()) ReportGlobalError(failures);
  return list;
}

}  // namespace Brantex
