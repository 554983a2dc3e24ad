#include "Core/Options/Service.h"
#include "Core/Options/TestSettings.h"
#include "Forms/FileSelections.h"
#include "Forms/GeneralPages.h"
#include "Forms/TestPages.h"
#include "PlugIns/CDBurner2/CDOptions.h"
#include "PlugIns/CDBurner2/ImageAction.h"

namespace Brantex {
namespace {

TEST(DiscPages, KeepFileSelections) {
  TPagesTest test("TMwCDCreateISOAction");
  TPropertyPage& page = test.Show("TCDFileSelectionFrame");
  test.Host.OnFileSelections = [](TFileSelectionList& list, bool& hidden) {
    hidden = false;
    list.AddSelection(R"("FOLDER","","/music","*.ogg","YES","\m","NO")");
  };
  page.Press(page.Find("btnEdit"));
  EXPECT_EQ(page.Find("FileListStr").Rows, (TRows{{"\\m -> /music <*.ogg>"}}));
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("IncludeHiddenFiles"), "False");
  test.Host.OnFileSelections = [](TFileSelectionList& list, bool&) { list.GetSelectionAtIndex(0).FRecurse = false; };
  page.Press(page.Find("btnEdit"));
  page.WriteActionData(*test.Action);
  EXPECT_EQ(dynamic_cast<TMwCDImageAction&>(*test.Action).FileListStr->Lines(),
            std::vector<std::string>{R"("FOLDER","","/music","*.ogg","NO","\m","NO")"});
}

TEST(DiscPages, DefineAliasesForRecorders) {
  TTestSettings settings;
  TPagesTest test("TMwCDEraseCDRWAction");
  OptionsService().ResetRegisteredOptionsList();
  auto pages = PagesOf(*CDOptions());
  TOptionPage& page = *pages[0];
  page.SetHost(&test.Host);
  page.ReadOptions(*CDOptions());
  test.Host.OnForm = [](TForm& form) {
    form.Change(form.Find("cbCDBurners"), "stdio:/tmp/disc.img");
    form.Change(form.Find("edtAlias"), "a[b]");
    EXPECT_EQ(form.Validate().Text, "Please don't use the characters [ or ]");
    form.Change(form.Find("edtAlias"), "Trial");
    return form.Validate().Text.empty();
  };
  page.Press(page.Find("btnAdd"));
  EXPECT_EQ(page.Find("lstAliases").Rows, (TRows{{"Trial [stdio:/tmp/disc.img]"}}));
  page.WriteOptions(*CDOptions());
  OptionsService().OptionsList()->SaveOptions(false, false);
  OptionsService().ResetRegisteredOptionsList();
  EXPECT_EQ(CDOptions()->AliasToBurner("trial"), "stdio:/tmp/disc.img");

  TPropertyPage& erase = test.Show("TEraseCDRWFrame");
  EXPECT_EQ(erase.Find("cbBurner").Text(), "Trial") << "the only one";
  test.Set("CDBurner", "Elsewhere");
  EXPECT_EQ(test.Show("TEraseCDRWFrame").Find("cbBurner").Text(), "Elsewhere");
}

}  // namespace
}  // namespace Brantex
