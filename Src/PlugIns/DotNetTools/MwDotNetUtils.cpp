#include "PlugIns/DotNetTools/MwDotNetUtils.h"

#include "Core/Scripting/DotNetFrameWork.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/Registry.h"
#include "Platform/Format.h"

namespace Brantex {
namespace {

std::string Hexadecimal(int number) { return Format("%x", {number}); }

}  // namespace

std::string FindTypLib(const std::string& libraryID, int major, int minor, int locale) {
  for (const std::string& version : {Hexadecimal(major) + "." + Hexadecimal(minor), std::to_string(major) + "." + std::to_string(minor)}) {
    TRegistry registry(HKEY_CLASSES_ROOT);
    if (registry.OpenKey("TypeLib\\" + libraryID + "\\" + version + "\\" + Hexadecimal(locale) + "\\win32", false))
      return registry.ReadString({});
  }
  return {};
}

std::string GetGACFolder() {
  std::string folder;
  RegGetString(HKEY_LOCAL_MACHINE, "Software\\Microsoft\\Fusion\\CacheLocation", folder);
  if (!folder.empty()) return folder;
  folder = DotNetFrameWorkInfoService().GetInstallRoot();
  if (folder.empty()) return {};
  folder = TPathUtils::EnsureTrailingDelimiter(folder) + "gac/";
  return TPathUtils::DirectoryExists(folder) ? folder : std::string();
}

std::string FindAssemblyKeyFolder(const std::string& key) {
  const size_t last = key.rfind('\\');
  if (last == key.npos) return {};
  const std::string name = key.substr(last + 1);
  std::string folder;
  RegGetString(HKEY_LOCAL_MACHINE, "SOFTWARE\\Microsoft\\.NETFramework\\AssemblyFolders\\" + name + "\\", folder);
  return folder;
}

std::string FindAssemblyPath(const std::string& name, uint32_t rootKey, const std::string& keyPath) {
  TRegistry registry(rootKey);
  if (!registry.OpenKey(keyPath, false)) return {};
  for (const std::string& key : registry.GetKeyNames()) {
    if (Text::Upper(key).find(Text::Upper(name)) != key.npos) return Text::Replace(key, "|", "\\");
  }
  return {};
}

}  // namespace Brantex
