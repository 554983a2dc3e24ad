#include "Forms/Dialogs.h"

#include "Forms/TestPages.h"

namespace Brantex {
namespace {

TEST(Dialogs, EditSearchPaths) {
  TTestHost host;
  std::string path = "a;;b;";
  EXPECT_FALSE(EditPath(host, path, {}));
  EXPECT_EQ(path, "a;;b;") << "cancelled";
  host.OnForm = [](TForm& form) {
    EXPECT_EQ(form.Find("lstPaths").Rows.size(), 3u);
    for (const char* entry : {"b", "B"}) {
      form.Change(form.Find("edtPath"), entry);
      form.Press(form.Find("btnAdd"));
    }
    form.Select(form.Find("lstPaths"), {3});
    form.Press(form.Find("btnUp"));
    form.Select(form.Find("lstPaths"), {1});
    form.Press(form.Find("btnDelete"));
    form.Change(form.Find("edtPath"), "typed");
    return true;
  };
  EXPECT_TRUE(EditPath(host, path, {}));
  EXPECT_EQ(path, "a;B;b;typed");
  EXPECT_EQ(host.Questions, std::vector<std::string>{"You can't add duplicate items"});
}

TEST(Dialogs, TellWhatDiffersFromTheDefaults) {
  TTestHost host;
  const TStrings defaults({"a=Anna|1", "b=Ben|0", "c=Carl|1"});
  TStrings changes({"a=0", "b=perhaps"});
  host.OnForm = [](TForm& form) {
    EXPECT_EQ(form.Find("lstItems").Rows, (TRows{{"Ben"}, {"Carl"}}));
    form.ChangeRows(form.Find("lstItems"), {{"Anna"}, {"Ben"}});
    return true;
  };
  EXPECT_TRUE(DisplayCheckListForm(host, "Who comes?", changes, defaults));
  EXPECT_EQ(changes.Lines(), (std::vector<std::string>{"b=1", "c=0"}));
}

TEST(Dialogs, EditListsOfFiles) {
  TTestHost host;
  TStrings files({"/a.txt"});
  host.Files = {{"/b 1.txt", "/c.txt"}};
  host.OnForm = [](TForm& form) {
    for (const char* button : {"btnBrowse", "btnAdd"}) form.Press(form.Find(button));
    return true;
  };
  EXPECT_TRUE(EditFileList(host, "", files));
  EXPECT_EQ(files.Lines(), (std::vector<std::string>{"/a.txt", "/b 1.txt", "/c.txt"}));
}

}  // namespace
}  // namespace Brantex
