#pragma once
#include <string>
#include <string_view>

#include "Platform/Variant.h"

// Small conversions into texts and back.
namespace Brantex {

inline std::string BooleanToString(bool value) { return value ? "True" : "False"; }
inline std::string BooleanToPlusMinus(bool value) { return value ? "+" : "-"; }
std::string CharToHex(char32_t c);          // at least two digits
char32_t HexToChar(std::string_view text);  // of exactly two digits; raises otherwise

namespace TVariantUtils {
std::string VarTypeName(unsigned type);  // of a type code; flags above the low 12 bits don't count
}

// Pictures are kept as the bytes of a Windows bitmap file, written as hexadecimal digits.
namespace TBitmapUtils {
std::string GetBitmapAsString(std::string_view bytes);
std::string SetBitmapFromString(std::string_view text);  // the bytes, up to the first character that is no digit
}  // namespace TBitmapUtils

namespace TUnicodeUtils {
std::string CodePageToString(int codePage);  // "unknown" when it has no name here
}

}  // namespace Brantex
