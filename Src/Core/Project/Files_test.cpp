#include <sys/stat.h>

#include "Core/BuiltInActions/FlowControl/RunActionListAction.h"
#include "Core/BuiltInActions/Register.h"
#include "Core/Project/TestForms.h"
#include "Core/Utils/Crypto.h"
#include "Platform/Zip.h"

namespace Brantex {
namespace {

using namespace std::string_literals;

struct TProjectFiles : ::testing::Test {
  static void SetUpTestSuite() {
    RegisterProjectTypes();
    RegisterCoreActions();
  }

  // Something of everything that a project holds, with texts that every form must take care of.
  static PProject Rich() {
    PProject project = New<TMwProject>();
    project->SetName("Rich & \"odd\" <name>");
    project->SetProjectNotes("one\r\n\r\n two ]]> three\t&amp;");
    project->SetCryptoAlgorithm(TCryptoAlgorithm::AES256);
    project->SetEditPassword("edit");
    project->GetProjectGlobalScript("VBScript")->SetScript("If a < b And c > d Then\r\n  MsgBox \"]]>\"\r\nEnd If\r\n");
    project->GetVariables()->AddVariable("Plain", "Group", TVariableType::btInteger, "%d", "5", true, true, true, {}, "a comment");
    project->GetVariables()->AddVariable("Word", {}, TVariableType::btPassword, {}, "Grün & 42 €", false, false, false);
    PTarget list = project->GetActionLists()->AddNewActionList("Second"), start = project->GetActionLists()->GetStartActionList();
    auto parameter = list->GetParameters()->AddNewParameter("P");
    parameter->SetParamType(TTargetParamType::paInteger);
    parameter->SetDefaultValue("7");
    auto values = New<TTargetParamValueList>();
    values->AddParamValue("P", "%Plain%");
    start->GetDependencies()->Add(list->GetTargetID(), values, true, false);
    for (const PTarget& target : {start, list}) {
      auto group = New<TTestAction>(), action = New<TTestAction>();
      group->SetParent(target->GetRootAction());
      action->SetParent(group);
      action->Text = "  blanks  and\r\nlines\r\n";
      action->Token = "secret + more";
      action->Lines->SetText("a=1\r\n\r\n<b>&amp;</b>\r\n");
      action->Tag = TStatusTag::Warning;
      action->SetEnabled(false);
      action->GetScriptByName("AfterAction")->SetScript("x = 1;");
      auto monitor = New<TMwActionOutputMonitor>();
      monitor->MatchString = "error *";
      action->GetOutputMonitors().push_back(monitor);
    }
    return project;
  }
  static std::string AsText(const PProject& project) { return TDSLWriter::WriteToStream(project, TEncoding::UTF8); }
  static PProject Load(const std::string& file) { return TProjectReaderFactory::CreateReader(file)->LoadFromFile(file); }
  static std::string ListNames(const PProject& project) {
    std::string names;
    for (int i = 0; i < project->GetActionLists()->GetCount(); ++i)
      names += project->GetActionLists()->GetListByIndex(i)->GetListName() + " ";
    return names;
  }
  TTempDir Dir;
};

TEST_F(TProjectFiles, EveryFormKeepsTheWholeProject) {
  PProject project = Rich();
  for (const char* name : {"a.cvp5", "a.CVX5", "a.cvz5", "a.bxxml"}) {
    std::string file = SaveProjectFile(project, Dir / name), bytes = ReadAll(file);
    bool inTheClear = bytes.find("s\0e\0c\0r\0e\0t"s) != bytes.npos;
    EXPECT_EQ(inTheClear, file.ends_with(".bxxml")) << name;
    PProject read = Load(file);
    std::string text = AsText(project), again = AsText(read);
    EXPECT_EQ(again, text) << name;
    EXPECT_EQ(read->GetEditPassword(), "edit");
  }
  EXPECT_EQ(std::filesystem::status(Dir.Path / "a.bxxml").permissions(), std::filesystem::perms(0600));
}

TEST_F(TProjectFiles, EveryTypeOfActionComesBackFromEveryForm) { TestFormsOfAllActions(); }

TEST_F(TProjectFiles, AnArchiveIsEncryptedWhenTheProjectHasAPassword) {
  PProject project = New<TMwProject>();
  project->SetName("Zipped");
  SaveProjectFile(project, Dir / "a.cvz5");
  EXPECT_TRUE(UnzipFile(ReadAll(Dir / "a.cvz5"), "project.mwp8"));
  project->SetEditPassword("x");
  SaveProjectFile(project, Dir / "a.cvz5");
  EXPECT_THROW(UnzipFile(ReadAll(Dir / "a.cvz5"), "project.mwp8"), EZipError);
  EXPECT_EQ(Load(Dir / "a.cvz5")->GetName(), "Zipped");
  WriteAll(Dir / "b.cvz5", ZipFile("renamed", AsText(project)));
  EXPECT_EQ(Load(Dir / "b.cvz5")->GetName(), "Zipped");
}

TEST_F(TProjectFiles, ASaveKeepsLineEndsAndEncoding) {
  const PProject project = Rich();
  const TProjectFileForm forms[] = {
      {TEncoding::UTF8, false, false, true}, {TEncoding::UTF8, true, true, false}, {TEncoding::UTF16, true, true, true}};
  for (const char* name : {"a.cvp5", "a.cvx5"}) {
    for (const TProjectFileForm& form : forms) {
      if (name[4] == 'x' && form.Encoding == TEncoding::UTF16) continue;
      std::filesystem::remove(Dir / name);
      SaveProjectFile(project, Dir / name, form);
      const std::string written = ReadAll(Dir / name);
      SaveProjectFile(project, Dir / name);
      EXPECT_EQ(ReadAll(Dir / name), written) << name;
      EXPECT_EQ(written.find('\n') == written.find('\r') + 1, form.HasCR && form.Encoding == TEncoding::UTF8) << name;
      EXPECT_TRUE(form.HasCR || written.find('\r') == written.npos) << name;
      EXPECT_EQ(AsText(Load(Dir / name)), AsText(project)) << name;
    }
  }
}

TEST_F(TProjectFiles, AFailedSaveLeavesTheOldFile) {
  struct TStranger : TMwAction {};
  PProject project = New<TMwProject>();
  New<TStranger>()->SetParent(project->GetActionLists()->GetStartActionList()->GetRootAction());
  for (const char* name : {"a.cvp5", "a.cvx5", "a.cvz5"}) {
    WriteAll(Dir / name, "old");
    EXPECT_THROW(SaveProjectFile(project, Dir / name), Exception) << name;
    EXPECT_EQ(ReadAll(Dir / name), "old");
  }
  EXPECT_THROW(SaveProjectFile(New<TMwProject>(), Dir / "no/such/folder.cvp5"), Exception);
}

TEST_F(TProjectFiles, ACopyOfAPrivateProjectIsPrivate) {
  const mode_t mask = umask(022);
  TFinally back([&] { umask(mask); });
  PProject project = Rich();
  for (const auto& [own, isPrivate] : {std::pair("private.cvp5", true), {"public.cvp5", false}, {"new.cvp5", false}}) {
    project->SetFileName(Dir / own);
    if (own != std::string("new.cvp5")) WriteAll(Dir / own, "");
    if (isPrivate) std::filesystem::permissions(Dir / own, std::filesystem::perms(0400));
    for (const char* name : {"copy.cvp5", "copy.cvx5", "copy.cvz5"}) {
      std::filesystem::remove(Dir / name);
      SaveProjectFile(project, Dir / name);
      const auto rights = std::filesystem::status(Dir / name).permissions();
      EXPECT_EQ((unsigned(rights) & 0644), isPrivate ? 0600u : 0644u) << own << " " << name;
    }
  }
}

TEST_F(TProjectFiles, AnOlderFileStaysWhenItsProjectIsSaved) {
  for (auto [old, saved] : {std::pair("a.cvp4", "a.cvp5"), std::pair("b.cvz3", "b.cvz5"), std::pair("c.cvp", "c.cvp5")}) {
    WriteAll(Dir / old, "old");
    EXPECT_EQ(SaveProjectFile(Rich(), Dir / old), Dir / saved);
    EXPECT_EQ(ReadAll(Dir / old), "old");
    EXPECT_EQ(ListNames(Load(Dir / saved)), "Default Second ");
  }
}

TEST_F(TProjectFiles, TheExtensionTellsTheReader) {
  const std::tuple<const char*, TProjectFileVersion, bool> cases[] = {
      {"a.cvp", TProjectFileVersion::cv1, false},  {"a.cvpz", TProjectFileVersion::cv1, true}, {"a.cvz", TProjectFileVersion::cv1, true},
      {"a.cvp2", TProjectFileVersion::cv2, false}, {"a.CVZ3", TProjectFileVersion::cv3, true}, {"a.cvp4", TProjectFileVersion::cv4, false},
      {"a.txt", TProjectFileVersion::cv1, false},  {"a.cvz5", TProjectFileVersion::cv5, true}, {"a.cvx5", TProjectFileVersion::cv5, false},
  };
  for (auto& [name, version, compressed] : cases) {
    bool isCompressed;
    TProjectFileType type;
    EXPECT_EQ(GetProjectVersion(GetProjectFileExtension(name), isCompressed, type), version) << name;
    EXPECT_EQ(isCompressed, compressed) << name;
    EXPECT_EQ(TProjectReaderFactory::CreateReader(name)->GetIsModified(), version < TProjectFileVersion::cv5) << name;
  }
  EXPECT_THROW(TProjectReaderFactory::CreateReader("a.cvq5"), Exception);
}

// A project of older generations: Main, and a list that runs after a failure.
std::string Legacy(const std::string& properties, const std::string& onFailure) {
  return R"(<?xml version="1.0"?><BXXML><Object Class="TMwProject" XMLID="{P}">
  <Property MultiValue="0" name="Name" type="WideString">Old</Property>)" +
         properties + R"(
  <Object Class="TMwVariablesCollection"><Object Class="TMwVariable" XMLID="{V}">
    <Property MultiValue="0" name="Name" type="string">V</Property>
    <Property name="VariableType" type="TMwVariableScope">vtProject</Property>
    <Property name="BasicType" type="TBasicType">btInteger</Property>
    <Property MultiValue="1" name="DefaultValue" type="string"><![CDATA[1 &lt; 2]]></Property>
  </Object></Object>
  <Object Class="TMwActionListCollection">
    <Object Class="TMwActionList" XMLID="{L1}"><Property MultiValue="0" name="Name" type="string">Main</Property>
      <Property MultiValue="0" name="UniqueID" type="string">{MAIN}</Property>
      <Object Class="TMwAction"><Object Class="TTestAction" XMLID="{A}"><Property name="Number" type="Int64">5</Property></Object></Object></Object>
    <Object Class="TMwActionList" XMLID="{L2}"><Property MultiValue="0" name="Name" type="string">OnFailure</Property>
      <Property MultiValue="0" name="TargetID" type="string">{FAIL}</Property>
      <Object Class="TMwAction">)" +
         onFailure + R"(</Object></Object>
    <Object Class="TMwActionList" XMLID="{L3}"><Property MultiValue="0" name="Name" type="string">default</Property></Object>
  </Object></Object></BXXML>)";
}

