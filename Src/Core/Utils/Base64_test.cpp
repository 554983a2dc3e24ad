#include "Core/Utils/Base64.h"

namespace Brantex {
namespace {

TEST(Base64, WritesAndReadsBytes) {
  const std::pair<std::string, const char*> cases[] = {
      {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {"foob", "Zm9vYg=="}, {std::string("\xfb\xff\0\xbf", 4), "+/8Avw=="}};
  for (const auto& [bytes, text] : cases) {
    EXPECT_EQ(ToBase64(bytes), text);
    EXPECT_EQ(FromBase64(text), bytes);
  }
  for (const char* text : {"Zg", "Z", "=", "====", "Zg==Zg==", "Zm-_", "Zm 9"}) EXPECT_THROW(FromBase64(text), EConvertError) << text;
}

}  // namespace
}  // namespace Brantex
