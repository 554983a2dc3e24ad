#include "Core/ProjectObjects/Info.h"
#include "Forms/TestPages.h"
#include "PlugIns/Extras/FileDependencyAction.h"

namespace Brantex {
namespace {

TEST(FileDependencyPages, ChooseWhereTheDateComesFrom) {
  TPagesTest test("TFileDependencyAction");
  TPropertyPage& page = test.Show("TDependencyDateFrame");
  page.Change(page.Find("rbFile"), true);
  page.Change(page.Find("rbOldest"), true);
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("MatchMode"), "dmFileFolderOldest");
  TPropertyPage& again = test.Show("TDependencyDateFrame");
  EXPECT_TRUE(again.Find("rbFile").On() && again.Find("rbOldest").On() && again.Find("edtFile").IsUsable());
  again.Change(again.Find("rbLastRun"), true);
  again.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("MatchMode"), "dmLastRun");
}

TEST(FileDependencyPages, AChosenNameHoldsNoVariables) {
  TPagesTest test("TFileDependencyAction");
  TPropertyPage& page = test.Show("TDependencyFileFrame");
  test.Host.Files = {{"/my%20file"}};
  page.Press(page.Find("btnAdd"));
  EXPECT_EQ(page.Find("memFiles").Text(), "/my%%20file");
}

// Runs change the last run while the page is open.
TEST(FileDependencyPages, SetTheLastRunOnlyWhenTheyAreToldTo) {
  TPagesTest test("TFileDependencyAction");
  TTempDir dir;
  WriteAll(dir / "a.cvp5", "");
  test.Instance->GetProject()->SetFileName(dir / "a.cvp5");
  auto information = [&] {
    TMwProjectInfo info;
    info.SetProjectFilename(dir / "a.cvp5");
    info.Load(false);
    return info;
  };
  auto lastRun = [&] { return information().ActionRetrieveValue(test.Action->GetOriginalActionID(), "LastRun"); };
  TPropertyPage& page = test.Show("TDependencyDateFrame");
  TMwProjectInfo ofRun = information();
  ofRun.ActionPersistValue(test.Action->GetOriginalActionID(), "LastRun", "45000");
  ofRun.Save();
  page.Change(page.Find("chkNotFound"), true);
  page.WriteActionData(*test.Action);
  EXPECT_EQ(lastRun(), "45000");
  ofRun.ActionPersistValue(test.Action->GetOriginalActionID(), "LastRun.1", "45001");  // of one list of files
  ofRun.Save();
  TPropertyPage& again = test.Show("TDependencyDateFrame");
  EXPECT_NE(again.Find("lblLastRun").Caption.find("2023"), std::string::npos) << again.Find("lblLastRun").Caption;
  again.Press(again.Find("btnReset"));
  again.WriteActionData(*test.Action);
  EXPECT_EQ(lastRun(), "38353");
  EXPECT_EQ(information().ActionGetNames(test.Action->GetOriginalActionID()).size(), 1u) << "it holds for all lists";
}

}  // namespace
}  // namespace Brantex