TEST_F(TProjectFiles, AnActionOfAMissingPackageIsNoPropertyInXml) {
  WriteAll(
      Dir / "a.cvx5",
      "<corvane><project><oldproperty>1</oldproperty><target><name>Default</name><rootaction><tgoneaction><source>a</source></tgoneaction>"
      "</rootaction></target></project></corvane>");
  TReadingProblems problems;
  Load(Dir / "a.cvx5");
  EXPECT_THAT(problems.MissingTypes, ::testing::ElementsAre("tgoneaction"));
}

TEST_F(TProjectFiles, XmlMayBeWrittenByHand) {
  WriteAll(
      Dir / "a.cvx5",
      "<corvane>\n<!-- nightly -->\n<project>\n<name>Hand</name><!-- what it needs -->\n<variable>\n</variable>\n</project>\n</corvane>");
  EXPECT_EQ(Load(Dir / "a.cvx5")->GetName(), "Hand");
}

TEST_F(TProjectFiles, WhatAFileHasTwiceIsTold) {
  WriteAll(Dir / "a.cvp5",
           "project\nbegin\nvariable\nbegin\nname = A\nend\nvariable\nbegin\nname = a\nend\n"
           "target\nbegin\nname = Default\nend\ntarget\nbegin\nname = B\nend\ntarget\nbegin\nname = b\nend\nend\n");
  TReadingProblems problems;
  Load(Dir / "a.cvp5");
  EXPECT_EQ(problems.ToText("a"),
            "a:8: There are two variables called a: the last one counts\n"
            "a:20: There are two action lists called b: the first one counts");
}

