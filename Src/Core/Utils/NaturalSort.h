#pragma once
#include <string_view>

namespace Brantex {

// Compares names as people read them, runs of digits by their value: negative, 0 or positive. Without case; "007" comes before "7", and a name
// comes after those that begin with it.
int XPSortCompareStrings(std::string_view lhs, std::string_view rhs);

}  // namespace Brantex
