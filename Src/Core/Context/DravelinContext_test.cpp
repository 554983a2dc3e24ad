#include "Core/Context/DravelinContext.h"
#include "Core/Project/Target.h"

#include "Core/Actions/TestProjectRun.h"
#include "Core/Context/TriggerFiles.h"
#include "Core/Project/Root.h"

namespace Brantex {
namespace {

constexpr const char* cContext = R"(<?xml version="1.0"?>
<context context-major-version="2" context-minor-version="7">
  <build>
    <id>17</id><build-number>many</build-number><version>5.1.2</version><elapsed>90</elapsed><has-new-changes>TRUE</has-new-changes>
    <started-at>2024-02-29 12:30:00</started-at><started-by>eva</started-by><workspace-path>/w</workspace-path>
    <project><id>p</id><name>Forms</name></project>
    <changesets>
      <changeset>
        <repo-changeset-id>c1</repo-changeset-id><comment>
        </comment><commment><![CDATA[a < b]]></commment><created>2024-02-28</created>
        <changeset-user><name>eva</name><fullname>Eva Ott</fullname></changeset-user>
        <files>
          <file><name>a.txt</name><relative-path-to-file>src/a.txt</relative-path-to-file><action-name>Edit</action-name><date>2024-02-28</date></file>
          <file><name>b.txt</name><relative-path-to-file>src/b.txt</relative-path-to-file><action-name>Add</action-name><date>2024-02-28</date></file>
        </files>
      </changeset>
      <changeset>
        <repo-changeset-id>c2</repo-changeset-id><created>2024-02-28</created><changeset-user><name>max</name></changeset-user>
        <files><file><relative-path-to-file>c.txt</relative-path-to-file><date>2024-02-28</date></file></files>
      </changeset>
    </changesets>
  </build>
  <agent-properties><agent-property><name>Agent.Path</name></agent-property></agent-properties>
  <variables autoLoadVariables="true"><variable name="PATHS">a@@SEMICOLON@@b!!@MW@CRLF@!!@@DQ@@</variable></variables>
</context>)";

struct TContextTest : TProjectRunTest {
  // The text of an element replaced by another.
  bool Load(TMwDravelinContext& context, std::string_view from = "", std::string_view to = "") {
    WriteAll(Folder / "context.xml", from.empty() ? cContext : Text::Replace(cContext, from, to));
    return context.LoadFromFile(Folder / "context.xml");
  }
};

TEST_F(TContextTest, IsReadByScriptsOfEveryLanguage) {
  ASSERT_TRUE(Load(*DravelinContext()));
  // clang-format off
  struct { const char *language, *text, *log; } cases[] = {
      {"JavaScript", "var b = Dravelin.Build; Action.Echo([b.Id, b.BuildNumber, b.Elasped, b.HasNewChnages, b.WorlspacePath, b.WorkspacePath, b.Project.Name].join('|'));",
       "17|-1|90|true|/w||Forms"},
      {"VBScript", "Set v = Dravelin.Build.Version\nAction.Echo v.DotNet.Build & v.DotNet.Revision & v.Windows.Release & v.Windows.Build & Year(Dravelin.Build.StartedAt)", "20202024"},
      {"JavaScript", "var s = Dravelin.Build.ChangeSets; Action.Echo(s.Count + s[0].Comment + s(0).Files[1].FileName + typeof s[0].User);", "2a < bb.txtundefined"},
      {"VBScript", "For Each s In Dravelin.Build.ChangeSets\nt = t & s.RepoChangesetID & s.Files.Count\nNext\nAction.Echo t & Dravelin.Build.ChangeSets(1).Files(0).RelativePathToFile",
       "c12c21c.txt"},
      {"VBScript", "Action.Echo Dravelin.AgentProperties.[0].PropertyName & Dravelin.Build.ChangeSets.[1].RepoChangesetID", "Agent.Pathc2"},
      {"JavaScript", "Action.Echo(Dravelin.AgentProperties['AGENT.path'].PropertyName + Dravelin.IsRunningUnderDravelin + typeof Dravelin.Variables);",
       "Agent.Pathtrueundefined"}};
  // clang-format on
  Open("action.group description=a");
  PAction action = Instance->GetProject()->GetActionLists()->GetStartActionList()->GetRootAction()->GetChildAction(0);
  for (auto& c : cases) {
    action->AddScript("BeforeAction")->SetScript(c.text);
    action->AddScript("BeforeAction")->SetScriptLanguage(c.language);
    EXPECT_EQ(RunAgain(), std::string("> a\n") + c.log + "\nok") << c.text;
  }
}

TEST_F(TContextTest, NamesTheFilesThatStartedTheRun) {
  TMwDravelinContext context;
  ASSERT_TRUE(Load(context));
  TMwTriggerFiles files;
  files.LoadFromDravelinContext(context);
  EXPECT_EQ(files.ToString(), "src/a.txt|Edit|Eva Ott|a < b\r\nsrc/b.txt|Add|Eva Ott|a < b\r\nc.txt||max|\r\n");
  EXPECT_EQ(files.GetItem(2)->Version, "c2");
  EXPECT_TRUE(context.GetAutoLoadVariables());
  EXPECT_EQ(context.GetVariables()->Items().at(0)->Text("value"), "a;b\r\n\"");
}

TEST_F(TContextTest, TellsWhatIsWrongWithAFile) {
  TMwDravelinContext context;
  EXPECT_FALSE(context.LoadFromFile(Folder / "none.xml"));
  EXPECT_FALSE(Load(context, "</context>", ""));
  EXPECT_FALSE(context.GetIsRunningUnderDravelin());
  EXPECT_TRUE(Load(context, "major-version=\"2\"", "major-version=\"3\""));
  EXPECT_EQ(context.GetErrors(), "Expected Dravelin Context version [2] but file is version [3].");
  EXPECT_FALSE(context.GetIsRunningUnderDravelin());
  EXPECT_THROW(Load(context, "2024-02-29 12:30:00", "today"), EConvertError);
  EXPECT_THROW(Load(context, "<variable name", "<variable title"), Exception);
}

}  // namespace
}  // namespace Brantex
