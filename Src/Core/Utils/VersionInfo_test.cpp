#include "Core/Utils/VersionInfo.h"

#include "Core/Version.h"

namespace Brantex {
namespace {

const std::string cLibrary = SourceDir() / "Src/Core/Utils/TestData/Version.dll";

TEST(VersionInfo, IsReadFromProgramFiles) {
  TVersionRec version = TVersionInfo::GetVersion(cLibrary);
  EXPECT_TRUE(version.Loaded);
  EXPECT_EQ(version.FileName, "Version.dll");
  EXPECT_EQ(version.FileVersion, "1.2.3.4");
  EXPECT_EQ(version.BuildVersion, 4);
  EXPECT_EQ(version.Signature, "FEEF04BD");
  EXPECT_EQ(version.ProductName, "Tool");
  EXPECT_EQ(version.Comments, "ümläut");
  EXPECT_EQ(version.CompanyName, "");
  EXPECT_EQ(TVersionInfo::GetCustomValue(cLibrary, "my key"), "mine");
  EXPECT_EQ(TVersionInfo::GetCustomValue(cLibrary, "other"), "");
  EXPECT_EQ(TVersionInfo::GetVersion("").FileVersion, ProductVersion());
}

TEST(VersionInfo, ToldAsMissingWhereThereIsNone) {
  std::string problem;
  EXPECT_FALSE(TVersionInfo::GetVersion("/proc/self/exe", [&](const std::string& text) { problem = text; }).Loaded);
  EXPECT_EQ(problem, "Version Information block not in file");
}

// Whatever a file says about itself, reading stays within it.
TEST(VersionInfo, OfADamagedFileHarmsNothing) {
  TTempDir dir;
  const std::string whole = ReadAll(cLibrary);
  for (size_t i = 0; i < whole.size(); i += 3) {
    std::string damaged = i % 2 ? whole.substr(0, i) : whole;
    for (size_t k = i; k < std::min(i + 4, damaged.size()); ++k) damaged[k] = '\xFF';
    WriteAll(dir / "damaged.dll", damaged);
    TVersionInfo::GetVersion(dir / "damaged.dll");
    TVersionInfo::GetCustomValue(dir / "damaged.dll", "My Key");
  }
}

}  // namespace
}  // namespace Brantex
