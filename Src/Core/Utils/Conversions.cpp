#include "Core/Utils/Conversions.h"

#include "Platform/Format.h"

namespace Brantex {

std::string CharToHex(char32_t c) { return Format("%.2x", {unsigned(c)}); }

char32_t HexToChar(std::string_view text) {
  if (text.size() != 2) throw Exception("Bad format of HexStr : " + std::string(text));
  auto value = TryStrToInt("$" + std::string(text));
  if (!value) throw EConvertError("'" + std::string(text) + "' is not a valid integer value");
  return char32_t(*value);
}

std::string TVariantUtils::VarTypeName(unsigned type) {
  static constexpr const char* names[] = {"Integer", "Integer", "Integer", "Integer", "Single",  "Double",   "Currency",
                                          "Date",    "String",  "Object",  "Error",   "Boolean", "Variant",  "Variant",
                                          "Double",  "Integer", "Integer", "Byte",    "Word",    "Cardinal", "Int64"};
  type &= 0xFFF;
  if (type < std::size(names)) return names[type];
  return type == 256 || type == 258 ? "String" : "OleVariant";
}

std::string TBitmapUtils::GetBitmapAsString(std::string_view bytes) {
  std::string text;
  for (char c : bytes) text += CharToHex(static_cast<unsigned char>(c));
  return text;
}

std::string TBitmapUtils::SetBitmapFromString(std::string_view text) {
  std::string bytes;
  for (size_t i = 0; i + 1 < text.size(); i += 2) {
    if (!std::isxdigit(static_cast<unsigned char>(text[i])) || !std::isxdigit(static_cast<unsigned char>(text[i + 1]))) break;
    bytes += char(HexToChar(text.substr(i, 2)));
  }
  return bytes;
}

std::string TUnicodeUtils::CodePageToString(int codePage) {
  // clang-format off
  static const std::map<int, const char*> names = {
      {437, "OEM - United States"}, {850, "OEM - Western Europe"},    {852, "OEM - Central Europe"}, {866, "OEM - Russian"},
      {874, "Thai"},                {932, "Japanese Shift-JIS"},      {936, "Simplified Chinese"},   {949, "Korean"},
      {950, "Traditional Chinese"}, {1200, "UTF-16 little-endian"},   {1201, "UTF-16 big-endian"},   {1250, "ANSI - Central Europe"},
      {1251, "ANSI - Cyrillic"},    {1252, "ANSI - Western Europe"},  {1253, "ANSI - Greek"},        {1254, "ANSI - Turkish"},
      {1255, "ANSI - Hebrew"},      {1256, "ANSI - Arabic"},          {1257, "ANSI - Baltic"},       {1258, "ANSI - Vietnamese"},
      {20127, "US-ASCII"},          {28591, "ISO 8859-1"},            {28605, "ISO 8859-15"},        {65000, "UTF-7"},
      {65001, "UTF-8"},
  };
  // clang-format on
  auto name = names.find(codePage);
  return name == names.end() ? "unknown" : name->second;
}

}  // namespace Brantex
