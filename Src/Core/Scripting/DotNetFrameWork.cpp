#include "Core/Scripting/DotNetFrameWork.h"

#include "Core/Utils/Path.h"
#include "Core/Utils/RegEx.h"
#include "Core/Utils/Registry.h"

namespace Brantex {
namespace {

std::string Below(const std::string& folder, std::string_view name) {
  return folder.empty() ? std::string() : TPathUtils::Native(TPathUtils::EnsureTrailingDelimiter(folder) + std::string(name));
}

std::string MachineValue(const std::string& key, const std::string& name) {
  std::string value;
  RegGetString(HKEY_LOCAL_MACHINE, key + "\\" + name, value);
  return value;
}

std::vector<TXmlNode> ReadFrameworks() {
  const std::string path = Below(TPathUtils::GetAppPath(), "DotNetConfig.xml");
  const std::string advice = "You may need to reinstall Corvane";
  if (!TPathUtils::FileExists(path)) throw Exception(".NET Configuration File " + path + " not found. " + advice);
  try {
    return TXmlDocument::FromFile(path).Select("//Framework");
  } catch (const EXmlError& e) {
    throw Exception("Error loading .NET configuration file " + path + ": " + e.Reason + "\r\n" + advice);
  }
}

std::string Required(const TXmlNode& framework, const char* attribute) {
  if (!framework.HasAttribute(attribute)) throw Exception(std::string("A Framework element has no attribute ") + attribute);
  return framework.Attribute(attribute);
}

// The first folder that exists, else what the last entry says.
std::string FindSDK(const TXmlNode& framework) {
  std::string folder;
  for (const TXmlNode& place : framework.Elements("SDKInstallPath")) {
    folder = TPathUtils::Native(MachineValue(place.ChildValue("Key"), place.ChildValue("Value")));
    if (!folder.empty() && TPathUtils::DirectoryExists(folder)) break;
  }
  const std::string programs = Below(folder, "Bin");
  return !folder.empty() && TPathUtils::DirectoryExists(programs) ? TPathUtils::EnsureTrailingDelimiter(programs) : folder;
}

}  // namespace

std::string TMwDotNetFrameWork::GetToolPath(const std::string& toolName, TMwDotNetToolType toolType,
                                            TMwDotNetArchitectureVer architecture) const {
  if (architecture == TMwDotNetArchitectureVer::ta64) return {};
  if (toolType == TMwDotNetToolType::ttSDK) return Below(FSDKLocation, toolName);
  if (toolType != TMwDotNetToolType::ttFramework) return {};
  const TDotNetFrameWorkInfoService& service = DotNetFrameWorkInfoService();
  std::string path = Below(FFrameWorkLocation, toolName);
  std::string next = FBackupFramework;
  // Frameworks that stand in for each other end the search too.
  for (int i = 0; i < service.GetInstalledFrameWorkCount() && !next.empty() && !TPathUtils::FileExists(path); ++i) {
    PDotNetFrameWork backup = service.GetFrameWorkByVersion(next);
    if (!backup) break;
    path = Below(backup->FFrameWorkLocation, toolName);
    next = backup->FBackupFramework;
  }
  return path;
}

PDotNetFrameWork TDotNetFrameWorkInfoService::GetFrameWorkByVersion(std::string_view version) const {
  for (const PDotNetFrameWork& framework : FFrameWorkList) {
    if (Text::Same(framework->FFrameWorkVersion, version)) return framework;
  }
  return nullptr;
}

PDotNetFrameWork TDotNetFrameWorkInfoService::GetHighestFramework() const {
  PDotNetFrameWork highest;
  for (const PDotNetFrameWork& framework : FFrameWorkList) {
    if (framework->FVersionInt > (highest ? highest->FVersionInt : 0)) highest = framework;
  }
  return highest;
}

void TDotNetFrameWorkInfoService::Refresh() {
  FFrameWorkList.clear();
  const std::string root = MachineValue("Software\\Microsoft\\.NETFramework", "InstallRoot");
  if (root.empty()) return;
  for (const TXmlNode& element : ReadFrameworks()) {
    const std::string location = Below(root, element.ChildValue("Directory"));
    if (!TPathUtils::DirectoryExists(location)) continue;
    auto framework = std::make_shared<TMwDotNetFrameWork>();
    framework->FFrameWorkVersion = Required(element, "version");
    framework->FVersionInt = TVariant(Required(element, "integer")).ToInt();
    framework->FFrameWorkLocation = location;
    framework->FBackupFramework = element.ChildValue("BackupFramework");
    framework->FCustomActionDir = element.ChildValue("CustomActionDirectory");
    framework->FCLRVersion = element.Child("CLRVersion") ? element.ChildValue("CLRVersion") : location.substr(location.rfind('/') + 1);
    framework->FSDKLocation = FindSDK(element);
    FFrameWorkList.push_back(framework);
  }
}

TDotNetFrameWorkInfoService& DotNetFrameWorkInfoService() {
  static TDotNetFrameWorkInfoService service = [] {
    TDotNetFrameWorkInfoService created;
    created.Refresh();
    return created;
  }();
  return service;
}

int VersionToBigInt(std::string_view version) {
  return int(TryStrToInt(RegEx::Replace(version, "^\\w*(\\d)\\.(\\d).*", "$1$2"), false).value_or(0));
}

}  // namespace Brantex
