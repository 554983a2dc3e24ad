/*
 * Tests how action packages are read from XML, written back, validated and exported with a
 * password. The tests load text or a file into a TMwUserActionPackageDef, then compare its fields,
 * warnings or errors with exact expected values. One large sample package serves both the round
 * trip and the export, while the other tests use short snippets or build actions in memory. Bad
 * input can show up in three ways, as a failed load with an error text, as an exception, or as
 * warnings after a successful load, and a helper of the fixture folds them into one string.
 */
#include "Core/Actions/Custom/Types.h"
#include "Core/Init.h"
#include "Core/Utils/Crypto.h"
#include "Platform/Files.h"
#include "Platform/Xml.h"

namespace Brantex {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;

// GoogleTest builds a new fixture object for each test, so InitCore runs before each test body and
// must bear being called repeatedly in one process.
struct TPackageFileTest : ::testing::Test {
  TPackageFileTest() { InitCore(); }
  // What is wrong with the text, or nothing.
  static std::string ErrorOf(const std::string& text) {
    TMwUserActionPackageDef package;
    std::string error;
    try {
      return package.LoadFromBytes(text, error) ? Text::Join(package.Warnings, "\n") : error;
    } catch (const std::exception& e) {
      // The prefix lets an expected text tell an exception apart from an error or warning that was
      // returned.
      return std::string("raised ") + e.what();
    }
  }
  TTempDir Folder;
};

// The sample deliberately mixes spellings the reader must cope with. Text is escaped twice: the
// XML parser turns "A &amp;amp; B" into "A &amp; B", and the loader decodes that again to "A & B".
// CDATA, which XML leaves alone, still gets that second decoding, so &quot;x&quot; becomes "x" in
// quotes. Names differ in case on purpose, as in "Shared" and "shared" or "onexecute" and
// "OnExecute". Changing a value here means changing CheckPackage too.
constexpr const char* kPackage = R"(<mwactionpackage name="A &amp;amp; B" mwversion="80">
  <CommonScript><Script Language="Python"><![CDATA[import os]]></Script></CommonScript>
  <CommonScript><Script Language="JavaScript"><![CDATA[function f() { return &quot;x&quot; }]]></Script></CommonScript>
  <propertypages><propertypage name="Shared" language="VBScript"><controls a="1"><edit name="e"/> text</controls>
    <controlevents><controlevent name="OnClick" controlname="b" parameters="Sender,&quot;a b&quot;"><scriptcode><![CDATA[x]]></scriptcode></controlevent></controlevents>
    <scripts><script name="ReadData" scripttype="1"><scriptcode><![CDATA[read]]></scriptcode></script></scripts></propertypage></propertypages>
  <action name="Do It" id="{1}" serialize-as="action.do" type="script" version="4" autoincver="True" codepage="850" language="JavaScript">
    <bitmap><![CDATA[<icon>]]></bitmap>
    <properties><property name="File" type="string" stringsubtype="1" encrypted="-1"><filefilter><![CDATA[*.*]]></filefilter>
      <defaultvalue><![CDATA[a &lt; b]]></defaultvalue></property></properties>
    <events><event name="OnDone"><parameter name="Result" type="inout"/></event></events>
    <propertypages><propertypage name="shared" sharedpageproxy="True"/></propertypages>
    <scripts><script name="onexecute" scripttype="1"><scriptcode><![CDATA[return a &amp;&amp; b;]]></scriptcode></script>
      <script name="OnValidate" scripttype="0"/><script name="Helper" scripttype="2"><scriptcode><![CDATA[var h;]]></scriptcode></script></scripts>
  </action>
  <action name="Off" id="{2}" serialize-as="action.off" typeenabled="0"/>
  <propertyset typename="My Set" id="{S}"><properties><property name="N" type="integer"/></properties></propertyset>
  <options title="Mine" guid="{O}" category="Tools" optionkeyname="k" optionslocation="USER"><properties><property name="Path"/></properties></options>
</mwactionpackage>)";

