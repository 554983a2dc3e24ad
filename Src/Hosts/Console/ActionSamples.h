#pragma once
#include <string>
#include <string_view>

namespace Brantex {

// Project text to copy, for a type of action by its stored name; empty where the type's own properties say enough.
std::string_view FindActionSample(std::string_view storedName);

}  // namespace Brantex
