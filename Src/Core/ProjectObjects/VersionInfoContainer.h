#pragma once
#include <array>
#include <functional>
#include <string>

#include "Core/ProjectObjects/PropertySet.h"

namespace Brantex {

enum class TVersionFileType { Application = 1, DLL = 2, Driver = 3, VXD = 5 };

// The version settings of a Windows program or library that is about to be built, and the resource script that a resource compiler makes of them.
class TVersionInfoContainer {
 public:
  // Expands the expressions in a value; false when that fails.
  using TTryExpandProc = std::function<bool(const std::string& name, const std::string& value, std::string& result)>;
  explicit TVersionInfoContainer(TTryExpandProc expand) : FExpand(std::move(expand)) {}

  std::array<int, 4> Numbers{};  // major, minor, release, build
  std::string ProductVersion;
  bool IsDebug = false, IsPreRelease = false, IsPrivate = false, IsSpecial = false;
  TVersionFileType FileType = TVersionFileType::Application;
  int FileSubType = 0, Locale = 1033, CodePage = 1252;
  TStrings VersionInfoKeys;  // name=value: the texts of the resource
  bool IncludeCompileDate = false;
  bool LinkFileAndProductVersion = true;                                            // the product has the file's version
  bool AutoUpdateFileVersionString = true, AutoUpdateProductVersionString = false;  // the texts follow the numbers

  std::string GetFileVersion() const;
  std::string GetProductVersion() const;
  std::string GetFileFlagString() const;

  // Takes over what a "Win32 Version Numbers" or "Win32 Version Info" set says; the latter replaces all texts. Raises for any other set.
  void LoadFromPropertySet(IPropertySet& propertySet);

  // Told both versions, which it may change; false ends the script there.
  using TVersionsCallback = std::function<bool(std::string& fileVersion, std::string& productVersion)>;
  // Adds the lines of the script. False when a value does not expand or the callback says so; the lines so far then stay.
  bool GenerateVersionInfoRC(TStrings& script, const std::string& projectName, bool addVersionHeader,
                             const TVersionsCallback& callback = {});

 private:
  void SetProperty(const std::string& name, const std::string& value);
  void SetFlag(bool& flag, const std::string& key, const std::string& value);
  TTryExpandProc FExpand;
};

}  // namespace Brantex
