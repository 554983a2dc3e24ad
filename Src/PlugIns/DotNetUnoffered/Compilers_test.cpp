#include "PlugIns/DotNetTools/Compilers/TestCompilers.h"
#include "PlugIns/DotNetUnoffered/Package.h"

namespace Brantex {
namespace {

struct TOtherCompilersTest : TCompilersTest {
  TOtherCompilersTest() { RegisterUnofferedActions(false); }
};

TEST_F(TOtherCompilersTest, Switches) {
  const std::pair<const char*, const char*> cases[] = {
      {"tmwvbdotnetcompileraction files=a.vb targetcf=true imports=System optionstrict=true optioncompare=OptCompareText rootnamespace=N "
       "win32resources=w.res",
       "/netcf|/imports:System|/optionstrict|/optioncompare:text|/rootnamespace:N|/win32resource:w.res|/target:library|/debug:full|a.vb|"},
      {"tmwjsharpcompileraction files=a.jsl securescoping=true disablelangext=true jcpa=\"a.b=A.B\" liblocations=l",
       "/warn:4|/securescoping|/x|/jcpa:@\"~/p/jcpa.rsp\"|/lib:l|/target:library|/debug:full|a.jsl|"},
      {"tmwvbdotnetcompileraction files=a.vb rootnamespace=%SPACE% keyfile=%OUT%k sdkpath=%OUT%s resources=pics\\\\a.png",
       "/keyfile:o/k|/sdkpath:o/s|/rootnamespace:N.S|/target:library|/debug:full|/resource:pics/a.png,N.S.pics.a.png|a.vb|"},
      {"tmwjsharpcompileraction files=a.jsl liblocations=%OUT%l", "/warn:4|/lib:o/l|/target:library|/debug:full|a.jsl|"},
  };
  for (const auto& [action, options] : cases) EXPECT_EQ(Options(std::string(action) + " projectdir=p description=d"), options) << action;
  EXPECT_EQ(ReadAll("p/jcpa.rsp"),
            "\xEF\xBB\xBF"
            "a.b=A.B\r\n");
}

TEST_F(TOtherCompilersTest, Projects) {
  for (const char* file : {"p/F.resx", "p/Main.resx"}) WriteAll(file, "");
  WriteAll("p/Main.cs", "namespace Shop.Forms {\n public class Main : Form {\n");
  WriteAll("p/a.vbproj", R"(<VisualStudioProject><VisualBasic SchemaVersion="1.0"><Build>
    <Settings AssemblyName="V" OutputType="Library" RootNamespace="R" OptionCompare="Binary" OptionStrict="On">
      <Config Name="Debug" DefineConstants="X=1,DEBUG=False" DefineDebug="true" DefineTrace="true" OutputPath="bin\"/></Settings>
    <Imports><Import Namespace="System"/><Import Namespace="System.Data"/></Imports></Build>
    <Files><Include><File RelPath="F.vb" BuildAction="Compile"/><File RelPath="F.resx" DependentUpon="F.vb" BuildAction="EmbeddedResource"/></Include></Files>
    </VisualBasic></VisualStudioProject>)");
  WriteAll("p/F.vb", "' Class No\nPublic Class F\n");
  EXPECT_EQ(Options("tmwvbprojcompileraction projectfile=p/a.vbproj configname=debug"),
            "/imports:System,System.Data|/optionstrict|/rootnamespace:R|/target:library|/define:X=1,DEBUG=True,TRACE=True|"
            "/resource:~/p/obj/debug/R.F.resources|/out:~/p/bin/V.dll|~/p/F.vb|");
  WriteAll("p/a.vjsproj", R"(<VisualStudioProject><VISUALJSHARP SchemaVersion="2.0"><Build><Settings AssemblyName="J" OutputType="Exe">
    <Config Name="Debug" AdditionalOptions="/x:all" OutputPath="bin"/></Settings></Build>
    <Files><Include><File RelPath="J.jsl" BuildAction="Compile"/></Include></Files></VISUALJSHARP></VisualStudioProject>)");
  EXPECT_EQ(Options("tmwjsprojcompileraction projectfile=p/a.vjsproj configname=Debug"),
            "/x:all|/warn:0|/target:exe|/out:~/p/bin/J.exe|~/p/J.jsl|");
  WriteAll("p/a.bdsproj", R"(<BorlandProject><CSharp.Personality><Options><OptionsSet Name="Debug" DebugInformation="True"><Options>
      <Options Name="TargetType">Console</Options><Options Name="TargetName">B</Options><Options Name="OutputDirectory">bin\Debug</Options>
      <Options Name="DefaultNamespace">N</Options></Options></OptionsSet></Options>
    <FileList><File FileName="Main.cs" ContainerId="CSharpCompiler"/><File FileName="System.Data" ContainerId="DotNetAssemblyCompiler"/>
      <File FileName="Main.resx" ContainerId="ResXCompiler" Parent="Main.cs"/></FileList></CSharp.Personality></BorlandProject>)");
  EXPECT_EQ(Options("tmwborlandcsbuilderprojcompileraction projectfile=p/a.bdsproj configname=Debug"),
            "/checked-|/warn:0|/target:exe|/reference:System.Data.dll|/debug:full|/resource:~/p/obj/Debug/Shop.Forms.Main.resources|/out:~/"
            "p/bin/Debug/B.exe|"
            "~/p/Main.cs|");
}

}  // namespace
}  // namespace Brantex
