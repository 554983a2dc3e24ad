#include "Core/Utils/Conversions.h"

#include "Core/Utils/NaturalSort.h"

namespace Brantex {
namespace {

TEST(NaturalSort, OrdersNamesByTheirNumbers) {
  std::vector<std::string> names = {"a", "x10", "xa", "File10", "a1", "file2", "x9", "x007", "x7", "12", "x99999999999999999999999"};
  std::stable_sort(names.begin(), names.end(), [](auto& a, auto& b) { return XPSortCompareStrings(a, b) < 0; });
  EXPECT_THAT(names, testing::ElementsAre("12", "a1", "a", "file2", "File10", "x007", "x7", "x9", "x10", "x99999999999999999999999", "xa"));
  EXPECT_EQ(XPSortCompareStrings("File2", "file2"), 0);
  names.insert(names.end(), {"", "0", "00", "a00", "a0", "a0b", "a", "A1", "ab1", "x7y", "x\xc3\xa4", "_"});
  for (const std::string& a : names) {
    for (const std::string& b : names) EXPECT_EQ(NaturalSortKey(a) < NaturalSortKey(b), XPSortCompareStrings(a, b) < 0) << a << " " << b;
  }
}

TEST(Conversions, HexadecimalTexts) {
  EXPECT_EQ(CharToHex('\n'), "0A");
  EXPECT_EQ(CharToHex(0x20AC), "20AC");
  EXPECT_EQ(HexToChar("41"), U'A');
  EXPECT_THROW(HexToChar("4"), Exception);
  EXPECT_THROW(HexToChar("4g"), EConvertError);
  std::string bytes("BM\0\xFF", 4);
  EXPECT_EQ(TBitmapUtils::GetBitmapAsString(bytes), "424D00FF");
  EXPECT_EQ(TBitmapUtils::SetBitmapFromString("424d00FF zz"), bytes);
}

TEST(Conversions, NamesOfVariantTypes) {
  EXPECT_EQ(TVariantUtils::VarTypeName(unsigned(TVarType::Boolean)), "Boolean");
  EXPECT_EQ(TVariantUtils::VarTypeName(unsigned(TVarType::String) | unsigned(TVarType::Array)), "String");
  EXPECT_EQ(TVariantUtils::VarTypeName(257), "OleVariant");
}

}  // namespace
}  // namespace Brantex
