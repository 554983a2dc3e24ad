#pragma once
#include <string>
#include <string_view>

namespace Brantex {
// A new GUID as text: upper-case hexadecimal digits in groups of 8, 4, 4, 4 and 12 inside braces (38 characters).
std::string NewGUIDString();
bool IsGUIDString(std::string_view text);
}  // namespace Brantex