// Holds the expectations for the sample, so that the loaded original and its saved copy are
// measured by the same list. The action version is a parameter because it is the one value here
// that saving changes.
void CheckPackage(const TMwUserActionPackageDef& package, int version) {
  // The sample has two actions, but "Off" carries typeenabled="0" and is dropped on loading, which
  // leaves one. The ASSERT returns from this helper before Actions[0] is touched if the count is
  // wrong.
  ASSERT_EQ(package.Actions.size(), 1u);
  const TMwUserActionDef& action = *package.Actions[0];
  EXPECT_EQ(package.Name + "|" + package.GetCommonScript("javascript") + "|" + action.IconString,
            "A & B|function f() { return \"x\" }|<icon>");
  // The file says "Python" and "JavaScript"; the lookup by lower-case name shows that case does
  // not matter for the language.
  EXPECT_EQ(package.GetCommonScript("python"), "import os");
  EXPECT_EQ(action.ActionVersion, version);
  EXPECT_EQ(action.CodePage, 850);
  EXPECT_EQ(action.Properties.at(0).DefaultValue + action.Properties[0].FileFilter, "a < b*.*");
  // The file writes this flag as "-1", while other flags are written "True"; both spellings count
  // as true.
  EXPECT_TRUE(action.Properties[0].IsEncrypted);
  EXPECT_EQ(action.Events.at(0).Parameters.at(0).ParamType, TMwEventParamType::ptInOut);
  EXPECT_EQ(action.FindScript("OnExecute")->Script, "return a && b;");
  // The file gives "onexecute" scripttype 1, a procedure, yet the result is a function.
  EXPECT_EQ(action.FindScript("OnExecute")->ScriptType,
            TMwScriptType::stFunction);                    // only the code is taken for those that every action has
  EXPECT_EQ(action.FindScript("OnValidate")->Script, "");  // it is there, so that it gets no default
  // "Helper" has scripttype 2, a stand-alone script, so its code is added to the common script
  // text of the action rather than being tied to an event.
  EXPECT_THAT(action.GetCommonScriptText(), ::testing::EndsWith("var h;"));
  const TMwUserActionPropertyPageDef& page = package.PropertyPages.at(0);
  EXPECT_THAT(page.ControlsXMLSource, HasSubstr("<edit name=\"e\"/>"));
  // After XML decoding the attribute reads Sender,"a b". The comma separates and the quotes keep
  // the blank inside one parameter, so two entries result.
  EXPECT_THAT(page.ControlEvents.at(0).Parameters, ElementsAre("Sender", "a b"));
  // A page script named "ReadData" lands in a member of its own.
  EXPECT_EQ(page.ReadDataScript.Script, "read");
  EXPECT_EQ(package.PropertySets.at(0).TypeName, "My Set");
  EXPECT_EQ(package.Options.OptionTitle + package.Options.Properties.at(0).Name, "MinePath");
  EXPECT_EQ(package.Options.OptionsLocation, TMwOptionType::ktUser);
}

TEST_F(TPackageFileTest, KeepsAllThatAPackageHolds) {
  TMwUserActionPackageDef package;
  std::string error;
  WriteAll(Folder / "p.pkg", kPackage);
  ASSERT_TRUE(package.LoadFromFile(Folder / "p.pkg", error)) << error;
  // This must come before SaveToFile, since saving raises the version: 4 here, 5 in the copy,
  // because the action has autoincver="True".
  CheckPackage(package, 4);
  package.SaveToFile(Folder / "copy.pkg");  // which counts the version up
  // Looks at the raw bytes, because a reload alone would not reveal a writer and reader that both
  // skip the second escaping.
  EXPECT_THAT(ReadFile(Folder / "copy.pkg"), HasSubstr("name=\"A &amp;amp; B\""));
  TMwUserActionPackageDef copy;
  ASSERT_TRUE(copy.LoadFromFile(Folder / "copy.pkg", error)) << error;
  CheckPackage(copy, 5);
  // The page in the action is a mere proxy without a language. Resolving it finds the page
  // "Shared" of the package, despite the different case, and takes over its VBScript.
  copy.Actions[0]->ResolveSharedPages(copy);
  EXPECT_EQ(copy.Actions[0]->PropertyPages.at(0).ScriptLanguage, "VBScript");
}

