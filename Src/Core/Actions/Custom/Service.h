#pragma once
#include "Core/Actions/Custom/Types.h"
#include "Core/Packages/LoaderService.h"

namespace Brantex {

// The packages of custom actions that this process knows: it finds their files, makes their actions known as action types, their property
// sets and settings too, and answers for them. A host loads and unloads on its own thread, before it opens a project or while none runs;
// after that anybody may ask.
class TMwCustomActionServices {
 public:
  using PPackage = std::shared_ptr<const TMwUserActionPackageDef>;

  // The files of `packageList` (parted by commas), or without any those that the settings name and the new ones in the two folders where
  // packages lie. A file that fails is told to the error callback, and the others load. Only an editor changes the settings.
  void LoadPackages(bool isIDE, bool showFileNames, const std::string& packageList = {});
  // Takes up what the file says now. An error leaves what is loaded as it is; true when the package is current afterwards.
  bool ReloadPackage(const std::string& fileName);
  void ReloadAllPackages();  // raises at the end for those that failed
  void LoadNewPackages();    // that somebody has put where packages lie since the start
  bool UnloadPackage(const std::string& fileName);
  PPackage LoadPackageFromBytes(const std::string& bytes, const std::string& fileName, bool isIDE);  // null when it failed
  PPackage LoadEncryptedPackageFromBytes(const std::string& bytes, const std::string& fileName, bool isIDE);

  // None of these knows case; null when there is none.
  PMwUserActionDef GetActionDef(const std::string& actionTypeID) const;
  PPackage GetActionPackage(const std::string& actionTypeID) const;
  PPackage GetOptionsPackage(const std::string& optionGUID) const;
  const TMwUserOptionsDef* GetOptionsDef(const std::string& optionGUID) const;
  void TellWarnings(const TMwUserActionPackageDef& package) const;         // once, to a project that uses its actions
  std::string ResolveActionTypeID(const std::string& actionTypeID) const;  // the current ID for one that was replaced
  int GetChangeCount() const { return FChangeCount; }                      // another number: packages were loaded or unloaded
  int GetActionDefCount() const { return int(FActionIndex.size()); }

  void SetPackageErrorCallback(TPackageLoadErrorCallback callback) { FOnError = std::move(callback); }
  void SetPackageFeedbackCallback(TPackageLoadFeedbackProc callback) { FOnFeedback = std::move(callback); }

 private:
  template <class V>
  using TNameMap = std::map<std::string, V, Text::LessNoCase>;
  void LoadKnownPackages(bool isIDE, bool showFileNames);
  bool LoadPackageFile(const std::string& fileName, bool isIDE, const std::string& description);
  bool RegisterPackage(const std::shared_ptr<TMwUserActionPackageDef>& package, bool isIDE, const std::string& description);
  bool RegisterActions(const TMwUserActionPackageDef& package, const std::string& description);
  void RegisterOptions(const TMwUserActionPackageDef& package);
  void LoadAssociatedLibrary(const TMwUserActionPackageDef& package, bool isIDE);
  void Report(TPackageErrorReason reason, const std::string& name, const std::string& error) const;

  std::map<std::string, std::shared_ptr<TMwUserActionPackageDef>> FPackages;  // by file name, in which letters count
  TNameMap<std::string> FActionIndex, FOptionIndex;                           // from an ID to the file name
  int FChangeCount = 0;
  TPackageLoadErrorCallback FOnError;
  TPackageLoadFeedbackProc FOnFeedback;
};

std::vector<std::string> GetActionPackageFolders();  // where people put packages
std::string HowToReplace(
    const std::vector<std::string>& missingTypes);   // lines that say it of actions, or where a package of them would be found
TMwCustomActionServices& CustomActionServices();     // the process's one

void RegisterCustomActionClasses();  // the classes that do the work, also for project files

}  // namespace Brantex
