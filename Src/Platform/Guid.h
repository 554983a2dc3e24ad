#pragma once
#include <string>
#include <string_view>

namespace Brantex {
// A new GUID as text: upper-case hexadecimal digits in groups of 8, 4, 4, 4 and 12 inside braces (38 characters).
std::string NewGUIDString();
std::string MakeGUIDString(std::string_view bytes);  // the same one for the same 16 bytes
std::string MarkedAsMade(std::string guid);          // as MakeGUIDString marks its own
bool IsMadeGUIDString(std::string_view text);
bool IsGUIDString(std::string_view text);
}  // namespace Brantex
