/*
 * Runs small projects written as text and compares their logs, variables and stored files with
 * what the property set actions should do. Most tests put their actions behind a common opening
 * that defines and fills a set V, and check the rest of the log. They cover values and arithmetic,
 * loops and repeated calls, error texts, the three stores with their defaults, parallel branches,
 * passwords and the forms in which a project can be saved. Tests that use the registry point
 * XDG_CONFIG_HOME into their own folder while they run.
 */
#include "Core/Actions/TestProjectRun.h"
#include "Core/Project/Reader.h"
#include "Core/Project/Writer.h"
#include "Core/ProjectObjects/PropertySets/Registry.h"
#include "Core/ProjectObjects/Service.h"
#include "Core/Serialization/DSL.h"
#include "Core/Utils/IniFile.h"
#include "Core/Utils/Registry.h"
#include "Platform/Environment.h"

namespace Brantex {
namespace {

using ::testing::EndsWith;
using ::testing::HasSubstr;
using ::testing::Not;

struct TPropertySetActions : TProjectRunTest {
  const std::string Defined = R"(
variable name=X
action.propertyset.define propertysetname=V suppressstatusmessages=true
  propertyset.win32.numbers
action.propertyset.setvalues propertysetname=V valuestoset="MajorVersion=True\nMinorVersion=1\nBuildVersion=False" setvaluesto="5\n%TWO%\n9" suppressstatusmessages=true
variable name=TWO defaultvalue=2
)";
  // The log behind the two actions that define and fill the set V.
  std::string RunWithSet(const std::string& actions) {
    // Both opening actions suppress their status messages, so just their two headings stand before
    // the log of the tested actions.
    const std::string log = Run(Defined + actions), head = "> PropertySet define [ V ]\n> PropertySet assign properties [ V ]\n";
    EXPECT_THAT(log, ::testing::StartsWith(head));
    // The expectation above doesn't stop the test, and substr throws when its start lies behind
    // the end. The smaller of the two lengths turns a log that broke off early into an ordinary
    // failure.
    return log.substr(std::min(head.size(), log.size()));
  }
};

// The lower case v finds the set V. MinorVersion goes from 2 to 1 by adding -1, and padding to two
// characters turns 5, 1 and 17 into v05.01.17. The count says 2 although Name isn't set. At the
// end %V% shows the release before the build, hence 5.1.0.17.
TEST_F(TPropertySetActions, ValuesAreSetCountedAndJoined) {
  EXPECT_EQ(RunWithSet(R"(
action.propertyset.setvalues propertysetname=v valuestoset="BuildVersion=True\nName=True" setvaluesto="17\nother"
action.propertyset.incvalue propertysetname=V theproperty=MinorVersion incrementby=-1
action.propertyset.tovariable propertysetname=V mwvariable=X chosenproperties="MajorVersion\nMinorVersion\nBuildVersion" prefix=v separator=. padlength=2 padcharacter=0
action.propertyset.logvalues propertysetname=V
action.group description="%V% %V.BuildVersion%"
)"),
            "> PropertySet assign properties [ v ]\nSetting 2 property values on PropertySet V\nProperty BuildVersion set to 17\n"
            "> PropertySet [ V ] increment [ MinorVersion ]\nProperty MinorVersion is now 1\n"
            "> PropertySet  [ V ] To Variable [ X ]\nX set to v05.01.17\n> PropertySet log current values [ V ]\n"
            "Property AutoUpdateFileVersionString is set to True\nProperty AutoUpdateProductVersionString is set to True\nProperty "
            "BuildVersion is set to 17\n"
            "Property LinkProductVersion is set to True\nProperty MajorVersion is set to 5\nProperty MinorVersion is set to 1\nProperty "
            "ReleaseVersion is set to 0\n"
            "> 5.1.0.17 17\nok");
}

TEST_F(TPropertySetActions, EachPassOfALoopBeginsWithTheProjectsValues) {
  // MajorVersion is 5 in the file and 6 after the increment before the loop. The first pass keeps
  // that 6 and raises it to 7; the second resets the set and shows 5. Seeing 7 would mean that the
  // second pass went on with the values of the first.
  const std::string log = Run(R"(
action.propertyset.incvalue propertysetname=V theproperty=MajorVersion
action.forloop fromvalue=1 tovalue=2
  action.propertyset.define propertysetname=V
    propertyset.win32.numbers majorversion=5
  action.group description="has %V.MajorVersion%"
  action.propertyset.incvalue propertysetname=V theproperty=MajorVersion
)");
  EXPECT_THAT(log, ::testing::AllOf(HasSubstr("> has 6\n"), HasSubstr("> has 5\n"), Not(HasSubstr("> has 7\n")))) << log;
  // The same define action runs twice here too, but by two calls and not in a loop. Nothing is
  // reset then, so the 6 from the increment between the calls is still there after the second one.
  const std::string call = "action.target.execute actionlistid=Version\n";
  EXPECT_THAT(Run(call + "action.propertyset.incvalue propertysetname=V theproperty=MajorVersion\n" + call + R"(
action.group description="has %V.MajorVersion%"
target name=Version
  action.propertyset.define propertysetname=V
    propertyset.win32.numbers majorversion=5
)"),
              HasSubstr("> has 6\n"))
      << "a list that several call";
}

TEST_F(TPropertySetActions, FailuresSayWhatWentWrong) {
  // Each pair holds an action and the lines its log must end with. Several show where a failure is
  // noticed: a value list without lines throws an index error that Execute reports, and an empty
  // value for MinorVersion is accepted before v3 is refused for MajorVersion.
  const std::pair<const char*, const char*> cases[] = {
      {"action.propertyset.define", "! Property set name is blank\n"},
      {"action.propertyset.define propertysetname=A", "! Property set object is nil - have you set the property set name?\n"},
      {"action.propertyset.define propertysetname=\"a b\"\n  propertyset.dotnet.info", "! PropertySet names cannot contain spaces.\n"},
      {"action.propertyset.logvalues", "! Property set name is not set\n"},
      {"action.propertyset.logvalues propertysetname=none", "! Property set object not found: none\n"},
      {"action.propertyset.setvalues propertysetname=V valuestoset=MajorVersion=True setvaluesto=MajorVersion=9",
       "Setting 1 property values on PropertySet V\n! Error setting MajorVersion to MajorVersion=9\n! 'MajorVersion=9' is not a valid value of "
       "the type Integer\n"},
      {"action.propertyset.incvalue propertysetname=V theproperty=build",
       "! Property set V has no property \"build\"; it has BuildVersion, MajorVersion, MinorVersion, ReleaseVersion\n"},
      {"action.propertyset.tovariable propertysetname=V mwvariable=X chosenproperties=build",
       "! Property set V has no property \"build\"; it has BuildVersion, MajorVersion, MinorVersion, ReleaseVersion\n"},
      {"action.propertyset.incvalue propertysetname=V theproperty=LinkProductVersion",
       "! Error converting property value \"True\" to integer: 'True' is not a valid integer value\n"},
      {"action.propertyset.incvalue propertysetname=V theproperty=MajorVersion incrementby=2147483647",
       "! Error converting property value \"5\" to integer: '2147483652' is not a valid integer value\n"},
      {"action.propertyset.setvalues propertysetname=V valuestoset=MajorVersion=True",
       "Setting 1 property values on PropertySet V\n! An error occured : List index out of bounds (0)\n"},
      {"action.propertyset.setvalues propertysetname=V valuestoset=\"MinorVersion=1\\nMajorVersion=1\" setvaluesto=\"\\nv3\"",
       "Property MinorVersion set to \n! Error setting MajorVersion to v3\n! 'v3' is not a valid value of the type Integer\n"},
      {"action.propertyset.tovariable propertysetname=V", "! Mw Variable has not been set\n"},
      {"action.propertyset.loadfromini propertysetname=V inifilename=/none.ini section=S", "! INI file not found: /none.ini\n"},
      {"action.propertyset.loadfromreg propertysetname=V regkey=K", "! Registry key not found: K\n"},
      {"action.propertyset.loadfrommwd propertysetname=V failiffilemissing=true", "! Section not found: V\n"},
      {"action.propertyset.savetoregistry propertysetname=V regkey=K",
       "! An error occurred trying to save to the registry : \n! The root key of the registry is not valid\n"},
      {"action.propertyset.savetoini propertysetname=V inifilename=/proc/none/a.ini section=S",
       "! An error occured trying to save the property set : \n! Cannot create file \"/proc/none/a.ini\". No such file or directory\n"},
  };
  // The line break in front makes the expected text begin at the start of a log line, and "failed"
  // behind it proves that the error ended the run and wasn't just logged.
  for (const auto& [action, lines] : cases) EXPECT_THAT(RunWithSet(action), EndsWith("\n" + std::string(lines) + "failed")) << action;
}

TEST_F(TPropertySetActions, EveryStoreGivesTheValuesBack) {
  Environment::Set("XDG_CONFIG_HOME", Folder / "config");
  const std::string ini = Folder / "a.ini";
  // The file exists before the save, with a foreign section and an old entry in the section that
  // is used, so that the checks below can tell adding to a file from replacing it.
  WriteAll(ini, "[Other]\nkept=1\n[S]\nold=1\n");
  // Eight backslashes in this source are four in the string, and after the project text is read
  // one is left: the key checked below is Software\2. Saving uses %TWO% and loading the plain 2,
  // so they meet only if the key is expanded on saving.
  const std::pair<std::string, std::string> stores[] = {
      {"action.propertyset.savetoini propertysetname=V section=S inifilename=" + ini,
       "action.propertyset.loadfromini propertysetname=V section=S inifilename=" + ini},
      {"action.propertyset.savetoregistry propertysetname=V regroot=2147483649 regkey=Software\\\\\\\\%TWO%",
       "action.propertyset.loadfromreg propertysetname=V regroot=2147483649 regkey=Software\\\\\\\\2"},
      {"action.propertyset.savetomwd propertysetname=V", "action.propertyset.loadfrommwd propertysetname=V"}};
  for (const auto& [save, load] : stores) {
    const std::string log =
        RunWithSet(save + "\naction.propertyset.setvalues propertysetname=V valuestoset=MajorVersion=True setvaluesto=0\n" + load +
                   "\naction.group description=%V%\n");
    EXPECT_THAT(log, AllOf(HasSubstr("PropertySet saved"), EndsWith("PropertySet loaded\n> 5.2.0.0\nok"))) << save;
  }
  const TBrantexIniFile file(ini);
  EXPECT_EQ(file.ReadString("Other", "kept", ""), "1");
  EXPECT_TRUE(file.ValueExists("S", "old"));  // the set's own entries only
  // The name of the set is not one of its values and must not get into the file.
  EXPECT_FALSE(file.ValueExists("S", "Name"));
  std::string value;
  // Looks into the registry without the load action, so that saving and loading can't agree on a
  // wrong place unnoticed.
  EXPECT_TRUE(RegGetString(HKEY_CURRENT_USER, "Software\\2\\MajorVersion", value));
  EXPECT_EQ(value, "5");
  // The variable belongs to the process, so it is removed again for the tests that follow.
  Environment::Remove("XDG_CONFIG_HOME");
}

TEST_F(TPropertySetActions, DefaultsStandInForWhatIsMissing) {
  WriteAll(Folder / "a.ini", "[S]\nMinorVersion=8\n");
  // The default of 7 differs from the 5 that V already has, so the results show whether it was
  // used.
  const std::string load =
      "action.propertyset.loadfromini propertysetname=V valuestoset=MajorVersion=True setvaluesto=7 inifilename=" + (Folder / "a.ini");
  // The section exists but has no MajorVersion: the default 7 is set first, then 8 is read for
  // MinorVersion, which gives 7.8.0.0.
  EXPECT_THAT(RunWithSet(load + " section=S\naction.group description=%V%"),
              EndsWith("\nLoading default values\nProperty MajorVersion set to 7\n[MinorVersion]\nPropertySet loaded\n> 7.8.0.0\nok"));
  // Without the section just the default is set and MinorVersion keeps its 2. The error line stays
  // in the log although the run ends with ok, and "PropertySet loaded" doesn't appear since
  // nothing was read.
  EXPECT_THAT(RunWithSet(load + " section=T failiffilemissing=false\naction.group description=%V%"),
              EndsWith("\n! Section not found: T\nLoading default values\nProperty MajorVersion set to 7\n> 7.2.0.0\nok"));
  WriteAll(Folder / "a.ini", "[S]\nMinorVersion=\nBuildVersion=1204 ; hotfix\n");  // the next build would be number 1
  // The empty MinorVersion is taken, and its name is logged. The text behind the semicolon belongs
  // to the value of BuildVersion, so that isn't a number and the load fails there.
  EXPECT_THAT(
      RunWithSet(load + " section=S"),
      EndsWith("[MinorVersion]\n! BuildVersion can't be \"1204 ; hotfix\", which is not a valid value of the type Integer\nfailed"));
}

// Four branches add 1 fifty times each to a BuildVersion that begins at 0, so the result is 200.
// If two branches read the same number before either wrote it back, one step would be lost and the
// sum would be smaller.
TEST_F(TPropertySetActions, ParallelBranchesLoseNoChange) {
  std::string branches = "variable name=A\nvariable name=B\nvariable name=C\nvariable name=D\naction.group.parallel\n";
  // Each branch has a loop variable of its own, so the four loops don't disturb each other's
  // counting.
  for (const std::string variable : {"A", "B", "C", "D"}) {
    branches += "  action.forloop fromvalue=1 tovalue=50 suppressstatusmessages=true mwvariable=" + variable + "\n" +
                "    action.propertyset.incvalue propertysetname=V theproperty=BuildVersion suppressstatusmessages=true\n";
  }
  EXPECT_THAT(RunWithSet(branches + "action.group description=%V.BuildVersion%"), EndsWith("> 200\nok"));
}

// S1 holds the value 1 in all three numbers and S2 holds 2, and both are saved to the same place
// while S3 is loaded from it. A whole set thus reads 111 or 222; a text such as 121 would show a
// load that caught half of a save.
TEST_F(TPropertySetActions, ParallelBranchesSaveAndLoadWholeSets) {
  Environment::Set("XDG_CONFIG_HOME", Folder / "config");
  const std::pair<std::string, std::string> places[] = {{"savetoini", "loadfromini"}, {"savetoregistry", "loadfromreg"}};
  for (const auto& [save, load] : places) {
    const std::string where =
        save == "savetoini" ? " section=S inifilename=" + (Folder / "shared.ini") : " regroot=2147483649 regkey=Software\\Shared";
    std::string text = "variable name=I\nvariable name=J\n", branches;
    for (const std::string set : {"1", "2", "3"}) {
      text += "action.propertyset.define propertysetname=S" + set +
              "\n  propertyset.win32.numbers\naction.propertyset.setvalues propertysetname=S" + set +
              " valuestoset=\"MajorVersion=True\\nBuildVersion=True\\nMinorVersion=True\" setvaluesto=\"" + set + "\\n" + set + "\\n" +
              set + "\"\n";
    }
    // One save comes before the parallel part, because a load that found nothing would fail the
    // run by default.
    text += "action.propertyset." + save + " propertysetname=S1" + where + "\naction.group.parallel\n";
    for (const std::string set : {"1", "2"}) {
      text += "  action.forloop fromvalue=1 tovalue=30 mwvariable=I\n    action.propertyset." + save + " propertysetname=S" + set + where +
              "\n";
    }
    // The load and the line that shows S3 stand in the same branch, and no other branch changes
    // S3, so the three numbers shown are those of one load.
    text += "  action.forloop fromvalue=1 tovalue=60 mwvariable=J\n    action.propertyset." + load + " propertysetname=S3" + where +
            "\n    action.group description=\"loaded %S3.MajorVersion%%S3.MinorVersion%%S3.BuildVersion%\"\n";
    const std::string log = Run(text);
    EXPECT_THAT(log, EndsWith("\nok"));
    // Taking out the two permitted lines leaves a "> loaded" only if some pass showed other
    // numbers, such as a mixture or the 333 with which S3 began.
    const std::string rest = Text::Replace(Text::Replace(log, "> loaded 111\n", ""), "> loaded 222\n", "");
    EXPECT_THAT(rest, Not(HasSubstr("> loaded"))) << save;
  }
  Environment::Remove("XDG_CONFIG_HOME");
}

// The password reaches the property by expansion and could then show in three places: when it is
// set, when all values are logged and when it is joined into X.
TEST_F(TPropertySetActions, PasswordsInValuesAreNotLogged) {
  const std::string log = RunWithSet(R"(
variable name=PW variabletype=btPassword defaultvalue=hidden
action.propertyset.define propertysetname=N suppressstatusmessages=true
  propertyset.dotnet.info
action.propertyset.setvalues propertysetname=N valuestoset=Title=True setvaluesto=%PW%
action.propertyset.logvalues propertysetname=N
action.propertyset.tovariable propertysetname=N mwvariable=X chosenproperties=Title
)");
  EXPECT_THAT(log, AllOf(HasSubstr("Property Title set to ****"), Not(HasSubstr("hidden")), EndsWith("ok")));
  // The mask applies to the log alone; the variable must have the real text, or actions that use
  // it would work with asterisks.
  EXPECT_EQ(Variable("X"), "hidden");
}

TEST_F(TPropertySetActions, EveryFormOfAProjectKeepsItsSets) {
  // The type has to be registered before the project is read, since set C below is of this type.
  // It has one property of each of three kinds, to see that integers, texts and booleans all
  // survive.
  TMwPropertySetTypeRegistry::RegisterUserPropertySet({"My Build.Info",
                                                       {{"Number", TMwUserActionPropertyType::ptInteger, "1"},
                                                        {"Notes", TMwUserActionPropertyType::ptString, ""},
                                                        {"Done", TMwUserActionPropertyType::ptBoolean, ""}}});
  const auto load = [](const std::string& file) { return TProjectReaderFactory::CreateReader(file)->LoadFromFile(file); };
  // Holds what a form could easily lose: an ampersand, a line break inside a value, values of a
  // type defined by the user, and the excluded names, which end with a line break.
  WriteAll(Folder / "source.cvp5", TProjectText::From(R"(
action.propertyset.define propertysetname=A excludedproperties="MajorVersion\n"
  propertyset.win32.info companyname="us & them" fileflagdebug=true linkproductversion=false productversion=5
action.propertyset.define propertysetname=B
  propertyset.dotnet.numbers majorversion=7 linkfileversion=false filemajorversion=6
action.propertyset.define propertysetname=C
  propertyset.mybuildinfo custompropertysettypename="My Build.Info" as.number=5 as.notes="two\nlines" as.done=True
)"));
  const PProject project = load(Folder / "source.cvp5");
  // The project written as DSL text serves as the measure: two projects count as equal when these
  // texts are the same, whatever form they came from.
  const auto asText = [](const PProject& project) { return TDSLWriter::WriteToStream(project, TEncoding::UTF8); };
  const std::string text = asText(project);
  // Looks for single values first. If reading the source had dropped them, both texts compared
  // below would lack them and still be equal.
  for (const char* part : {"companyname = \"us & them\"", "filemajorversion = 6", "as.number = 5", "as.done = True", "productversion = 5"})
    EXPECT_THAT(text, HasSubstr(part));
  for (const char* name : {"a.cvp5", "a.cvx5", "a.cvz5", "a.bxxml"}) {
    // The same project is saved under each ending, read back and written as text again, so a loss
    // in saving or in loading shows as a difference, and the name tells which form it was.
    EXPECT_EQ(asText(load(SaveProjectFile(project, Folder / name))), text) << name;
  }
  // The project was only loaded and not run, so this shows that the exclusions already hold after
  // loading.
  EXPECT_FALSE(project->GetPropertySetService()->GetPropertySetByName("A")->HasProperty("MajorVersion"));
}

}  // namespace
}  // namespace Brantex
