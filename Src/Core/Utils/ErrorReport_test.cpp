#include "Core/Utils/ErrorReport.h"

#include "Core/Utils/FileInfo.h"
#include "Platform/Environment.h"

namespace Brantex {
namespace {

struct CrashReport : testing::Test {
  CrashReport() { Environment::Set("TMPDIR", dir.Path.string()); }
  ~CrashReport() { Environment::Remove("TMPDIR"); }
  TTempDir dir;
};

TEST_F(CrashReport, HasTheNewestOnTopAndStaysSmall) {
  const std::string file = dir / "corvane BugReport.txt";
  WriteBugReportFile("first");
  WriteBugReportFile("second");
  EXPECT_EQ(TFileReader::LoadFromFile(file), "second\r\nfirst\r\n");
  EXPECT_EQ(ReadAll(file).substr(0, 4), std::string("\xFF\xFEs\0", 4));
  WriteBugReportFile(std::string(600000, 'x'));
  WriteBugReportFile("last");
  EXPECT_EQ(TFileReader::LoadFromFile(file), "last\r\n" + std::string(0x80000, 'x') + "\r\n(Excess information trimmed.)\r\n");
}

// Anybody may have put something of that name into the shared folder.
TEST_F(CrashReport, LeavesTheTargetOfALinkAlone) {
  WriteAll(dir / "precious", "keep");
  std::filesystem::create_symlink(dir / "precious", dir / "corvane BugReport.txt");
  WriteBugReportFile("report");
  EXPECT_EQ(ReadAll(dir / "precious"), "keep");
  EXPECT_EQ(TFileReader::LoadFromFile(dir / "corvane BugReport.txt"), "report\r\n");
}

}  // namespace
}  // namespace Brantex
