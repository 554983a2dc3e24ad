#include "Forms/FileSelections.h"

#include "Forms/FileSelectionsForm.h"
#include "Forms/TestPages.h"

namespace Brantex {
namespace {

TEST(FileSelections, AreLinesOfSevenFields) {
  TFileSelection folder;
  folder.FIsFolder = folder.FRecurse = true;
  folder.FPath = "/home/anna/Photos, 2024";
  const std::string record = R"("FOLDER","","/home/anna/Photos, 2024","*.*","YES","\","NO")";
  EXPECT_EQ(folder.AsString(), record);
  EXPECT_EQ(TFileSelection(record).GetSelection(), "/home/anna/Photos, 2024 <*.*>");

  TFileSelection file;
  file.FPath = R"(/music/7" single.ogg)";
  file.FRegExprPattern = "of a folder";
  EXPECT_EQ(file.AsString(), R"("FILE","","/music/7"" single.ogg","","NO","\","NO")");
  EXPECT_EQ(TFileSelection(file.AsString()).FPath, file.FPath);

  const TFileSelection typed(R"("folder","12KB","/a","","yes","\b","Yes")");
  EXPECT_FALSE(typed.FIsFolder) << "lower case names no folder";
  EXPECT_TRUE(typed.FRecurse && typed.FIsRegExpr);
  EXPECT_EQ(TFileSelection("").FDestination, "\\");
  for (const char* record : {R"("FILE","","/a","","NO","\")", R"("FILE","","/a","","NO","\","NO","")"}) {
    try {
      ADD_FAILURE() << TFileSelection(record).AsString();
    } catch (const Exception& e) {
      EXPECT_EQ(e.what(), "Invalid data, expecting 7 strings: \"" + std::string(record) + "\"");
    }
  }
}

TEST(FileSelections, StandForFiles) {
  TTempDir dir;
  for (const char* name : {"b.txt", "a.TXT", "c.log", ".hidden.txt", "sub/deep/d.txt", "sub/README"}) WriteAll(dir / name, "x");
  std::filesystem::create_directory_symlink(dir.Path, dir / "sub/up");
  std::filesystem::create_symlink(dir / "c.log", dir / "link.txt");
  const struct {
    const char* pattern;
    bool recurse, isRegExpr, includeHidden;
    std::vector<std::string> files;
  } cases[] = {
      {"*.txt", true, false, true, {".hidden.txt", "a.TXT", "b.txt", "link.txt", "sub/deep/d.txt"}},
      {"*.*", false, false, false, {"a.TXT", "b.txt", "c.log", "link.txt"}},
      {"^r|O", true, true, false, {"c.log", "sub/README"}},
  };
  for (const auto& c : cases) {
    TStrings found;
    TFileSelection::ProcessFolder(found, dir.Path, c.pattern, c.recurse, c.isRegExpr, c.includeHidden);
    std::vector<std::string> wanted;
    for (const std::string& file : c.files) wanted.push_back(dir / file);
    EXPECT_EQ(found.Lines(), wanted) << c.pattern;
  }
  TStrings found;
  TFileSelection file;
  for (const char* name : {"missing", "c.log"}) file.FPath = dir / name, file.ProcessSelection(found);
  EXPECT_EQ(found.Lines(), std::vector{dir / "c.log"});
}

TEST(FileSelections, ListsKeepThemInOrder) {
  TFileSelectionList list;
  for (const char* destination : {"\\", "\\music"})
    list.AddSelection("").FPath = "/\u00e4.ogg", list.GetSelectionAtIndex(list.GetSelectionCount() - 1).FDestination = destination;
  TTempDir dir;
  list.SaveSelectionsToFile(dir / "list.txt");
  EXPECT_EQ(ReadAll(dir / "list.txt").substr(0, 4), std::string("\xff\xfe\"\0", 4));
  TFileSelectionList copy(dir / "list.txt");
  copy.DeleteSelection("/\u00e4.ogg", "\\music");
  ASSERT_EQ(copy.GetSelectionCount(), 1);
  EXPECT_EQ(copy.GetSelectionAtIndex(0).FDestination, "\\");
  EXPECT_TRUE(list.DoesSelectionExist("/\u00e4.ogg", "\\music")) << "another list";
  EXPECT_THROW(copy.GetSelectionAtIndex(1), Exception);
}

TEST(FileSelections, AreComposed) {
  TTempDir dir;
  for (const char* name : {"a.txt", "music/b.ogg", "music/old/c.ogg"}) WriteAll(dir / name, std::string(3000, 'x'));
  TTestHost host;
  TFileSelectionsForm form({});
  form.SetHost(&host);
  auto count = [&] { return form.GetFileSelections().GetSelectionCount(); };
  form.Pick(dir / "music");
  EXPECT_EQ(form.Find("txtDestination").Text(), Text::Replace(dir / "music", "/", "\\"));
  EXPECT_TRUE(form.Find("chkRecurse").On() && form.Find("btnAdd").Enabled);
  for (const char* bad : {"music", "\\a:b"}) {
    form.Change(form.Find("txtDestination"), bad);
    form.Press(form.Find("btnAdd"));
  }
  EXPECT_EQ(count(), 0);
  EXPECT_THAT(host.Questions, testing::ElementsAre(testing::HasSubstr("must start with"), testing::HasSubstr("can't contain")));
  form.Change(form.Find("txtDestination"), "\\music");
  form.Press(form.Find("btnAdd"));
  EXPECT_FALSE(form.Find("btnAdd").Enabled) << "it is there already";
  form.AddPicked({dir / "music", dir / "a.txt"}, TFileSelectionsForm::AsFiles);
  EXPECT_EQ(count(), 4);
  EXPECT_EQ(TFileSelectionList(form.GetFileSelections()).GetSelectionAtIndex(3).FSize, "2KB");
  form.Select(form.Find("lstSelections"), {0});
  form.Change(form.Find("txtFileSpec"), "*.ogg");
  form.Press(form.Find("btnUpdate"));
  EXPECT_EQ(form.Find("lstSelections").Rows[0][2], dir / "music" + " <*.ogg>");
  form.Press(form.Find("btnRemove"));
  EXPECT_EQ(count(), 3);

  form.PickOpened(dir / "music");
  EXPECT_EQ(form.Find("txtDestination").Text() + form.Find("txtFileSpec").Text(), "\\*.*");
  const std::vector<std::string> first = form.Find("lstSelections").Rows[0];
  form.Select(form.Find("lstSelections"), {1});
  form.Change(form.Find("txtFile"), first[2]);
  form.Change(form.Find("txtDestination"), first[3]);
  form.Press(form.Find("btnUpdate"));
  EXPECT_EQ(form.Find("lstSelections").Rows.size(), 2u) << "two that look alike share a row";
  EXPECT_EQ(form.Find("lstSelections").Selected, std::vector{0});
}

TEST(FileSelections, TakeWhatWasTypedAndNotAdded) {
  TTestHost host;
  TFileSelectionsForm form({});
  form.SetHost(&host);
  auto take = [&](const char* field, const char* text) {
    form.Change(form.Find(field), text);
    const bool isRight = form.TakeRest();
    std::string rows;
    for (const auto& row : form.Find("lstSelections").Rows) rows += row[2] + " to " + row[3] + "; ";
    return isRight ? rows : "wrong";
  };
  form.PickOpened("/srv");
  EXPECT_TRUE(form.TakeRest());
  EXPECT_TRUE(form.Find("lstSelections").Rows.empty()) << "a folder that was only looked at";
  EXPECT_EQ(take("txtFileSpec", "*.txt"), "/srv <*.txt> to \\; ");
  EXPECT_EQ(take("txtDestination", "\\a"), "/srv <*.txt> to \\a; ");
  EXPECT_EQ(take("txtFile", "/etc"), "/srv <*.txt> to \\a; /etc <*.txt> to \\a; ");
  EXPECT_EQ(take("txtDestination", "b"), "wrong");
  EXPECT_EQ(take("txtDestination", "\\a"), "/srv <*.txt> to \\a; /etc <*.txt> to \\a; ");
  EXPECT_EQ(take("txtFile", "/etc/passwd"), "/srv <*.txt> to \\a; /etc <*.txt> to \\a; /etc/passwd to \\a; ") << "a file has no pattern";
}

}  // namespace
}  // namespace Brantex
