#include "Core/ProjectObjects/VersionInfoContainer.h"

#include "Core/Utils/RegularExpressions.h"
#include "Platform/Format.h"

namespace Brantex {
namespace {

int NumberOf(const std::string& text) { return int(TryStrToInt(text).value_or(0)); }

std::string Joined(const std::array<int, 4>& numbers) { return Format("%d.%d.%d.%d", {numbers[0], numbers[1], numbers[2], numbers[3]}); }

// The first four numbers parted by dots, without leading zeros; `missing` when there are none.
std::string FourNumbers(const std::string& text, const std::string& missing) {
  TMatch match = RegEx::Match(text, R"((\d*)\.(\d*)\.(\d*)\.(\d*))");
  if (!match.Success()) return missing;
  std::array<int, 4> numbers;
  for (size_t i = 0; i < 4; ++i) numbers[i] = NumberOf(match.GroupValue(i + 1));
  return Joined(numbers);
}

std::string Commas(const std::string& version) { return Text::Replace(version, ".", ","); }

void AddLines(TStrings& script, std::initializer_list<std::string> lines) {
  for (const std::string& line : lines) script.Add(line);
}

void AddMissing(TStrings& keys, const char* name) {
  if (keys.IndexOfName(name) < 0) keys.Add(std::string(name) + "=");
}

}  // namespace

std::string TVersionInfoContainer::GetFileVersion() const { return Joined(Numbers); }

std::string TVersionInfoContainer::GetProductVersion() const {
  if (LinkFileAndProductVersion) return GetFileVersion();
  return ProductVersion.empty() ? VersionInfoKeys.GetValue("ProductVersion") : ProductVersion;
}

std::string TVersionInfoContainer::GetFileFlagString() const {
  return Format("0x%.2xL", {int(IsDebug) | int(IsPreRelease) << 1 | int(IsPrivate) << 3 | int(IsSpecial) << 5});
}

// ---- From a property set ---------------------------------------------------------------------------------------------------------------

void TVersionInfoContainer::LoadFromPropertySet(IPropertySet& propertySet) {
  const bool isInfo = propertySet.TypeName() == "Win32 Version Info";
  Assert(isInfo || propertySet.TypeName() == "Win32 Version Numbers", "Invalid property set passed to TVersionInfo.LoadFromPropertySet!");
  if (isInfo) VersionInfoKeys.Clear();
  for (const std::string& name : propertySet.GetMemberNames()) {
    if (name != "ObjectID" && name != "Name") SetProperty(name, propertySet.GetPropertyAsString(name, false));
  }
}

// A flag that is set has a text, too.
void TVersionInfoContainer::SetFlag(bool& flag, const std::string& key, const std::string& value) {
  flag = TryStrToBool(value).value_or(false);
  VersionInfoKeys.SetValue(key, flag ? value : "");
}

void TVersionInfoContainer::SetProperty(const std::string& name, const std::string& value) {
  static constexpr const char* numbers[] = {"MajorVersion", "MinorVersion", "ReleaseVersion", "BuildVersion"};
  if (auto at = std::find(std::begin(numbers), std::end(numbers), name); at != std::end(numbers)) {
    Numbers[size_t(at - numbers)] = NumberOf(value);
    return;
  }
  for (auto& [property, type] : {std::pair("DLL", TVersionFileType::DLL), std::pair("FileTypeDLL", TVersionFileType::DLL),
                                 std::pair("FileTypeDRV", TVersionFileType::Driver), std::pair("FileTypeVXD", TVersionFileType::VXD)}) {
    if (name != property) continue;
    if (TryStrToBool(value).value_or(false)) FileType = type;
    else if (FileType == type) FileType = TVersionFileType::Application;
    return;
  }
  for (auto& [property, flag] :
       {std::pair("AutoUpdateFileVersionString", &AutoUpdateFileVersionString),
        std::pair("AutoUpdateProductVersionString", &AutoUpdateProductVersionString),
        std::pair("LinkProductVersion", &LinkFileAndProductVersion), std::pair("IncludeCompileDate", &IncludeCompileDate)}) {
    if (name == property) {
      *flag = TryStrToBool(value).value_or(true);
      return;
    }
  }
  if (name == "ProductVersion") ProductVersion = value;
  else if (name == "FileSubType") FileSubType = NumberOf(value);
  else if (name == "Locale") Locale = NumberOf(value);
  else if (name == "CodePage") CodePage = NumberOf(value);
  else if (name == "SpecialBuild" || name == "FileFlagSpecial") SetFlag(IsSpecial, name, value);
  else if (name == "PrivateBuild" || name == "FileFlagPrivate") SetFlag(IsPrivate, name, value);
  else if (name == "PreReleaseBuild" || name == "FileFlagPreRelease") SetFlag(IsPreRelease, name, value);
  else if (name == "FileFlagDebug" || name == "DebugBuild") SetFlag(IsDebug, "SpecialBuildDetails", value);
  else if (name == "FileVersionString") VersionInfoKeys.SetValue("FileVersion", value);
  else if (name == "ProductVersionString") VersionInfoKeys.SetValue("ProductVersion", value);
  else VersionInfoKeys.SetValue(name, value);
}

// ---- The script ------------------------------------------------------------------------------------------------------------------------

bool TVersionInfoContainer::GenerateVersionInfoRC(TStrings& script, const std::string& projectName, bool addVersionHeader,
                                                  const TVersionsCallback& callback) {
  if (!IsSpecial) VersionInfoKeys.SetValue("SpecialBuildDetails", "");
  TStrings keys(VersionInfoKeys.Lines());
  if (IncludeCompileDate) keys.SetValue("CompileDate", FormatDateTime("d mmmm yyyy hh:nn", Now()));
  if (addVersionHeader) script.Add("1 VERSIONINFO");

  std::string fileVersion = GetFileVersion(), productVersion;
  if (!FExpand || !FExpand("ProductVersion", GetProductVersion(), productVersion)) return false;
  if (LinkFileAndProductVersion || productVersion.empty()) productVersion = fileVersion;
  if (fileVersion == "0.0.0.0") fileVersion = FourNumbers(productVersion, fileVersion);
  if (callback && !callback(fileVersion, productVersion)) return false;
  AddMissing(keys, "FileVersion");
  AddMissing(keys, "ProductVersion");

  const std::string language = Format("%.4x%.4x", {Locale, CodePage});
  AddLines(script, {"FILEVERSION " + Commas(fileVersion), "PRODUCTVERSION " + Commas(FourNumbers(productVersion, fileVersion)),
                    "FILEFLAGSMASK 0x3FL", "FILEFLAGS " + GetFileFlagString(), "FILEOS 0x40004L", Format("FILETYPE 0x%dL", {int(FileType)}),
                    Format("FILESUBTYPE 0x%.2xL", {FileSubType}), "BEGIN", "    BLOCK \"StringFileInfo\"", "    BEGIN",
                    "         BLOCK \"" + language + "\"", "         BEGIN"});
  for (int i = 0; i < keys.Count(); ++i) {
    const std::string name = keys.GetName(i);
    std::string value = keys.GetValueFromIndex(i);
    for (const char* place : {"$(ModuleName)", "$(MSBuildProjectName)"}) value = Text::ReplaceNoCase(value, place, projectName);
    if (!FExpand(name, value, value)) return false;
    if (Text::Same(name, "FileVersion")) value = AutoUpdateFileVersionString ? fileVersion : value;
    else if (Text::Same(name, "ProductVersion")) value = AutoUpdateProductVersionString ? productVersion : value;
    else if (Text::IsBlank(value)) continue;
    script.Add("              VALUE \"" + name + "\", \"" + value + "\\0\"");
  }
  AddLines(script, {"         END", "    END", "    BLOCK \"VarFileInfo\"", "    BEGIN",
                    Format("         VALUE \"Translation\", 0x%.4x, %d", {Locale, CodePage}), "    END", "END"});
  return true;
}

}  // namespace Brantex
