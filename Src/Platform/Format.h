#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "Platform/Variant.h"

namespace Brantex {

// Fills a pattern with arguments: "%" [index ":"] ["-"] [width] ["." precision] and one of
//   d u x   integer in decimal, unsigned, hexadecimal; the precision is the least number of digits
//   f n m   fixed-point number, with thousands separators, as an amount of money; the precision is the number of decimals, 2 unless given
//   e g     scientific, and the shorter of both forms; the precision is the number of digits, 15 unless given
//   s       text; the precision is the greatest length
// "%%" gives "%", "*" takes a width or precision from the arguments. Numbers use "." whatever the machine's locale. Raises EConvertError for a
// bad pattern, a missing argument and one that does not convert, so that a pattern may come from a project.
std::string Format(std::string_view pattern, const std::vector<TVariant>& arguments);

}  // namespace Brantex
