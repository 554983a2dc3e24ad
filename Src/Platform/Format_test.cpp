#include "Platform/Format.h"

namespace Brantex {
namespace {

TEST(Format, FillsEveryKindOfField) {
  struct {
    const char* pattern;
    std::vector<TVariant> arguments;
    const char* result;
  } cases[] = {
      {"%d|%5d|%-5d|%.3d|%d", {7, 7, 7, -7, std::numeric_limits<int64_t>::min()}, "7|    7|7    |-007|-9223372036854775808"},
      {"%x %.4x %x %u", {255, 10, -1, -1}, "FF 000A FFFFFFFF 4294967295"},
      {"%x", {int64_t(-1)}, "FFFFFFFFFFFFFFFF"},
      {"%f|%.0f|%.2f|%.2f|%8.1f", {1.5, 2.5, 0.125, 1.005, -3.14}, "1.50|3|0.13|1.00|    -3.1"},
      {"%.2f|%.1f|%.0f|%.3f", {-0.001, 9.96, 0.4, 1e15}, "0.00|10.0|0|1000000000000000.000"},
      {"%n|%m|%.0n", {1234567.891, -1234.5, 999}, "1,234,567.89|-$1,234.50|999"},
      {"%e|%.3e|%.2e", {1234.5, -0.00012345, 0}, "1.23450000000000E+003|-1.23E-004|0.0E+000"},
      {"%g|%g|%g|%.3g|%g|%g", {0.1, 100, 1e20, 1234.5, 0.00001234, 0}, "0.1|100|1E20|1.23E3|0.00001234|0"},
      {"%s|%.2s|%4s|%-4s|", {"a", "\u00e4\u00f6\u00fc", "\u00e4", true}, "a|\u00e4\u00f6|   \u00e4|True|"},
      {"%1:s %s %0:s %%", {"a", "b", "c"}, "b c a %"},
      {"%*.*f|", {8, 3, 1.5}, "   1.500|"},
      {"100% sure", {}, nullptr},
      {"%d", {}, nullptr},
      {"%d", {"text"}, nullptr},
      {"%99999999999d", {1}, nullptr},
      {"%", {1}, nullptr},
      {"%5:d", {1}, nullptr},
  };
  for (auto& c : cases) {
    if (c.result) EXPECT_EQ(Format(c.pattern, c.arguments), c.result) << c.pattern;
    else EXPECT_THROW(Format(c.pattern, c.arguments), EConvertError) << c.pattern;
  }
}

}  // namespace
}  // namespace Brantex