TEST_F(TProjectFiles, NothingIsLostWithoutAWordBecauseItStandsTwice) {
  const std::string action = "action.test\nbegin\nnumber = 1\nend\n", root = "rootaction\nbegin\nend\n";
  const auto list = [](const std::string& content) { return "target\nbegin\n" + content + "end\n"; };
  const std::pair<std::string, const char*> cases[] = {
      {"name = a\nname = a\n", "warning a:4: name stands twice in this block"},
      {"name = a\nname = \"a\"\n", "warning a:4: name stands twice in this block"},
      {list("rootaction\nbegin\naction.test\nbegin\nenabled = true\nenabled = True\nend\nend\n"),
       "warning a:10: enabled stands twice in this block"},
      {"name = a\nname = b\n", "error a:4: name stands twice in this block, and only one would count"},
      {list(root + root), "warning a:9: This rootaction stands here twice"},
      {list("rootaction\nbegin\n" + action + "end\n" + root),
       "error a:13: This rootaction takes the place of the one before it, which would not count: put all into one"},
      {list(root + "rootaction\nbegin\n" + action + "end\n"), "warning a:9: This rootaction stands here twice"},
      {list(action), "error a:6: An action list holds its actions in a block rootaction; this one would not run"},
      {list("action.test\nbegin\n" + action + "end\n"),
       "error a:6: An action list holds its actions in a block rootaction; this one would not run"},
      {list("rootaction\nbegin\naction.test\nbegin\nnumber = 1\nnumber = 2\nenabled = false\nend\nend\n"),
       "warning a:10: number stands twice in this block, and only one would count"},
      {list("name = A\n") + list("name = B\n"), ""},
      {list("name = Default\n" + root) + list("name = Default\n" + root), ""},
  };
  for (const auto& [content, problem] : cases) {
    WriteAll(Dir / "a.cvp5", "project\nbegin\n" + content + "end\n");
    TReadingProblems problems;
    Load(Dir / "a.cvp5");
    EXPECT_EQ((problems.Items.empty() ? "" : problems.HasErrors() ? "error " : "warning ") + problems.ToText("a"), problem) << content;
  }
  WriteAll(Dir / "a.cvx5", "<corvane><project><name>a</name><name>b</name></project></corvane>");
  TReadingProblems problems;
  Load(Dir / "a.cvx5");
  EXPECT_TRUE(problems.HasErrors());
}

