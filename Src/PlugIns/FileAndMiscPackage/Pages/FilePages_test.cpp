#include "Forms/TestPages.h"

namespace Brantex {
namespace {

TEST(CopyPage, TicksAndLocksWhatFollows) {
  TPagesTest test("TCopyFilesAction");
  test.Set("Overwrite", "True");
  test.Set("FailIfExists", "True");
  TPropertyPage& page = test.Show("TCopyFrame");
  EXPECT_TRUE(page.Find("rbOverwrite").On() && !page.Find("rbFail").On()) << "with both set it overwrites";
  page.Change(page.Find("chkRecurse"), true);
  for (const char* name : {"chkForce", "chkDestIsDir"}) EXPECT_TRUE(page.Find(name).On() && !page.Find(name).Enabled) << name;
  page.Change(page.Find("txtSource"), "/music/*");
  page.Change(page.Find("chkRecurse"), false);
  EXPECT_TRUE(page.Find("chkForce").Enabled && !page.Find("chkDestIsDir").Enabled) << "the wildcard still needs a folder";
  page.Change(page.Find("rbSkip"), true);
  EXPECT_FALSE(page.Find("cbOverwriteReadonly").Enabled);
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("Overwrite") + test.Get("FailIfExists") + test.Get("TargetIsDir") + test.Get("Force"), "FalseFalseTrueTrue");

  TPagesTest move("TMoveFilesAction");
  EXPECT_FALSE(move.Show("TCopyFrame").Find("chkRecurse").IsShown());
}

TEST(XCopyPages, KeepTheirRules) {
  TPagesTest test("TMwXCopyAction");
  for (const char* name : {"CopyNewerFiles", "CopyFilesChnagedAfter", "TurnOffArchiveBit"}) test.Set(name, "True");
  TPropertyPage& options = test.Show("TXCopyOptionsFrame");
  EXPECT_TRUE(!options.Find("chkCopyNewerFiles").On() && options.Find("chkCopyFilesChnagedAfter").On());
  options.Change(options.Find("chkCopyNewerFiles"), true);
  EXPECT_FALSE(options.Find("chkCopyFilesChnagedAfter").On());

  TPropertyPage& attributes = test.Show("TXCopyAttribFrame");
  EXPECT_TRUE(attributes.Find("chkTurnOffArchiveBit").On() && !attributes.Find("chkTurnOffArchiveBit").Enabled);
  attributes.Change(attributes.Find("chkAudit"), true);
  EXPECT_TRUE(attributes.Find("chkACL").On());
  attributes.Change(attributes.Find("chkACL"), false);
  EXPECT_FALSE(attributes.Find("chkACL").On()) << "can be cleared again";

  TPropertyPage& main = test.Show("TXCopyMainFrame");
  test.Host.Texts = {"/home/anna"};
  main.Browse(main.Find("txtFileOrDir"), main.Find("txtFileOrDir").Browses[1]);
  EXPECT_EQ(main.Find("txtFileOrDir").Text(), "/home/anna/*.*");
}

TEST(XCopyPages, ListWhatIsExcluded) {
  TPagesTest test("TMwXCopyAction");
  TPropertyPage& page = test.Show("TMwXcopyExcludeFilesFrame");
  test.Host.Choices = {0, 0, 1, 2, 2};  // files: Yes to the question about the first; a folder; another entry: Cancel
  test.Host.Files = {{"/tmp/*.bak", "/tmp/a.txt"}};
  test.Host.Texts = {"/var", "*.c"};
  for (int i = 0; i < 3; ++i) page.Press(page.Find("btnAdd"));
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("ExcludeFiles"), "/tmp/.bak\r\n/tmp/a.txt\r\n/var/\r\n");

  page.Select(page.Find("lstFiles"), {0});
  test.Host.Texts = {"/tmp/b.txt"};
  page.Press(page.Find("btnEdit"));
  page.Select(page.Find("lstFiles"), {0, 1});
  page.Press(page.Find("btnDelete"));
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("ExcludeFiles"), "/tmp/b.txt\r\n");
}

TEST(RobocopyPages, SetLoseOrKeepAttributes) {
  TPagesTest test("TMwRobocopyCopyAction");
  test.Set("SetAttribInCopiedFiles", "[aHidden,aReadOnly]");
  test.Set("TurnOffAttribInCopiedFiles", "[aHidden,aSystem]");
  TPropertyPage& page = test.Show("TRobocopyCopyOptionsFrame");
  EXPECT_TRUE(page.Find("chkHidden").Value.IsNull() && page.Find("chkReadOnly").On() && !page.Find("chkSystem").On());
  page.Change(page.Find("chkArchive"), false);
  page.Change(page.Find("chkEmptyDirs"), true);
  EXPECT_TRUE(page.Find("chkSubDirs").On());
  page.Change(page.Find("chkSec"), true);
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("SetAttribInCopiedFiles") + test.Get("TurnOffAttribInCopiedFiles"), "[aReadOnly][aSystem,aArchive]");
  EXPECT_THAT(test.Get("CopyFlags"), testing::HasSubstr("cfSecurity"));
}

TEST(RobocopyPages, KeepLimitsThatAreNotInUse) {
  TPagesTest test("TMwRobocopyMirrorAction");
  test.Set("MaxFileSizeBytes", "50000000");
  TPropertyPage& page = test.Show("TRobocopyExcludeFrame");
  EXPECT_FALSE(page.Find("spiLMDOldDays").IsUsable());
  page.Change(page.Find("chkLMDOld"), true);
  EXPECT_TRUE(page.Find("spiLMDOldDays").IsUsable());
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("MaxFileSizeBytes") + test.Get("MinFileSizeBytes"), "500000000");
}

}  // namespace
}  // namespace Brantex
