/*
 * Lets named groups of version values be read, written, listed and reset by property name, driven
 * by the descriptions that the Class() methods build. Init() gives a new set its defaults,
 * Loaded() records the values that loading has left, and Reset() goes back to the defaults and
 * then lays the recorded values over them. Access by name goes through Find(), so an unpublished
 * or excluded property counts as absent. Derived sets bring their fields, their own
 * InternalReset() and a description of what can be reached by name.
 */
#include "Core/ProjectObjects/PropertySets/Classes.h"

#include "Core/Utils/TextParts.h"

namespace Brantex {
namespace {

// Puts a dot before every number but the first: the text is empty only then, as std::to_string()
// gives at least one digit. Zeros stay, so 1, 2, 0 and 34 become 1.2.0.34.
std::string Joined(std::initializer_list<int> numbers) {
  std::string text;
  for (int number : numbers) text.append(text.empty() ? "" : ".").append(std::to_string(number));
  return text;
}

}  // namespace

// ---- What all sets do alike ------------------------------------------------------------------------------------------------------------

void TMwPropertySetObject::Init() {
  TSerializableObject::Init();
  // A virtual call that runs the version of the actual class, which a call from the base
  // constructor could not reach.
  InternalReset();
}

void TMwPropertySetObject::Loaded() {
  TSerializableObject::Loaded();
  // Loading again replaces the record instead of adding to it.
  FStoredValues.clear();
  for (const TProperty* property : ClassType().Properties()) {
    // A property without a setter could not be put back. Name is left out, so Reset() does not
    // undo a renaming.
    if (property->IsPublished && property->Set && property->Name != "Name") FStoredValues.emplace_back(property, property->Get(*this));
  }
}

// Before anything is loaded the record is empty and the set ends at its defaults. Recorded values
// go through the setters, so whatever a setter does besides storing its value happens here too.
void TMwPropertySetObject::Reset() {
  InternalReset();
  for (const auto& [property, value] : FStoredValues) property->Set(*this, value);
}

// Looks in the actual class, so this base also finds what derived sets describe. Unknown,
// unpublished and excluded names all give null; a caller that must tell them apart has to check
// the exclusions itself.
const TProperty* TMwPropertySetObject::Find(const std::string& name) const {
  const TProperty* property = ClassType().FindProperty(name);
  return property && property->IsPublished && FExcludedProperties.IndexOf(name) < 0 ? property : nullptr;
}

bool TMwPropertySetObject::HasProperty(const std::string& name) { return Find(name) != nullptr; }

std::string TMwPropertySetObject::GetPropertyAsString(const std::string& name, bool raiseExceptions) {
  // Stands before Find(), which would give null here. An excluded name raises even when
  // raiseExceptions is false, whereas an unknown one then gives an empty text.
  if (FExcludedProperties.IndexOf(name) >= 0) throw EPropertySetException("Property " + name + " is excluded from this property set.");
  if (const TProperty* property = Find(name)) return GetPropAsString(*this, *property);
  if (raiseExceptions) throw EPropertySetException("Object does not have a property named : " + name);
  return {};
}

// Unlike reading, writing to an unknown or excluded name does nothing, whatever the flag says; the
// help text for scripts promises the same.
void TMwPropertySetObject::SetPropertyAsString(const std::string& name, const std::string& value, bool) {
  if (const TProperty* property = Find(name)) SetPropAsString(*this, *property, value);
}

// The type name is told even when the text does not fit: abc for MajorVersion gives false and
// Integer. It stays empty when the property is absent.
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
    // IsOption() gets the name as the class describes it, so an override may compare with exact
    // case.
    if (Find(property->Name) && !(excludeOptions && IsOption(property->Name))) names.push_back(property->Name);
  }
  return names;
}

std::string TMwPropertySetObject::GetPropertyFromScript(std::vector<TVariant>& arguments) {
  if (arguments.empty()) throw EDispatchError(EDispatchError::BadParamCount);
  // Without a second argument the call is strict; the size is tested first, so arguments[1] is
  // read only when it exists.
  return GetPropertyAsString(arguments[0].ToText(), arguments.size() < 2 || arguments[1].ToBool());
}

void TMwPropertySetObject::SetPropertyFromScript(std::vector<TVariant>& arguments) {
  if (arguments.size() < 2) throw EDispatchError(EDispatchError::BadParamCount);
  SetPropertyAsString(arguments[0].ToText(), arguments[1].ToText(), true);
}

