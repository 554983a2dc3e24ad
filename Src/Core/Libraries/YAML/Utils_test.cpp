#include "Core/Libraries/YAML/Utils.h"

#include "Core/Libraries/YAML/TagInfo.h"

using namespace Brantex;

namespace {
// The local zone for one test.
class TZone {
 public:
  explicit TZone(const char* name) { Set(name); }
  ~TZone() { Set(FOld.empty() ? nullptr : FOld.c_str()); }

 private:
  static void Set(const char* name) {
    if (name) setenv("TZ", name, 1);
    else unsetenv("TZ");
    tzset();
  }
  std::string FOld = getenv("TZ") ? getenv("TZ") : "";
};
}  // namespace

TEST(YAMLDates, ReadAndWriteISO8601) {
  TZone india("IST-5:30");
  TDateTime date = EncodeDateTime(2024, 2, 29, 13, 5, 9, 7);
  EXPECT_EQ(TYAMLDateUtils::UTCDateToISO8601Str(date), "2024-02-29T13:05:09.007Z");
  EXPECT_EQ(TYAMLDateUtils::LocalDateToISO8601Str(date), "2024-02-29T13:05:09.007+05:30");
  const std::pair<const char*, TDateTime> cases[] = {
      {"2024-01-02T03:04:05+01:00", EncodeDateTime(2024, 1, 2, 2, 4, 5)},
      {"2024-01-01T23:04:05-0130", EncodeDateTime(2024, 1, 2, 0, 34, 5)},
      {"20240102T030405Z", EncodeDateTime(2024, 1, 2, 3, 4, 5)},
      {"2024-01-02 03:04Z", EncodeDateTime(2024, 1, 2, 3, 4)},
      {"2024-01-02T05:30:00,25", EncodeDateTime(2024, 1, 2, 0, 0, 0, 250)},  // no zone: local time
      {"", TDateTime()},
  };
  for (auto& [text, value] : cases) EXPECT_EQ(TYAMLDateUtils::ISO8601StrToUTCDateTime(text), value) << text;
  EXPECT_EQ(TYAMLDateUtils::ISO8601StrToLocalDateTime("2024-01-02T03:04:05Z"), EncodeDateTime(2024, 1, 2, 8, 34, 5));
  EXPECT_EQ(TYAMLDateUtils::ISO8601StrToLocalDateTime("2024-01-02"), EncodeDateTime(2024, 1, 2));
  for (const char* text : {"2024-13-01", "2024-02-30", "240102", "2024-01-02T25:00"}) {
    EXPECT_THROW(TYAMLDateUtils::ISO8601StrToUTCDateTime(text), Exception) << text;
  }
}

TEST(YAMLTagInfo, TakesTagsApart) {
  const struct {
    const char* Text;
    TYAMLTagType Type;
    const char *Handle, *Suffix, *Resolved;
  } cases[] = {
      {"  !!int ", TYAMLTagType::Standard, "!!", "int", "tag:yaml.org,2002:int"},
      {"!point", TYAMLTagType::Local, "!", "point", "!point"},
      {"!e!foo", TYAMLTagType::Custom, "!e!", "foo", "!e!foo"},
      {"!<tag:x,2000:y>", TYAMLTagType::Verbatim, "", "", "tag:x,2000:y"},
      {"!<>", TYAMLTagType::Local, "!", "<>", "!<>"},
      {"tag:x,2000:y", TYAMLTagType::Global, "", "", "tag:x,2000:y"},
      {"foo", TYAMLTagType::Unresolved, "", "", ""},
  };
  for (auto& [text, type, handle, suffix, resolved] : cases) {
    TYAMLTagInfo tag(text);
    EXPECT_EQ(tag.TagType, type) << text;
    EXPECT_EQ(tag.Handle, handle) << text;
    EXPECT_EQ(tag.Suffix, suffix) << text;
    EXPECT_EQ(tag.ResolvedTag, resolved) << text;
  }
  EXPECT_TRUE(TYAMLTagInfo("!!str").AreEqual("!!STR"));
  EXPECT_LT(TYAMLTagInfoFactory::CompareTagsByPriority("!!str", "!a"), 0);
}
