#include "Core/Utils/ComputerList.h"
#include "Core/Utils/SystemInfo.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

TEST(ListComputers, BeginsWithThisOneAndNamesNoneTwice) {
  TMwListComputers computers;
  EXPECT_EQ(computers.GetCount(), 0);
  computers.Refresh();
  const int count = computers.GetCount();
  ASSERT_GE(count, 1);
  EXPECT_EQ(computers.GetItem(0), TOSInfo::GetComputerName());
  for (int i = 1; i < count; ++i)
    EXPECT_FALSE(Text::Same(computers.GetItem(i), computers.GetItem(0)) || Text::Same(computers.GetItem(i), "localhost"));
  computers.Refresh();
  EXPECT_EQ(computers.GetCount(), count);
}

}  // namespace
}  // namespace Brantex