// clang-format off
const TClass& TMwPropertySetObject::Class() {
  // A static local, built on the first call and then shared, once even if several threads come at
  // the same time. Script methods get the raw argument list, which is what lets the second
  // argument of GetPropertyAsString be left out.
  static const TClass& info = Describe<TMwPropertySetObject, TSerializableObject>("TMwPropertySetObject")
      .Summary("Values that belong together, such as the parts of a version.")
      .Published<&TMwPropertySetObject::GetName, &TMwPropertySetObject::SetName>("Name")
          .Help("The name by which actions, scripts and expressions use it")
      .Public<&TMwPropertySetObject::GetCategory>("Category").ScriptMember()
          .Help("The same for all property sets")
      .Method<&TMwPropertySetObject::TypeName>("TypeName(): What kind of set it is, such as Win32 Version Info")
      .Method<&TMwPropertySetObject::HasProperty>("HasProperty(name): Whether it has a value of that name")
      .ScriptMethod<&TMwPropertySetObject::GetPropertyFromScript>("GetPropertyAsString(name, [strict]): A value as text; fails when there is none, unless "
          "the second argument is false")
      .ScriptMethod<&TMwPropertySetObject::SetPropertyFromScript>("SetPropertyAsString(name, text): Changes a value; nothing happens when there is none of "
          "that name");
  return info;
}
// clang-format on

// ---- Windows programs ------------------------------------------------------------------------------------------------------------------

std::string TMwWin32VersionNumberPropertySetObject::ToString() {
  return Joined({MajorVersion, MinorVersion, ReleaseVersion, BuildVersion});
}

void TMwWin32VersionNumberPropertySetObject::InternalReset() {
  // These repeat the initial values in the class, and the true ones also the defaults in the
  // description below; change them together.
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
      .Summary("The version of a Windows program.")
      .Published<&T::MajorVersion>("MajorVersion")
          .Help("The first number of the version")
      .Published<&T::MinorVersion>("MinorVersion")
          .Help("The second number")
      .Published<&T::ReleaseVersion>("ReleaseVersion")
          .Help("The third number")
      .Published<&T::BuildVersion>("BuildVersion")
          .Help("The fourth number")
      .Published<&T::LinkProductVersion>("LinkProductVersion").Default(true)
          .Help("Whether ProductVersion is made of the four numbers")
      .Published<&T::AutoUpdateFileVersionString>("AutoUpdateFileVersionString").Default(true)
          .Help("Whether the text of the file version follows the numbers when they are written to a program")
      .Published<&T::AutoUpdateProductVersionString>("AutoUpdateProductVersionString").Default(true)
          .Help("The same for the text of the product version");
  return info;
}
// clang-format on

void TMwWin32VersionInfoPropertySet::InternalReset() {
  // Named with its class to run the base version; without that the method would call itself
  // without end.
  TMwWin32VersionNumberPropertySetObject::InternalReset();
  // Pointers let the loop clear the members themselves, where a list of strings would hold copies.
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
  // The keys are views of literals, which live as long as the program. Case does not matter, so
  // filetypedll gives DLL; a name without an alias comes back as the caller wrote it.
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
      .Summary("All that the version resource of a Windows program says.")
      .Published<&T::GetProductVersion, &T::SetProductVersion>("ProductVersion")
          .Help("The version of the product; made of the four numbers while LinkProductVersion is set")
      .Published<&T::CompanyName>("CompanyName")
          .Help("Who has made the program")
      .Published<&T::FileDescription>("FileDescription")
          .Help("What the program is")
      .Published<&T::InternalName>("InternalName")
          .Help("Its name among those who make it")
      .Published<&T::LegalCopyright>("LegalCopyright")
          .Help("The copyright notice")
      .Published<&T::LegalTrademarks>("LegalTrademarks")
          .Help("The trademarks")
      .Published<&T::OriginalFilename>("OriginalFilename")
          .Help("The name that its file has been given")
      .Published<&T::ProductName>("ProductName")
          .Help("The product that it belongs to")
      .Published<&T::CompileDate>("CompileDate")
          .Help("When it was built")
      .Published<&T::FileVersionString>("FileVersionString")
          .Help("The file version as text")
      .Published<&T::ProductVersionString>("ProductVersionString")
          .Help("The product version as text")
      .Published<&T::SpecialBuildDetails>("SpecialBuildDetails")
          .Help("How a special build differs from the usual one")
      .Published<&T::FileFlagDebug>("FileFlagDebug")
          .Help("Whether it is a build for those who look for faults")
      .Published<&T::FileFlagSpecial>("FileFlagSpecial")
          .Help("Whether it differs from the usual build")
      .Published<&T::FileFlagPrivate>("FileFlagPrivate")
          .Help("Whether it was not built in the usual way")
      .Published<&T::FileFlagPreRelease>("FileFlagPreRelease")
          .Help("Whether it is a test version")
      .Published<&T::FileTypeDRV>("FileTypeDRV")
          .Help("Whether it is a driver")
      .Published<&T::FileTypeDLL>("FileTypeDLL")
          .Help("Whether it is a library")
      .Published<&T::FileTypeVXD>("FileTypeVXD")
          .Help("Whether it is a driver of the older kind")
      .Published<&T::FileSubType>("FileSubType")
          .Help("The kind of driver, as a number")
      .Published<&T::IncludeCompileDate>("IncludeCompileDate").Default(true)
          .Help("Whether the program gets the date on which it was built");
  return info;
}
// clang-format on

