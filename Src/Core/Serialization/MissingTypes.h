#pragma once
#include <functional>
#include <string_view>

// Packages may wait until a project needs what they bring: then registration goes on while others read.
namespace Brantex::TSerializationRegistry {

// Asked for a stored name that is not registered, or by an empty one for all that there are: true when a package may just have brought it.
extern std::function<bool(std::string_view serializeName)> LoadPackagesFor;

}  // namespace Brantex::TSerializationRegistry
