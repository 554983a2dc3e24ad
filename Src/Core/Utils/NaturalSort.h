#pragma once
#include <string>
#include <string_view>

namespace Brantex {

// Compares names as people read them, runs of digits by their value: negative, 0 or positive. Without case; "007" comes before "7", and a name
// comes after those that begin with it.
int XPSortCompareStrings(std::string_view lhs, std::string_view rhs);
std::string NaturalSortKey(
    std::string_view name);  // keys have that order when they are compared as they are, which is faster for a long list

}  // namespace Brantex
