#include "Core/Serialization/DSL.h"

namespace Brantex {
namespace {

TEST(EscapedText, ComesBackAsItWas) {
  for (const char* text : {"a", "C:\\dir\\name", "\\\"", "\\\\\\", "\\\\=", "a\\+b>c=\"d\"", "\\\\\\\\+", "x\\"}) EXPECT_EQ(UnEscapeString(EscapeString(text)), text);
  EXPECT_EQ(EscapeString("x\\\"y>"), R"(x\\\"y\>)");
}

TEST(EscapedText, MayBeWrittenByHand) {
  EXPECT_EQ(UnEscapeString(R"(C:\dir\name)"), R"(C:\dir\name)");
  EXPECT_EQ(UnEscapeString("C++ a=b"), "C++ a=b");
}

}  // namespace
}  // namespace Brantex
