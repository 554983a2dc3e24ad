#pragma once
#include <string>

// Where the system keeps its settings and where users find its files.
namespace Brantex {

std::string GetProductIniFileName();  // the settings of the machine
// The folder of the administrator's machine settings, registry and packages. A user who may not write there has a folder of his own for them, which is
// read as well and wins. Empty where both are one.
std::string GetAdministratorsFolder();
std::string GetProductUserIniFileName();  // the settings of the user
std::string GetMwUserVariablesIniFileName();
std::string GetUserPersistentVarFile();
std::string GetUserRegistryFileName();
std::string GetMachineRegistryFileName();
std::string GetUserCredentialsFolder();      // what only the user may read
std::string GetUserCertificatesFolder();     // a folder in it for each certificate store
std::string GetMachineCertificatesFolder();  // the same for all users
std::string GetDefaultProjectDir();          // made when missing; empty when that fails

bool IsStonemillINIWritable();  // whether the machine's settings can be written, or made where there are none; found out once

// Whether an editor runs this process. Set once by the host.
bool _ISIDE();
void SetIsIDE();

}  // namespace Brantex
