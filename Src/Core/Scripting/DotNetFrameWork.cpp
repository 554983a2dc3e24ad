#include "Core/Scripting/DotNetFrameWork.h"

#include "Core/Utils/Path.h"
#include "Core/Utils/Registry.h"
#include "Core/Utils/RegularExpressions.h"

namespace Brantex {
namespace {

constexpr const char* kMono = "/usr/lib/mono";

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

std::string Required(const TXmlNode& element, const char* attribute) {
  if (!element.HasAttribute(attribute)) throw Exception("A " + element.Name() + " element has no attribute " + attribute);
  return element.Attribute(attribute);
}

// The first folder that exists, else what the last entry says.
std::string FindSDK(const TXmlNode& framework, const std::string& root) {
  if (framework.Child("SDKDirectory")) return Below(root, framework.ChildValue("SDKDirectory"));
  std::string folder;
  for (const TXmlNode& place : framework.Elements("SDKInstallPath")) {
    folder = TPathUtils::Native(MachineValue(place.ChildValue("Key"), place.ChildValue("Value")));
    if (!folder.empty() && TPathUtils::DirectoryExists(folder)) break;
  }
  const std::string programs = Below(folder, "Bin");
  return !folder.empty() && TPathUtils::DirectoryExists(programs) ? TPathUtils::EnsureTrailingDelimiter(programs) : folder;
}

// The file's whole name, however it is written in its folder; empty when there is none.
std::string FindNoCase(const std::string& folder, const std::string& name) {
  if (const std::string path = Below(folder, name); TPathUtils::FileExists(path)) return path;
  std::error_code error;
  for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    if (Text::Same(entry->path().filename().string(), name)) return entry->path();
  }
  return {};
}

}  // namespace

std::string TMwDotNetFrameWork::FindTool(const std::string& folder, const std::string& name) const {
  if (folder.empty()) return {};
  std::string path = FindNoCase(folder, name);
  if (const auto other = FOtherNames.find(name); path.empty() && other != FOtherNames.end()) path = FindNoCase(folder, other->second);
  return path.empty() ? Below(folder, name) : path;
}

std::string TMwDotNetFrameWork::GetToolPath(const std::string& toolName, TMwDotNetToolType toolType,
                                            TMwDotNetArchitectureVer architecture) const {
  if (architecture == TMwDotNetArchitectureVer::ta64 && !FIsForAll) return {};
  if (toolType == TMwDotNetToolType::ttSDK) return FindTool(FSDKLocation, toolName);
  if (toolType != TMwDotNetToolType::ttFramework) return {};
  const TDotNetFrameWorkInfoService& service = DotNetFrameWorkInfoService();
  std::string path = FindTool(FFrameWorkLocation, toolName);
  std::string next = FBackupFramework;
  // Frameworks that stand in for each other end the search too.
  for (int i = 0; i < service.GetInstalledFrameWorkCount() && !next.empty() && !TPathUtils::FileExists(path); ++i) {
    PDotNetFrameWork backup = service.GetFrameWorkByVersion(next);
    if (!backup) break;
    path = backup->FindTool(backup->FFrameWorkLocation, toolName);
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

bool TDotNetFrameWorkInfoService::IsMono() const { return FInstallRoot == kMono; }

void TDotNetFrameWorkInfoService::Refresh() {
  FFrameWorkList.clear();
  FInstallRoot = TPathUtils::Native(MachineValue("Software\\Microsoft\\.NETFramework", "InstallRoot"));
  if (FInstallRoot.empty() && TPathUtils::DirectoryExists(kMono)) FInstallRoot = kMono;
  if (FInstallRoot.empty()) return;
  for (const TXmlNode& element : ReadFrameworks()) {
    const std::string location = Below(FInstallRoot, element.ChildValue("Directory"));
    if (!TPathUtils::DirectoryExists(location)) continue;
    auto framework = std::make_shared<TMwDotNetFrameWork>();
    framework->FFrameWorkVersion = Required(element, "version");
    framework->FVersionInt = TVariant(Required(element, "integer")).ToInt();
    framework->FFrameWorkLocation = location;
    framework->FBackupFramework = element.ChildValue("BackupFramework");
    framework->FCustomActionDir = element.ChildValue("CustomActionDirectory");
    framework->FCLRVersion = element.Child("CLRVersion") ? element.ChildValue("CLRVersion") : location.substr(location.rfind('/') + 1);
    framework->FSDKLocation = FindSDK(element, FInstallRoot);
    framework->FIsForAll = Text::Same(element.Attribute("architecture"), "any");
    for (const TXmlNode& tool : element.Elements("Tool")) framework->FOtherNames[Required(tool, "name")] = tool.Value();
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
