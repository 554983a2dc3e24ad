#include "Core/Utils/Path.h"
#include "PlugIns/DotNetTools/Compilers/TestCompilers.h"

namespace Brantex {
namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

TEST_F(TCompilersTest, Switches) {
  const std::pair<const char*, const char*> cases[] = {
      {"tmwcsharpcompileraction files=a.cs", "/checked-|/warn:4|/target:library|/debug:full|a.cs|"},
      {"tmwcsharpcompileraction files=\"a.cs;my b.cs\" filealign=fa4096 checked=true compileunsafe=true warninglevel=WarnLevel2 "
       "liblocations=\"l 1\" icon=i.ico "
       "target=Exe optimize=true references=\"A.dll;B.dll,c d.dll\" debug=DebugOff supresswarnings=1,2 warnaserror=true defines=X;Y "
       "resources=\"r.png=R.Name,s t.png\" baseaddress=5 mainclass=M outputfile=\"out\\\\a b.exe\" recursedir=src\\\\ "
       "recursefiles=\\\\*.cs nologo=true "
       "outputinutf8=true docfile=d.xml",
       "/filealign:4096|/doc:d.xml|/checked+|/unsafe|/warn:2|\"/lib:l "
       "1\"|/win32icon:i.ico|/target:exe|/optimize|/reference:A.dll|/reference:B.dll|"
       "/reference:\"c d.dll\"|/nologo|/nowarn:1,2|/warnaserror+|/define:X;Y|/resource:r.png,R.Name|/resource:\"s "
       "t.png\"|/main:M|/out:\"out/a b.exe\"|"
       "/recurse:src/*.cs|/utf8output|a.cs|\"my b.cs\"|"},
      {"tmwcsharpcompileraction recursefiles=*.cs incremental=true docfile=d.xml",
       "/checked-|/incremental+|/warn:4|/target:library|/debug:full|/recurse:*.cs|"},
      {"tmwcsharpcompileraction files=a.cs nostdlib=true docfile=%OUT%d.xml outputfile=%OUT%a.dll modules=%OUT%m",
       "/doc:o/d.xml|/checked-|/nostdlib|/warn:4|/target:library|/addmodule:o/m|/debug:full|/out:o/a.dll|a.cs|"},
      {"tmwcsharpcompileraction", "! No Files to Compile!\nfailed"},
      {"tmwcsharpcompileraction files=a.cs mainclass=\"M\\n/unsafe\"", "! Main Class holds a line break\nfailed"},
      {"tmwcsharpcompileraction files=\"a.cs\\n/unsafe\"", "! Files holds a line break\nfailed"},
  };
  for (const auto& [action, options] : cases) EXPECT_EQ(Options(std::string(action) + " projectdir=p description=d"), options) << action;
}

TEST_F(TCompilersTest, TheOptionsNeverGoThroughALink) {
  WriteAll("precious", "x");
  std::filesystem::create_symlink(Folder / "precious", "p/mwresp.rsp");
  EXPECT_THAT(Log("tmwcsharpcompileraction files=a.cs projectdir=p"), EndsWith("Project Compiled OK.\nok"));
  EXPECT_EQ(ReadAll("precious"), "x");
  EXPECT_EQ(Short(ReadAll("net/v4.0.30319/arguments")), "@~/p/mwresp.rsp|");
  EXPECT_EQ(Short(ReadAll("net/v4.0.30319/folder")), "~/p\n");
  Log("tmwcsharpcompileraction files=a.cs projectdir=p keepresponsefile=false");
  EXPECT_FALSE(std::filesystem::exists("p/mwresp.rsp"));
  Log("tmwcsharpcompileraction files=a.cs projectdir=p noconfig=true");
  EXPECT_EQ(Short(ReadAll("net/v4.0.30319/arguments")), "/noconfig|@~/p/mwresp.rsp|");
}

TEST_F(TCompilersTest, ErrorsAndWarningsAreCountedInBothStreams) {
  MakeTool("net/v4.0.30319/csc.exe",
           "echo 'a.cs(1,2): warning CS1: w'; echo 'a.cs(1,2): error CS2: e' >&2; echo 'a.cs(3,4): warning CS1: w' >&2; exit 1");
  const std::string action = "tmwcsharpcompileraction files=a.cs projectdir=p";
  EXPECT_THAT(Log(action),
              AllOf(HasSubstr("\n? a.cs(1,2): warning CS1: w\n"), HasSubstr("\n! a.cs(1,2): error CS2: e\n"), EndsWith("failed")));
  EXPECT_EQ(Metrics(action), "Warnings=2\nErrors=1\n");
  MakeTool("net/v4.0.30319/csc.exe", "echo 'Out of memory' >&2; exit $(cat code)");
  for (const auto& [code, line] : {std::pair("1", "\n! Out of memory\n"), {"0", "\nOut of memory\n"}}) {
    WriteAll("p/code", code);
    EXPECT_THAT(Log(action), HasSubstr(line)) << "a compiler that breaks down";
  }
}

// ---- Projects --------------------------------------------------------------------------------------------------------------------------

constexpr const char* kProject = R"(<VisualStudioProject><CSHARP ProjectType="Local" SchemaVersion="2.0"><Build>
  <Settings AssemblyName="App" OutputType="WinExe" RootNamespace="Shop" StartupObject="">
    <Config Name="debug" DefineConstants="A &lt; 1 & 100%" OutputPath="bin\Debug\" WarningLevel="3" DebugSymbols="true"/>
    <Config Name="Release" OutputPath="bin\Release\" Optimize="true"/></Settings>
  <References><Reference Name="System" AssemblyName="System" HintPath="..\none\System.dll"/><Reference Name="Lib" Project="{1}"/></References></Build>
  <Files><Include>
    <File RelPath="Main.cs" BuildAction="Compile"/><File RelPath="sub\Other.cs" BuildAction="Compile"/><File RelPath="readme.txt" BuildAction="None"/>
    <File RelPath="sub\Texts.resx" BuildAction="EmbeddedResource"/><File RelPath="Main.resx" DependentUpon="Main.cs" BuildAction="EmbeddedResource"/>
    <File RelPath="pics\logo.png" BuildAction="EmbeddedResource"/></Include></Files></CSHARP></VisualStudioProject>)";