TEST_F(TProjectFiles, OlderProjectsAreBroughtUpToDate) {
  WriteAll(Dir / "a.cvp2", Legacy(R"(<Property name="GlobalVBScript" type="string"><![CDATA[x = 1]]></Property>)", {}));
  PProject project = Load(Dir / "a.cvp2");
  EXPECT_EQ(project->GetName(), "Old");
  EXPECT_EQ(ListNames(project), "Default_ Default ");
  PTarget start = project->GetActionLists()->GetStartActionList();
  auto action = std::dynamic_pointer_cast<TTestAction>(start->FindActionByID("{A}"));
  ASSERT_TRUE(action);
  EXPECT_EQ(action->Number, 5);
  EXPECT_EQ(start->GetTargetID(), "{MAIN}");
  EXPECT_EQ(project->GetProjectGlobalScript("VBScript")->GetScript(), "x = 1");
  PVariable variable = project->GetVariables()->GetVariable("V");
  ASSERT_TRUE(variable);
  EXPECT_EQ(variable->GetVariableType(), TVariableType::btInteger);
  EXPECT_EQ(variable->GetDefaultValue(), "1 < 2");
}

TEST_F(TProjectFiles, TheListForFailuresIsCalledFromACatch) {
  WriteAll(Dir / "a.cvz4", ZipFile("project.mwp7", Legacy({}, R"(<Object Class="TTestAction" XMLID="{F}"/>)")));
  PProject project = Load(Dir / "a.cvz4");
  EXPECT_EQ(ListNames(project), "Default Default_ Main OnFailure ");
  std::string tree;
  std::function<void(const PAction&)> walk = [&](const PAction& action) {
    auto call = std::dynamic_pointer_cast<TRunActionListAction>(action);
    tree += std::string(action->ClassName()) + (call ? call->ActionListID : "") + (action->GetEnabled() ? "" : "-") + "(";
    for (const PAction& child : action->ChildActions()) walk(child);
    tree += ")";
  };
  for (const PAction& action : project->GetActionLists()->GetStartActionList()->GetRootAction()->ChildActions()) walk(action);
  EXPECT_EQ(
      tree,
      "TMwTryAction(TRunActionListAction{MAIN}())TMwExceptAction(TRunActionListAction{FAIL}()TMwStopBuildAction())TMwEndBlockAction()");
}

