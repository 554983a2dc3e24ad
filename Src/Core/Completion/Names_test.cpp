#include "Core/Completion/TestNames.h"

namespace Brantex {
namespace {

using Test::TNamesTest;

const char* const kProject = R"(
variable name=TOTAL defaultvalue=5 variabletype=btInteger
variable name=TARGET defaultvalue=/srv comment="where it goes"
variable name=WHEN variabletype=btDateTime defaultvalue=2026-01-31
variable name=PIN variabletype=btPassword defaultvalue=geheim
variable name=COPY defaultvalue="geheim"
variable name=ÜBER defaultvalue=1
target name=Other
  target.args
    target.arg name=PARAMETER defaultvalue=7
  action.group description=elsewhere
action.group description=outer
  variable name=TOTAL defaultvalue=own
  action.group description=here
action.fileset.define filesetname=FILES
  fileset basedirectory=/data
    fileset.patternlist name=PATTERNLIST
      fileset.pattern item=*.txt
)";

TEST_F(TNamesTest, TheNearestVariablesOfATextComeFirst) {
  Open(kProject);
  EXPECT_EQ(Names("%|"), "TOTAL COPY PIN TARGET WHEN ÜBER FILES CV MwTriggerFiles");
  EXPECT_EQ(Offer("%|").Names[0].Detail, "own");
  EXPECT_EQ(Names("%T|"), "TOTAL TARGET");
  EXPECT_EQ(Names("%otal|"), "TOTAL");
  EXPECT_EQ(Names("%üb|"), "ÜBER");
  const TOfferedNames offered = Offer("%T|");
  EXPECT_EQ(offered.Names[1].Detail, "/srv");
  EXPECT_EQ(offered.Names[1].Help, "where it goes");
  for (const TOfferedName& name : Offer("%|").Names) EXPECT_EQ((name.Detail + name.Help).find("geheim"), std::string::npos) << name.Name;
}

TEST_F(TNamesTest, ATakenNameHasItsSignsOnce) {
  Open(kProject);
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"%TA|", "TARGET", "%TARGET%|"},
      {"ä 𝄞 %TA| b", "TARGET", "ä 𝄞 %TARGET%| b"},
      {"a\n%|\nb", "TARGET", "a\n%TARGET%|\nb"},
      {"%TA|%/x", "TARGET", "%TARGET%|/x"},
      {"%TA|RGT%/x", "TARGET", "%TARGET%|/x"},
      {"%|%COPY%", "TARGET", "%TARGET%|%COPY%"},
      {"%|path/%COPY%", "TARGET", "%TARGET%|path/%COPY%"},
      {"%|path%COPY%", "TARGET", "%TARGET%|path%COPY%"},
      {"%!TA|", "TARGET", "%!TARGET%|"},
      {"%TA|.Trim()%", "TARGET", "%TARGET|.Trim()%"},
      {"$(TA|", "TARGET", "$(TARGET)|"},
      {"$(TA|)/x", "TARGET", "$(TARGET)|/x"},
      {"(see $(TA|)", "TARGET", "(see $(TARGET)|)"},
      {"%COPY%/%TA|", "TARGET", "%COPY%/%TARGET%|"},
      {"50% of %TA|", "TARGET", "50% of %TARGET%|"},
      {"%COPY.Contains(%TA|", "TARGET", "%COPY.Contains(%TARGET%|"},
      // What only looks like a name.
      {"date +%%|", "TARGET", "not offered"},
      {"date +%%TA|", "TARGET", "not offered"},
      {"$$(TA|", "TARGET", "not offered"},
      {"50% TA|", "TARGET", "not offered"},
      {"TA|", "TARGET", "not offered"},
      {"%COPY%|", "TARGET", "not offered"},
      {"%COPY.Contains('%TA|", "TARGET", "not offered"},
  };
  for (const auto& [text, name, taken] : cases) EXPECT_EQ(Take(text, name), taken) << text;
  Question.IsAskedFor = true;
  EXPECT_EQ(Take("/TA|", "TARGET"), "/%TARGET%|");
  EXPECT_EQ(Take("/more|", "TARGET"), "/more%TARGET%|");
  EXPECT_EQ(Take("%COPY%|", "TARGET"), "%COPY%%TARGET%|");
}

TEST_F(TNamesTest, BehindAPointComeTheMembersThatWork) {
  Open(kProject);
  EXPECT_EQ(Names("%TARGET.|"), "ToUpper ToLower Trim TrimLeft TrimRight SubString Contains Dummy");
  EXPECT_EQ(Names("%WHEN.|"), "Format");
  EXPECT_EQ(Names("%WHEN.Format(yyyy).Tr|"), "Trim TrimLeft TrimRight");
  EXPECT_EQ(Names("%Project.TOTAL.|"), "Round Floor Ceil");
  EXPECT_EQ(Names("%FILES.|"), "Count IsEmpty AllFiles File");
  EXPECT_EQ(Names("%FILES.File(0).Le|"), "Length");
  EXPECT_EQ(Names("%FILES.Count.|"), "");
  EXPECT_EQ(Take("%TARGET.tr|", "Trim"), "%TARGET.Trim()%|");
  EXPECT_EQ(Take("%TARGET.Sub|%", "SubString"), "%TARGET.SubString(|)%");
  EXPECT_EQ(Take("$(FILES.C|", "Count"), "$(FILES.Count)|");
  // Each works as it is taken, and none is missing.
  const PVariableNameSpace names = Question.Action->GetVariableNameSpace();
  for (const char* owner : {"TARGET", "WHEN", "Project.TOTAL", "FILES", "CV", "MwTriggerFiles", "FILES.AllFiles()"}) {
    const TOfferedNames offered = Offer("%" + std::string(owner) + ".|");
    for (const TOfferedName& member : offered.Names) {
      if (member.Back || std::string_view(owner).starts_with("FILES.")) continue;
      EXPECT_NO_THROW(TExpressionExpander::ExpandExpression(Question.Project, names, "%" + std::string(owner) + "." + member.Insert, true))
          << member.Insert;
    }
  }
}

}  // namespace
}  // namespace Brantex
