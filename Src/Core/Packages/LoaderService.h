#pragma once
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "Core/Packages/LoadContext.h"
#include "Platform/Exception.h"
#include "Platform/Text.h"

namespace Brantex {

struct EPackageError : Exception {
  using Exception::Exception;
};

enum class TPackageErrorReason { erLoadingError, erAlreadyLoaded, erCustomErrorMessage };
using TPackageLoadErrorCallback = std::function<void(TPackageErrorReason reason, const std::string& packageName, const std::string& error)>;
using TPackageLoadFeedbackProc = std::function<void(const std::string& message)>;  // an empty text ends the progress

class TPackageLoadContext : public IPackageLoadContext {
 public:
  explicit TPackageLoadContext(bool isIDE) : FIsIDE(isIDE) {}
  bool GetIsIDE() override { return FIsIDE; }
  void AddSystemVariable(const std::string& name, const std::string& defaultValue, const std::string& comment) override;
  bool IsSystemVariableDefined(const std::string& name) override;

 private:
  bool FIsIDE;
};

// Packages by the path of their library, which is compared without case.
class TPackageList {
 public:
  struct TItem {
    std::string Name, Description;
    void* Module = nullptr;  // while it is loaded
    bool IsWaiting = false;  // until somebody asks for what it brings
  };
  int PackageIndex(std::string_view name) const;  // -1 when there is none
  bool PackageInList(std::string_view name, bool checkLoaded) const;
  void RemovePackage(std::string_view name);
  void LoadFromCommaDelimitedList(std::string_view text);  // parted by ";", each a file or "file=description"
  std::vector<TItem> Items;
};

// Loads the libraries that add actions, options and classes to the core. A host does so on its main thread before it opens a project. It may let packages
// wait: those that have a list of their names beside them (`PackageNames.cpp`) are then loaded by whoever asks for one, on any thread.
class TCorePackageLoaderService {
 public:
  TCorePackageLoaderService() = default;
  TCorePackageLoaderService(const TCorePackageLoaderService&) = delete;
  TCorePackageLoaderService& operator=(const TCorePackageLoaderService&) = delete;
  ~TCorePackageLoaderService() { UnloadPackages(); }

  // Loads the packages of `exclusivePackages` (paths parted by ";"), or without any those that the settings enable. One that fails is told to the error
  // callback, and the others load.
  void LoadPackages(bool isIDE, bool showFileNames, const TPackageLoadFeedbackProc& feedback, const std::string& exclusivePackages);
  bool LoadPackage(const std::string& name, IPackageLoadContext& context);  // raises EPackageError, or what the package raises
  void SetMayWait(bool value) { FMayWait = value; }                         // before LoadPackages
  bool LoadFor(std::string_view name);  // the package that brings it, a type as files name it or a constant; false: no waiting one does
  void LoadWaiting();                   // all, for who needs more than a name
  bool IsPackageLoaded(std::string_view name) const;
  // Runs the packages' closing entries. The libraries stay in memory, since objects of theirs may live on.
  void UnloadPackages();
  void UnloadPackageList(TPackageList& list);

  TPackageList& GetKnownPackages() { return FKnownPackages; }
  TPackageList& GetDynamicallyLoadedPackages() { return FDynamicallyLoadedPackages; }  // kept by others who load packages
  const std::vector<std::string>& GetKnownPackageDescriptions() const { return FKnownPackageDescriptions; }
  void SetErrorCallback(TPackageLoadErrorCallback callback) { FErrorCallback = std::move(callback); }
  const TPackageLoadErrorCallback& GetErrorCallback() const { return FErrorCallback; }

 private:
  void AddPackagesOfOptions();
  void LoadItem(TPackageList::TItem& item, IPackageLoadContext& context);
  void LoadWaiting(TPackageList::TItem& item);
  void ReadNames();
  void Report(TPackageErrorReason reason, const std::string& name, const std::string& error) const;

  TPackageList FKnownPackages, FDynamicallyLoadedPackages;
  TPackageLoadErrorCallback FErrorCallback;
  std::vector<std::string> FKnownPackageDescriptions;
  bool FMayWait = false;
  std::once_flag FNamesAreRead;
  std::unordered_map<std::string, size_t, Text::HashNoCase, Text::EqualNoCase>
      FNames;                     // of packages that may wait, with their places in the list
  std::recursive_mutex FLoading;  // a package that registers may ask for a name
};

TCorePackageLoaderService& CorePackageLoaderService();

}  // namespace Brantex
