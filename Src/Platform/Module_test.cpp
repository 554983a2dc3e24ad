#include "Platform/Module.h"

namespace Brantex {
namespace {

struct TMissingModule {
  static constexpr const char* kName = "Missing";
};

TEST(Module, AFailureNamesTheLibrary) {
  try {
    Module<TMissingModule>();
    FAIL();
  } catch (const Exception& e) {
    EXPECT_THAT(e.Message(), testing::HasSubstr("libBrantex.Missing.so"));
  }
}

}  // namespace
}  // namespace Brantex