// ---- .NET assemblies -------------------------------------------------------------------------------------------------------------------

std::string TMwDotNetVersionNumberPropertySetObject::ToString() {
  // Build comes third here, while the Windows sets have it last.
  return Joined({FMajorVersion, FMinorVersion, FBuildVersion, FRevisionVersion});
}

void TMwDotNetVersionNumberPropertySetObject::InternalReset() {
  // Written to the fields directly, so both groups of numbers become zero whether they were linked
  // or not.
  FMajorVersion = FMinorVersion = FBuildVersion = FRevisionVersion = 0;
  FileMajorVersion = FileMinorVersion = FileBuildVersion = FileRevisionVersion = 0;
  // Reset() thus starts out linked, and putting back a MajorVersion of 2 also writes 2 to
  // FileMajorVersion. A recorded file number of 5 survives only if it is put back after that.
  LinkFileVersion = true;
}

// clang-format off
const TClass& TMwDotNetVersionNumberPropertySetObject::Class() {
  using T = TMwDotNetVersionNumberPropertySetObject;
  // The assembly numbers are described with their setters, so a change by name also reaches the
  // file's number while linked. The file numbers are plain fields: one set to 7 stays until the
  // matching assembly number is set again. Turning the link on copies nothing by itself.
  static const TClass& info = Describe<T, TMwPropertySetObject>("TMwDotNetVersionNumberPropertySetObject")
      .StoredAs("propertyset.dotnet.numbers")
      .Summary("The version of a .NET assembly.")
      .Published<&T::GetMajorVersion, &T::SetMajorVersion>("MajorVersion")
          .Help("The first number of the version")
      .Published<&T::GetMinorVersion, &T::SetMinorVersion>("MinorVersion")
          .Help("The second number")
      .Published<&T::GetBuildVersion, &T::SetBuildVersion>("BuildVersion")
          .Help("The third number")
      .Published<&T::GetRevisionVersion, &T::SetRevisionVersion>("RevisionVersion")
          .Help("The fourth number")
      .Published<&T::FileMajorVersion>("FileMajorVersion")
          .Help("The first number of the file's version")
      .Published<&T::FileMinorVersion>("FileMinorVersion")
          .Help("The second number of the file's version")
      .Published<&T::FileBuildVersion>("FileBuildVersion")
          .Help("The third number of the file's version")
      .Published<&T::FileRevisionVersion>("FileRevisionVersion")
          .Help("The fourth number of the file's version")
      .Published<&T::LinkFileVersion>("LinkFileVersion").Default(true)
          .Help("Whether the file's version follows the numbers when these are set");
  return info;
}
// clang-format on

void TMwDotNetVersionInfoPropertySetObject::InternalReset() {
  TMwDotNetVersionNumberPropertySetObject::InternalReset();
  // The base has dealt with the numbers and the link, so only the texts of this class are left.
  for (std::string* text : {&Title, &Description, &Company, &Product, &Copyright, &Trademark, &InformationalVersion}) text->clear();
}

// clang-format off
const TClass& TMwDotNetVersionInfoPropertySetObject::Class() {
  using T = TMwDotNetVersionInfoPropertySetObject;
  // InformationalVersion is a plain text that does not follow the numbers, unlike a linked
  // ProductVersion in the Windows set.
  static const TClass& info = Describe<T, TMwDotNetVersionNumberPropertySetObject>("TMwDotNetVersionInfoPropertySetObject")
      .StoredAs("propertyset.dotnet.info")
      .Summary("All that a .NET assembly says of itself.")
      .Published<&T::Title>("Title")
          .Help("What the assembly is called")
      .Published<&T::Description>("Description")
          .Help("What it is")
      .Published<&T::Company>("Company")
          .Help("Who has made it")
      .Published<&T::Product>("Product")
          .Help("The product that it belongs to")
      .Published<&T::Copyright>("Copyright")
          .Help("The copyright notice")
      .Published<&T::Trademark>("Trademark")
          .Help("The trademarks")
      .Published<&T::InformationalVersion>("InformationalVersion")
          .Help("The version as text, for people");
  return info;
}

}  // namespace Brantex
