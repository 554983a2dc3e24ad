/*
 * Runs the .NET tool actions from one-line settings and compares the whole log, so a test pins the
 * messages, the command line and the outcome together. Most tests put a small shell script where a
 * tool is expected; it prints its arguments in brackets, and the last line of the log is "ok" or
 * "failed". Validation is tested apart from running, through the same loaded project. What a test
 * sets up, the install root and the scripts, has to be in place before the action runs.
 */
#include "Core/Actions/Validation.h"
#include "Core/Project/Root.h"
#include "Core/Project/TestForms.h"
#include "PlugIns/DotNetFrameWork/MwDotNetGACAction.h"
#include "PlugIns/DotNetFrameWork/TestDotNet.h"

namespace Brantex {
namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// Adds to the base fixture a way to reach the action that was loaded last and to ask for its
// validation errors. Both rely on the action being the first child of the root of the start action
// list.
struct TDotNetActionsTest : Test::TDotNetActionTest {
  std::shared_ptr<TMwDotNetAction> FirstAction() {
    // The cast gives null when the first child is no TMwDotNetAction, and callers use the result
    // unchecked. So call this only after Log, LogFromHere or Problems has loaded a .NET action.
    return std::dynamic_pointer_cast<TMwDotNetAction>(
        Instance->GetProject()->GetActionLists()->GetStartActionList()->GetRootAction()->GetChildAction(0));
  }
  // What Validate says of an action with these settings.
  std::string Problems(const std::string& action) {
    Open(action);
    TMwActionValidationError error;
    const bool isValid = FirstAction()->Validate(error);
    // The returned verdict and the error list must agree: true with errors, or false without one,
    // fails the test whatever texts are expected.
    EXPECT_EQ(isValid, error.Errors.empty());
    // One line per error in the order they were added, so an empty result means that the action is
    // valid.
    return Text::Join(Brantex::Test::TextsOf(error.Errors), "\n");
  }
};

// ---- Frameworks and tools --------------------------------------------------------------------------------------------------------------

TEST_F(TDotNetActionsTest, AToolIsTakenFromTheChosenVersion) {
  // A version counts only with overridesdkdefault=true. With it, v2.0 is reported as not
  // installed; without it, sdkversion=v2.0 is passed over and the search goes on in the default
  // framework's folder, where Regasm.exe is missing. For v1.1 the log names the minimum version,
  // v2.0, instead of a missing installation.
  const std::pair<const char*, std::string> cases[] = {
      {"tgaclistaction", "! Exe : " + SDK + "/gacutil.exe - does not exist!\n"},
      {"tgaclistaction architecture=ta64",
       "! The .NET SDK version you are trying to use (v4.0 64-bit) is not installed. Change the version in the "
       "action properties or the default in the Stonemill Options.\n"},
      {"tmwregasmaction overridesdkdefault=true sdkversion=v2.0",
       "! The .NET Framework version you are trying to use (v2.0) is not installed. Change the version in the action properties or the "
       "default in "
       "the Stonemill Options.\n"},
      {"tmwregasmaction sdkversion=v9.1 overridesdkdefault=true",  // in whichever order they stand
       "! The .NET Framework version you are trying to use (v9.1) is not installed. Change the version in the action properties or the "
       "default in the Stonemill Options.\n"},
      {"tmwregasmaction sdkversion=v2.0 assemblypath=a", "! Exe : " + Framework + "/Regasm.exe - does not exist!\n"},
      {"taspnetcompileraction overridesdkdefault=true sdkversion=v1.1",
       "! The current SDK version (v1.1) is less than the minimum version required (v2.0)\n"},
  };
  // The table holds only the messages. The closing "failed" is added here, and since the whole log
  // is compared, no further message may appear.
  for (const auto& [action, log] : cases) EXPECT_EQ(Log(action), log + "failed");
}

TEST_F(TDotNetActionsTest, AFolderMayLookLikeAnExpression) {
  // The new name holds a variable and an expression that would change if the path were expanded
  // like a setting. It has to reach the shell and the log letter for letter. The relative names
  // work because the test runs inside Folder.
  std::filesystem::rename("net", "net %TEMP% $(1 + 1)");
  SetInstallRoot(Folder / "net %TEMP% $(1 + 1)");
  Tool("net %TEMP% $(1 + 1)/v4.0.30319/regasm.exe");
  EXPECT_EQ(LogFromHere("tmwregasmaction assemblypath=a"), "[~/a]\nok");
  // The script is now one that ends with 3, so the same run fails. The message quotes the path,
  // which shows that the log doesn't expand it either.
  Tool("net %TEMP% $(1 + 1)/v4.0.30319/regasm.exe", "exit 3");
  EXPECT_THAT(Log("tmwregasmaction assemblypath=a"), EndsWith("/net %TEMP% $(1 + 1)/v4.0.30319/regasm.exe returned : 3\nfailed"));
}

TEST_F(TDotNetActionsTest, WithoutAFrameworkNoVersionIsChosen) {
  // Nothing creates this folder, so no framework can be found under the root.
  SetInstallRoot(Folder / "nothing");
  EXPECT_EQ(Log("tgaclistaction"), "! No .NET Framework is installed. On this system Mono is one.\nfailed");
  // Failing to find a framework must not turn the override on, or the action would be tied to a
  // version that nobody chose.
  EXPECT_FALSE(FirstAction()->OverrideSDKDefault);
  EXPECT_EQ(Problems("tgaclistaction"),
            ".NET SDK: No .NET SDKs are currently installed. You will need to install at least one .NET Framework SDK in order to use this "
            "action.");
  // The action loaded by Problems is kept while the root changes. It then answers v4.0, so the
  // version is worked out when asked for and not fixed at loading.
  SetInstallRoot(Folder / "net");
  EXPECT_EQ(FirstAction()->GetSDKVersion(), "v4.0");
}

// Needs a version above the installed v4.0, which forces the case where the default is too low for
// an action.
struct TActionOfTomorrow : TGACListAction {
  std::string GetMinimumSDKVersion() override { return "v9.0"; }
};

TEST_F(TDotNetActionsTest, ANewActionIsHeldAtTheVersionThatItNeeds) {
  auto action = New<TActionOfTomorrow>();
  // The default v4.0 is below v9.0, so a new action starts with the override on and the version
  // set to its minimum.
  EXPECT_TRUE(action->OverrideSDKDefault);
  EXPECT_EQ(action->GetSDKVersion(), "v9.0");
  action->OverrideSDKDefault = false;
  action->SetSDKVersion("v3.5");
  // With the override off, neither the v3.5 just set nor the minimum v9.0 counts: the getter gives
  // the default, v4.0.
  EXPECT_EQ(action->GetSDKVersion(), "v4.0");
}

// The check itself runs in a copy of this program that has no DotNetConfig.xml beside it.
TEST(DotNetActions, ProjectsLoadWithoutTheListOfFrameworks) {
  const TTestSettings settings;
  // On Linux this link leads to the running executable, whatever the current folder is.
  const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe");
  // Decides which of the two roles this process has. With the list beside it, it only starts the
  // copy and returns; the copy finds no list and goes on to the checks below. That also keeps the
  // copy from starting another one.
  if (std::filesystem::exists(program.parent_path() / "DotNetConfig.xml")) {
    const std::string copy = settings.Folder / "tests/tests", log = settings.Folder / "log";
    std::filesystem::create_directory(settings.Folder / "tests");
    std::filesystem::copy_file(program, copy);
    // Keeps the layout of the original, with lib next to the program's folder, so what is found
    // relative to the program is found from the copy too.
    std::filesystem::create_symlink(program.parent_path().parent_path() / "lib", settings.Folder / "lib");
    // The filter picks this same test in the copy. A failed check there makes the exit code
    // non-zero, and the copy's log is then shown as the reason.
    EXPECT_EQ(std::system((copy + " --gtest_filter=DotNetActions.ProjectsLoad* > " + log).c_str()), 0) << ReadAll(log);
    return;
  }
  RegSetString(HKEY_LOCAL_MACHINE, "Software\\Microsoft\\.NETFramework\\InstallRoot", settings.Folder.Path.string());
  auto action = New<TGACListAction>();
  EXPECT_FALSE(action->OverrideSDKDefault);
  // Creating the action and asking for its version must work without the list; only Execute,
  // below, may raise.
  EXPECT_EQ(action->GetSDKVersion(), "None");
  EXPECT_THROW(action->Execute(), Exception);  // whose text a run logs
}

// ---- What the tools are told -----------------------------------------------------------------------------------------------------------

TEST_F(TDotNetActionsTest, SettingsReachTheTools) {
  for (const char* tool : {"/regasm.exe", "/aspnet_compiler.exe"}) Tool(Framework + tool);
  Tool(SDK + "/gacutil.exe");
  // Each pair of brackets is one argument, so "[~/my a.dll]" proves that a path with a space isn't
  // split. Relative paths arrive as full ones, with the folder shown as "~". Where a list file and
  // an assembly path are both set, only the list file is passed, with /il or /ul in place of /i or
  // /us.
  const std::pair<const char*, const char*> cases[] = {
      {"tgacinstallaction assemblypath=\"my a.dll\"", "[/i][~/my a.dll]"},
      {"tgacinstallaction force=true referencecount=true refscheme=FILEPATH refid=\"an id\" refdescription=\"a b\" uselistfile=true "
       "assemblylistfile=l.txt",
       "[/f][/r][FILEPATH][an id][a b][/il][~/l.txt]"},
      {"tgacuninstallaction uselistfile=true assemblylistfile=l.txt useassemblypath=true assemblypath=a.dll", "[/ul][~/l.txt]"},
      {"tgacuninstallaction useassemblypath=true assemblypath=a.dll", "[/us][~/a.dll]"},
      {"tgacuninstallaction assemblyname=\"A, Version=1.0\"", "[/u][A, Version=1.0]"},
      {"tgaclistaction force=true", "[/ldl]"},
      {"tgaclistaction deletedownloadcache=true", "[/cdl]"},
      {"tmwregasmaction assemblypath=\"my a.dll\" codebase=true registered=true nologo=true silent=true verbose=true",
       "[~/my a.dll][/codebase][/registered][/nologo][/silent][/verbose]"},
      {"tmwregasmaction assemblypath=a regasmmode=asmUnregister", "[~/a][/unregister]"},
      {"tmwregasmaction assemblypath=a regasmmode=asmUnregister exporttotlb=\"my a.tlb\" unregistertlb=true",
       "[~/a][/unregister][/tlb:~/my a.tlb][/tlb:~/my a.tlb]"},
      {"tmwregasmaction assemblypath=a regasmmode=asmGenerateRegFile", "[~/a][/regfile]"},
      {"tmwregasmaction assemblypath=a regasmmode=asmGenAndRegTLB exporttotlb=a.tlb", "[~/a][/tlb:~/a.tlb]"},
  };
  for (const auto& [action, arguments] : cases) EXPECT_EQ(LogFromHere(action), std::string(arguments) + "\nok") << action;

  // fullrebuild gives -c when the site is compiled in place, but not in the case with a target
  // folder, where overwrite gives -f.
  const std::pair<const char*, const char*> compilations[] = {
      {"", "[-v][/]"},
      {"usepathspecifier=apMetabase fullmetabasepath=LM/W3SVC/1", "[-m][LM/W3SVC/1]"},
      {"usepathspecifier=apVirtualPhysical virtualdirpath=\"/my shop\" physicaldirpath=site fullrebuild=true errorstack=true",
       "[-v][/my shop][-p][site][-c][-errorstack]"},
      {"usetargetdir=true targetdirpath=out makeupdatable=true overwrite=true debug=true fixednames=true fullrebuild=true",
       "[-v][/][-u][-f][-d][out][-fixednames]"},
      {"usestrongname=snKeyFile keyfilepath=k.snk allowpartiallytrusted=true delaysigning=true", "[-v][/][-keyfile][k.snk]"},
      {"usestrongname=snKeyContainer keycontainername=k allowpartiallytrusted=true delaysigning=true",
       "[-v][/][-keycontainer][k][-aptca][-delaySign]"},
  };
  for (const auto& [settings, arguments] : compilations) {
    EXPECT_EQ(Log(std::string("taspnetcompileraction ") + settings), std::string(arguments) + "\nok");
  }
}

TEST_F(TDotNetActionsTest, NoToolStartsWithoutWhatItNeeds) {
  // The tools are all there, so a failure can only come from the missing setting and not from a
  // missing program.
  for (const char* tool : {"/regasm.exe", "/regsvcs.exe", "/aspnet_compiler.exe"}) Tool(Framework + tool);
  Tool(SDK + "/gacutil.exe");
  // What is needed depends on the other settings: uselistfile asks for the list file instead of
  // the assembly, and referencecount asks for a description too, though scheme and id are given.
  const std::pair<const char*, const char*> cases[] = {
      {"tgacinstallaction", "Assembly Path"},
      {"tgacinstallaction uselistfile=true", "Assembly Listfile"},
      {"tgacinstallaction assemblypath=a referencecount=true refscheme=s refid=i", "Description"},
      {"tgacuninstallaction", "Assembly"},
      {"tmwregasmaction", "Assembly"},
      {"tregsvcsaction", "Assembly File Path"},
      {"taspnetcompileraction virtualdirpath=\"\"", "Virtual Directory Path"},
      {"taspnetcompileraction usestrongname=snKeyFile", "Key File Path"},
  };
  // A script that ran would have added its arguments in brackets, so the exact log also proves
  // that none was started.
  for (const auto& [action, caption] : cases) EXPECT_EQ(Log(action), std::string("! ") + caption + " is empty\nfailed") << action;
}

TEST_F(TDotNetActionsTest, ServicedComponentsAreInstalledFromTheirFolder) {
  // pwd adds the folder the tool was started in, which must be that of the assembly and not the
  // current one.
  Tool(Framework + "/RegSvcs.exe", "printf '[%s]' \"$@\"; pwd");
  std::filesystem::create_directory("my lib");
  const std::string file = Folder / "my lib/a.dll";
  // Some settings apply only to some modes: raUninstall drops componentsonly and tlbfilename but
  // keeps quietmode, and only the find-or-create cases carry /reconfig or /noreconfig.
  const std::pair<const char*, const char*> cases[] = {
      {"", "[/fc][/reconfig]"},
      {"createmode=raFindExpect noreconfigure=true appname=\"my app\" approotdir=/r partitionname=p",
       "[/fc][/exapp][/appdir:/r][/appname:my app][/parname:p][/noreconfig]"},
      {"createmode=raCreate componentsonly=true useexistingtypelibrary=true tlbfilename=a.tlb quietmode=true",
       "[/c][/componly][/extlb][/tlb:a.tlb][/q]"},
      {"createmode=raUninstall componentsonly=true tlbfilename=a.tlb quietmode=true", "[/u][/q]"},
  };
  for (const auto& [settings, arguments] : cases) {
    // A path that leads to the folder from here leads nowhere from there.
    for (const std::string& path : {file, std::string("my lib/a.dll")}) {
      EXPECT_EQ(Log("tregsvcsaction assemblyfile=\"" + path + "\" " + settings),
                std::string(arguments) + "[" + file + "]" + (Folder / "my lib") + "\nok");
    }
  }
}

TEST_F(TDotNetActionsTest, TheWebServersToolSaysInItsOutputThatItFailed) {
  // The script ends with 0 in every case, so a failure has to be read from what it prints:
  // "Invalid arguments" on the standard output, or text on the error output.
  Tool(Framework + "/aspnet_regiis.exe",
       "printf '[%s]' \"$@\"; pwd; [ \"$1\" = out ] && echo \"x Invalid arguments y\"; [ \"$1\" = err ] && echo oh >&2; exit 0");
  const std::string here = Folder.Path;
  // The settings hold a backslash and an n, not a real line break. It separates options just as a
  // space does, while the single quotes keep "my site" together: three arguments in all.
  EXPECT_EQ(Log("taspiisreggeneric startdir=" + here + " options=\"-s 'my site'\\n-x\""), "[-s][my site][-x]" + here + "\nok");
  EXPECT_THAT(Log("taspiisreggeneric startdir=/ options=out"), AllOf(HasSubstr("Invalid arguments"), EndsWith("failed")));
  EXPECT_THAT(Log("taspiisreggeneric startdir=/ options=err"), AllOf(HasSubstr("! oh"), EndsWith("failed")));
  // A blank working directory is reported but doesn't stop the run; the tool starts in the current
  // folder and the action succeeds.
  EXPECT_EQ(Log("taspiisreggeneric options=a"), "! Working Directory is empty\n? Warning: working directory is blank\n[a]" + here + "\nok");
}

TEST_F(TDotNetActionsTest, MonoHasNoDownloadCache) {
  SetInstallRoot("");
  // No tool is set up here and none is needed: the request ends with a message and counts as done.
  EXPECT_EQ(Log("tgaclistaction deletedownloadcache=true"), "There is no download cache: Mono downloads no assemblies.\nok");
}

TEST_F(TDotNetActionsTest, ChecksSayWhatIsMissing) {
  // Each problem starts with the name of the property it belongs to. An action can report several
  // at once, as the reg file case does, while a run stops at the first missing setting.
  const std::pair<const char*, const char*> cases[] = {
      {"tgacinstallaction", "AssemblyPath: Assembly path has not been set"},
      {"tgacuninstallaction uselistfile=true", "AssemblyListFile: Assembly list file has not been set"},
      {"tgacuninstallaction", "AssemblyName: Assembly name has not been set"},
      {"tgaclistaction", ""},
      {"tmwregasmaction regasmmode=asmGenerateRegFile", "AssemblyPath: Assembly has not been set\nGenRegFile: Reg file has not been set"},
      {"tregsvcsaction", "AssemblyFile: No Assembly specified to register."},
      {"taspiisreggeneric", "StartDir: Working folder has not been set"},
      {"taspnetcompileraction virtualdirpath=\"\"", ""},
  };
  for (const auto& [action, problems] : cases) EXPECT_EQ(Problems(action), problems) << action;
}

// ---- The tools of Mono -----------------------------------------------------------------------------------------------------------------

// ---- The package -----------------------------------------------------------------------------------------------------------------------

TEST(DotNetPackage, ItsActionsComeBackFromEveryForm) {
  RegisterProjectTypes();
  // This test has no fixture, so it registers the project types and then the package itself,
  // before the forms of the actions are gone through.
  RegisterDotNetPackage(false);
  TestFormsOfAllActions();
}

}  // namespace
}  // namespace Brantex
