#include "Hosts/Editor/EarlierRuns.h"

#include <gtest/gtest.h>

#include "Core/Options/Logging.h"
#include "Hosts/Editor/TestWindow.h"
#include "TestSupport.h"

namespace Brantex {
namespace {

using namespace Test;

struct EarlierRuns : testing::Test {
  TTestEditor Editor;
  TTempDir Dir;

  void Open() {
    WriteAll(
        Dir / "Job.cvp5",
        "project\nbegin\nvariable\nbegin\nname = N\ndefaultvalue = 1\nend\ntarget\nbegin\nname = Default\nrootaction\nbegin\n"
        "trundoscmdaction\nbegin\ncommand = \"echo Deleted report.pdf; test -e %PROJECTDIR%/good\"\ndescription = \"Clean up\"\nend\nend\nend\nend\n");
    Editor.Window->Open(Q(Dir / "Job.cvp5"));
  }
  template <class F>
  void Until(F isSo) {
    for (int i = 0; i < 1000 && !isSo(); ++i) Editor.Wait(10);
    EXPECT_TRUE(isSo());
  }
  template <class T>
  T* Part(const char* name) {
    return Editor.Find<T>(name);
  }
  QStringList Listed() {
    QStringList runs;
    auto* list = Part<QTreeWidget>("EarlierRuns");
    for (int i = 0; i < list->topLevelItemCount(); ++i) runs << list->topLevelItem(i)->data(0, kDetail).toString();
    return runs;
  }
};

TEST_F(EarlierRuns, AreListedSearchedShownAndDeleted) {
  Open();
  Editor.Choose("Earlier runs…");
  Until([&] { return Part<QLabel>("StateOfRuns")->text() == "The project hasn't run yet."; });
  Editor.Run();
  WriteAll(Dir / "good", "");
  Editor.Run();
  Editor.Choose("Earlier runs…");
  Until([&] { return Listed().size() == 2; });
  EXPECT_TRUE(Listed()[0].endsWith("succeeded") && Listed()[1].contains("Clean up")) << Listed().join("|").toStdString();
  const auto* lines = Part<QListView>("LogOfRun")->model();
  Until([&] { return lines->rowCount() > 5; });

  auto* search = Part<QLineEdit>("FindInLogs");
  search->setFocus();
  Editor.Type("PDF");
  Editor.Press(Qt::Key_Return);
  Until([&] { return Part<QLabel>("StateOfRuns")->text() == "2 of 2 runs have this text."; });
  Until([&] { return Part<QListView>("LogOfRun")->currentIndex().data().toString().contains("report.pdf"); });
  search->clear();

  const bool asks = std::exchange(LogOptions()->ConfirmDeleteRunLog, false);
  Until([&] { return Part<QPushButton>("DeleteLog")->isEnabled(); });
  Part<QPushButton>("DeleteLog")->click();
  Until([&] { return lines->rowCount() == 0 && !Part<QPushButton>("DeleteLog")->isEnabled(); });
  LogOptions()->ConfirmDeleteRunLog = asks;
  EXPECT_EQ(Listed().size(), 2) << "the result stays";
  Editor.Picture("runs", *Part<QWidget>("EarlierRuns")->window());
  Editor.Choose("Earlier runs…");
  Editor.Window.reset();  // before the answer
}

TEST_F(EarlierRuns, PartsThatWereTriedDontCount) {
  Open();
  const auto tryPart = [&](int runs) {
    Part<QTreeWidget>("Actions")->setCurrentItem(Part<QTreeWidget>("Actions")->topLevelItem(0));
    Editor.Choose("Run the selected actions");
    Until([&] { return Part<QPushButton>("Run")->isEnabled(); });
    Editor.Choose("Earlier runs…");
    Until([&] { return Listed().size() == runs; });
  };
  tryPart(1);
  EXPECT_EQ(Part<QLabel>("StateOfRuns")->text(), "Only parts of the project have run yet.");
  WriteAll(Dir / "good", "");
  Editor.Run();
  std::filesystem::remove(Dir / "good");
  tryPart(3);
  EXPECT_TRUE(Listed()[0].contains("only a part of it")) << Listed().join("|").toStdString();
  EXPECT_EQ(Part<QLabel>("StateOfRuns")->text(), "1 of 1 runs succeeded.");
  Editor.Picture("part", *Part<QWidget>("EarlierRuns")->window());
}

TEST_F(EarlierRuns, LeadToTheStepsOfTheProject) {
  Open();
  Editor.Run();
  Part<QTreeWidget>("Actions")->setCurrentItem(nullptr);
  Editor.Choose("Earlier runs…");
  auto* log = Part<QListView>("LogOfRun");
  Until([&] { return log->currentIndex().data().toString().contains("returned code"); });  // its failure
  Q_EMIT log->doubleClicked(log->currentIndex());
  Until([&] { return Part<QTreeWidget>("Actions")->currentItem() != nullptr; });
  EXPECT_EQ(Part<QTreeWidget>("Actions")->currentItem()->text(0), "Clean up");
}

TEST_F(EarlierRuns, TheLogOfOneIsShownInTheBrowser) {
  Open();
  Editor.Run();
  Editor.Choose("Earlier runs…");
  Until([&] { return Part<QPushButton>("OpenPage")->isEnabled(); });
  QTextBrowser browser;
  QDesktopServices::setUrlHandler("file", &browser, "setSource");
  const QByteArray home = qgetenv("HOME");
  qputenv("HOME", Dir.Path.c_str());  // where the page goes
  Part<QPushButton>("OpenPage")->click();
  qputenv("HOME", home);
  Until([&] { return !browser.source().isEmpty(); });
  QDesktopServices::unsetUrlHandler("file");
  const QString page = browser.source().toLocalFile();
  EXPECT_TRUE(page.startsWith(Q(Dir.Path))) << page.toStdString();
  EXPECT_NE(ReadAll(page.toStdString()).find("Job.cvp5"), std::string::npos);
}

TEST(LogLines, AreWholeHoweverTheyCome) {
  TLogLines lines;
  for (const char* part : {"[02:00:00]  Act", "ion : A [Err", "or]\n  first\nsec", "ond\n", "half"}) lines.Add(part);
  ASSERT_EQ(lines.rowCount(), 3);
  EXPECT_EQ(lines.Text(0), "[02:00:00]  Action : A [Error]");
  EXPECT_EQ(lines.Text(2), "second");
  lines.Mark("S");
  EXPECT_EQ(lines.NextMarked(0, 1), 1);
  EXPECT_EQ(lines.NextMarked(2, -1), 2);
  EXPECT_EQ(lines.Failure(), 1) << "the next one is no line of a step";
  lines.Mark("half");
  EXPECT_EQ(lines.NextMarked(0, 1), -1);
}

}  // namespace
}  // namespace Brantex