struct TProjectCompilersTest : TCompilersTest {
  TProjectCompilersTest() {
    WriteAll("p/a.csproj", kProject);
    for (const char* file : {"p/sub/Texts.resx", "p/Main.resx", "p/pics/logo.png", "p/bin/Debug/Lib.dll"}) WriteAll(file, "");
    WriteAll("p/Main.cs", "// namespace\nusing X;\nnamespace Shop.Forms\n{\n  public class Main : Form {\n");
    WriteAll("p/App.config", "c");
  }
};

TEST_F(TProjectCompilersTest, AProjectGivesAllOptions) {
  EXPECT_EQ(Options("tmwcsprojcompileraction projectfile=p/a.csproj configname=Debug copyconfigfiles=true"),
            "/checked-|/warn:3|/target:winexe|/reference:System.dll|/reference:~/p/bin/Debug/Lib.dll|/debug:full|/define:\"A < 1 & 100%\"|"
            "/resource:~/p/obj/Debug/Shop.sub.Texts.resources|/resource:~/p/obj/Debug/Shop.Forms.Main.resources|/resource:~/p/pics/"
            "logo.png,Shop.pics.logo.png|"
            "/out:~/p/bin/Debug/App.exe|~/p/Main.cs|~/p/sub/Other.cs|");
  EXPECT_EQ(ReadAll("p/bin/Debug/App.exe.config"), "c");
  EXPECT_TRUE(std::filesystem::exists("p/obj/Debug/Shop.Forms.Main.resources"));
}

TEST_F(TProjectCompilersTest, NamesInAProjectMayHaveTheSignsOfLists) {
  for (const char* name : {"p/a,b;c=d.cs", "p/e,f=g.png"}) WriteAll(name, "");
  WriteAll("p/a.csproj", Text::Replace(Text::Replace(kProject, "sub\\Other.cs", "a,b;c=d.cs"), "pics\\logo.png", "e,f=g.png"));
  EXPECT_THAT(Options("tmwcsprojcompileraction projectfile=p/a.csproj configname=Debug"),
              AllOf(HasSubstr("|/resource:\"~/p/e,f=g.png\",\"Shop.e,f=g.png\"|"), EndsWith("|\"~/p/a,b;c=d.cs\"|")));
}

// The file's name, which says what kind of project it is, and the folder of its libraries may come from variables.
TEST_F(TProjectCompilersTest, AProjectForDevicesUsesTheirLibraries) {
  WriteAll("p/a.csdproj", R"(<VisualStudioProject><ECSHARP SchemaVersion="2.0"><Build>
    <Settings AssemblyName="D" OutputType="Library"><Config Name="Debug" DocumentationFile="bin\D.xml" OutputPath="bin\"/></Settings>
    <References><Reference AssemblyName="System.Data"/></References></Build>
    <Files><Include><File RelPath="D.cs" BuildAction="Compile"/></Include></Files></ECSHARP></VisualStudioProject>)");
  EXPECT_EQ(Options("tmwcsprojcompileraction projectfile=%DEVICE% configname=Debug sdkpath=%OUT%"),
            "/doc:bin/D.xml|/checked-|/nostdlib|/warn:0|/target:library|/reference:o/System.Data.dll|/out:~/p/bin/D.dll|~/p/D.cs|");
  EXPECT_EQ(Short(ReadAll("net/v4.0.30319/arguments")), "/noconfig|/nostdlib|@~/p/mwresp.rsp|");
}

