#include "Forms/DefinedPages.h"

#include "Core/Actions/Custom/BaseUserAction.h"
#include "Core/Actions/Custom/Service.h"
#include "Core/Options/Custom.h"
#include "Core/Options/Service.h"
#include "Core/Options/TestSettings.h"
#include "Core/Packages/ActionService.h"
#include "Core/Project/Writer.h"
#include "Forms/GeneralPages.h"
#include "Forms/TestPages.h"

namespace Brantex {
namespace {

constexpr const char* kPackage = R"(<mwactionpackage name="Deploy">
  <action name="Deploy" id="{DEPLOY}" serialize-as="action.test.deploy" type="Script" base="Execute Program Action" language="JavaScript">
    <properties>
      <property name="Server" type="string"><description><![CDATA[Where it goes]]></description></property>
      <property name="Port" type="integer"/><property name="Secure" type="boolean"/><property name="Files" type="strings"/>
      <property name="When" type="datetime"/><property name="Mode" type="string"/>
    </properties>
    <propertypages>
      <propertypage name="Target">
        <controls>
          <property name="Server"/>
          <checkbox name="chkSecure" caption="Secure" property="Secure"/>
          <spin name="spnPort" caption="Port" property="Port" min="1" max="65535"/>
          <list name="lstFiles" property="Files"/>
          <dropdown name="cboZone" caption="Zone" items="test|live"/>
          <radio name="rdoQuick" caption="As it is" property="Mode"/>
          <radio name="rdoPacked" caption="Packed" property="Mode=zip"/>
          <unheard-of name="x"/>
        </controls>
        <controlevents><controlevent name="OnClick" controlname="chkSecure"><scriptcode><![CDATA[
          Page.spnPort.Value = Page.chkSecure.Value ? 443 : 80;
          Page.spnPort.Enabled = !Page.chkSecure.Value;
        ]]></scriptcode></controlevent>
        <controlevent name="OnExit" controlname="Server"><scriptcode><![CDATA[Page.cboZone.Value = "live";]]></scriptcode></controlevent>
        <controlevent name="OnKeyPress" controlname="Server" parameters="Sender,Letter"><scriptcode><![CDATA[
          Letter = Letter == " " ? "" : Letter.toLowerCase();
        ]]></scriptcode></controlevent></controlevents>
        <scripts>
          <script name="ReadData"><scriptcode><![CDATA[Page.cboZone.Value = /^live/.test(Properties.Server) ? "live" : "test";]]></scriptcode></script>
          <script name="WriteData"><scriptcode><![CDATA[if (Page.cboZone.Value == "live") Properties.Server = "live.example";]]></scriptcode></script>
          <script name="Validate"><scriptcode><![CDATA[
            if (!Properties.Server) Page.AddError("Server", "Which server?");
            return true;
          ]]></scriptcode></script>
        </scripts>
      </propertypage>
      <propertypage name="From elsewhere"><controls><TRzPanel Left="8"/></controls></propertypage>
    </propertypages>
  </action>
  <action name="Plain" id="{PLAIN}" serialize-as="action.test.plain" type="Script" base="Standard Action">
    <properties>
      <property name="Folder" type="string" stringsubtype="2"/><property name="Token" type="string" encrypted="True"/>
      <property name="Result" type="string" stringsubtype="3"/><property name="Inner" type="string" ishidden="True"/>
      <property name="Share" type="double"/><property name="Text" type="string"/>
    </properties>
  </action>
  <options title="Deploying" guid="{OPTIONS}" category="Other" optionkeyname="Deploying">
    <properties><property name="Speed" type="integer"><defaultvalue><![CDATA[3]]></defaultvalue></property></properties>
  </options>
</mwactionpackage>)";

struct TDefinedPagesTest : testing::Test {
  TDefinedPagesTest() {
    WriteAll(Settings.Folder / "Deploy.pkg", kPackage);
    CustomActionServices().LoadPackages(true, false, Settings.Folder / "Deploy.pkg");
  }
  ~TDefinedPagesTest() override { CustomActionServices().UnloadPackage(Settings.Folder / "Deploy.pkg"); }
  // As an editor makes one.
  void Use(const char* id) {
    const PMwUserActionDef definition = CustomActionServices().GetActionDef(id);
    ASSERT_TRUE(definition);
    Action = Project.NewAction(*TSerializationRegistry::FindClassByClassName("TMwScriptBasedAction"), id);
    Pages = PagesOf(*Action);
    for (int i = 0; i < Pages->Count(); ++i) (*Pages)[i].SetHost(&Project.Host);
    Pages->Read(*Action);
  }
  TPropertyStore& Values() { return *dynamic_cast<TMwBaseUserAction&>(*Action).GetPropertyStore(); }
  std::string Names() {
    std::string names;
    for (int i = 0; i < Pages->Count(); ++i) names += (*Pages)[i].PageName() + ";";
    return names;
  }

