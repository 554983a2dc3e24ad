#include "Core/Logging/Utils.h"

namespace Brantex {
namespace {

TEST(LogFileNames, KeepOnlyPlainCharacters) {
  EXPECT_EQ(SanitiseLogFileName("C:\\Logs\\My-App (x).log5"), "C:\\Logs\\My-App _x_.log5");
  EXPECT_EQ(SanitiseTextOld("C:\\Logs\\My-App (x).log5"), "C:\\Logs\\My_App__x_");
  EXPECT_EQ(SanitiseText("/proj.d/b\xC3\xBC ild.1"), "/proj.d/b\xC3\xBC ild");
  EXPECT_EQ(SanitiseLogFileName("/proj.d/build"), "/proj.d/build");
  EXPECT_TRUE(IsMwLogArchiveDB("a.LOG5"));
  EXPECT_FALSE(IsMwLogArchiveDB("a.log5.txt"));
}

}  // namespace
}  // namespace Brantex
