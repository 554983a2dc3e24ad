#include "Core/Utils/DateTimeFormats.h"

namespace Brantex {
namespace {

struct TTimeZone {
  explicit TTimeZone(const char* zone) { Set(zone); }
  ~TTimeZone() { Old ? Set(Old->c_str()) : (unsetenv("TZ"), tzset()); }
  static void Set(const char* zone) { setenv("TZ", zone, 1), tzset(); }
  std::optional<std::string> Old = getenv("TZ") ? std::optional<std::string>(getenv("TZ")) : std::nullopt;
};

TEST(DateTimeUtils, WritesIso8601WithTheLocalOffset) {
  TDateTime date = EncodeDateTime(2024, 7, 1, 12, 30, 5, 7);
  EXPECT_EQ(TDateTimeUtils::DateToISO8601(date, true), "2024-07-01T12:30:05.007Z");
  struct {
    const char *zone, *end;
  } cases[] = {{"XXX-2", "+02:00"}, {"XXX3:30", "-03:30"}, {"UTC0", "Z"}};
  for (auto& c : cases) {
    TTimeZone zone(c.zone);
    EXPECT_EQ(TDateTimeUtils::DateToISO8601(date, false), std::string("2024-07-01T12:30:05.007") + c.end);
  }
}

TEST(DateTimeUtils, ReadsTimeZones) {
  const TTimeZone zone("XXX-2");
  const std::pair<const char*, const char*> cases[] = {
      {"2026-02-03T10:00:00Z", "2026-02-03 12:00:00"},
      {"2026-02-03T10:00:00+05:00", "2026-02-03 07:00:00"},
      {"2026-02-03 10:00:00.5-0330", "2026-02-03 15:30:00"},
      {"2026-02-03 10:00:00", ""},
      {"2026-02-03", ""},
      {"10:00+x", ""},
  };
  for (auto& [text, expected] : cases) {
    const auto date = TDateTimeUtils::TryReadWithZone(text);
    EXPECT_EQ(date ? DateTimeToStr(*date) : "", expected) << text;
  }
}

TEST(DateTimeUtils, TimeGoesOnWhileTheClockIsChanged) {
  TTimeZone zone("AAA0BBB,M3.5.0/2,M10.5.0/2");
  struct {
    TDateTime start, end;
    double minutes;
  } cases[] = {
      {EncodeDateTime(2024, 3, 31, 1, 59), EncodeDateTime(2024, 3, 31, 3, 1), 2},
      {EncodeDateTime(2024, 3, 30, 23), EncodeDateTime(2024, 3, 31, 4), 240},
      {EncodeDateTime(2024, 10, 27, 1, 59), EncodeDateTime(2024, 10, 27, 1, 1), 2},
      {EncodeDateTime(2024, 10, 27, 0, 30), EncodeDateTime(2024, 10, 27, 3), 210},
      {EncodeDateTime(2024, 7, 1, 10), EncodeDateTime(2024, 7, 1, 10, 5), 5},
      {EncodeDateTime(2024, 7, 1, 10), EncodeDateTime(2024, 7, 1, 9), 0},
      {EncodeDateTime(2024, 7, 1, 10), {2}, 0},
  };
  for (auto& c : cases) EXPECT_NEAR(TimeBetween(c.start, c.end).Value * 1440, c.minutes, 1e-4) << DateTimeToStr(c.start);
}

TEST(DateTimeUtils, ReadsOnlyTheExactForm) {
  struct {
    const char *text, *format;
    std::optional<TDateTime> result;
  } cases[] = {
      {"2024-02-30", "yyyy-MM-dd", {}},
      {"2024-2-9", "yyyy-M-d", EncodeDateTime(2024, 2, 9)},
      {"2024-2-9", "yyyy-MM-dd", {}},
      {"20240209 1405", "yyyyMMdd hhnn", EncodeDateTime(2024, 2, 9, 14, 5)},
      {"9.2.24 7", "d.M.yy h", EncodeDateTime(2024, 2, 9, 7)},
      {"1.1.99", "d.M.yy", EncodeDateTime(1999, 1, 1)},
      {"2024-02-09x", "yyyy-MM-dd", {}},
      {"2024-Feb-09", "yyyy-MMM-dd", {}},
      {"2024-02", "yyyy-MM", {}},
      {"", "yyyy", {}},
  };
  for (auto& c : cases) EXPECT_EQ(TDateTimeUtils::TryStrToDateExact(c.text, c.format, 20), c.result) << c.text << " as " << c.format;
}

}  // namespace
}  // namespace Brantex