  TTestSettings Settings;
  TPagesTest Project{"TCommentAction"};
  PAction Action;
  std::unique_ptr<TPropertyPages> Pages;
};

TEST_F(TDefinedPagesTest, ArePartsOfPackages) {
  Use("{DEPLOY}");
  EXPECT_EQ(Names(), "Target;More;Time limit;Runtime;Scripts;") << "no page whose layout is another's";
  TPropertyPage& page = (*Pages)[0];
  EXPECT_EQ(page.Validate().Text, "Which server?");
  page.Change(page.Find("Server"), "a");
  page.ChangeRows(page.Find("lstFiles"), {{"b.txt"}, {"c.txt"}});
  page.Change(page.Find("chkSecure"), true);
  page.Change(page.Find("rdoQuick"), true);
  EXPECT_FALSE(page.Find("spnPort").Enabled);
  page.WriteActionData(*Action);
  EXPECT_EQ(Values().ValueAsString("Server") + Values().ValueAsString("Port"), "a443") << page.Find("lblScriptProblem").Caption;
  EXPECT_EQ(Values().ValueAsString("Files"), "b.txt\r\nc.txt");
  EXPECT_EQ(Values().ValueAsString("Mode"), "As it is") << "a choice without a value of its own is its caption";
  EXPECT_EQ(page.Validate().Text, "");
  page.Change(page.Find("cboZone"), "live");
  page.WriteActionData(*Action);
  EXPECT_EQ(Values().ValueAsString("Server"), "live.example");

  TPropertyPage& more = (*Pages)[1];
  EXPECT_EQ(more.Controls().size(), 2u) << "what the package's page leaves out";
  more.Change(more.Find("When"), TDateTime{46000});
  more.Change(more.Find("WhenTime"), TDateTime{0.5});
  more.WriteActionData(*Action);
  EXPECT_EQ(Values().ValueAsString("When"), TVariant(TDateTime{46000.5}).ToText());
}

TEST_F(TDefinedPagesTest, HaveASayWhileSomebodyTypes) {
  Use("{DEPLOY}");
  TPropertyPage& page = (*Pages)[0];
  std::string letter = "A", blank = " ";
  EXPECT_TRUE(page.Type(page.Find("Server"), letter) && page.Type(page.Find("Server"), blank));
  EXPECT_EQ(letter + blank, "a") << page.Find("lblScriptProblem").Caption;
  EXPECT_FALSE(page.Type(page.Find("spnPort"), letter) || page.Leave(page.Find("spnPort")));
  EXPECT_TRUE(page.Leave(page.Find("Server")));
  EXPECT_EQ(page.Find("cboZone").Text(), "live");
}

TEST_F(TDefinedPagesTest, ShowAllWhereAPackageHasNone) {
  Use("{PLAIN}");
  EXPECT_EQ(Names(), "Settings;Runtime;Scripts;");
  TPropertyPage& page = (*Pages)[0];
  EXPECT_EQ(page.Controls().size(), 5u);
  EXPECT_EQ(page.Find("Folder").Browses.size(), 1u);
  EXPECT_EQ(page.Find("Token").Kind, TControl::Password);
  EXPECT_EQ(page.Find("Result").Items[1], "ONE") << "the project's variables";
  page.Change(page.Find("Result"), "ONE");
  page.WriteActionData(*Action);
  EXPECT_EQ(Values().ValueAsString("Result"), "ONE");
}

TEST_F(TDefinedPagesTest, KeepAValueThatIsRefusedAndWhatStandsBelowIt) {
  Use("{PLAIN}");
  TPropertyPage& page = (*Pages)[0];
  for (const char* typed : {"0", "0,", "0,7"}) {
    page.Change(page.Find("Share"), typed);
    if (typed[1]) EXPECT_THROW(page.WriteActionData(*Action), Exception);
    else page.WriteActionData(*Action);
  }
  page.Change(page.Find("Text"), "below");
  page.WriteActionData(*Action);
  EXPECT_EQ(Values().ValueAsString("Text"), "below");
  EXPECT_EQ(Values().ItemByName("Share")->StoredText(), "0,7") << "no run takes that, but it would take 0";
  Pages->Read(*Action);
  EXPECT_EQ(page.Find("Share").Text(), "0,7") << "also after a look at another action";
  page.Change(page.Find("Share"), "0.7");
  page.WriteActionData(*Action);
  EXPECT_EQ(Values().ItemByName("Share")->StoredText(), "0.7");
}

TEST_F(TDefinedPagesTest, AreThereForOptionsToo) {
  auto options = OptionsService().FindOptions("Other", "Deploying");
  ASSERT_TRUE(options);
  auto pages = PagesOf(*options);
  ASSERT_EQ(pages.size(), 1u);
  pages[0]->ReadOptions(*options);
  EXPECT_EQ(pages[0]->Find("Speed").Value.ToInt(), 3);
  pages[0]->Change(pages[0]->Find("Speed"), 5);
  pages[0]->WriteOptions(*options);
  EXPECT_EQ(dynamic_cast<TMwUserOptionsObject&>(*options).GetPropertyStore()->ValueAsString("Speed"), "5");
}

}  // namespace
}  // namespace Brantex