TEST_F(TProjectFiles, WhatIsNoProjectIsRefused) {
  for (auto [name, content] : {std::pair("a.cvp5", "<xml/>"), std::pair("a.cvx5", "<other/>"), std::pair("a.cvx5", "<corvane/>"),
                               std::pair("a.cvx5", "<corvane"), std::pair("a.cvp3", "<BXXML/>"), std::pair("a.cvz5", "no archive")}) {
    WriteAll(Dir / name, content);
    EXPECT_THROW(Load(Dir / name), Exception) << name;
  }
  EXPECT_THROW(Load(Dir / "missing.cvp5"), Exception);
  auto nested = [](const std::string& open, const std::string& close) {
    std::string text;
    for (int i = 0; i < 100'000; ++i) text += open;
    for (int i = 0; i < 100'000; ++i) text += close;
    return text;
  };
  WriteAll(Dir / "deep.cvx5", "<corvane><project>" + nested("<target>", "</target>") + "</project></corvane>");
  WriteAll(Dir / "deep.cvp4",
           "<BXXML><Object Class='TMwProject'>" + nested("<Object Class='TTargetParamValueList'>", "</Object>") + "</Object></BXXML>");
  for (const char* name : {"deep.cvx5", "deep.cvp4"})
    EXPECT_THAT([&] { Load(Dir / name); }, ::testing::ThrowsMessage<Exception>(::testing::HasSubstr("nested too deeply"))) << name;
  for (const char* name : {"a.cvx5", "a.cvp4"}) {
    WriteAll(Dir / name, "<a>\n<b></a>");
    EXPECT_THAT([&] { Load(Dir / name); }, ::testing::ThrowsMessage<Exception>(::testing::EndsWith("\r\nLine : 2\r\nChar : 8"))) << name;
  }
}

}  // namespace
}  // namespace Brantex
