#pragma once
#include <string>

namespace Brantex {
// The package that registered the action type of that display name; "Core" for the built-in ones, empty for an unknown name.
std::string FindActionPackage(const std::string& actionName);
}  // namespace Brantex