TEST_F(TProjectCompilersTest, WhatIsWrongWithAProjectIsSaid) {
  const auto replaced = [](const char* from, const char* to) { return Text::Replace(kProject, from, to); };
  const std::tuple<std::string, const char*, const char*> cases[] = {
      {kProject, "Other", "! Configuration : Other - not found in project file\nfailed"},
      {kProject, "Release", "! Unable to resolve project reference: Lib\nfailed"},
      {kProject, "", "! ConfigName is empty\nfailed"},
      {replaced("SchemaVersion", "X"), "Debug", "! Invalid Visual Studio Project Version\nfailed"},
      {"<Project xmlns=\"http://schemas.microsoft.com/developer/msbuild/2003\"/>", "Debug",
       "! a.csproj is a Visual Studio 2005 project file (MSBuild.) It needs to be compiled with the MSBuild action.\nfailed"},
      {replaced("pics\\logo.png", "gone.png"), "Debug", "! Error - File : ~/p/gone.png - does not exist!\nfailed"},
      {replaced("</CSHARP>", ""), "Debug", "Line   : 9\nfailed"},
  };
  for (const auto& [text, config, end] : cases) {
    WriteAll("p/a.csproj", text);
    EXPECT_THAT(Log(std::string("tmwcsprojcompileraction projectfile=p/a.csproj configname=") + config), EndsWith(end));
  }
  MakeTool("sdk/resgen.exe", "exit 3");
  WriteAll("p/a.csproj", kProject);
  EXPECT_THAT(Log("tmwcsprojcompileraction projectfile=p/a.csproj configname=Debug"),
              EndsWith("! ResGen returned : 3\n! Error compiling resource : ~/p/sub/Texts.resx\nfailed"));
}

TEST_F(TProjectCompilersTest, LicensesAreCompiledByTheSDK) {
  WriteAll("p/a.csproj", Text::Replace(kProject, "pics\\logo.png", "l.licx"));
  WriteAll("p/l.licx", "Grids.Grid, Grids\nGrids.Row, Grids\n");
  WriteAll("p/bin/Debug/lc.exe", "mine");
  MakeTool("sdk/lc.exe");
  const std::string action = "tmwcsprojcompileraction projectfile=p/a.csproj configname=Debug";
  EXPECT_THAT(Options(action), HasSubstr("|/resource:~/p/obj/Debug/App.exe.licenses|"));
  EXPECT_EQ(Short(ReadAll("sdk/arguments")), "/target:App.exe|/complist:~/p/l.licx|/i:Grids.dll|/outdir:~/p/obj/Debug|");
  EXPECT_EQ(Short(ReadAll("sdk/folder")), "~/p/bin/Debug\n");
  EXPECT_EQ(ReadAll("p/bin/Debug/lc.exe"), "mine");
  MakeTool("sdk/lc.exe", "echo 'Exception: no such type'");
  EXPECT_THAT(Log(action), EndsWith("Exception: no such type\n! Error compiling licenses file : ~/p/l.licx\nfailed"));
}

TEST_F(TProjectCompilersTest, AScriptFindsOtherProjects) {
  WriteAll("lib/Lib.dll", "");
  EXPECT_THAT(Options("tmwcsprojcompileraction projectfile=p/a.csproj configname=Release\n"
                      " action.script name=OnResolveProjectReference script=\"ResolvedAssemblyFilePath = '../lib/' + AssemblyName;\""),
              HasSubstr("|/reference:~/lib/Lib.dll|"));
}

// With the real compiler, where it is installed.
TEST_F(TCompilersTest, MonoCompilesWhatItIsGiven) {
  std::string program;
  if (!TPathUtils::SearchPath({}, "mcs", program)) GTEST_SKIP() << "needs mono-mcs";
  std::filesystem::remove("net/v4.0.30319/csc.exe");
  std::filesystem::create_symlink(program, "net/v4.0.30319/csc.exe");
  WriteAll("p/my src/a.cs", "class A { static void Main() { int unused = 1; } }");
  const std::string action =
      "tmwcsharpcompileraction projectdir=p recursedir=\"my src\" recursefiles=*.cs target=Exe outputfile=\"a b.exe\" "
      "references=System.dll";
  EXPECT_EQ(Metrics(action), "Warnings=1\nErrors=0\n");
  EXPECT_TRUE(std::filesystem::exists("p/a b.exe"));
  WriteAll("p/my src/a.cs", "class A { static void Main() { x; } }");
  EXPECT_THAT(Log(action), AllOf(HasSubstr("! "), HasSubstr("): error CS"), EndsWith("failed")));
}

}  // namespace
}  // namespace Brantex
