#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "Platform/DateTime.h"

namespace Brantex::TDateTimeUtils {

TDateTime UtcNow();
TDateTime UtcToday();
// "2024-02-29T12:30:00.000Z"; a local time ends in its offset from UTC instead, unless that is zero.
std::string DateToISO8601(TDateTime date, bool inputIsUTC);
// Reads a text that has exactly this form: yyyy yy y, MM M, dd d, hh h, nn n, ss s; anything else stands for itself. Names of months and days are not
// read. A short year lies at most `pivotYear` years ahead, or not after that year when it is above 99.
std::optional<TDateTime> TryStrToDateExact(std::string_view s, std::string_view format, int pivotYear);

// Reads a text that has exactly the form in which a format for writing, such as dd/mm/yyyy hh:nn, writes dates.
std::optional<TDateTime> TryReadAsWritten(std::string_view text, const std::string& format);

// Programs and servers write the time zone behind the time: 2026-02-03T10:00:00Z, or +05:00. None when the text has none.
std::optional<TDateTime> TryReadWithZone(std::string_view text);

}  // namespace Brantex::TDateTimeUtils
