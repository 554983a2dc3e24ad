#include "PlugIns/DotNetTools/AssemblyInfo/AssemblyInfo.h"

#include "Core/ProjectObjects/PropertySets/Registry.h"
#include "Core/Utils/FileInfo.h"
#include "PlugIns/DotNetTools/TestDotNetTools.h"

namespace Brantex {
namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;

struct TEntry {
  const char *Name, *Value;
  bool IsQuoted = true;
};

// The text with the attributes set.
std::string Update(const char* file, std::string text, std::initializer_list<TEntry> entries, bool updateOnly = true) {
  auto updater = New<TBrantexAssemblyInfo>();
  for (const TEntry& entry : entries) updater->AddEntry(entry.Name, entry.Value, entry.IsQuoted);
  updater->ProcessText(text, file, updateOnly);
  return text;
}

TEST(AssemblyInfo, SetsTheAttributesOfALine) {
  struct {
    const char *file, *line, *result;
  } cases[] = {
      {"a.cs", "  [assembly:AssemblyVersion ( \"1.0\" )] // x", "[assembly:AssemblyVersion(\"2.0\")]"},
      {"a.cs", "[assembly: AssemblyVersion ( \"2.0\" )] // x", "[assembly: AssemblyVersion ( \"2.0\" )] // x"},
      {"a.cs", "[assembly: AssemblyVersion(@\"1.0\")]", "[assembly: AssemblyVersion(@\"2.0\")]"},
      {"a.cs", "[assembly: AssemblyVersion(Build.Number)]", "[assembly: AssemblyVersion(\"2.0\")]"},
      // The same attribute by any of its names, which stays.
      {"a.cs", "[assembly: System.Reflection.AssemblyVersionAttribute(\"1.0\")]",
       "[assembly: System.Reflection.AssemblyVersionAttribute(\"2.0\")]"},
      {"a.cs", "[assembly: global::System.Reflection.AssemblyVersion(\"1.0\")]",
       "[assembly: global::System.Reflection.AssemblyVersion(\"2.0\")]"},
      // What else stands in the line stays too.
      {"a.cs", "[assembly: AssemblyVersion(\"1.0\")] [assembly: AssemblyTitle(\"t (1)\")]",
       "[assembly: AssemblyVersion(\"2.0\")] [assembly: AssemblyTitle(\"t (1)\")]"},
      {"a.cs", "[assembly: AssemblyTitle(\"t\"), AssemblyVersion(\"1.0\")] class A {} // x",
       "[assembly: AssemblyTitle(\"t\"), AssemblyVersion(\"2.0\")] class A {} // x"},
      {"a.cs", "/* a */ [assembly: AssemblyVersion(\"1.0\")] /* b", "/* a */ [assembly: AssemblyVersion(\"2.0\")] /* b"},
      // Comments and texts.
      {"a.cs", "//[assembly: AssemblyVersion(\"1.0\")]", "//[assembly: AssemblyVersion(\"1.0\")]"},
      {"a.cs", "/*\n[assembly: AssemblyVersion(\"1.0\")]\n*/", "/*\n[assembly: AssemblyVersion(\"1.0\")]\n*/"},
      {"a.cs", "[assembly: A(\"http://x /*\")]\n[assembly: AssemblyVersion(\"1.0\")]",
       "[assembly: A(\"http://x /*\")]\n[assembly: AssemblyVersion(\"2.0\")]"},
      {"a.cs", "[assembly: A('\"')]\r\n[assembly: AssemblyVersion(\"1.0\")]\r\n",
       "[assembly: A('\"')]\r\n[assembly: AssemblyVersion(\"2.0\")]\r\n"},
      {"a.cpp", "[assembly:AssemblyVersionAttribute(L\"1.0.*\")];", "[assembly:AssemblyVersionAttribute(L\"2.0\")];"},
      {"a.vb", "<Assembly: AssemblyCompany(\"Bob's Tools\"), Assembly: AssemblyVersion(\"1.0\")> ' x",
       "<Assembly: AssemblyCompany(\"Bob's Tools\"), Assembly: AssemblyVersion(\"2.0\")>"},
      {"a.jsl", "/** @assembly AssemblyVersion(\"1.0\") */", "/** @assembly AssemblyVersion(\"2.0\") */"},
      {"a.fs", "[<assembly: AssemblyVersion(\"1.0\")>]", "[<assembly: AssemblyVersion(\"2.0\")>]"},
      {"a.pas", "{ [assembly: AssemblyVersion('1.0')] }\n[assembly: AssemblyVersion('1.0')]",
       "{ [assembly: AssemblyVersion('1.0')] }\n[assembly: AssemblyVersion('2.0')]"},
  };
  for (const auto& [file, line, result] : cases) {
    EXPECT_EQ(Update(file, line, {{"AssemblyVersion", "2.0"}}), result);
    const bool hasQuotes = std::string_view(line).find("Build.Number") == std::string_view::npos;
    if (hasQuotes) {  // which show that the new value wants some
      EXPECT_EQ(Update(file, line, {{"AssemblyVersion", "2.0", false}}), result);
    }
  }
}

TEST(AssemblyInfo, NoValueLeavesItsQuotes) {
  struct {
    const char *file, *old, *value, *result;
  } cases[] = {
      {"a.cs", "\"\"", "a\")] class Evil {} //", "\"a\\\")] class Evil {} //\""},
      {"a.cs", "\"\"", "say \\\"hi\\\"", "\"say \\\"hi\\\"\""},
      {"a.cs", "\"\"", "C:\\\\dir\\", "\"C:\\\\dir\\\\\""},
      {"a.cs", "\"\"", "C:\\data", "\"C:\\\\data\""},
      {"a.cs", "@\"\"", "a\"b", "@\"a\"\"b\""},
      {"a.vb", "\"\"", "a\"b\"\"c", "\"a\"\"b\"\"c\""},
      {"a.pas", "''", "Bob's", "'Bob''s'"},
      {"a.cs", "\"x\"", "", "\"\""},
  };
  for (const auto& [file, old, value, result] : cases) {
    const bool isVB = std::string_view(file) == "a.vb";
    const std::string begin = std::string(isVB ? "<" : "[") + "assembly: AssemblyTitle(", end = isVB ? ")>" : ")]";
    EXPECT_EQ(Update(file, begin + old + end, {{"AssemblyTitle", value}}), begin + result + end) << value;
  }
  EXPECT_THROW(Update("a.cs", "", {{"AssemblyTitle", "a\nb", false}}), Exception);
}

TEST(AssemblyInfo, ValuesWithoutQuotesAreTextsOrSource) {
  struct {
    const char *name, *old, *value, *result;
  } cases[] = {
      {"AssemblyCompany", "\"x\"", "Acme, Inc.", "\"Acme, Inc.\""},
      {"AssemblyTitle", "Build.Title", "", "\"\""},
      {"AssemblyTitle", "\"x\"", "\"Shop \" + \"Web\"", "\"Shop \" + \"Web\""},
      {"AssemblyTitle", "\"x\"", "say \"hi\"", "\"say \\\"hi\\\"\""},
      {"AssemblyTitle", "\"x\"", "@\"C:\\x\"", "@\"C:\\x\""},
      {"AssemblyTitle", "@\"C:\\old\"", "\"D:\\new\"", "@\"D:\\new\""},
      {"AssemblyTitle", "@\"x\"", "\"say \\\"hi\\\"\"", "\"say \\\"hi\\\"\""},
      {"AssemblyVersion", "\"1\"", "1.2", "\"1.2\""},
      {"AssemblyVersion", "\"1\"", "V.Number", "V.Number"},
      {"AssemblyMetadata", "\"Commit\", \"abc\"", "\"Commit\", \"def\"", "\"Commit\", \"def\""},
      {"AssemblyMetadata", "\"Other\", \"abc\"", "\"Commit\", \"def\"", "\"Other\", \"abc\""},
      {"CLSCompliant", "false", "true", "true"},
      {"CLSCompliant", "false", "", ""},
  };
  for (const auto& [name, old, value, result] : cases) {
    const std::string begin = std::string("[assembly: ") + name + "(";
    EXPECT_EQ(Update("a.cs", begin + old + ")]", {{name, value, false}}), begin + result + ")]");
  }
  for (const char* value : {"true)] class Evil {", "true // x", "\"a", "f(1"}) {
    EXPECT_THROW(Update("a.cs", "[assembly: CLSCompliant(true)]", {{"CLSCompliant", value, false}}), Exception) << value;
  }
}

// "^" stands where new attributes go.
TEST(AssemblyInfo, KnowsWhatIsCode) {
  struct {
    const char *file, *text, *result;
  } cases[] = {
      {"a.cs", "[assembly:\n  AssemblyVersion(\n  \"1.0\")]\n", "[assembly:\n  AssemblyVersion(\"2.0\")]\n"},
      {"a.cs", "#region a /* b\n[assembly: AssemblyVersion(\"1.0\")]\n", "#region a /* b\n[assembly: AssemblyVersion(\"2.0\")]\n"},
      {"a.cs", "#if A\n[assembly: AssemblyVersion(\"1\")]\n#else\n[assembly: AssemblyVersion(\"3\")]\n#endif\n",
       "#if A\n[assembly: AssemblyVersion(\"2.0\")]\n#else\n[assembly: AssemblyVersion(\"2.0\")]\n#endif\n"},
      {"a.cs", "#if false\n[assembly: AssemblyVersion(\"1\")]\n#if B\n#endif\n#endif\n[assembly: AssemblyVersion(\"1\")]\n",
       "#if false\n[assembly: AssemblyVersion(\"1\")]\n#if B\n#endif\n#endif\n[assembly: AssemblyVersion(\"2.0\")]\n"},
      {"a.cs", "class A { string s = \"\"\"\n[assembly: AssemblyVersion(\"1.0\")]\n\"\"\"; }",
       "^class A { string s = \"\"\"\n[assembly: AssemblyVersion(\"1.0\")]\n\"\"\"; }"},
      {"a.cs", "using M =\n  A.B;\nclass C {}\n", "using M =\n  A.B;\n^class C {}\n"},
      {"a.cs", "#if A\nusing X;\n#endif\nclass C {}\n", "#if A\nusing X;\n#endif\n^class C {}\n"},
      {"a.cs", "#if A\nusing X;\nclass C {}\n#endif\n", "#if A\nusing X;\n^class C {}\n#endif\n"},
      {"a.cs", "/* a\n*/\n\n/* b\n*/ class C {}\n", "/* a\n*/\n\n^/* b\n*/ class C {}\n"},
      {"a.cs", "using X; class C {}\n", "using X;\n^ class C {}\n"},
      {"a.vb", "REM <assembly: AssemblyVersion(\"1\")>\nImports A, _\n  B\nClass C\nEnd Class\n",
       "REM <assembly: AssemblyVersion(\"1\")>\nImports A, _\n  B\n^Class C\nEnd Class\n"},
      {"a.vb", "\u2019 <assembly: AssemblyVersion(\"1\")>\nClass C\nEnd Class\n",
       "^\u2019 <assembly: AssemblyVersion(\"1\")>\nClass C\nEnd Class\n"},
      {"a.fs", "module M\nlet s = \"\n[<assembly: AssemblyVersion(\"\"1\"\")>]\"\n",
       "module M\n^let s = \"\n[<assembly: AssemblyVersion(\"\"1\"\")>]\"\n"},
      {"a.dpr", "program a;\nuses\n  b, // ;\n  c;\nbegin\nend.\n", "program a;\nuses\n  b, // ;\n  c;\n^begin\nend.\n"},
  };
  for (const auto& [file, text, result] : cases) {
    std::string updated = Update(file, text, {{"AssemblyVersion", "2.0"}}, false);
    updated = RegEx::Replace(
        updated, R"((#region|//|\{\$REGION) ["']?(Program/)?Assembly Info[^^]*?(#end ?region|// End[^\n]*|ENDREGION\})\n\n)", "^");
    EXPECT_EQ(updated, result);
  }
  for (const char* text : {"[assembly: AssemblyVersion(\n#if A\n\"1\"\n#endif\n)]", "class A {} /* b", "class A { string s = \"; }"}) {
    EXPECT_THROW(Update("a.cs", text, {{"AssemblyVersion", "2.0"}}, false), Exception) << text;
  }
}

TEST(AssemblyInfo, AddsWhatTheFileLacks) {
  struct {
    const char *file, *text, *result;
  } cases[] = {
      {"a.cs", "using X;\n",
       "using X;\n\n#region Assembly Information Added By Stonemill\n[assembly: A(\"1\")]\n[assembly: B(true)]\n#endregion\n"},
      {"a.vb", "Imports X",
       "Imports X\r\n#region \"Assembly Information Added By Stonemill\"\r\n<assembly: A(\"1\")>\r\n<assembly: B(true)>\r\n#end region\r\n"},
      // Compilers want them before what is declared.
      {"a.cs", "using X; // y\n[assembly: C(1,\n  2)]\n  /// D\n#if Z\nclass D {}\n#endif\n",
       "using X; // y\n[assembly: C(1,\n  2)]\n#region Assembly Information Added By Stonemill\n[assembly: A(\"1\")]\n[assembly: "
       "B(true)]\n#endregion\n\n  /// D\n#if Z\nclass D {}\n#endif\n"},
      {"a.fs", "module M\n[<assembly: C(1)>]\ndo ()\n",
       "module M\n[<assembly: C(1)>]\n// Assembly Information Added By Stonemill\n[<assembly: A(\"1\")>]\n[<assembly: B(true)>]\n// End "
       "Assembly Information Added By Stonemill\n\ndo ()\n"},
      {"a.pas", "unit a;\n// implementation\nimplementation\nend.",
       "unit a;\n// implementation\n{$REGION 'Program/Assembly Information Added By Stonemill'}\n[assembly: A('1')]\n[assembly: "
       "B(true)]\n{$ENDREGION}\n\n"
       "implementation\nend."},
      {"a.dpk", "package a;\nend.",
       "package a;\n{$REGION 'Program/Assembly Information Added By Stonemill'}\n[assembly: A('1')]\n[assembly: B(true)]\n"
       "{$ENDREGION}\n\nend."},
      {"a.x", "[assembly: C(1)]", "[assembly: C(1)]\r\n\r\n[assembly: A(\"1\")]\r\n[assembly: B(true)]\r\n"},
  };
  for (const auto& [file, text, result] : cases) {
    const std::string updated = Update(file, text, {{"A", "0"}, {"B", "true", false}, {"System.AAttribute", "1"}}, false);
    EXPECT_EQ(Text::Replace(updated, "System.AAttribute", "A"), result);
  }
}

TEST(AssemblyInfo, NewAttributesNeedNoOtherLine) {
  for (const auto& [text, name] : {std::pair("using System.Reflection;\n", "[assembly: AssemblyTitle("),
                                   {"using R = System.Reflection;\n", "[assembly: System.Reflection.AssemblyTitle("},
                                   {"namespace N { using System.Reflection; }\n", "[assembly: System.Reflection.AssemblyTitle("}})
    EXPECT_THAT(Update("a.cs", text, {{"AssemblyTitle", "t"}}, false), HasSubstr(name)) << text;
}

// ---- The actions -----------------------------------------------------------------------------------------------------------------------

struct TAssemblyInfoActionsTest : TDotNetToolsTest {
  const std::string Versions = "action.propertyset.define propertysetname=V\n propertyset.dotnet.numbers majorversion=3 minorversion=4\n";
};

TEST_F(TAssemblyInfoActionsTest, EachFileGetsAllAttributes) {
  WriteAll("src/AInfo.cs", "[assembly: AssemblyTitle(\"x\")]\n");
  WriteAll("src/sub/BInfo.cs", "[assembly: AssemblyVersion(\"1\")]\n");
  WriteAll("src/none.cs", "");
  EXPECT_THAT(Run("action.assemblyinfo.update selection=src/*info.cs recurse=true updateonly=true "
                  "attributes=\"AssemblyTitle = %Q%t%Q%\\nAssemblyVersion=%Q%2%Q%\""),
              EndsWith("ok"));
  EXPECT_EQ(Tree("src"),
            "AInfo.cs.bak=[assembly: AssemblyTitle(\"x\")]\n AInfo.cs=[assembly: AssemblyTitle(\"t\")]\n none.cs= sub/ "
            "sub/BInfo.cs.bak=[assembly: AssemblyVersion(\"1\")]\n sub/BInfo.cs=[assembly: AssemblyVersion(\"2\")]\n");
}

TEST_F(TAssemblyInfoActionsTest, WildcardsLeaveWhatIsNoSource) {
  WriteAll("Info.cs.bak", "[assembly: AssemblyTitle(\"x\")]\n");
  WriteAll("Info.csproj", "<Project/>");
  EXPECT_THAT(Run("action.assemblyinfo.update selection=Info.* attributes=AssemblyTitle=t"),
              AllOf(HasSubstr("? File : Info.csproj has no assembly attribute"), EndsWith("ok")));
  EXPECT_EQ(ReadAll("Info.cs.bak"), "[assembly: AssemblyTitle(\"x\")]\n");
  EXPECT_EQ(ReadAll("Info.csproj"), "<Project/>");
  EXPECT_THAT(Run("action.assemblyinfo.update selection=Info.csproj attributes=AssemblyTitle=t"), EndsWith("failed"));
  EXPECT_THAT(Run("action.assemblyinfo.update selection=*.vb attributes=AssemblyTitle=t"), HasSubstr("? No files were found for *.vb"));
}

TEST_F(TAssemblyInfoActionsTest, AFileThatHasAllIsNotWritten) {
  WriteAll("a.cs", "[assembly: AssemblyTitle(\"t\")]\n");
  SetFileTimes("a.cs", ftModified, EncodeDateTime(2024, 3, 1));
  EXPECT_THAT(Run("action.assemblyinfo.update selection=a.cs backupfiles=false attributes=AssemblyTitle=%Q%t%Q%"), EndsWith("ok"));
  EXPECT_EQ(TFileInfo::GetFileDateTime("a.cs").Value, EncodeDateTime(2024, 3, 1).Value);
}

TEST_F(TAssemblyInfoActionsTest, AFailureLeavesTheFile) {
  WriteAll("a.cs", "[assembly: AssemblyTitle(\"x\")]");
  std::filesystem::create_directories("a.cs.bak/in the way");
  EXPECT_THAT(Run("action.assemblyinfo.update selection=a.cs attributes=AssemblyTitle=t"), EndsWith("failed"));
  EXPECT_EQ(ReadAll("a.cs"), "[assembly: AssemblyTitle(\"x\")]");
  EXPECT_THAT(Run("action.assemblyinfo.update selection=none.cs"), EndsWith("! File : none.cs- does not exist!\nfailed"));
  WriteAll("wide.cs", std::string("[\0a\0s\0", 6));
  EXPECT_THAT(Run("action.assemblyinfo.update selection=wide.cs attributes=A=1"), EndsWith("in an unknown encoding.\nfailed"));
  EXPECT_EQ(ReadAll("wide.cs").size(), 6u);
  std::filesystem::permissions("a.cs", std::filesystem::perms(0444));
  EXPECT_THAT(Run("action.assemblyinfo.update selection=a.cs"), EndsWith("! File : a.cs- is read only!\nfailed"));
}

TEST_F(TAssemblyInfoActionsTest, VersionsComeFromAPropertySet) {
  WriteAll("a.cs", "[assembly: AssemblyVersion(\"1.0\")]\n");
  const std::string log = Run(Versions +
                              "action.assemblyinfo.update selection=a.cs propertysetforversion=V updateassemblyversion=true "
                              "updateassemblyfileversion=true fullyqualifypropset=true attributes=AssemblyVersion=9");
  EXPECT_THAT(log, AllOf(HasSubstr("? Warning: AssemblyVersion is specified as an attribute to update"), EndsWith("ok")));
  EXPECT_THAT(ReadAll("a.cs"), AllOf(HasSubstr("[assembly: AssemblyVersion(\"3.4.0.0\")]"),
                                     HasSubstr("System.Reflection.AssemblyFileVersion(\"3.4.0.0\")")));
  EXPECT_THAT(Run("action.assemblyinfo.update selection=a.cs propertysetforversion=V updateassemblyversion=true"),
              EndsWith("! PropertySet not found : V\nfailed"));
}

TEST_F(TAssemblyInfoActionsTest, ScriptsSeeAndChangeWhatIsWritten) {
  WriteAll("a.cs", "[assembly: AssemblyTitle(\"x\")]\n[assembly: AssemblyCompanyAttribute(\"c\")]\n");
  EXPECT_THAT(Run("action.assemblyinfo.update selection=a.cs backupfiles=false attributes=AssemblyTitle=%Q%t%Q%\n"
                  " action.script name=OnProcessFile script=\"AssemblyInfo.AddEntry('AssemblyProduct', FileName, true);\"\n"
                  " action.script name=OnProcessEntry script=\"Action.Echo(EntryName + EntryValue); if (EntryName == 'AssemblyCompany') "
                  "EntryValue = 'd';\""),
              AllOf(HasSubstr("\nAssemblyTitlet\n"), HasSubstr("\nAssemblyCompany\"c\"\n"), EndsWith("ok")));
  EXPECT_THAT(ReadAll("a.cs"), AllOf(HasSubstr("AssemblyTitle(\"t\")"), HasSubstr("AssemblyCompanyAttribute(\"d\")"),
                                     HasSubstr("AssemblyProduct(\"a.cs\")")));
}

TEST_F(TAssemblyInfoActionsTest, APropertySetTakesTheVersions) {
  const std::string load = Versions + "action.propertyset.loadfrom.assemblyinfo propertysetname=V assemblyinfopath=a.cs ";
  struct {
    const char *text, *settings, *end;
  } cases[] = {
      {"[assembly: AssemblyVersion(\"1.2.3.4\")]", "", "Setting RevisionVersion to \"4\"\nok"},
      {"[assembly: AssemblyVersion(\"1.2.*\")]", "",
       "! Failing because AssemblyVersion string is not a complete version number : 1.2\nfailed"},
      {"[assembly: AssemblyVersion(\"1.2.*\")]", "failincompleteversion=false", "Setting RevisionVersion to \"0\"\nok"},
      {"", "", "! No AssemblyVersion attribute was found.\nfailed"},
      {"", "failincompleteversion=false", "! No properties were found to update.\nfailed"},
      {"", "failincompleteversion=false failnoproperties=false", "? Warning : No properties were found to update.\nok"},
  };
  for (const auto& [text, settings, end] : cases) {
    WriteAll("a.cs", text);
    EXPECT_THAT(Run(load + settings), EndsWith(end)) << text << settings;
  }
}

}  // namespace
}  // namespace Brantex
