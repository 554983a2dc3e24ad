#include "Core/Libraries/YAML/Utils.h"

#include <cstdio>
#include <ctime>
#include <optional>

#include "Platform/Text.h"
#include "Platform/Variant.h"

namespace Brantex {

EYAMLParseException::EYAMLParseException(const std::string& message, int line, int column)
    : Exception(message + " at line " + std::to_string(line) + ", column " + std::to_string(column)), Line(line), Column(column) {}

namespace TYAMLCharUtils {

void EscapeStringForJSON(std::string_view value, std::string& out) {
  auto unit = [&](unsigned code) {
    char text[8];
    std::snprintf(text, sizeof text, "\\u%04X", code);
    out += text;
  };
  size_t copied = 0;
  for (size_t i = 0; i < value.size(); ++i) {
    auto c = static_cast<unsigned char>(value[i]);
    bool astral = c >= 0xF0 && i + 3 < value.size();  // written as its two UTF-16 halves
    if (c >= ' ' && c != '"' && c != '\\' && !astral) continue;
    out.append(value, copied, i - copied);
    switch (c) {
      case '\b': out += "\\b"; break;
      case '\t': out += "\\t"; break;
      case '\n': out += "\\n"; break;
      case '\f': out += "\\f"; break;
      case '\r': out += "\\r"; break;
      case '"': out += "\\\""; break;
      case '\\': out += "\\\\"; break;
      default:
        if (!astral) {
          unit(c);
          break;
        }
        for (char16_t half : Text::ToUtf16(value.substr(i, 4))) unit(half);
        i += 3;
    }
    copied = i + 1;
  }
  out.append(value, copied);
}

std::string EscapeStringForJSON(std::string_view value) {
  std::string out;
  EscapeStringForJSON(value, out);
  return out;
}

}  // namespace TYAMLCharUtils

namespace TYAMLDateUtils {
namespace {

tm ToTm(const TDateParts& p) {
  tm out{};
  out.tm_year = p.Year - 1900, out.tm_mon = p.Month - 1, out.tm_mday = p.Day;
  out.tm_hour = p.Hour, out.tm_min = p.Minute, out.tm_sec = p.Second, out.tm_isdst = -1;
  return out;
}

std::string ClockText(const TDateParts& p) {
  char text[80];
  int length = std::snprintf(text, sizeof text, "%04d-%02d-%02dT%02d:%02d:%02d", p.Year, p.Month, p.Day, p.Hour, p.Minute, p.Second);
  if (p.Millisecond) std::snprintf(text + length, sizeof text - size_t(length), ".%03d", p.Millisecond);
  return text;
}

// The number at a place of the text; `otherwise` when there is none.
int NumberAt(std::string_view text, size_t start, size_t count, int otherwise = 0) {
  if (start >= text.size()) return otherwise;
  return int(TryStrToInt(text.substr(start, count), false).value_or(otherwise));
}

// Cuts "Z", "+hh:mm", "+hhmm" or "+hh" off and gives the offset in minutes.
std::optional<int> TakeZone(std::string_view& text) {
  size_t at = text.find_last_of("+-Z");
  if (at == text.npos || (text[at] == '-' && at < 10)) return {};
  std::string_view zone = text.substr(at + 1);
  char sign = text[at];
  text = text.substr(0, at);
  if (sign == 'Z') return 0;
  size_t colon = zone.find(':');
  int minutes = colon == zone.npos ? NumberAt(zone, 0, 2) * 60 + (zone.size() >= 4 ? NumberAt(zone, 2, 2) : 0)
                                   : NumberAt(zone, 0, colon) * 60 + NumberAt(zone, colon + 1, 2);
  return sign == '-' ? -minutes : minutes;
}

void ReadTime(std::string_view time, TDateParts& p) {
  size_t point = time.find('.');
  if (point == time.npos) point = time.find(',');
  if (point != time.npos) {
    std::string digits(time.substr(point + 1, 3));
    digits.resize(3, '0');
    p.Millisecond = NumberAt(digits, 0, 3);
    time = time.substr(0, point);
  }
  size_t step = time.find(':') == time.npos ? 2 : 3;
  p.Hour = NumberAt(time, 0, 2), p.Minute = NumberAt(time, step, 2), p.Second = NumberAt(time, 2 * step, 2);
}

TDateTime Parse(std::string_view value, bool utc) {
  if (value.empty()) return {};
  std::string_view text = Text::Trim(value);
  std::optional<int> zone = TakeZone(text);
  size_t gap = text.find_first_of("Tt");
  if (gap == text.npos) gap = text.find(' ');
  std::string_view date = text.substr(0, gap);
  size_t dash = date.find('-') == date.npos ? 0 : 1;
  if (!dash && date.size() != 8) throw Exception("Invalid ISO 8601 date format: " + std::string(value));
  TDateParts p;
  p.Year = NumberAt(date, 0, 4), p.Month = NumberAt(date, 4 + dash, 2, 1), p.Day = NumberAt(date, 6 + 2 * dash, 2, 1);
  if (gap != text.npos) ReadTime(text.substr(gap + 1), p);
  auto in = [](int number, int least, int most) { return number >= least && number <= most; };
  if (p.Year < 1 || !in(p.Month, 1, 12) || !in(p.Day, 1, 31) || !in(p.Hour, 0, 23) || !in(p.Minute, 0, 59) || !in(p.Second, 0, 59) ||
      p.Millisecond < 0) {
    throw Exception("Invalid date/time values in ISO 8601 string: " + std::string(value));
  }
  try {
    TDateTime clock = EncodeDateTime(p.Year, p.Month, p.Day, p.Hour, p.Minute, p.Second, p.Millisecond);
    if (!zone && !utc) return clock;
    tm parts = ToTm(p);
    time_t moment = zone ? timegm(&parts) - *zone * 60 : mktime(&parts);
    utc ? gmtime_r(&moment, &parts) : localtime_r(&moment, &parts);
    return EncodeDateTime(parts.tm_year + 1900, parts.tm_mon + 1, parts.tm_mday, parts.tm_hour, parts.tm_min, parts.tm_sec, p.Millisecond);
  } catch (const EConvertError& e) {
    throw Exception("Error creating datetime from ISO 8601 string \"" + std::string(value) + "\": " + e.what());
  }
}

}  // namespace

std::string UTCDateToISO8601Str(TDateTime date) { return date.Value == 0 ? std::string() : ClockText(DecodeDateTime(date)) + "Z"; }

std::string LocalDateToISO8601Str(TDateTime date) {
  if (date.Value == 0) return {};
  TDateParts p = DecodeDateTime(date);
  tm local = ToTm(p), clock = local;
  int minutes = int((timegm(&clock) - mktime(&local)) / 60);
  if (minutes == 0) return ClockText(p);
  char zone[16];
  std::snprintf(zone, sizeof zone, "%c%02d:%02d", minutes < 0 ? '-' : '+', std::abs(minutes) / 60 % 100, std::abs(minutes) % 60);
  return ClockText(p) + zone;
}

TDateTime ISO8601StrToLocalDateTime(std::string_view value) { return Parse(value, false); }
TDateTime ISO8601StrToUTCDateTime(std::string_view value) { return Parse(value, true); }

}  // namespace TYAMLDateUtils
}  // namespace Brantex
