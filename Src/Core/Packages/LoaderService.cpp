#include "Core/Packages/LoaderService.h"

#include <dlfcn.h>

#include "Core/Options/Service.h"
#include "Core/Packages/ActionService.h"
#include "Core/Packages/List.h"
#include "Core/Utils/Path.h"
#include "Core/Variables/GlobalNamespaceManager.h"
#include "Core/Variables/Namespace.h"
#include "Platform/Files.h"
#include "Platform/Module.h"

namespace Brantex {
namespace {

constexpr const char* cPackageExtension = ".so";

// The list of a package's names, where the build made one.
std::string NamesFile(const std::string& package) { return std::filesystem::path(package).replace_extension(".names").string(); }

template <class F>
F* Entry(void* module, const char* name) {
  return reinterpret_cast<F*>(dlsym(module, name));
}

// The module, or null when the library has nothing to register.
void* Load(const std::string& file, IPackageLoadContext& context) {
  std::string path = TPathUtils::ExpandRelativePath(file, GetPackageFolder());  // never a search through the system's folders
  void* module = nullptr;
  try {
    module = OpenLibrary(path);
  } catch (const EModuleError& e) {
    throw EPackageError("The package " + path + " cannot be loaded: " + e.what());
  }
  auto initialize = Entry<decltype(Initialize)>(module, "Initialize");
  if (!initialize) {
    dlclose(module);
    throw EPackageError(path + " is not an action package");
  }
  initialize();
  ActionService().SetCurrentPackage(file);
  auto registration = Entry<decltype(MwRegister)>(module, "MwRegister");
  if (!registration) return nullptr;
  registration(context);
  return module;
}

}  // namespace

TCorePackageLoaderService& CorePackageLoaderService() {
  static auto* service = new TCorePackageLoaderService;
  return *service;
}

// ---- The package's view ----------------------------------------------------------------------------------------------------------------

void TPackageLoadContext::AddSystemVariable(const std::string& name, const std::string& defaultValue, const std::string& comment) {
  TCoreGlobalVariableNamespaceManager::Service().GetSystemVariableNamespace()->AddVariable(name, "System", TVariableType::btVariant, {},
                                                                                           defaultValue, false, false, false, {}, comment);
}

bool TPackageLoadContext::IsSystemVariableDefined(const std::string& name) {
  return TCoreGlobalVariableNamespaceManager::Service().GetSystemVariableNamespace()->IsVariableDefined(name);
}

// ---- TPackageList ----------------------------------------------------------------------------------------------------------------------

int TPackageList::PackageIndex(std::string_view name) const {
  auto it = std::find_if(Items.begin(), Items.end(), [&](const TItem& item) { return Text::Same(item.Name, name); });
  return it == Items.end() ? -1 : int(it - Items.begin());
}

bool TPackageList::PackageInList(std::string_view name, bool checkLoaded) const {
  int index = PackageIndex(name);
  return index >= 0 && (!checkLoaded || Items[size_t(index)].Module);
}

void TPackageList::RemovePackage(std::string_view name) {
  int index = PackageIndex(name);
  if (index >= 0) Items.erase(Items.begin() + index);
}

void TPackageList::LoadFromCommaDelimitedList(std::string_view text) {
  std::vector<std::string> names = Text::Split(text, ';');
  if (!names.empty() && names.back().empty()) names.pop_back();
  for (const std::string& name : names) {
    const size_t mark = std::min(name.find('='), name.size());
    Items.push_back({name.substr(0, mark), name.substr(std::min(mark + 1, name.size()))});
  }
}

// ---- Loading ---------------------------------------------------------------------------------------------------------------------------

void TCorePackageLoaderService::Report(TPackageErrorReason reason, const std::string& name, const std::string& error) const {
  if (FErrorCallback) FErrorCallback(reason, name, error);
}

void TCorePackageLoaderService::AddPackagesOfOptions() {
  TMwPackagesList packages;
  packages.LoadFromOptions();
  for (int i = 0; i < packages.GetCount(); ++i) {
    if (packages.IsEnabled(i)) FKnownPackages.Items.push_back({packages.GetPackageFile(i), packages.GetDescription(i)});
  }
}

void TCorePackageLoaderService::LoadItem(TPackageList::TItem& item, IPackageLoadContext& context) {
  try {
    item.Module = Load(item.Name, context);
  } catch (const std::exception& e) {
    Report(TPackageErrorReason::erLoadingError, item.Name, e.what());
  }
}

void TCorePackageLoaderService::LoadPackages(bool isIDE, bool showFileNames, const TPackageLoadFeedbackProc& feedback,
                                             const std::string& exclusivePackages) {
  TPackageLoadContext context(isIDE);
  if (exclusivePackages.empty()) AddPackagesOfOptions();
  else FKnownPackages.LoadFromCommaDelimitedList(exclusivePackages);
  std::set<std::string, Text::LessNoCase> loadedNow;
  for (TPackageList::TItem& item : FKnownPackages.Items) {
    if (!Text::EndsWith(item.Name, cPackageExtension)) continue;
    const std::string& description = item.Description.empty() ? item.Name : item.Description;
    FKnownPackageDescriptions.push_back(description);
    if (item.Module || !loadedNow.insert(FileNameOf(item.Name)).second) {
      Report(TPackageErrorReason::erAlreadyLoaded, item.Name + " (" + description + ")", {});
      continue;
    }
    item.IsWaiting = FMayWait && TPathUtils::FileExists(NamesFile(item.Name));
    if (item.IsWaiting) continue;
    if (feedback) feedback(showFileNames ? "Loading  : " + item.Name : "Loading  : " + item.Description + "...");
    LoadItem(item, context);
  }
  if (feedback) feedback({});
  ActionService().SetCurrentPackage({});
}

void TCorePackageLoaderService::ReadNames() {
  for (size_t i = 0; FMayWait && i < FKnownPackages.Items.size(); ++i) {
    const std::string file = NamesFile(FKnownPackages.Items[i].Name);
    if (!TPathUtils::FileExists(file)) continue;
    for (const std::string& name : Text::Split(ReadFile(file), '\n')) FNames.emplace(name, i);
  }
}

bool TCorePackageLoaderService::LoadFor(std::string_view name) {
  std::call_once(FNamesAreRead, [this] { ReadNames(); });
  const auto found = FNames.find(name);
  if (found == FNames.end()) return false;
  LoadWaiting(FKnownPackages.Items[found->second]);
  return true;
}

void TCorePackageLoaderService::LoadWaiting() {
  for (TPackageList::TItem& item : FKnownPackages.Items) LoadWaiting(item);
}

// Whoever comes while another thread loads it finds it complete.
void TCorePackageLoaderService::LoadWaiting(TPackageList::TItem& item) {
  std::lock_guard lock(FLoading);
  if (!std::exchange(item.IsWaiting, false)) return;
  TPackageLoadContext context(false);
  LoadItem(item, context);
  ActionService().SetCurrentPackage({});
  OptionsService().OptionsList();  // what is wrong with its settings is told now
}

bool TCorePackageLoaderService::LoadPackage(const std::string& name, IPackageLoadContext& context) {
  if (FKnownPackages.PackageInList(name, true)) return true;
  FKnownPackages.Items.push_back({name, FileNameOf(name)});
  void* module = Load(name, context);
  FKnownPackages.Items.back().Module = module;
  return module != nullptr;
}

bool TCorePackageLoaderService::IsPackageLoaded(std::string_view name) const {
  return FKnownPackages.PackageInList(name, true) || FDynamicallyLoadedPackages.PackageInList(name, true);
}

void TCorePackageLoaderService::UnloadPackages() {
  UnloadPackageList(FKnownPackages);
  UnloadPackageList(FDynamicallyLoadedPackages);
}

void TCorePackageLoaderService::UnloadPackageList(TPackageList& list) {
  for (TPackageList::TItem& item : list.Items) {
    void* module = std::exchange(item.Module, nullptr);
    auto finalize = module ? Entry<decltype(Finalize)>(module, "Finalize") : nullptr;
    if (finalize) finalize();
  }
}

}  // namespace Brantex
