#include "Core/Actions/TestProjectRun.h"
#include "Hosts/Editor/TestWindow.h"

namespace Brantex {
namespace {

// A loop over three letters of which each pass sets ALL, behind a list that nothing else runs.
class TDebuggingTest : public ::testing::Test {
 protected:
  TDebuggingTest() {
    WriteAll(Dir / "a.cvp5", Brantex::Test::TProjectText::From(R"(
variable name=I
variable name=ALL
variable name=OUT
variable name=PW variabletype=btPassword defaultvalue=Kolibri
action.forloop mwvariable=I fromvalue=1 tovalue=3
  action.comment description=nothing
  action.variable.set variablename=ALL newvalue=%ALL%%I%
action.variable.set variablename=OUT newvalue=[%ALL%]
)"));
    Editor.Window->Open(Q(Dir / "a.cvp5"));
    Tree = Editor.Find<QTreeWidget>("Actions");
    Tree->setCurrentItem(Tree->topLevelItem(0)->child(1));
  }
  void Wait() {  // for a halt or the end
    for (int i = 0; i < 500 && !Editor.Find<QPushButton>("Run")->isEnabled(); ++i) Editor.Wait(10);
  }
  std::string Go(const QString& item) {  // what the variable holds then
    item == "Run" ? Editor.Find<QPushButton>("Run")->click() : Editor.Choose(item);
    Wait();
    const auto found = Editor.Find<QTreeWidget>("Variables")->findItems("ALL", Qt::MatchExactly);
    return found.empty() ? "no variable" : found[0]->text(1).toStdString();
  }
  static void WhenAsked(const std::function<void(QWidget&)>& answer) {
    QWidget* dialog = QApplication::activeModalWidget();
    if (dialog) answer(*dialog);
    else QTimer::singleShot(5, [=] { WhenAsked(answer); });
  }
  // Fills the dialog of a breakpoint.
  void Edit(int when, const QString& condition, int pass = 1) {
    WhenAsked([=](QWidget& dialog) {
      auto* list = dialog.findChild<QComboBox*>("cboWhen");
      list->setCurrentIndex(when);
      Q_EMIT list->activated(when);
      dialog.findChild<QPlainTextEdit*>("memCondition")->setPlainText(condition);
      dialog.findChild<QDoubleSpinBox*>("edtPass")->setValue(pass);
      TTestEditor::Wait(1);
      TTestEditor::Picture("breakpoint", dialog);
      dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->click();
      if (dialog.isVisible()) dialog.close();
    });
    Editor.Choose("Edit the breakpoint…");
  }
  std::string State() { return Editor.Find<QLabel>("RunState")->text().toStdString(); }

  TTempDir Dir;
  TTestEditor Editor;
  QTreeWidget* Tree = nullptr;
};

TEST_F(TDebuggingTest, ABreakpointHaltsWhereItsConditionHolds) {
  Edit(1, "I == 2");
  EXPECT_EQ(Go("Run"), "1");
  EXPECT_EQ(Go("Continue"), "") << State();
  Editor.Choose("Breakpoint on or off");
  Go("Run");
  EXPECT_TRUE(State().starts_with("Succeeded")) << State();
  Editor.Window->Open(Q(Dir / "a.cvp5"));
  Tree->setCurrentItem(Tree->topLevelItem(0)->child(1));
  Editor.Choose("Breakpoint on or off");
  EXPECT_EQ(Go("Run"), "1") << "the condition is still there";
  Edit(2, "", 3);  // it counts from now on
  Editor.Picture("halted");
  EXPECT_EQ(Go("Continue"), "") << State();
  EXPECT_EQ(Go("Run"), "12");
}

TEST_F(TDebuggingTest, ABreakpointInABranchSaysThatNoRunHaltsThere) {
  WriteAll(Dir / "b.cvp5", Brantex::Test::TProjectText::From("action.group.parallel\n  action.group\n"));
  Editor.Window->Open(Q(Dir / "b.cvp5"));
  Tree->setCurrentItem(Tree->topLevelItem(0)->child(0));
  Editor.Choose("Breakpoint on or off");
  EXPECT_TRUE(Tree->currentItem()->toolTip(0).contains("doesn't halt here"));
  Go("Run");
  EXPECT_TRUE(State().starts_with("Succeeded")) << State();
  Tree->setCurrentItem(Tree->topLevelItem(0));
  Editor.Choose("Breakpoint on or off");
  EXPECT_FALSE(Tree->currentItem()->toolTip(0).contains("doesn't halt here")) << "before all of them";
  Go("Run");
  EXPECT_TRUE(State().starts_with("Paused")) << State();
}

TEST_F(TDebuggingTest, AConditionThatCannotBeEvaluatedSaysWhy) {
  Edit(1, "Nobody.Knows == 2");
  Go("Run");
  EXPECT_NE(State().find("can't be evaluated"), std::string::npos) << State();
  EXPECT_EQ(Editor.Find<QTreeWidget>("RunLines")->findItems("Nobody", Qt::MatchContains).size(), 1);
  Go("Step over");
  EXPECT_EQ(State().find("can't be evaluated"), std::string::npos) << State();
  Edit(1, "I == ");  // is refused, and the old one stays
  EXPECT_EQ(Editor.Window->Document()->BreakPoints().GetByIndex(0)->GetCondition(), "Nobody.Knows == 2");
}

TEST_F(TDebuggingTest, AGroupTellsOfAFailureInIt) {
  WriteAll(Dir / "b.cvp5", Brantex::Test::TProjectText::From(R"(
action.group description=caught
  action.try description=try
    action.raise
  action.catch
  action.end
action.group description=ignored
  action.variable.set variablename=NOWHERE ignorefailure=true
action.group description=good
  action.group
action.group description=bad
  action.group description=inner
    action.raise
)"));
  Editor.Window->Open(Q(Dir / "b.cvp5"));
  Go("Run");
  const auto stateOf = [&](const QString& name) {
    const auto found = Tree->findItems(name, Qt::MatchExactly | Qt::MatchRecursive);
    return found.empty() ? TMwActionStatus::bsReady
                         : static_cast<TActionTree*>(Tree)->States[found[0]->data(0, kKey).toString().toStdString()].Status;
  };
  EXPECT_EQ(stateOf("caught"), TMwActionStatus::bsErrorIgnored);
  EXPECT_EQ(stateOf("ignored"), TMwActionStatus::bsErrorIgnored);
  EXPECT_EQ(stateOf("good"), TMwActionStatus::bsCompleted);
  EXPECT_EQ(stateOf("bad"), TMwActionStatus::bsError);
  EXPECT_EQ(stateOf("inner"), TMwActionStatus::bsError);
  Editor.Picture("failed-in-groups");
}

// What a program says may have such a word, too.
TEST_F(TDebuggingTest, AdviceNamesASettingAsItsPageDoes) {
  const std::pair<const char*, const char*> cases[] = {
      {"tmwcreatetextfileaction newfilename=%PROJECTDIR%/a.cvp5", "\"Overwrite existing file\" replaces it"},
      {"trundoscmdaction command=\"echo inputfile = sys.argv, inputfile is not defined; exit 1\"",
       "inputfile = sys.argv, inputfile is not defined"},
  };
  for (const auto& [action, text] : cases) {
    const std::string file = Dir / (std::string(action).substr(0, 5) + ".cvp5");
    WriteAll(file, Brantex::Test::TProjectText::From(std::string(action) + "\n"));
    Editor.Window->Open(Q(file));
    Go("Run");
    EXPECT_NE(State().find(text), std::string::npos) << State();
    EXPECT_GE(Editor.Find<QTreeWidget>("RunLines")->findItems(text, Qt::MatchContains | Qt::MatchRecursive).size(), 1) << text;
  }
}

TEST_F(TDebuggingTest, AHaltedRunShowsWhatOneWatches) {
  auto* watches = Editor.Find<QTreeWidget>("Watches");
  EXPECT_FALSE(watches->isVisible());
  Editor.Choose("Breakpoint on or off");
  Go("Run");
  EXPECT_TRUE(watches->isVisible());
  for (const char* text : {"I", "<%ALL%> %PW%", "%Nobody.Knows()%"}) {
    watches->setFocus();
    watches->setCurrentItem(watches->topLevelItem(watches->topLevelItemCount() - 1));
    watches->editItem(watches->currentItem(), 0);
    Editor.Type(text);
    Editor.Press(Qt::Key_Return);
    Editor.Wait(5);
  }
  const auto values = [&] {
    std::string all;
    for (int i = 0; i + 1 < watches->topLevelItemCount(); ++i) all += watches->topLevelItem(i)->text(1).toStdString() + "|";
    return all;
  };
  EXPECT_TRUE(values().starts_with("1|<> *****|")) << values();
  Go("Continue");
  Editor.Picture("watches");
  EXPECT_TRUE(values().starts_with("2|<1> *****|")) << values();
  watches->setCurrentItem(watches->topLevelItem(0));
  watches->setFocus();
  Editor.Press(Qt::Key_Delete);
  Editor.Choose("Stop");
  Wait();
  EXPECT_FALSE(watches->isVisible());
  Editor.Window->Open(Q(Dir / "a.cvp5"));
  EXPECT_EQ(Editor.Window->Document()->Watches(), (std::vector<std::string>{"<%ALL%> %PW%", "%Nobody.Knows()%"}));
}

TEST_F(TDebuggingTest, APartOfARunTakesTheLastOnesValues) {
  Tree->setCurrentItem(Tree->topLevelItem(1));
  int choices = 0;
  const auto run = [&](const QString& answer) {
    WhenAsked([&choices, answer](QWidget& question) {
      choices = int(question.findChildren<QPushButton*>().size());
      for (auto* button : question.findChildren<QPushButton*>()) {
        if (button->text().remove('&') == answer) return button->click();
      }
      question.close();
    });
    Editor.Choose("Run the selected actions");
    Wait();
    QStringList lines;
    for (QTreeWidgetItemIterator line(Editor.Find<QTreeWidget>("RunLines")); *line; ++line) lines << (*line)->text(0);
    return lines.join("\n").toStdString();
  };
  for (int i = 0; i < 2; ++i) EXPECT_NE(run("Yes").find("[]"), std::string::npos);
  EXPECT_EQ(choices, 2) << "no run has set it yet";
  Editor.Window->Run();
  Wait();
  EXPECT_NE(run("With the last run's values").find("[123]"), std::string::npos);
  EXPECT_NE(run("Yes").find("[]"), std::string::npos) << "first values stay the standard";
  EXPECT_NE(run("With the last run's values").find("[123]"), std::string::npos) << "of the last one that has set it";
}

TEST_F(TDebuggingTest, ALoopSaysHowFarItIs) {
  WriteAll(Dir / "b.cvp5", Brantex::Test::TProjectText::From(R"(
variable name=I
action.forloop mwvariable=I fromvalue=1 tovalue=3
  action.group
action.while
  action.script name=Condition scriptlanguage=JavaScript script="I < 6"
  action.variable.set variablename=I modifier=smIncrement applytoexisting=true
)"));
  Editor.Window->Open(Q(Dir / "b.cvp5"));
  const auto says = [&](int row) { return Tree->topLevelItem(row)->data(0, kSays).toString().toStdString(); };
  Tree->setCurrentItem(Tree->topLevelItem(0)->child(0));
  Editor.Choose("Breakpoint on or off");
  Go("Run");
  Go("Continue");
  Editor.Picture("iteration");
  EXPECT_EQ(says(0), "Iteration 2 of 3");
  Editor.Choose("Breakpoint on or off");
  Go("Continue");
  EXPECT_EQ(says(0), "Completed x 3");
  EXPECT_EQ(says(1), "2 Iterations");
  Tree->setCurrentItem(Tree->topLevelItem(0));
  Editor.Choose("Run the selected actions without children");
  Wait();
  EXPECT_FALSE(static_cast<TActionTree*>(Tree)->States.contains(Tree->topLevelItem(0)->child(0)->data(0, kKey).toString().toStdString()));
}

TEST_F(TDebuggingTest, ShowsWhatARunSaysOfItselfAndSkipsAPause) {
  WriteAll(Dir / "b.cvp5", Brantex::Test::TProjectText::From(R"(
action.setprogress estimatedprogresstotal=4
action.setstatus statusmessage="half of it" setbold=true isbold=true setcolour=true thecolour=255 pauseinterval=600000
action.group
)"));
  Editor.Window->Open(Q(Dir / "b.cvp5"));
  Editor.Window->Run();
  auto* status = Editor.Find<QLabel>("RunStatus");
  for (int i = 0; i < 500 && !State().starts_with("Pauses"); ++i) Editor.Wait(10);
  Editor.Picture("status");
  EXPECT_EQ(status->text(), "half of it");
  EXPECT_TRUE(status->font().bold());
  EXPECT_EQ(Editor.Find<QProgressBar>("")->value(), 25) << "the second step goes on";
  Editor.Choose("Skip the pause");
  Wait();
  EXPECT_TRUE(State().starts_with("Succeeded")) << State();
  EXPECT_EQ(status->text(), "") << "half of it beside Succeeded";
}

}  // namespace
}  // namespace Brantex
