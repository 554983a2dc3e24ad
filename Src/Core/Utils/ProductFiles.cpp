/*
 * Builds the paths of settings, registries, credentials and certificates from the folders that
 * TPathUtils finds, and keeps the mark that an editor runs the process. The machine's registry and
 * certificates lie beside its settings file, so they move together with it.
 */
#include "Core/Utils/ProductFiles.h"

#include <unistd.h>

#include "Core/Utils/Path.h"
#include "Platform/Environment.h"
#include "Platform/Files.h"

namespace Brantex {
namespace {

constexpr const char* cProduct = "Corvane5/";
constexpr const char* cIniFile = "Corvane5.ini";
bool isEditor = false;

std::string UserFile(const char* name) { return TPathUtils::GetUserAppDataFolder() + "/" + cProduct + name; }

}  // namespace

std::string GetProductIniFileName() { return TPathUtils::GetCommonAppDataFolder() + "Brantex/" + cProduct + cIniFile; }
std::string GetAdministratorsFolder() {
  const std::string folder = std::string("/var/lib/Brantex/") + cProduct;
  // With CORVANE_MACHINE_DIR set there is no second folder, so what lies under /var/lib isn't
  // mixed in.
  const bool isElsewhere = !Environment::Get("CORVANE_MACHINE_DIR").empty();
  return isElsewhere || folder == TPathUtils::GetParentDir(GetProductIniFileName()) ? std::string() : folder;
}
std::string GetProductUserIniFileName() { return UserFile(cIniFile); }
std::string GetMwUserVariablesIniFileName() { return UserFile("UserVariables.ini"); }
std::string GetUserPersistentVarFile() { return UserFile("PersistentVars.xml"); }
std::string GetUserRegistryFileName() { return UserFile("Registry.xml"); }
std::string GetMachineRegistryFileName() { return TPathUtils::GetParentDir(GetProductIniFileName()) + "Registry.xml"; }
std::string GetUserCredentialsFolder() { return UserFile("Credentials/"); }
std::string GetUserCertificatesFolder() { return UserFile("Certificates/"); }
std::string GetMachineCertificatesFolder() { return TPathUtils::GetParentDir(GetProductIniFileName()) + "Certificates/"; }

std::string GetDefaultProjectDir() {
  try {
    std::string folder;
    // Only a documents folder that can't be found leads to the one beside the program; a folder
    // that can't be made gives an empty answer.
    try {
      folder = TPathUtils::GetMyDocumentsFolder() + "Corvane Projects/";
    } catch (const Exception&) {
      folder = TPathUtils::GetAppPath() + "Projects/";
    }
    ForceDirectories(folder);
    return folder;
  } catch (const Exception&) {
    return {};
  }
}

bool IsStonemillINIWritable() {
  // Climbs to the nearest part of the path that exists and asks whether that can be written, since
  // missing folders would be made in it. The path must be absolute: the parent of a bare name is
  // the name itself, and the loop would not end.
  static const bool writable = [] {
    std::string path = GetProductIniFileName();
    while (access(path.c_str(), F_OK) != 0 && path.size() > 1)
      path = TPathUtils::RemoveTrailingPathDelimiter(TPathUtils::GetParentDir(path));
    return access(path.c_str(), W_OK) == 0;
  }();
  return writable;
}

bool _ISIDE() { return isEditor; }
void SetIsIDE() { isEditor = true; }

}  // namespace Brantex
