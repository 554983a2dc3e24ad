#include "Core/Utils/DateTimeFormats.h"

#include "Platform/Exception.h"
#include "Platform/Format.h"
#include "Platform/Text.h"

namespace Brantex::TDateTimeUtils {
namespace {

constexpr std::string_view kLetters = "Mdhnsy";

std::vector<std::string_view> TokenizeFormat(std::string_view format) {
  std::vector<std::string_view> tokens;
  for (size_t start = 0, end; start < format.size(); start = end) {
    bool letter = kLetters.find(format[start]) != kLetters.npos;
    end = letter ? format.find_first_not_of(format[start], start) : format.find_first_of(kLetters, start);
    end = std::min(end, format.size());
    tokens.push_back(format.substr(start, end - start));
  }
  return tokens;
}

class TExactReader {
 public:
  TExactReader(std::string_view text, int pivotYear) : FText(text), FPivotYear(pivotYear), FThisYear(DecodeDateTime(Now()).Year) {}

  bool Read(std::string_view token) {
    int length = int(token.size());
    switch (token[0]) {
      case 'h':
        if (length <= 2) return Number(length, 2, 0, 23, FHour);
        break;
      case 'n':
        if (length <= 2) return Number(length, 2, 0, 59, FMinute);
        break;
      case 's':
        if (length <= 2) return Number(length, 2, 0, 59, FSecond);
        break;
      case 'M': return length <= 2 && Number(length, 2, 1, 12, FMonth);
      case 'd': return length <= 2 && Number(length, 2, 1, 31, FDay);
      case 'y': return Year(length);
    }
    if (FText.substr(FPos, token.size()) != token) return false;
    FPos += token.size();
    return true;
  }

  std::optional<TDateTime> Finish() const {
    if (FPos != FText.size() || FYear < 0 || FMonth < 0 || FDay < 0) return {};
    bool withMinute = FHour >= 0 && FMinute >= 0;
    try {
      return EncodeDateTime(FYear, FMonth, FDay, std::max(FHour, 0), withMinute ? FMinute : 0, withMinute ? std::max(FSecond, 0) : 0);
    } catch (const EConvertError&) {
      return {};
    }
  }

 private:
  // The longest number of the lengths and within the limits.
  bool Number(int minLength, int maxLength, int least, int most, int& value) {
    int number = 0, used = 0;
    for (int length = 1; length <= maxLength && FPos + size_t(length) <= FText.size(); ++length) {
      char c = FText[FPos + size_t(length) - 1];
      if (c < '0' || c > '9') break;
      number = number * 10 + (c - '0');
      if (number > most) break;
      if (length >= minLength && number >= least) used = length, value = number;
    }
    FPos += size_t(used);
    return used > 0;
  }

  bool Year(int length) {
    if (length >= 4) return length <= 5 && Number(4, 4, 0, 9999, FYear);
    if (length == 3 || !Number(length, length, 0, 99, FYear)) return false;
    int span = length == 2 ? 100 : 10, pivot = FPivotYear >= 0 && FPivotYear <= 99 ? FThisYear + FPivotYear : FPivotYear;
    FYear += FThisYear / span * span;
    if (pivot < FYear) FYear -= 100;
    return true;
  }

  std::string_view FText;
  size_t FPos = 0;
  int FPivotYear, FThisYear;
  int FYear = -1, FMonth = -1, FDay = -1, FHour = -1, FMinute = -1, FSecond = -1;
};

}  // namespace

TDateTime UtcNow() {
  auto now = std::chrono::system_clock::now().time_since_epoch();
  int64_t ms = std::chrono::duration_cast<std::chrono::milliseconds>(now).count();
  time_t seconds = time_t(ms / 1000);
  tm utc{};
  gmtime_r(&seconds, &utc);
  return EncodeDateTime(utc.tm_year + 1900, utc.tm_mon + 1, utc.tm_mday, utc.tm_hour, utc.tm_min, std::min(utc.tm_sec, 59), int(ms % 1000));
}

TDateTime UtcToday() { return {std::trunc(UtcNow().Value)}; }

std::string DateToISO8601(TDateTime date, bool inputIsUTC) {
  TDateParts p = DecodeDateTime(date);
  std::string text = Format("%.4d-%.2d-%.2dT%.2d:%.2d:%.2d.%.3d", {p.Year, p.Month, p.Day, p.Hour, p.Minute, p.Second, p.Millisecond});
  if (inputIsUTC) return text + "Z";
  tm asUtc{};
  asUtc.tm_year = p.Year - 1900, asUtc.tm_mon = p.Month - 1, asUtc.tm_mday = p.Day;
  asUtc.tm_hour = p.Hour, asUtc.tm_min = p.Minute, asUtc.tm_sec = p.Second;
  int offset = int((int64_t(timegm(&asUtc)) - int64_t(std::floor(ToUnixTime(date)))) / 60);
  if (offset == 0) return text + "Z";
  return Format("%s%s%.2d:%.2d", {text, offset > 0 ? "+" : "-", std::abs(offset) / 60, std::abs(offset) % 60});
}

std::optional<TDateTime> TryStrToDateExact(std::string_view s, std::string_view format, int pivotYear) {
  if (s.empty() || format.empty()) return {};
  TExactReader reader(s, pivotYear);
  for (std::string_view token : TokenizeFormat(format)) {
    if (!reader.Read(token)) return {};
  }
  return reader.Finish();
}

// Formats for writing have "mm" for months, and for minutes too behind hours.
std::optional<TDateTime> TryReadAsWritten(std::string_view text, const std::string& format) {
  return TryStrToDateExact(text, Text::Replace(Text::Replace(Text::Lower(format), "hh:mm", "hh:nn"), "m", "M"), 50);
}

std::optional<TDateTime> TryReadWithZone(std::string_view text) {
  text = Text::Trim(text);
  const size_t time = text.find(':');
  const size_t zone = time == text.npos ? text.npos : text.find_first_of("Zz+-", time);
  if (zone == text.npos) return {};
  const auto local = TryStrToDateTime(text.substr(0, zone));
  int hours = 0, minutes = 0;
  const std::string offset(text.substr(zone + 1));
  const bool isUtc = Text::Same(text.substr(zone), "Z");
  if (!local || (!isUtc && std::sscanf(offset.c_str(), offset.find(':') == offset.npos ? "%2d%2d" : "%2d:%2d", &hours, &minutes) < 1))
    return {};
  const double east = (text[zone] == '-' ? -1 : 1) * (hours * 3600 + minutes * 60);
  constexpr double kEpoch = 25569, kSeconds = 86400;
  return FromUnixTime(std::round((local->Value - kEpoch) * kSeconds * 1000) / 1000 - east);
}

}  // namespace Brantex::TDateTimeUtils
