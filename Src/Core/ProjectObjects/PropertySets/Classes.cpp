#include "Core/ProjectObjects/PropertySets/Classes.h"

#include "Core/Utils/TextParts.h"

namespace Brantex {
namespace {

std::string Joined(std::initializer_list<int> numbers) {
  std::string text;
  for (int number : numbers) text.append(text.empty() ? "" : ".").append(std::to_string(number));
  return text;
}

}  // namespace

// ---- What all sets do alike ------------------------------------------------------------------------------------------------------------

void TMwPropertySetObject::Init() {
  TSerializableObject::Init();
  InternalReset();
}

void TMwPropertySetObject::Loaded() {
  TSerializableObject::Loaded();
  FStoredValues.clear();
  for (const TProperty* property : ClassType().Properties()) {
    if (property->IsPublished && property->Set && property->Name != "Name") FStoredValues.emplace_back(property, property->Get(*this));
  }
}

void TMwPropertySetObject::Reset() {
  InternalReset();
  for (const auto& [property, value] : FStoredValues) property->Set(*this, value);
}

const TProperty* TMwPropertySetObject::Find(const std::string& name) const {
  const TProperty* property = ClassType().FindProperty(name);
  return property && property->IsPublished && FExcludedProperties.IndexOf(name) < 0 ? property : nullptr;
}

bool TMwPropertySetObject::HasProperty(const std::string& name) { return Find(name) != nullptr; }

std::string TMwPropertySetObject::GetPropertyAsString(const std::string& name, bool raiseExceptions) {
  if (FExcludedProperties.IndexOf(name) >= 0) throw EPropertySetException("Property " + name + " is excluded from this property set.");
  if (const TProperty* property = Find(name)) return GetPropAsString(*this, *property);
  if (raiseExceptions) throw EPropertySetException("Object does not have a property named : " + name);
  return {};
}

void TMwPropertySetObject::SetPropertyAsString(const std::string& name, const std::string& value, bool) {
  if (const TProperty* property = Find(name)) SetPropAsString(*this, *property, value);
}

bool TMwPropertySetObject::CanAcceptValue(const std::string& name, const std::string& value, std::string& typeName) {
  typeName.clear();
  const TProperty* property = Find(name);
  if (!property) return false;
  switch (property->Type.Kind) {
    case TValueKind::Integer: typeName = "Integer"; return StrIsInt(value);
    case TValueKind::Boolean: typeName = "Boolean"; return value.empty() || StrIsBool(value);
    case TValueKind::String: typeName = "String"; return true;
    default: return false;  // no set has others
  }
}

std::vector<std::string> TMwPropertySetObject::GetMemberNames(bool excludeOptions) {
  std::vector<std::string> names;
  for (const TProperty* property : ClassType().Properties()) {
    if (Find(property->Name) && !(excludeOptions && IsOption(property->Name))) names.push_back(property->Name);
  }
  return names;
}

std::string TMwPropertySetObject::GetPropertyFromScript(std::vector<TVariant>& arguments) {
  if (arguments.empty()) throw EDispatchError(EDispatchError::BadParamCount);
  return GetPropertyAsString(arguments[0].ToText(), arguments.size() < 2 || arguments[1].ToBool());
}

void TMwPropertySetObject::SetPropertyFromScript(std::vector<TVariant>& arguments) {
  if (arguments.size() < 2) throw EDispatchError(EDispatchError::BadParamCount);
  SetPropertyAsString(arguments[0].ToText(), arguments[1].ToText(), true);
}

// clang-format off
const TClass& TMwPropertySetObject::Class() {
  static const TClass& info = Describe<TMwPropertySetObject, TSerializableObject>("TMwPropertySetObject")
      .Published<&TMwPropertySetObject::GetName, &TMwPropertySetObject::SetName>("Name")
      .Public<&TMwPropertySetObject::GetCategory>("Category").ScriptMember()
      .Method<&TMwPropertySetObject::TypeName>("TypeName")
      .Method<&TMwPropertySetObject::HasProperty>("HasProperty", {"name"})
      .ScriptMethod<&TMwPropertySetObject::GetPropertyFromScript>("GetPropertyAsString")
      .ScriptMethod<&TMwPropertySetObject::SetPropertyFromScript>("SetPropertyAsString");
  return info;
}
// clang-format on

// ---- Windows programs ------------------------------------------------------------------------------------------------------------------

std::string TMwWin32VersionNumberPropertySetObject::ToString() {
  return Joined({MajorVersion, MinorVersion, ReleaseVersion, BuildVersion});
}

void TMwWin32VersionNumberPropertySetObject::InternalReset() {
  MajorVersion = MinorVersion = ReleaseVersion = BuildVersion = 0;
  LinkProductVersion = AutoUpdateFileVersionString = AutoUpdateProductVersionString = true;
}

bool TMwWin32VersionNumberPropertySetObject::IsOption(const std::string& name) const {
  return name == "LinkProductVersion" || name == "AutoUpdateFileVersionString" || name == "AutoUpdateProductVersionString";
}

// clang-format off
const TClass& TMwWin32VersionNumberPropertySetObject::Class() {
  using T = TMwWin32VersionNumberPropertySetObject;
  static const TClass& info = Describe<T, TMwPropertySetObject>("TMwWin32VersionNumberPropertySetObject")
      .StoredAs("propertyset.win32.numbers")
      .Published<&T::MajorVersion>("MajorVersion")
      .Published<&T::MinorVersion>("MinorVersion")
      .Published<&T::ReleaseVersion>("ReleaseVersion")
      .Published<&T::BuildVersion>("BuildVersion")
      .Published<&T::LinkProductVersion>("LinkProductVersion").Default(true)
      .Published<&T::AutoUpdateFileVersionString>("AutoUpdateFileVersionString").Default(true)
      .Published<&T::AutoUpdateProductVersionString>("AutoUpdateProductVersionString").Default(true);
  return info;
}
// clang-format on

void TMwWin32VersionInfoPropertySet::InternalReset() {
  TMwWin32VersionNumberPropertySetObject::InternalReset();
  for (std::string* text : {&FProductVersion, &CompanyName, &FileDescription, &InternalName, &LegalCopyright, &LegalTrademarks,
                            &OriginalFilename, &ProductName, &CompileDate, &FileVersionString, &ProductVersionString}) {
    text->clear();
  }
  for (bool* flag : {&FileFlagDebug, &FileFlagSpecial, &FileFlagPrivate, &FileFlagPreRelease, &FileTypeDRV, &FileTypeDLL, &FileTypeVXD})
    *flag = false;
  FileSubType = 0;
  IncludeCompileDate = true;
}

void TMwWin32VersionInfoPropertySet::Loaded() {
  TMwWin32VersionNumberPropertySetObject::Loaded();
  FStoredProductVersion = FProductVersion;
}

void TMwWin32VersionInfoPropertySet::Reset() {
  TMwWin32VersionNumberPropertySetObject::Reset();
  FProductVersion = FStoredProductVersion;
}

std::string TMwWin32VersionInfoPropertySet::GetPropertyAlias(const std::string& name) {
  static const std::map<std::string_view, const char*, Text::LessNoCase> aliases = {{"FileTypeDLL", "DLL"},
                                                                                    {"FileFlagDebug", "DebugBuild"},
                                                                                    {"FileFlagSpecial", "SpecialBuild"},
                                                                                    {"FileFlagPrivate", "PrivateBuild"},
                                                                                    {"FileFlagPreRelease", "PreReleaseBuild"}};
  auto alias = aliases.find(name);
  return alias == aliases.end() ? name : alias->second;
}

// clang-format off
const TClass& TMwWin32VersionInfoPropertySet::Class() {
  using T = TMwWin32VersionInfoPropertySet;
  static const TClass& info = Describe<T, TMwWin32VersionNumberPropertySetObject>("TMwWin32VersionInfoPropertySet")
      .StoredAs("propertyset.win32.info")
      .Published<&T::GetProductVersion, &T::SetProductVersion>("ProductVersion")
      .Published<&T::CompanyName>("CompanyName")
      .Published<&T::FileDescription>("FileDescription")
      .Published<&T::InternalName>("InternalName")
      .Published<&T::LegalCopyright>("LegalCopyright")
      .Published<&T::LegalTrademarks>("LegalTrademarks")
      .Published<&T::OriginalFilename>("OriginalFilename")
      .Published<&T::ProductName>("ProductName")
      .Published<&T::CompileDate>("CompileDate")
      .Published<&T::FileVersionString>("FileVersionString")
      .Published<&T::ProductVersionString>("ProductVersionString")
      .Published<&T::SpecialBuildDetails>("SpecialBuildDetails")
      .Published<&T::FileFlagDebug>("FileFlagDebug")
      .Published<&T::FileFlagSpecial>("FileFlagSpecial")
      .Published<&T::FileFlagPrivate>("FileFlagPrivate")
      .Published<&T::FileFlagPreRelease>("FileFlagPreRelease")
      .Published<&T::FileTypeDRV>("FileTypeDRV")
      .Published<&T::FileTypeDLL>("FileTypeDLL")
      .Published<&T::FileTypeVXD>("FileTypeVXD")
      .Published<&T::FileSubType>("FileSubType")
      .Published<&T::IncludeCompileDate>("IncludeCompileDate").Default(true);
  return info;
}
// clang-format on

// ---- .NET assemblies -------------------------------------------------------------------------------------------------------------------

std::string TMwDotNetVersionNumberPropertySetObject::ToString() {
  return Joined({FMajorVersion, FMinorVersion, FBuildVersion, FRevisionVersion});
}

void TMwDotNetVersionNumberPropertySetObject::InternalReset() {
  FMajorVersion = FMinorVersion = FBuildVersion = FRevisionVersion = 0;
  FileMajorVersion = FileMinorVersion = FileBuildVersion = FileRevisionVersion = 0;
  LinkFileVersion = true;
}

// clang-format off
const TClass& TMwDotNetVersionNumberPropertySetObject::Class() {
  using T = TMwDotNetVersionNumberPropertySetObject;
  static const TClass& info = Describe<T, TMwPropertySetObject>("TMwDotNetVersionNumberPropertySetObject")
      .StoredAs("propertyset.dotnet.numbers")
      .Published<&T::GetMajorVersion, &T::SetMajorVersion>("MajorVersion")
      .Published<&T::GetMinorVersion, &T::SetMinorVersion>("MinorVersion")
      .Published<&T::GetBuildVersion, &T::SetBuildVersion>("BuildVersion")
      .Published<&T::GetRevisionVersion, &T::SetRevisionVersion>("RevisionVersion")
      .Published<&T::FileMajorVersion>("FileMajorVersion")
      .Published<&T::FileMinorVersion>("FileMinorVersion")
      .Published<&T::FileBuildVersion>("FileBuildVersion")
      .Published<&T::FileRevisionVersion>("FileRevisionVersion")
      .Published<&T::LinkFileVersion>("LinkFileVersion").Default(true);
  return info;
}
// clang-format on

void TMwDotNetVersionInfoPropertySetObject::InternalReset() {
  TMwDotNetVersionNumberPropertySetObject::InternalReset();
  for (std::string* text : {&Title, &Description, &Company, &Product, &Copyright, &Trademark, &InformationalVersion}) text->clear();
}

// clang-format off
const TClass& TMwDotNetVersionInfoPropertySetObject::Class() {
  using T = TMwDotNetVersionInfoPropertySetObject;
  static const TClass& info = Describe<T, TMwDotNetVersionNumberPropertySetObject>("TMwDotNetVersionInfoPropertySetObject")
      .StoredAs("propertyset.dotnet.info")
      .Published<&T::Title>("Title")
      .Published<&T::Description>("Description")
      .Published<&T::Company>("Company")
      .Published<&T::Product>("Product")
      .Published<&T::Copyright>("Copyright")
      .Published<&T::Trademark>("Trademark")
      .Published<&T::InformationalVersion>("InformationalVersion");
  return info;
}

}  // namespace Brantex
