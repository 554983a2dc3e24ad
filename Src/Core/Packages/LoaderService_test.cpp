#include "Core/Packages/LoaderService.h"

#include "Core/Actions/TestProjectRun.h"
#include "Core/Options/TestSettings.h"
#include "Core/Packages/ActionService.h"
#include "Core/Packages/List.h"
#include "Core/Utils/Path.h"

namespace Brantex {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

const std::string cGood = TPathUtils::GetAppPath() + "TestPackage.so";

struct Packages : testing::Test {
  TTestSettings Settings;
  TCorePackageLoaderService Loader;
  std::vector<std::string> Errors;
  void SetUp() override {
    Loader.SetErrorCallback(
        [this](TPackageErrorReason, const std::string& name, const std::string& error) { Errors.push_back(error.empty() ? name : error); });
  }
  static TMwPackagesList List() {
    TMwPackagesList list;
    list.LoadFromOptions();
    return list;
  }
};

TEST_F(Packages, OneThatFailsIsReportedAndTheOthersLoad) {
  WriteAll(Settings.Folder / "Broken.so", "no library");
  const std::string foreign = GetPackageFolder() + "libBrantex.Core.so";
  Loader.LoadPackages(false, false, {},
                      Settings.Folder / "Broken.so" + ";;" + foreign + ";" + cGood + "=The good one;Definitions.pkg;" + cGood);
  EXPECT_TRUE(Loader.IsPackageLoaded(cGood));
  TPackageLoadContext context(false);
  EXPECT_TRUE(context.IsSystemVariableDefined("FromTestPackage"));
  EXPECT_THAT(Errors, ElementsAre(HasSubstr("cannot be loaded"), HasSubstr("is not an action package"), cGood + " (" + cGood + ")"));
  EXPECT_THAT(Loader.GetKnownPackageDescriptions(), Contains("The good one"));
}

struct PackagedAction : Test::TProjectRunTest {};

TEST_F(PackagedAction, RunsLikeOneOfTheCore) {
  if (!ActionService().GetActionClassByName("Greet")) {
    TPackageLoadContext context(false);
    TCorePackageLoaderService().LoadPackage(cGood, context);
  }
  EXPECT_EQ(ActionService().GetPackageByTypeKey("TGreetAction"), cGood);
  EXPECT_EQ(Run("test.greet who=%X%\ntest.greet\nvariable name=X defaultvalue=you"), "> Greet\nHello you\n> Greet\n! Who is empty\nfailed");
}

TEST_F(Packages, ANameAloneIsNeverLookedForInTheSystem) {
  TPackageLoadContext context(false);
  try {
    Loader.LoadPackage("libc.so.6", context);
    FAIL();
  } catch (const EPackageError& e) {
    EXPECT_THAT(e.Message(), HasSubstr(GetPackageFolder() + "libc.so.6 cannot be loaded"));
  }
}

TEST_F(Packages, TheSettingsSayWhichOnesLoad) {
  WriteAll(Settings.MachineFile, "[KnownPackages]\n/elsewhere/libOne.so=The first\nlibTwo.so=The second\nActions.pkgx=Mine\n");
  WriteAll(Settings.UserFile, "[DisabledPackages]\nlibtwo.so=\nunknown.so=\n");
  TMwPackagesList list = List();
  EXPECT_EQ(list.GetPackageFile(1), GetPackageFolder() + "libTwo.so");
  EXPECT_TRUE(list.IsPackageEnabled("/elsewhere/libOne.so"));
  EXPECT_FALSE(list.IsPackageEnabled("libTwo.so"));
  EXPECT_EQ(list.KnownPackageIndex("Actions.pkg"), 2);

  list.EnablePackage("libTwo.so");
  list.DisablePackage("/elsewhere/libOne.so");
  list.RemovePackage(2);
  list.SaveToOptions();
  EXPECT_THAT(ReadAll(Settings.MachineFile), HasSubstr("\nlibTwo.so=The second\n"));
  WriteAll(GetPackageFolder() + "Actions.pkgx", "");
  TMwOptionsStore::CloseFiles();
  list = List();
  std::filesystem::remove(GetPackageFolder() + "Actions.pkgx");
  EXPECT_TRUE(list.IsPackageEnabled("libTwo.so"));
  EXPECT_FALSE(list.IsPackageEnabled("libOne.so"));
  EXPECT_FALSE(list.IsKnownPackage("Actions.pkgx"));
  EXPECT_TRUE(list.IsRemovedActionDefPackage("Actions.pkgx"));
}

TEST_F(Packages, ANameThatCannotBeStoredCostsNoOther) {
  WriteAll(Settings.MachineFile, "[KnownPackages]\n/elsewhere/libOne.so=The first\n");
  TMwPackagesList list;
  list.AddKnownPackage("/a=b/libTwo.so", "The second", true);
  list.AddKnownPackage("/elsewhere/libOne.so", "The first", true);
  EXPECT_THROW(list.SaveToOptions(), Exception);
  TMwOptionsStore(TMwOptionType::ktMachine).Commit();  // somebody else's
  TMwOptionsStore::CloseFiles();
  EXPECT_TRUE(List().IsKnownPackage("/elsewhere/libOne.so"));
}

}  // namespace
}  // namespace Brantex
