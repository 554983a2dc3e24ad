#pragma once
#include "Core/ProjectObjects/PropertySet.h"
#include "Core/Serialization/Properties.h"

namespace Brantex {

// Base of the property sets. The properties of a set are those that its class publishes.
class TMwPropertySetObject : public TSerializableObject, public IPropertySet {
 public:
  CORVANE_CLASS(TMwPropertySetObject)
  static constexpr const char* kCategory = "PropertySetObject";
  void Init() override;
  void Loaded() override;

  std::string GetCategory() const override { return kCategory; }
  std::string GetName() const override { return FName; }
  void SetName(const std::string& value) override { FName = value; }
  void Reset() override;  // to the values of the project file, and without one to those of a new set

  bool HasProperty(const std::string& name) override;
  std::string GetPropertyAsString(const std::string& name, bool raiseExceptions) override;
  void SetPropertyAsString(const std::string& name, const std::string& value, bool raiseExceptions) override;
  bool CanAcceptValue(const std::string& name, const std::string& value, std::string& typeName) override;
  std::vector<std::string> GetMemberNames(bool excludeOptions = false) override;
  std::string GetPropertyAlias(const std::string& name) override { return name; }
  TStrings& GetExcludedProperties() override { return FExcludedProperties; }

 protected:
  virtual void InternalReset() {}
  virtual bool IsOption(const std::string& name) const { return false; }  // says how the values are used, and is none itself

 private:
  const TProperty* Find(const std::string& name) const;  // null also for an excluded one
  std::string GetPropertyFromScript(std::vector<TVariant>& arguments);
  void SetPropertyFromScript(std::vector<TVariant>& arguments);

  std::string FName;
  TStrings FExcludedProperties;
  std::vector<std::pair<const TProperty*, TVariant>> FStoredValues;  // what the project file says
};

// The version of a Windows program or library.
class TMwWin32VersionNumberPropertySetObject : public TMwPropertySetObject {
 public:
  CORVANE_CLASS(TMwWin32VersionNumberPropertySetObject)
  std::string TypeName() const override { return "Win32 Version Numbers"; }
  std::string ToString() override;
  void InternalReset() override;

  int MajorVersion = 0, MinorVersion = 0, ReleaseVersion = 0, BuildVersion = 0;
  bool LinkProductVersion = true, AutoUpdateFileVersionString = true, AutoUpdateProductVersionString = true;

 protected:
  bool IsOption(const std::string& name) const override;
};

// All that the version resource of a Windows program says.
class TMwWin32VersionInfoPropertySet : public TMwWin32VersionNumberPropertySetObject, public IHoldsOwnTexts {
 public:
  CORVANE_CLASS(TMwWin32VersionInfoPropertySet)
  std::string TypeName() const override { return "Win32 Version Info"; }
  void InternalReset() override;
  std::string GetPropertyAlias(const std::string& name) override;

  std::string GetProductVersion() { return LinkProductVersion ? ToString() : FProductVersion; }
  void SetProductVersion(const std::string& value) { FProductVersion = value; }
  const std::string* OwnTextOf(const TProperty& property) const override {
    return property.Name == "ProductVersion" ? &FProductVersion : nullptr;
  }
  void Loaded() override;
  void Reset() override;

  std::string CompanyName, FileDescription, InternalName, LegalCopyright, LegalTrademarks, OriginalFilename, ProductName, CompileDate,
      FileVersionString, ProductVersionString, SpecialBuildDetails;
  bool FileFlagDebug = false, FileFlagSpecial = false, FileFlagPrivate = false, FileFlagPreRelease = false;
  bool FileTypeDRV = false, FileTypeDLL = false, FileTypeVXD = false, IncludeCompileDate = true;
  uint32_t FileSubType = 0;

 private:
  std::string FProductVersion, FStoredProductVersion;  // while it is linked, reading the property gives the numbers
};

// The versions of a .NET assembly and of its file. While they are linked, each number of the assembly is the file's too.
class TMwDotNetVersionNumberPropertySetObject : public TMwPropertySetObject {
 public:
  CORVANE_CLASS(TMwDotNetVersionNumberPropertySetObject)
  std::string TypeName() const override { return ".Net Assembly Numbers"; }
  std::string ToString() override;
  void InternalReset() override;

  int GetMajorVersion() const { return FMajorVersion; }
  void SetMajorVersion(int value) { SetNumber(FMajorVersion, FileMajorVersion, value); }
  int GetMinorVersion() const { return FMinorVersion; }
  void SetMinorVersion(int value) { SetNumber(FMinorVersion, FileMinorVersion, value); }
  int GetBuildVersion() const { return FBuildVersion; }
  void SetBuildVersion(int value) { SetNumber(FBuildVersion, FileBuildVersion, value); }
  int GetRevisionVersion() const { return FRevisionVersion; }
  void SetRevisionVersion(int value) { SetNumber(FRevisionVersion, FileRevisionVersion, value); }

  int FileMajorVersion = 0, FileMinorVersion = 0, FileBuildVersion = 0, FileRevisionVersion = 0;
  bool LinkFileVersion = true;

 private:
  void SetNumber(int& number, int& fileNumber, int value) {
    number = value;
    if (LinkFileVersion) fileNumber = value;
  }
  int FMajorVersion = 0, FMinorVersion = 0, FBuildVersion = 0, FRevisionVersion = 0;
};

class TMwDotNetVersionInfoPropertySetObject : public TMwDotNetVersionNumberPropertySetObject {
 public:
  CORVANE_CLASS(TMwDotNetVersionInfoPropertySetObject)
  std::string TypeName() const override { return ".Net Assembly Info"; }
  void InternalReset() override;

  std::string Title, Description, Company, Product, Copyright, Trademark, InformationalVersion;
};

}  // namespace Brantex
