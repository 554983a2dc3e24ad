#include "Forms/GeneralPages.h"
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

TEST(FileSetCopyPage, MakesOneModeOfTwoControls) {
  TPagesTest test("TMwFileSetCopyMoveAction");
  test.Set("OverwriteMode", "owReadOnly");
  TPropertyPage& page = test.Show("TFileSetCopyMoveFrame");
  TControl& readOnly = page.Find("cbOverwriteReadonly");
  EXPECT_TRUE(page.Find("rbOverwrite").On() && readOnly.On() && readOnly.Enabled);
  page.Change(readOnly, false);
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("OverwriteMode"), "owOverwrite");
  page.Change(page.Find("rbSkip"), true);
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("OverwriteMode"), "owIgnore");
  EXPECT_FALSE(readOnly.Enabled);
}

// The box stayed ticked, and no variable in the file was replaced.
TEST(GetTextPage, ShowsWhatFollowsFromTheSource) {
  TPagesTest test("TMwTextGetLineAction");
  test.Set("UseFile", "False");
  TPropertyPage& page = test.Show("TMwTextGetLineFrame");
  EXPECT_TRUE(page.Find("chkExpandVars").On());
  page.Change(page.Find("rbFile"), true);
  page.WriteActionData(*test.Action);
  EXPECT_FALSE(page.Find("chkExpandVars").On());
  EXPECT_EQ(test.Get("ExpandVars"), "False");
  page.Change(page.Find("chkExpandVars"), true);
  page.Change(page.Find("rbText"), true);
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("ExpandVars"), "True");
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
  test.Host.Texts = {"/my%20files"};
  main.Browse(main.Find("txtFileOrDir"), main.Find("txtFileOrDir").Browses[1]);
  EXPECT_EQ(main.Find("txtFileOrDir").Text(), "/my%%20files/*.*") << "a chosen name holds no variables";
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
  EXPECT_GT(page.Find("dteLMDOldDate").Value.ToDouble(), 40000) << "today, not 1899";
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("MaxFileSizeBytes") + test.Get("MinFileSizeBytes"), "500000000");
}

TEST(FilePages, AreThereForAllActions) { ExpectPagesOfPackage("MwFile"); }

TEST(FilePages, FollowWhatIsChosen) {
  ExpectRules({
      {"TFileExistsAction", "TCheckFileFrame", "RadioButtonFileSet", true, "edtFileOrDir", "locked"},
      {"TSetFileAttributesAction", "TFileAttributeFrame", "rbFileSet", true, "chkRecurse", "locked"},
      {"TTouchFilesAction", "TTouchFrame", "chkUseNow", true, "dteDate", "locked"},
      {"TRenameDirAction", "TRenameDirFrame", "rbFile", true, "chkOverwrite", "usable"},
      {"TDiskInfoAction", "TDiskFreeSpaceFrame", "rbDriveLetterVariable", true, "cbDrive", "locked"},
      {"TRunProgramAction", "TRunProgramFrame", "chkWaitFor", false, "txtSuccess", "locked"},
      {"TRunProgramAction", "TRunProgramFrame", "chkWaitFor", false, "chkLogOutput", "False"},
      {"TRunProgramAction", "TRunProgramFrame", "txtParams", "-a\n-b", "txtParams", "-a\n-b"},
      {"TRunProgramAction", "TRunProgramFrame", "cboCodePage", 2, "txtCustomCodePage", "hidden"},
      {"TRunProgramAction", "TRunProgramFrame", "cboCodePage", 3, "txtCustomCodePage", "usable"},
      {"TMwIfCOMClassRegistered", "TMwIfCOMClassRegFrame", "txtClassID", "no GUID", "lblWarning", "usable"},
      {"TMwIfCOMClassRegistered", "TMwIfCOMClassRegFrame", "txtClassID", "%ID%", "lblWarning", "hidden"},
      {"TDeleteRegValueAction", "TReadRegistryFrame", "chkDeleteKey", true, "txtValueName", "locked"},
      {"TFileIterator", "TFileIteratorFrame", "chkPath", false, "chkRecurse", "False"},
      {"TFolderIterator", "TFolderIteratorFrame", "chkRecurse", true, "chkIncludeFolderPath", "True"},
      {"TDateDiffAction", "TDateDiffActionFrame", "cbOutputFormat", 1, "cbFormatType", "locked"},
      {"TMwSortAction", "TSortFrame", "cbSortType", 3, "rbAscending", "locked"},
      {"TMwTextGetLineAction", "TMwTextGetLineFrame", "cmbLineToGet", 1, "speIndexToGet", "usable"},
      {"TTextReplaceAction", "TfrmTextReplace", "chkText", true, "txtSearch", "usable"},
      {"TMwReplaceVariablesAction", "TReplaceVariablesFrame", "chkWriteBack", false, "txtDestination", "usable"},
      {"TMwMutexAction", "TMutexActionFrame", "rbMutex", true, "txtFile", "locked"},
      {"TMwImagesAction", "TImagesResizeFrame", "rbPercent", true, "spPercent", "usable"},
  });
}

