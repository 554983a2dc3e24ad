#pragma once
#include <cstdint>
#include <string>

// Where the machine keeps assemblies and type libraries. What is not known is empty.
namespace Brantex {

std::string FindTypLib(const std::string& libraryID, int major, int minor, int locale);  // the library's file
std::string GetGACFolder();
std::string FindAssemblyKeyFolder(const std::string& key);  // of a reference's assembly folder key; only its last part counts
// The first key below `keyPath` that holds the name, without regard to case.
std::string FindAssemblyPath(const std::string& name, uint32_t rootKey, const std::string& keyPath);

}  // namespace Brantex
