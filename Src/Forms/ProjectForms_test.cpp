#include "Forms/ProjectForms.h"

#include "Core/Actions/TestProjectRun.h"
#include "Forms/GroupVariables.h"
#include "Forms/ParameterRows.h"
#include "Forms/TestPages.h"

namespace Brantex {
namespace {

// What somebody does in these dialogs, and what a run makes of it.
struct ProjectForms : TProjectRunTest {
  PProject Project() const { return Instance->GetProject(); }
  std::vector<PTarget> Lists() const {
    std::vector<PTarget> lists;
    for (int i = 0; i < Project()->GetActionLists()->GetCount(); ++i) lists.push_back(Project()->GetActionLists()->GetListByIndex(i));
    return lists;
  }
  std::string Text() const { return TDSLWriter::WriteText(Project()); }
  static void SetCell(TForm& form, const char* grid, int row, size_t column, const std::string& text) {
    TRows rows = form.Find(grid).Rows;
    rows[size_t(row)][column] = text;
    form.ChangeRows(form.Find(grid), rows);
  }
  TTestHost Host;
};

constexpr const char* kBuild = R"(
action.group description=Packed
target name=Build
  target.args
    target.arg name=CONFIG defaultvalue=none
    target.arg name=COUNT paramtype=paInteger defaultvalue=1
  action.group description="Built %CONFIG%"
target name=Test
  target.dependencies
    target.dependency targetid=Build
  action.group description=Tested
)";

TEST_F(ProjectForms, AListThatIsEnteredTwiceRunsTwiceWithValuesOfItsOwn) {
  Open(kBuild);
  TListForm form(Lists()[0], Lists());
  form.SetHost(&Host);
  const std::string before = Text();
  form.Store();
  TListForm(Lists()[1], Lists()).Store();
  EXPECT_EQ(Text(), before) << "only looked at";
  const char* config = "Debug";
  Host.OnForm = [&](TForm& values) {
    SetCell(values, "gridParameters", 1, 1, "many");
    EXPECT_EQ(values.Validate().Text, "COUNT: \"many\" is no whole number");
    SetCell(values, "gridParameters", 1, 1, "");
    SetCell(values, "gridParameters", 0, 1, config);
    return values.Validate().Text.empty();
  };
  for (int row : {0, 1}) {
    form.Press(form.Find("btnAddBefore"));
    SetCell(form, "gridBefore", row, 1, "Build");
    form.Press(form.Find("btnValues"));
    config = "Release";
  }
  form.Press(form.Find("btnUp"));
  EXPECT_EQ(form.Find("gridBefore").Rows[0][2], "CONFIG = Release");
  EXPECT_EQ(form.Validate().Text, "");
  form.Store();
  EXPECT_EQ(RunAgain(), "> Built Release\n> Built Debug\n> Packed\nok");

  TListForm again(Lists()[0], Lists());
  again.SetHost(&Host);
  SetCell(again, "gridBefore", 0, 0, "");
  SetCell(again, "gridBefore", 1, 1, "Test");
  EXPECT_EQ(again.Validate().Text, "");
  again.Store();
  EXPECT_EQ(RunAgain(), "> Built none\n> Tested\n> Packed\nok") << "one is off";

  TListForm circle(Lists()[1], Lists());
  circle.SetHost(&Host);
  circle.Press(circle.Find("btnAddBefore"));
  SetCell(circle, "gridBefore", 0, 1, "Test");
  EXPECT_EQ(circle.Validate().Text, "\"Test\" itself needs this list first");
}

TEST_F(ProjectForms, TheOnlyListNeedsNoOthers) {
  Open("action.group");
  TListForm form(Lists()[0], Lists());
  EXPECT_TRUE(form.Find("btnParameterDown").IsShown());
  for (const char* name : {"gridBefore", "btnAddBefore", "btnValues", "btnUp", "btnDown"}) EXPECT_FALSE(form.Find(name).IsShown()) << name;
}

TEST_F(ProjectForms, ParametersStandInTheOrderThatSomebodyGivesThem) {
  Open("target name=Build\n  target.args\n    target.arg name=A\n    target.arg name=B\n    target.arg name=C displayorder=1\n");
  const auto shown = [&] {
    TRows rows = {{"B", "7", ""}};  // that a call gives already
    OfferParameters(rows, *Lists()[1]);
    return rows[0][0] + rows[1][0] + rows[2][0];
  };
  EXPECT_EQ(shown(), "ABC");
  const struct {
    int Row;
    const char *Button, *Order;
  } moves[] = {{2, "btnParameterUp", "ACB"}, {0, "btnParameterDown", "CAB"}, {1, "btnParameterDown", "CBA"}};
  for (const auto& [row, button, order] : moves) {
    TListForm form(Lists()[1], Lists());
    form.SetHost(&Host);
    form.Select(form.Find("gridParameters"), {row});
    form.Press(form.Find(button));
    form.Store();
    EXPECT_EQ(shown(), order);
  }
}

TEST_F(ProjectForms, AVariableTakesWhatARunTakes) {
  Open("variable name=BUILD variablescope=vtProject defaultvalue=7\naction.group description=%BUILD%");
  const PVariableNameSpace names = Project()->GetVariables();
  TVariableForm form(names, names->GetVariable("BUILD"));
  EXPECT_FALSE(form.Find("edtFormat").IsShown());
  const struct {
    TVariableType Type;
    const char *Value, *Format, *Problem, *Title;
  } cases[] = {{TVariableType::btInteger, "seven", "", "\"seven\" is no whole number", ""},
               {TVariableType::btInteger, "7", "000", "The value has no place in this format", ""},
               {TVariableType::btInteger, "7", "%q", "Format '%q' invalid or incompatible with argument", ""},
               {TVariableType::btInteger, "7", "%.3d", "", "007"},
               {TVariableType::btDateTime, "2027-03-31", "dd.mm.yyyy", "", "31.03.2027"},
               {TVariableType::btDateTime, "tomorrow", "", "\"tomorrow\" is no date, such as 2027-03-31 18:30", ""},
               {TVariableType::btBoolean, "perhaps", "", "\"perhaps\" is neither True nor False", ""},
               {TVariableType::btDouble, "", "", "", "0"},
               {TVariableType::btInteger, "%WEEK%", "", "", ""}};
  for (const auto& [type, value, format, problem, title] : cases) {
    form.Change(form.Find("cboType"), int(type));
    form.Change(form.Find("edtValue"), value);
    form.Change(form.Find("edtFormat"), format);
    EXPECT_EQ(form.Validate().Text, problem) << value;
    if (!*title) continue;
    form.Store();
    Instance->ResetVariables();
    EXPECT_EQ(RunAgain(), std::string("> ") + title + "\nok");
  }
  form.Change(form.Find("cboType"), int(TVariableType::btString));
  form.Change(form.Find("edtFormat"), "");
  form.Change(form.Find("edtValue"), "/srv/app/../data");
  form.Change(form.Find("chkPath"), true);
  form.Store();
  Instance->ResetVariables();
  EXPECT_EQ(RunAgain(), "> /srv/data\nok");
}

TEST_F(ProjectForms, AGroupHasVariablesOfItsOwn) {
  Open(R"(
variable name=MODE variablescope=vtProject defaultvalue=outer
action.group description=Steps
  action.group description="In %MODE%"
    action.script name=BeforeAction scriptlanguage=VBScript script="MODE = MODE & 1"
action.group description="Behind them %MODE%"
)");
  const PAction group = Lists()[0]->GetRootAction()->GetChildAction(0);
  TGroupVariablesPage page;
  page.SetHost(&Host);
  const std::string before = Text();
  auto set = [&](TRows rows) {
    page.ReadActionData(*group);
    page.ChangeRows(page.Find("gridVariables"), std::move(rows));
    page.WriteActionData(*group);
  };
  set({});
  EXPECT_EQ(Text(), before);
  set({{"MODE", "inner", ""}, {"", "without a name yet", ""}});
  EXPECT_EQ(RunAgain(), "> Steps\n> In inner\n> Behind them outer\nok");
  EXPECT_EQ(page.Find("gridVariables").Rows[1], (std::vector<std::string>{"VALUE1", "without a name yet", "VALUE1"})) << "it isn't lost";
  EXPECT_THROW(set({{"MODE", "inner", "MODE"}, {"no name", "kept", ""}}), Exception);
  EXPECT_EQ(group->GetVariableNameSpace()->GetVariable("VALUE1")->GetDefaultValue(), "kept");
  set({{"KIND", "other", "MODE"}});
  EXPECT_EQ(RunAgain(), "> Steps\n> In other\n> Behind them outer1\nok");
  EXPECT_EQ(Host.Questions.size(), 1u) << "the script may still use the old name";
  EXPECT_THROW(set({{"KIND", "third", "KIND"}, {"kind", "", ""}}), Exception);
  EXPECT_EQ(group->GetVariableNameSpace()->GetVariable("KIND")->GetDefaultValue(), "third") << "the fault keeps no other one back";

  Host.OnForm = [&](TForm& form) {
    EXPECT_FALSE(form.Find("chkPersistent").IsShown());
    form.Change(form.Find("cboType"), int(TVariableType::btPassword));
    form.Change(form.Find("edtPassword"), "Kakadu");
    return true;
  };
  page.ReadActionData(*group);
  page.Select(page.Find("gridVariables"), {0});
  page.Press(page.Find("btnSettings"));
  EXPECT_EQ(page.Find("gridVariables").Rows[0][1], "****");
  set({{"KEY", "****", "KIND"}});
  EXPECT_EQ(group->GetVariableNameSpace()->GetVariable("KEY")->GetDefaultValue(), "Kakadu");
  EXPECT_EQ(Text().find("Kakadu"), std::string::npos);
  set({});
  EXPECT_EQ(group->GetVariableNameSpace()->GetCount(), 0);
}

TEST_F(ProjectForms, TheProjectHasNotesACipherAndSharedFunctions) {
  Open(R"(
variable name=KEY variablescope=vtProject variabletype=btPassword defaultvalue=Kakadu
project.globalscript scriptlanguage=VBScript script="Function Twice(x)\nTwice = 2 * x\nEnd Function"
action.group description=Steps
  action.script name=BeforeAction scriptlanguage=JavaScript script="Action.Echo(half(8));"
)");
  const std::string before = Text();
  TProjectForm(Project()).Store();
  EXPECT_EQ(Text(), before) << "only looked at";
  TProjectForm form(Project());
  form.SetHost(&Host);
  EXPECT_THAT(form.Find("memScript").Text(), testing::HasSubstr("Function Twice"));
  form.Change(form.Find("cboLanguage"), "JavaScript");
  EXPECT_EQ(form.Find("memScript").Text(), "");
  form.Change(form.Find("memScript"), "function half(x) { return x / 2 ");
  EXPECT_THAT(form.Find("lblFault").Caption, testing::HasSubstr("Unexpected end"));
  form.Change(form.Find("memScript"), "function half(x) { return x / 2 }\n");
  EXPECT_EQ(form.Find("lblFault").Caption, "");
  form.Change(form.Find("cboLanguage"), "VBScript");
  EXPECT_THAT(form.Find("memScript").Text(), testing::HasSubstr("Function Twice"));
  form.Change(form.Find("memNotes"), "Runs every night\nat two");
  form.Change(form.Find("cboCipher"), 1);
  form.Change(form.Find("edtPassword"), "mine");
  form.Store();
  const std::string stored = Text();
  EXPECT_EQ(stored.find("mine"), std::string::npos);
  EXPECT_EQ(stored.find("Kakadu"), std::string::npos);
  EXPECT_NE(stored.find("cryptolevel = 1"), std::string::npos);
  const PProject read = TDSLReader::LoadFromStream(stored);
  EXPECT_EQ(read->GetProjectNotes(), "Runs every night\r\nat two");
  EXPECT_EQ(read->GetEditPassword(), "mine");
  EXPECT_EQ(read->GetVariables()->GetVariable("KEY")->GetDefaultValue(), "Kakadu");
  EXPECT_EQ(RunAgain(), "> Steps\n4\nok");
}

}  // namespace
}  // namespace Brantex
