#pragma once
#include <string>
#include <string_view>

#include "Core/Libraries/YAML/Classes.h"

// What a text without quotes means. The parser types plain texts with it, the writer tells by it which texts need quotes.
namespace Brantex {

// "yes" is a boolean, "0x1F" an integer, "2001-12-14" a timestamp, an empty text null. JSON knows true, false, null and numbers only.
TYAMLValueType IsScalarValue(std::string_view value, bool isJSON);

// A decimal number; `isFloat` when it has a fraction or an exponent.
bool FastIsNumber(std::string_view value, bool& isFloat);

// Turns "1_000" into "1000"; a text that is no number then stays as it is.
bool DropDigitSeparators(std::string& text);

// A date, or a date and a time of at least hours and minutes.
bool IsTimestampPattern(std::string_view value);

// Plain texts that are refused, since they are broken markup rather than text: "@..." and those made of marks for the greater part.
bool HasInvalidCharacters(std::string_view value);

}  // namespace Brantex
