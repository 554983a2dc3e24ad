#include "PlugIns/Extras/EncryptPackageAction.h"

#include "Core/Actions/Custom/Types.h"
#include "Core/Actions/TestProjectRun.h"
#include "Core/Packages/ActionService.h"

namespace Brantex {
namespace {

using ::testing::EndsWith;
using ::testing::HasSubstr;

TEST_F(TProjectRunTest, EncryptsAPackageOrLeavesTheOldOne) {
  ActionService().RegisterAction<TMwForgebenchEncryptPkgAction>("Misc");
  const std::string source = Folder / "a.pkg", target = Folder / "a.pkgx";
  auto run = [&] {
    return Run("action.forgebench.package.encrypt actionpackagefile=" + source + " outputencryptedfile=" + target +
               "\n action.script name=BeforeAction scriptlanguage=JavaScript script=\"Action.PWDCookie = 'sesame12'; Action.PackageVersion "
               "= 0;\"");
  };
  WriteAll(source, "<mwactionpackage name='Tools'><action name='Do' id='{1}' serialize-as='action.do' type='Script'/></mwactionpackage>");
  EXPECT_EQ(run(), "> Encrypt ActionPackage\nActionPackage encrypted to: " + target + "\nok");
  const std::string first = ReadAll(target);
  TMwUserActionPackageDef package;
  std::string error;
  ASSERT_TRUE(package.LoadFromBytes(DecryptActionPackage(first), error, "sesame12")) << error;
  EXPECT_EQ(package.Actions.at(0)->ActionName, "Do");

  std::filesystem::create_symlink(source, Folder / "link.pkgx");
  const std::string text = ReadAll(source);
  for (const std::string& output : {source, Folder / "link.pkgx", Folder / "b.pkg"}) {
    EXPECT_THAT(Run("action.forgebench.package.encrypt actionpackagefile=" + source + " outputencryptedfile=" + output),
                EndsWith("failed"));
  }
  EXPECT_EQ(ReadAll(source), text);
  EXPECT_FALSE(std::filesystem::exists(Folder / "b.pkg"));

  WriteAll(source, "<mwactionpackage");
  EXPECT_THAT(run(), HasSubstr("! Error loading action package: " + source));
  std::filesystem::remove(source);
  EXPECT_THAT(run(), EndsWith("failed"));
  EXPECT_EQ(ReadAll(target), first);
}

}  // namespace
}  // namespace Brantex