TEST_F(TPackageFileTest, SaysWhereAMistakeIs) {
  const std::pair<const char*, const char*> cases[] = {
      {"<mwactionpackage", "line 1"},
      {"<mwactionpackage/>", "Missing action package name attribute"},
      {"<mwactionpackage name='a' mwversion='81'/>", "Invalid Action Package Version: 81"},
      {"<mwactionpackage name='a'>\n<action type='Scrip'/></mwactionpackage>",
       "raised Unknown MwUserActionType : Scrip. It is one of Script, ComObject, DotNet, PowerShell (line 2)"},
      {"<mwactionpackage name='a'>\n<action><properties>\n<property type='text'/></properties></action></mwactionpackage>",
       "raised Unknown MwUserActionPropertyType : text. It is one of string, strings, integer, boolean, datetime, double (line 3)"},
      {"<mwactionpackage name='a'><action><scripts>\n\n<script name='x'/></scripts></action></mwactionpackage>",
       "raised \"\" is no script type of \"x\": 0 is a function, 1 a procedure, 2 a stand-alone script (line 3)"},
      {"<mwactionpackage name='a'>\n<action serializeas='x'>\n<propertys/></action></mwactionpackage>",
       "line 2: \"action\" has no attribute \"serializeas\"\nline 3: \"action\" holds no \"propertys\""},
      {"<mwactionpackage name='a'>\n<description>plain</description></mwactionpackage>",
       "line 2: the text of \"description\" must stand in a CDATA section"},
      {"<mwactionpackage name='a'><action name='A' type='Script'><scripts><script name='Helper' scripttype='2'/>\n"
       "<script name='OnExecut' scripttype='0'/></scripts></action></mwactionpackage>",
       "line 2: \"A\" never runs a script \"OnExecut\"; did you mean \"OnExecute\"?"},
      {"<mwactionpackage name='a'><action name='A'><scripts>\n<script name='OnExecute' scripttype='0'><scriptcode><![CDATA[x]]></scriptcode></script>"
       "</scripts></action></mwactionpackage>",
       "line 2: \"A\" never runs its scripts, since its type is DotNet"},
      {"<mwactionpackage name='a'>\n<propertyset><properties><property name='Key' encrypted='True'/></properties></propertyset></mwactionpackage>",
       "line 2: projects hold the values of property sets as they are: \"Key\" is no secret"},
      {"<mwactionpackage name='a'><CommonScript>\n<Script Language='JavaScript'><![CDATA[\nf('a', 'Tom &amp; Ann');]]></Script></CommonScript></mwactionpackage>",
       "line 3: the script gets \"&\" for \"&amp;\", which it keeps as &amp;amp;"},
      {"<mwactionpackge name='a'><action/></mwactionpackge>", "A package begins with \"mwactionpackage\", not with \"mwactionpackge\""},
      {"<!DOCTYPE a [<!ENTITY x SYSTEM 'file:///etc/passwd'>]><mwactionpackage name='&x;'/>", "line 1"},
  };
  for (const auto& [text, error] : cases) EXPECT_THAT(ErrorOf(text), HasSubstr(error)) << text;
}

// Plain quotes and &quot; stand side by side in one script here, and no warning may come of it,
// unlike the &amp; case above.
TEST_F(TPackageFileTest, ALineThatSomebodyAddsToASavedPackageIsFine) {
  EXPECT_EQ(
      ErrorOf("<mwactionpackage name='a'><CommonScript><Script Language='JavaScript'><![CDATA[f(\"x\", &quot;y&quot;, \"z\");]]></Script>"
              "</CommonScript></mwactionpackage>"),
      "");
}

TEST_F(TPackageFileTest, GivesMissingScriptsTheirDefaults) {
  const std::pair<const char*, const char*> cases[] = {
      {"JavaScript", "return iRes == 0 ||"}, {"VBScript", "OnInterpretResult = (iRes = 0 Or"}, {"Python", "Result = iRes in (0, 259)"}};
  for (const auto& [language, text] : cases) {
    TMwUserActionDef action;
    action.ActionImplType = TMwUserActionImplType::atScript;
    action.BaseType = TMwUserActionBaseType::ExecuteProgramAction;
    action.ScriptLanguage = language;
    // An empty list makes the action fill in default scripts. Implementation type, base type and
    // language are set beforehand because the defaults have to suit them.
    action.SetScripts({});
    ASSERT_NE(action.FindScript("OnInterpretResult"), nullptr);
    EXPECT_THAT(action.FindScript("OnInterpretResult")->Script, ::testing::StartsWith(text));
    std::vector<std::string> errors;
    // Validate reports a blank ID, so name and ID are filled to leave script errors as what could
    // still turn up.
    action.ActionName = action.ActionID = "x";
    action.Validate(errors);
    EXPECT_THAT(errors, ElementsAre());  // the defaults are scripts of their language
  }
}

