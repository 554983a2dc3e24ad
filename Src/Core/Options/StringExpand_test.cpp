/*
 * Checks that settings texts expand without a project and that the variable lists filter as asked.
 */
#include "Core/Options/StringExpand.h"

#include "Core/Init.h"
#include "Core/Version.h"

namespace Brantex {
namespace {

TEST(TextsOfSettings, AreExpandedWithoutAProject) {
  InitCore();
  TOptionStringExpand expand;
  EXPECT_EQ(expand.ExpandString("v%CVVERSION%:%PATH%", true), "v" + ProductVersion() + ":" + getenv("PATH"));
  EXPECT_EQ(expand.ExpandString("", true), "");
  EXPECT_THROW(expand.ExpandString("%nobody%", true), Exception);

  TStrings all, updatable;
  expand.GetVariablesList(all, false, {}, true);
  EXPECT_GE(all.IndexOf("CVVERSION=btVariant"), 0);
  expand.GetVariablesList(updatable, true);
  EXPECT_GE(updatable.IndexOf("PATH"), 0);
  // The full list above has CVVERSION, so it is the restriction to updatable variables that leaves
  // it out here.
  EXPECT_LT(updatable.IndexOf("CVVERSION"), 0);
}

}  // namespace
}  // namespace Brantex