TEST(IniPages, CarryTheValueToAnotherType) {
  TPagesTest test("TReadIniFileAction");
  test.Set("DefaultValue", " TRUE ");
  TPropertyPage& page = test.Show("TReadIniFrame");
  std::string values;
  for (const char* type : {"optBoolean", "optInteger", "optBoolean", "optString"}) {
    page.Change(page.Find(type), true);
    values += page.Find("txtDefaultValue").Text() + " ";
  }
  EXPECT_EQ(values, "True 1 True True ");
  page.Change(page.Find("txtDefaultValue"), "%ONE%");
  page.Change(page.Find("optInteger"), true);
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("DefaultValue") + test.Get("ValueType"), "%ONE%vtInteger");
}

TEST(FindPages, KnowEachOther) {
  TPagesTest test("TMwTextFindAction");
  const auto all = PagesOf(*test.Action);
  TPropertyPages& pages = *all;
  for (int i = 0; i < pages.Count(); ++i) pages[i].SetHost(&test.Host);
  pages.Read(*test.Action);
  pages[0].Change(pages[0].Find("rbFileSet"), true);
  pages[1].Activated();
  pages[2].Activated();
  EXPECT_TRUE(!pages[1].Find("rbFile").Enabled && pages[2].Find("rbEach").IsUsable());
  pages[2].Change(pages[2].Find("rbLess"), true);
  pages[2].Change(pages[2].Find("spLess"), 2);
  EXPECT_EQ(pages[2].Find("rbLess").Caption + " 2 " + pages[2].Find("spLess").Unit, "Fail if there are LESS than 2 matches.");
}

TEST(VariablePages, KeepNamesThatAreNoVariables) {
  TPagesTest test("TMwVariablesLoadAction");
  test.Set("Variables", "LATER\r\nTWO\r\n");
  test.Set("VariableTypes", "Integer\r\nBoolean\r\n");
  TPropertyPage& page = test.Show("TVariablesSaveLoadForm");
  TControl& grid = page.Find("gridVariables");
  TRows rows = grid.Rows;
  auto one = std::ranges::find(rows, "ONE", [](const auto& row) { return row[1]; });
  ASSERT_TRUE(one != rows.end());
  (*one)[0] = "1";
  page.ChangeRows(grid, rows);
  EXPECT_EQ(page.Find("lblCount").Caption, "3 variables selected");
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("Variables") + test.Get("VariableTypes"), "LATER\r\nTWO\r\nONE\r\nInteger\r\nBoolean\r\nString\r\n");
  rows = grid.Rows;
  rows.back()[1] = "NEW";
  page.ChangeRows(grid, rows);
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("Variables"), "LATER\r\nTWO\r\nONE\r\nNEW\r\n") << "who writes a name means it";
}

TEST(TextPages, StoreLinesAsFilesHaveThem) {
  TPagesTest test("TMwCreateTextFileAction");
  TPropertyPage& page = test.Show("TCreateFileFrame");
  page.Change(page.Find("memFileContents"), "a\nb");
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("FileContents"), "a\r\nb");
  EXPECT_EQ(test.Show("TCreateFileFrame").Find("memFileContents").Text(), "a\nb");
}

TEST(DatePages, AskForVariables) {
  TPagesTest test("TDateTimeAction");
  TPropertyPage& page = test.Show("TGetDateTimeFrame");
  page.Change(page.Find("rbUseVariable"), true);
  EXPECT_EQ(page.Validate().Text, "No Input variable selected\nNo Output variable selected");
  page.Change(page.Find("rbUTC"), true);
  page.Change(page.Find("cbVariables"), "ONE");
  EXPECT_EQ(page.Validate().Text, "");
  EXPECT_EQ(page.Find("lblVariableType").Caption, "Type: Variant");
}

}  // namespace
}  // namespace Brantex