TEST_F(TPackageFileTest, APowerShellActionNeedsNoLanguage) {
  TMwUserActionPackageDef package;
  std::string error;
  ASSERT_TRUE(
      package.LoadFromBytes("<mwactionpackage name='a'><action type='PowerShell'/><action type='PowerShell' language='Python'/>"
                            "<action type='Script'/></mwactionpackage>",
                            error))
      << error;
  std::vector<std::string> languages;
  for (const auto& action : package.Actions) languages.push_back(action->ScriptLanguage);
  // A missing language becomes PowerShell for a PowerShell action and JavaScript for a Script
  // action, while a language that is given, here Python, is kept.
  EXPECT_THAT(languages, ElementsAre("PowerShell", "Python", "JavaScript"));
}

TEST_F(TPackageFileTest, TellsWhatAnEditorMustMend) {
  TMwUserActionPackageDef package;
  auto action = std::make_shared<TMwUserActionDef>();
  action->ActionName = "X";
  action->ActionImplType = TMwUserActionImplType::atScript;
  // Covers four kinds of placeholder: "{Dir}" names a property, "{Gone}" does not, "{Open" lacks
  // its brace, and "{?Flag}" draws no message although no property is called Flag.
  action->DescriptionFormat = "{?Flag} {Gone} {Dir} {Open";
  // The three spellings of Dir yield a single duplicate message, and "a b" yields the one about
  // spaces.
  action->Properties = {{.Name = "Dir"}, {.Name = "Dir"}, {.Name = "DIR"}, {.Name = "a b"}};
  action->SetScripts({{"OnExecute", "return (;", {}}});
  package.Actions = {action};
  package.CommonScripts = {{"vbscript", "Function Good\nEnd Function"}, {"javascript", "function bad( {}"}};
  std::vector<std::string> errors;
  package.Validate(errors);
  // ElementsAre fixes both number and order: package messages first, then those of the action,
  // prefixed with its name "X". The VBScript common script is well formed, so just the JavaScript
  // one is reported.
  EXPECT_THAT(errors,
              ElementsAre("Package name is blank", HasSubstr("CommonScript script error at line "), "X: Serialize A cannot be empty",
                          "X: Action ID is blank", "X: Duplicate property name: Dir", "X: Property names cannot contain spaces",
                          "X: Property not found from format string : Gone", "X: Unterminated property name in Format string : Open",
                          HasSubstr("X: OnExecute script error at line 1, char ")));
}

TEST_F(TPackageFileTest, AnExportIsWholeAndAsksForItsPassword) {
  TMwUserActionPackageDef package, read, wrong;
  std::string error;
  const std::string file = Folder / "p.PKGX";
  ASSERT_TRUE(package.LoadFromBytes(kPackage, error));
  ExportActionPackage(package, "geheim", file);
  // Decrypting takes no password; the password is compared later, when LoadFromBytes receives one
  // as its third argument.
  const std::string plain = DecryptActionPackage(ReadFile(file));
  EXPECT_THAT(ReadFile(file), ::testing::Not(HasSubstr("mwactionpackage")));
  EXPECT_THAT(plain, ::testing::Not(HasSubstr("geheim")));
  EXPECT_FALSE(wrong.LoadFromBytes(plain, error, "other"));
  EXPECT_EQ(error, "Incorrect password");
  // A refused password must leave the target package empty, not half filled.
  EXPECT_TRUE(wrong.Name.empty() && wrong.Actions.empty());
  EXPECT_TRUE(read.LoadFromBytes(plain, error, "geheim")) << error;
  EXPECT_TRUE(TMwUserActionPackageDef().LoadFromFile(file, error)) << error;  // whoever runs its actions needs no password
  // A Password attribute that holds the plain word is accepted as well.
  EXPECT_TRUE(TMwUserActionPackageDef().LoadFromBytes("<mwactionpackage name='a' Password='old'/>", error, "old"));

  // Replaces the permissions with read access for the owner, so that the next export cannot write
  // while ReadFile still can read.
  std::filesystem::permissions(file, std::filesystem::perms::owner_read);
  const std::string before = ReadFile(file);
  EXPECT_THROW(ExportActionPackage(read, "x", file), Exception);
  // A failed export must leave the existing file byte for byte as it was.
  EXPECT_EQ(ReadFile(file), before);
}

}  // namespace
}  // namespace Brantex
