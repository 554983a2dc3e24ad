#include "Core/Project/FirstGeneration.h"

#include "Core/Project/Reader.h"
#include "Core/Project/Root.h"
#include "Core/Project/TestProject.h"
#include "Platform/Xml.h"

namespace Brantex {
namespace {

const std::string kOld =
    "<?xml version=\"1.0\"?><brantex:BXXML xmlns:brantex=\"urn:projects\">"
    "<brantex:Object Class=\"TBuildAction\"><brantex:Property brantex:PropertyName=\"Description\" brantex:PropertyType=\"String\">one</brantex:Property></brantex:Object>"
    "<brantex:Object Class=\"TBuildAction\"/><brantex:Object Class=\"TBuildAction\"/>"
    "<brantex:projectvariable name=\"A\" defaultvalue=\"x &lt; y\" makeenv=\"0\"/><brantex:projectvariable name=\"B\"/></brantex:BXXML>";

TEST(FirstGeneration, BecomesAProjectWithTwoListsAndItsVariables) {
  TXmlDocument converted = TXmlDocument::FromText(ConvertMw1Project(kOld));
  EXPECT_EQ(converted.Select("//Object[@Class='TTarget']").size(), 2u);
  EXPECT_EQ(converted.SelectFirst("//Object[@Class='TMwAction']/Property[@name='Description']").Value(), "one");
  EXPECT_EQ(converted.SelectFirst("//Object[@XMLID='999994']/Property[@name='DefaultValue']").Value(), "x < y");
  EXPECT_EQ(converted.SelectFirst("//Object[@XMLID='999994']/Property[@name='MakeEnv']").Value(), "False");
  EXPECT_EQ(converted.SelectFirst("//Object[@XMLID='999993']/Property[@name='MakeEnv']").Value(), "True");
}

TEST(FirstGeneration, RefusesOtherTextsAndAnswersNothingForBrokenOnes) {
  EXPECT_THROW(ConvertMw1Project("<BXXML/>"), Exception);
  EXPECT_EQ(ConvertMw1Project("<a xmlns:brantex='x'><b></a>"), "");
  EXPECT_EQ(ConvertMw1Project("<BXXML xmlns:brantex='x'/>"), "");
}

TEST(FirstGeneration, OpensLikeAnyOlderProject) {
  Brantex::Test::RegisterProjectTypes();
  PProject project = TProjectReaderFactory::CreateReader("old.cvp")->LoadFromStream(kOld);
  EXPECT_EQ(project->GetVariables()->GetVariable("A")->GetDefaultValue(), "x < y");
  EXPECT_GT(project->GetActionLists()->GetCount(), 0);
  for (const char* letter : {"\xe9", "\xc3\xa9"}) {  // in either encoding
    project = TProjectReaderFactory::CreateReader("old.cvp")->LoadFromStream(Text::Replace(kOld, "x &lt; y", "caf" + std::string(letter)));
    EXPECT_EQ(project->GetVariables()->GetVariable("A")->GetDefaultValue(), "caf\xc3\xa9");
  }
}

}  // namespace
}  // namespace Brantex
