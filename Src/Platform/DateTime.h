#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace Brantex {

// Days since 1899-12-30 with the time as the fraction; local time. One set of text forms for every machine: yyyy-mm-dd hh:nn:ss.
struct TDateTime {
  double Value = 0;
  auto operator<=>(const TDateTime&) const = default;
};

struct TDateParts {
  int Year = 1899, Month = 12, Day = 30, Hour = 0, Minute = 0, Second = 0, Millisecond = 0;
  int DayOfWeek = 6;  // 0 = Sunday
};

TDateTime Now();
TDateTime EncodeDateTime(int year, int month, int day, int hour = 0, int minute = 0, int second = 0, int ms = 0);  // raises EConvertError
TDateTime CheckedDateTime(double days);  // raises EConvertError outside the years 1 to 9999
TDateParts DecodeDateTime(TDateTime value);
TDateTime FromUnixTime(double seconds);  // UTC to local
double ToUnixTime(TDateTime value);      // local to UTC
// What passed from one local time to a later one, also when the clock was changed for summer time in between. 0 when the end lies days before.
TDateTime TimeBetween(TDateTime start, TDateTime end);

// Moved by a number of months or seconds, of either sign. The day is at most the month's last one. Raise EConvertError beyond the year 9999.
TDateTime IncMonth(TDateTime value, int64_t count);
TDateTime IncSecond(TDateTime value, int64_t count);

std::string DateToStr(TDateTime value);
std::string TimeToStr(TDateTime value);
std::string DateTimeToStr(TDateTime value);  // the time only when there is one
// Reads yyyy-mm-dd, yyyy/mm/dd or dd.mm.yyyy, a time hh:nn[:ss[.zzz]] [AM|PM], or both parted by blanks or a "T".
std::optional<TDateTime> TryStrToDateTime(std::string_view text);
TDateTime StrToDateTime(std::string_view text);  // raises EConvertError

// Patterns of the date-time language: d dd ddd dddd m mm mmm mmmm yy yyyy h hh n nn s ss z zzz am/pm a/p c / : "text" 'text'.
// An m after an h means minutes. An empty pattern gives DateTimeToStr.
std::string FormatDateTime(std::string_view pattern, TDateTime value);

}  // namespace Brantex
