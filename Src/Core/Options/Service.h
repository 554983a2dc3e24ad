#pragma once
#include <functional>
#include <mutex>

#include "Core/Options/Interfaces.h"

namespace Brantex {

// The live option objects in the order of their registration, loaded from both files.
class TMwOptionsList {
 public:
  explicit TMwOptionsList(std::vector<POptionsObject> options) : FOptions(std::move(options)) {}

  POptionsObject FindOptions(std::string_view category, std::string_view name) const;  // null when there is none
  // For scripts: by the whole name, or by any part of the section's name.
  POptionsObject FindScriptOptions(std::string_view name) const;
  int GetCount() const { return int(FOptions.size()); }
  POptionsObject GetOptions(int index) const { return index < 0 || index >= GetCount() ? nullptr : FOptions[size_t(index)]; }
  bool IsModified() const;
  std::vector<std::string> GetFaults() const;  // a line for each setting that can't be read

  // Each object by itself: one that fails keeps its defaults and is left alone by later saves. What failed comes back as lines.
  std::string LoadOptions();
  // Raises at the end when objects could not be saved, unless forced; also writes the machine's options when `force` is set and their file looks
  // read-only.
  void SaveOptions(bool force, bool writeVersionStamp);

 private:
  void Load(TMwOptionsObject& object, TMwOptionsStore& store);
  static void Save(TMwOptionsObject& object, TMwOptionsStore& store);
  friend class TOptionsService;
  std::vector<POptionsObject> FOptions;
};

// Knows the option classes of the core and of all packages. Their live objects are made when somebody first asks for one after their registration; those
// that there are stay.
class TOptionsService {
 public:
  // The first class of a category and name counts.
  template <class T>
  void RegisterOptions() {
    RegisterOptions([] { return POptionsObject(New<T>()); });
  }
  void RegisterOptions(std::function<POptionsObject()> make);

  POptionsObject FindOptions(std::string_view category, std::string_view name) { return OptionsList()->FindOptions(category, name); }
  POptionsObject FindScriptOptions(std::string_view name) { return OptionsList()->FindScriptOptions(name); }
  // The live object of a class; null when the class was not registered.
  template <class T>
  std::shared_ptr<T> Find() {
    auto list = OptionsList();
    for (int i = 0; i < list->GetCount(); ++i) {
      if (auto options = std::dynamic_pointer_cast<T>(list->GetOptions(i))) return options;
    }
    return nullptr;
  }

  std::shared_ptr<TMwOptionsList> OptionsList();
  void ResetRegisteredOptionsList();  // the next request reads the settings anew

 private:
  std::recursive_mutex FLock;  // an object that is loaded may ask for another
  std::vector<std::function<POptionsObject()>> FRegistered;
  std::shared_ptr<TMwOptionsList> FList;
  size_t FMade = 0;  // of the registered ones
};

TOptionsService& OptionsService();

}  // namespace Brantex
