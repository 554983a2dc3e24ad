#include "Core/Utils/DateTime.h"

namespace Brantex {
namespace {

TEST(DateTimeUtils, WritesIso8601WithTheLocalOffset) {
  TDateTime date = EncodeDateTime(2024, 7, 1, 12, 30, 5, 7);
  EXPECT_EQ(TDateTimeUtils::DateToISO8601(date, true), "2024-07-01T12:30:05.007Z");
  const char* old = getenv("TZ");
  std::string saved = old ? old : "";
  struct { const char *zone, *end; } cases[] = {{"XXX-2", "+02:00"}, {"XXX3:30", "-03:30"}, {"UTC0", "Z"}};
  for (auto& c : cases) {
    setenv("TZ", c.zone, 1);
    tzset();
    EXPECT_EQ(TDateTimeUtils::DateToISO8601(date, false), std::string("2024-07-01T12:30:05.007") + c.end);
  }
  old ? setenv("TZ", saved.c_str(), 1) : unsetenv("TZ");
  tzset();
}

TEST(DateTimeUtils, ReadsOnlyTheExactForm) {
  struct { const char *text, *format; std::optional<TDateTime> result; } cases[] = {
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
