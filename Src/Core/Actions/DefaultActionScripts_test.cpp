#include "Core/Actions/DefaultActionScripts.h"

namespace Brantex {
namespace {

TEST(DefaultActionScripts, GivesTheFirstCDataOfTheScriptThatFitsExactly) {
  TTempDir folder;
  WriteAll(
      folder / "d.xml",
      "<defaultscripts><scripts language=\"JavaScript\"><action type=\"StandardAction\"><script name=\"Execute\">plain<![CDATA[return true;]]>, or<![CDATA[x]]></script>"
      "<script name=\"Validate\">plain</script></action></scripts></defaultscripts>");
  TMwDefaultActionScriptProvider provider(folder / "d.xml");
  EXPECT_EQ(provider.GetDefaultScript("JavaScript", "StandardAction", "Execute"), "return true;");
  EXPECT_EQ(provider.GetDefaultScript("JavaScript", "StandardAction", "Validate"), "");
  EXPECT_EQ(provider.GetDefaultScript("javascript", "StandardAction", "Execute"), "");
  EXPECT_EQ(provider.GetDefaultScript("JavaScript\"] | //*[\"", "StandardAction", "Execute"), "");
  EXPECT_THROW(TMwDefaultActionScriptProvider(folder / "none.xml"), Exception);
}

}  // namespace
}  // namespace Brantex
