#include "Core/Project/Target.h"
#include "Core/Utils/FileInfo.h"
#include "PlugIns/DotNetTools/TestDotNetTools.h"
#include "PlugIns/DotNetUnoffered/Package.h"

namespace Brantex {
namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

struct TToolsTest : TDotNetToolsTest {
  TToolsTest() {
    RegisterUnofferedActions(false);
    auto& options = OptionsService();
    options.ResetRegisteredOptionsList();
    options.Find<TMwNAntOptions>()->NAntLocation = Folder / "tool";
    options.Find<TMwNDocOptions>()->NDocLocation = options.Find<TMwNDocOptions>()->NDoc13Location = Folder / "tool";
    options.Find<TMwFxCopOptions>()->FxCopExe = Folder / "tool";
    options.Find<TMwDotfuscatorOptions>()->DotfuscatorExe = Folder / "tool";
    options.Find<TMwDemeanorOptions>()->DemeanorExe = Folder / "tool";
    auto xenoCode = options.Find<TMwXenoCodeOptions>();
    xenoCode->XenoCodeLocation = xenoCode->XenoCode2008Location = Folder / "tool";
    auto sandCastle = options.Find<TMwSandCastleOptions>();
    sandCastle->MRefBuilderPath = sandCastle->BuildAssemblerPath = sandCastle->XslTransformPath = Folder / "tool";
    for (const char* file : {"in/a.xml", "in/a.build"}) WriteAll(file, "<a/>");
  }
  template <class T>
  std::shared_ptr<T> FirstAction() {
    return std::dynamic_pointer_cast<T>(Instance->GetProject()->GetActionLists()->GetStartActionList()->GetRootAction()->GetChildAction(0));
  }
};

// ---- The switches of each tool ---------------------------------------------------------------------------------------------------------

TEST_F(TToolsTest, NAnt) {
  ExpectArguments("action.nant.execute", {{"buildfile=in/a.build", "-buildfile:~/in/a.build|"},
                                          {"buildfile=in/a.build loglevel=llDebug framework=net-4.0 properties=\"a=x y\\nb=%Q%\\n=c\\nd=1 "
                                           "-D:e\" outputtolog=true logfile=l.txt nologo=true "
                                           "indentlevel=i3 targets=\"clean build\"",
                                           "-debug|-buildfile:~/in/a.build|-defaultframework:net-4.0|-D:a=x y|-D:b=\"|-D:d=1 "
                                           "-D:e|-logfile:~/l.txt|-nologo|-indent:3|clean|build|"},
                                          {"buildfile=gone", "! Build file does not exist : ~/gone\nfailed"},
                                          {"buildfile=in/a.build outputtolog=true", "! Logfile is empty\nfailed"}});
}

TEST_F(TToolsTest, NDoc) {
  ExpectArguments("action.ndoc.execute", {{"projectfile=in/a.ndoc documenter=docMSDN2003 msdn2003props=Title=x verbose=true",
                                           "-documenter=MSDN_2003|-project=~/in/a.ndoc|-verbose|"},
                                          {"ndocmode=ndocAssemblies assemblies=\"a.dll=a.xml\\nb.dll=\" documenter=docXML "
                                           "xmlprops=\"Title=My Docs\\nOutputFile=\" namespacesummfile=n.txt",
                                           "~/a.dll,~/a.xml|~/b.dll|-documenter=XML|-Title=My Docs|-namespacesummaries=~/n.txt|"},
                                          {"ndocmode=ndocFindAssemblies finddirectory=in/ maximumdepth=2", "-recurse=~/in,2|"},
                                          {"ndocmode=ndocAssemblies", "! No assemblies found\nfailed"}});
}

TEST_F(TToolsTest, NDocOffersThePropertiesOfEachDocumenter) {
  Open("action.ndoc.execute xmlprops=\"Title=x\\nOutputFile=y\"");
  const auto action = FirstAction<TMwNDocAction>();
  EXPECT_EQ(action->VSDotNet2003Props->Count(), 73);
  EXPECT_EQ(action->XMLProps->Count(), 40);  // one of them is the user's own
  EXPECT_EQ(action->XMLProps->GetValue("OutputFile"), "y");
}

TEST_F(TToolsTest, FxCop) {
  ExpectArguments(
      "tmwfxcopaction captureoutput=false",
      {{"targets=\"a.dll,%Q%b c.dll%Q%\" rules=$(fxcopdir)Rules exluderules=R1,R2 culture=de searchgac=true ignoregenerated=true",
        "/f:a.dll|/f:b c.dll|/r:~/Rules|/rid:-R1|/rid:-R2|/searchgac|/culture:de|/igc|"},
       {"projectfile=\"in/my project.FxCop\" transformationxsl=t.xsl applyxsltoreport=true additionalcommandlineargs=\"/x /y\" "
        "summaryreport=true",
        "/p:~/in/my project.FxCop|/cXsl:t.xsl|/aXsl|/s|/x|/y|"},
       {"targets=a.dll exluderules=%NONE%", "! Error expanding Exclude Rules\nfailed"}});
}

TEST_F(TToolsTest, Dotfuscator) {
  ExpectArguments("tmwdotfuscatoraction configurationfile=in/a.xml",
                  {{"verbosity=dvQuiet", "/q|~/in/a.xml|"},
                   {"verbosity=dvVerbose investigateonly=true properties=\"a=1\\nb=x y\\nc=\"", "/v|/i|/p=a=1,b=x y|~/in/a.xml|"}});
}

TEST_F(TToolsTest, Demeanor) {
  ExpectArguments(
      "tmwdemeanoraction assemblyname=a.dll",
      {{"", "/names:alpha|~/a.dll|"},
       {"obfuscateall=true exclude=\"A.B\\nC D\" regularexpressions=\"^x y\" naming=dnoUnicode outputfolder=new/out reportfile=new/r/r.xml "
        "obfuscatecategories=[dcTypes,dcEvents] forceparameters=true",
        "/all|/x:A.B,\"C D\"|/xr:^x "
        "y|/names:unicode|/out:~/new/out|/report:~/new/r/r.xml|/noEnumerations|/noFields|/noMethods|/noParameters|/noProperties|"
        "/noResources|/forceparameters|~/a.dll|"}});
  EXPECT_TRUE(std::filesystem::is_directory("new/r"));
}

TEST_F(TToolsTest, XenoCode) {
  ExpectArguments("tmwxenocodeaction configfile=in/a.xml",
                  {{"xenocodeversion=XenoCode2004", "~/in/a.xml|~/XenoCode|"},
                   {"xenocodeversion=XenoCode2004 preset=xpcSize", "! Size preset not applicable for XenoCode 2004\nfailed"},
                   {"xenocodeversion=XenoCode2008 outputfolder=\"my out\" mapfile=m.map watermarks=\"a b\\nc\" preset=xcpAgressive "
                    "encryptstrings=true pathprefix=/a "
                    "pathreplacement=\"/b c\"",
                    "~/in/a.xml|/o|~/my out|/m|~/m.map|/w|a b|/w|c|/p|aggr|/allstrings|/pathmap|/a|/b c|"},
                   {"xenocodeversion=XenoCode2008 pathprefix=/a",
                    "! You must specify both a path prefix pattern and a path replacement pattern (or neither)\nfailed"}});
}

TEST_F(TToolsTest, SandCastle) {
  ExpectArguments(
      "tmwsandcastlemrefbuilderaction outputfile=out.xml",
      {{"assemblies=\"a.dll\\nb c.dll\" dependencyassemblies=d.dll", "~/a.dll|~/b c.dll|/dep:~/d.dll|/out:~/out.xml|/internal-|"},
       {"assemblies=%NONE%", "! Error expanding Assembly\nfailed"},
       {"useinputfileset=true inputfilesetname=None includeinternal=true", "/out:~/out.xml|/internal+|"}});
  ExpectArguments("tmwsandcastlebuildassembleraction manifestfile=m.xml",
                  {{"configfile=in/c.config", "~/m.xml|/config:~/in/c.config|"}, {"", "! Configuration is empty\nfailed"}});
  ExpectArguments("tmwsandcastlexsltransformaction inputfile=in/a.xml outputfile=b.xml",
                  {{"transformfiles=\"1.xsl\\n2.xsl\" arguments=\"p1=hello world\\n\\np2=2\"",
                    "/xsl:~/1.xsl|/xsl:~/2.xsl|~/in/a.xml|/arg:p1=hello world|/arg:p2=2|/out:~/b.xml|"}});
}

// ---- What comes of them ----------------------------------------------------------------------------------------------------------------

TEST_F(TToolsTest, APassPhraseIsNeitherStoredNorLogged) {
  Open("tmwxenocodeaction configfile=in/a.xml xenocodeversion=XenoCode2008");
  FirstAction<TMwXenoCodeAction>()->PassPhrase = "hush1234";
  const std::string log = RunAgain();
  EXPECT_THAT(Short(ReadAll("arguments")), HasSubstr("/passphrase|hush1234|"));
  EXPECT_THAT(log, AllOf(HasSubstr("/passphrase \"****\""), Not(HasSubstr("hush1234"))));
  Instance->SaveProject(Folder / "saved.cvp5", false);
  EXPECT_THAT(TFileReader::LoadFromFile("saved.cvp5"), AllOf(HasSubstr("passphrase"), Not(HasSubstr("hush1234"))));
}

TEST_F(TToolsTest, FxCopWithoutAReportWarns) {
  const std::string action = "tmwfxcopaction targets=a.dll rules=r outputfilename=report.xml captureoutput=false";
  WriteAll("report.xml", "old");
  EXPECT_THAT(Log(action), EndsWith("? FxCop has not written a new report : ~/report.xml\nok"));
  MakeTool("tool", "echo new > report.xml");
  EXPECT_THAT(Log(action), EndsWith("ok"));
  MakeTool("tool", "echo 'Messages  : 12 (3 new)'; exit 9");
  EXPECT_THAT(Log(action),
              EndsWith("! FXCOP ERROR(S):\n! No analysis performed\n! Could not load an assembly\nMessages  : 12 (3 new)\nfailed"));
  EXPECT_EQ(Metrics(action), "Messages=12\n");
}

TEST_F(TToolsTest, FxCopEndsWithTheAction) {
  MakeTool("tool", "sleep 60");
  const auto start = std::chrono::steady_clock::now();
  EXPECT_THAT(Run("tmwfxcopaction targets=a.dll rules=r",
                  [](TProjectRunner& runner) {
                    AwaitAction(runner);
                    runner.Stop();
                  }),
              EndsWith("failed"));
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(30));
}

TEST_F(TToolsTest, ObfuscatorsSayTheExitCode) {
  MakeTool("tool", "exit 42");
  EXPECT_THAT(Log("tmwdotfuscatoraction configurationfile=in/a.xml"), HasSubstr("! Return value is: $0000002A\n"));
  EXPECT_THAT(Log("tmwdemeanoraction assemblyname=a.dll"), HasSubstr("! ReturnValue is $0000002A\n"));
  MakeTool("tool");
  EXPECT_THAT(Log("tmwdotfuscatoraction configurationfile=in/a.xml verbosity=dvQuiet"), EndsWith("Done\nok"));
}

TEST_F(TToolsTest, TheNewestXenoCodeIsTheDefault) {
  TMwXenoCodeOptions options;
  EXPECT_EQ(options.GetXenoCodeVersion(), TXenoCodeVersion::XenoCode2008);
  options.XenoCode2005Location = "xcc.exe";
  EXPECT_EQ(options.GetXenoCodeVersion(), TXenoCodeVersion::XenoCode2005);
  options.XenoCodeVersion = "XenoCode2006";
  EXPECT_EQ(options.GetXenoCodeVersion(), TXenoCodeVersion::XenoCode2006);
}

}  // namespace
}  // namespace Brantex
