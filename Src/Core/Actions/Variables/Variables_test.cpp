#include "Core/Actions/TestProjectRun.h"
#include "Core/Actions/Variables/SetVariableAction.h"
#include "Core/Utils/Files.h"

namespace Brantex {
namespace {

using ::testing::HasSubstr;
using ::testing::Not;

struct TVariablesTest : TProjectRunTest {};

TEST_F(TVariablesTest, ModifiersChangeTheValueBeforeItIsStored) {
  WriteAll(Folder / "there.txt", "");
  const std::string there = Folder / "there.txt";
  const struct {
    std::string Modifier, Value, Result;
  } cases[] = {
      {"smTrimLeft", "  a ", "a "},
      {"smTrimRight", "  a ", "  a"},
      {"smIncludeTrailingBackSlash", "/a/b", "/a/b/"},
      {"smIncludeTrailingBackSlash", "", "/"},
      {"smExcludeTrailingBackSlash", "/a/b/", "/a/b"},
      {"smExtractFileName", "/a/b.c/d", "d"},
      {"smExtractFileName", "a\\b.txt", "b.txt"},
      {"smExtractFilePath", "/a/b.txt", "/a/"},
      {"smExtractFileDrive", "C:\\a", "C:"},
      {"smExtractFileDrive", "//srv/share/a", "//srv/share"},
      {"smExtractFileDrive", "/srv/a", ""},
      {"smExtractFileExt", "/a.b/c.tar.gz", ".gz"},
      {"smExtractFileExt", "/a.b/c", ""},
      {"smRemoveFileExt", "/a.b/c", "/a.b/c"},
      {"smShortFileName", there, there},
      {"smShortFileName", "/no/such/file", ""},
      {"smShortFileName", there + "; '" + there + "';;" + there, there + ";" + there},
      {"smAddQuotes", "'a b'", "'a b'"},
      {"smStripQuotes", "''", "''"},
      {"smIncrement", "7", "8"},
      {"smIncrement", "2147483647", "2147483648"},
      {"smDeincrement", "-653268", "-653268"},
      {"smLowerCase", "ÄB", "äb"},
  };
  std::string text = "variable name=R variabletype=btString\n";
  for (size_t i = 0; i < std::size(cases); ++i) {
    const std::string name = "V" + std::to_string(i);
    text += "variable name=" + name + " variabletype=btString\naction.variable.set variablename=" + name + " modifier=" + cases[i].Modifier + " newvalue=\"" +
            cases[i].Value + "\"\n";
  }
  EXPECT_THAT(Run(text), ::testing::EndsWith("ok"));
  for (size_t i = 0; i < std::size(cases); ++i) EXPECT_EQ(Variable("V" + std::to_string(i)), cases[i].Result) << cases[i].Modifier << " " << cases[i].Value;
}

TEST_F(TVariablesTest, ATextHasItsNaturalType) {
  EXPECT_EQ(CreateValueType("42"), TVariant(42));
  EXPECT_EQ(CreateValueType("4.5"), TVariant(4.5));
  EXPECT_EQ(CreateValueType("tRue"), TVariant(true));
  EXPECT_EQ(CreateValueType("abc"), TVariant("abc"));
  EXPECT_EQ(CreateValueType(""), TVariant(""));
  EXPECT_EQ(CreateValueType("-989898999"), TVariant(-989898999.0));
  EXPECT_EQ(CreateValueType("-0.989898999"), TVariant("-0.989898999"));
  EXPECT_EQ(CreateValueType("12345678901234567890").ToText(), "12345678901234567890") << "no digit is lost";
}

TEST_F(TVariablesTest, AValueFollowsTheForcedTypeOrThatOfTheVariable) {
  EXPECT_EQ(Run(R"(
variable name=S variabletype=btString
variable name=V
variable name=D variabletype=btDateTime defaultvalue="2024-02-29 10:20:30"
action.variable.set description=a variablename=S newvalue=007
action.variable.set description=b variablename=V newvalue=0 forcetype=ftBoolean
action.variable.set description=c variablename=V newvalue=%D% forcetype=ftDateTime
action.variable.set description=d variablename=V newvalue=%S%_%V%
action.variable.set description=e variablename=V newvalue=%S% doexpandexpression=false
action.variable.set description=f variablename=S newvalue=1.5 forcetype=ftInteger ignorefailure=true
action.variable.set description=g variablename=S newvalue=%NOWHERE% ignorefailure=true
action.variable.set description=h variablename=NOWHERE newvalue=1 ignorefailure=true
action.variable.set description=i newvalue=1
)"), "> a\nVariable S set to: 007\nSuccess\n"
     "> b\nVariable V set to (boolean): 0\nSuccess\n"
     "> c\nVariable V set to (datetime): 2024-02-29 10:20:30\n"
     "> d\nVariable V set to: 007_2024-02-29 10:20:30\nSuccess\n"
     "> e\nVariable V set to: %S%\nSuccess\n"
     "> f\n! Unable to Set Variable : S to : 1.5\n! '1.5' is not a valid integer value\n"
     "> g\n! Unable to Set Variable : S to : %NOWHERE%\n! [Expression Error]: Variable\\Object \"NOWHERE\" does not exist! [%NOWHERE\u2038%]\n"
     "> h\n! Unable to Set Variable : NOWHERE to : 1\n! Variable NOWHERE no longer defined.\n"
     "> i\n! Unable to Set Variable :  to : 1\n! No Variable specified\nfailed");
}

TEST_F(TVariablesTest, SecretsAreNeitherLoggedNorStoredInTheClear) {
  const std::string log = Run(R"(
variable name=PW variabletype=btPassword
variable name=V
variable name=N variabletype=btInteger
action.variable.set variablename=PW newvalue=0hidden0 logactionproperties=true
action.variable.set variablename=V newvalue=%PW%
action.variable.set variablename=V newvalue=<%PW%> forcetype=ftPassword logactionproperties=true
action.variable.set variablename=N newvalue=0hidden0 forcetype=ftPassword
)");
  EXPECT_THAT(log, Not(HasSubstr("hidden")));
  EXPECT_THAT(log, HasSubstr("Set Variable V to [ ***** ]\n"));
  EXPECT_THAT(log, HasSubstr("Variable V set to: ****\n"));
  EXPECT_THAT(log, HasSubstr("Variable V set to (password): ****\n"));
  EXPECT_THAT(log, HasSubstr("! Unable to Set Variable : N to : *****\n"));
  EXPECT_EQ(Variable("V"), "<0hidden0>");

  Instance->SaveProject(Folder / "saved.cvp5", true);
  const std::string saved = TFileReader::LoadFromFile(Folder / "saved.cvp5");
  EXPECT_THAT(saved, HasSubstr("token = "));
  EXPECT_THAT(saved, Not(HasSubstr("newvalue = <")));
  Instance->LoadProject(Folder / "saved.cvp5", TProjectLogMode::DontLoad);
  Instance->ResetVariables();
  RunAgain();
  EXPECT_EQ(Variable("V"), "<0hidden0>");
}

}  // namespace
}  // namespace Brantex
