#include "Core/Scripting/DotNetFrameWork.h"

#include "Core/Options/Service.h"
#include "Core/Options/TestSettings.h"
#include "Core/Scripting/CLRHost.h"
#include "Core/Utils/Registry.h"

namespace Brantex {
namespace {

constexpr const char* kInstallRoot = "Software\\Microsoft\\.NETFramework\\InstallRoot";

struct TDotNetTest : ::testing::Test {
  ~TDotNetTest() { SetInstallRoot(Settings.Folder / "nothing"); }
  void SetInstallRoot(const std::string& folder) {
    RegSetString(HKEY_LOCAL_MACHINE, kInstallRoot, folder);
    Service.Refresh();
  }
  TTestSettings Settings;
  std::string Root = Settings.Folder / "Net";
  TDotNetFrameWorkInfoService& Service = DotNetFrameWorkInfoService();

  void Install(const std::string& file) { WriteAll(Root + "/" + file, "x"); }
  std::string Tool(const char* version, const char* name, TMwDotNetToolType type = TMwDotNetToolType::ttFramework) {
    return Service.GetFrameWorkByVersion(version)->GetToolPath(name, type, TMwDotNetArchitectureVer::ta32);
  }
};

TEST_F(TDotNetTest, FindsFrameworksAndTheirTools) {
  Install("v2.0.50727/csc.exe");
  Install("v3.5/msbuild.exe");
  Install("v4.0.30319/csc.exe");
  Install("SDK/Bin/sn.exe");
  SetInstallRoot(Settings.Folder / "nothing");
  EXPECT_EQ(Service.GetInstalledFrameWorkCount(), 0);
  EXPECT_EQ(Service.GetHighestFramework(), nullptr);

  RegSetString(HKEY_LOCAL_MACHINE, "Software\\Microsoft\\Microsoft SDKs\\Windows\\v7.1\\WinSDK-NetFx40Tools\\InstallationFolder",
               Root + "/SDK");
  SetInstallRoot(Root);
  ASSERT_EQ(Service.GetInstalledFrameWorkCount(), 3);
  EXPECT_EQ(Service.GetFrameWorkByVersion("v3.0"), nullptr);
  EXPECT_EQ(Service.GetHighestFramework(), Service.GetFrameWorkByVersion("V4.0"));
  EXPECT_EQ(Service.GetHighestFramework()->GetCLRVersion(), "v4.0.30319");
  EXPECT_EQ(Service.GetFrameWorkByVersion("v3.5")->GetCLRVersion(), "v2.0.50727");
  EXPECT_EQ(Tool("v3.5", "msbuild.exe"), Root + "/v3.5/msbuild.exe");
  EXPECT_EQ(Tool("v3.5", "csc.exe"), Root + "/v2.0.50727/csc.exe");
  EXPECT_EQ(Tool("v4.0", "none.exe"), Root + "/v4.0.30319/none.exe");
  EXPECT_EQ(Tool("v4.0", "sn.exe", TMwDotNetToolType::ttSDK), Root + "/SDK/Bin/sn.exe");
  EXPECT_EQ(Tool("v2.0", "sn.exe", TMwDotNetToolType::ttSDK), "");
}

TEST_F(TDotNetTest, FindsMono) {
  using enum TMwDotNetToolType;
  Install("4.5/mcs.exe");
  Install("4.5/RegAsm.exe");
  Install("4.5/gacutil.exe");
  SetInstallRoot(Root);
  EXPECT_EQ(Service.GetHighestFramework()->GetFrameWorkVersion(), "v4.0");
  for (const char* version : {"v2.0", "v3.5", "v4.0"}) {
    const PDotNetFrameWork framework = Service.GetFrameWorkByVersion(version);
    ASSERT_TRUE(framework) << version;
    EXPECT_EQ(framework->GetToolPath("csc.exe", ttFramework, TMwDotNetArchitectureVer::ta64), Root + "/4.5/mcs.exe");
    EXPECT_EQ(framework->GetToolPath("gacutil.exe", ttSDK, TMwDotNetArchitectureVer::ta64), Root + "/4.5/gacutil.exe");
  }
  EXPECT_EQ(Tool("v4.0", "Regasm.exe"), Root + "/4.5/RegAsm.exe");
  EXPECT_EQ(Tool("v4.0", "mage.exe", ttSDK), Root + "/4.5/mage.exe");
  SetInstallRoot("");
  EXPECT_EQ(Service.GetInstalledFrameWorkCount() > 0, std::filesystem::exists("/usr/lib/mono/4.5"));
}

TEST_F(TDotNetTest, ReadsVersions) {
  EXPECT_EQ(VersionToBigInt("v4.0.30319"), 40);
  EXPECT_EQ(VersionToBigInt("3.5"), 35);
  EXPECT_EQ(VersionToBigInt("7"), 7);
  EXPECT_EQ(VersionToBigInt(""), 0);
}

TEST_F(TDotNetTest, HostsTheVersionOfTheSettings) {
  TOptionsService options;
  options.RegisterOptions<TMwCLROptions>();
  EXPECT_EQ(options.Find<TMwCLROptions>()->HostedFrameworkVersion, "v4.0");
  EXPECT_TRUE(options.Find<TMwCLROptions>()->UseCustomAppDomain);
  WriteAll(Settings.MachineFile, "[CLRHOST]\nHostedFrameworkVersion=v2.0\nUseCustomAppDomain=0\n");
  TMwOptionsStore::CloseFiles();
  options.ResetRegisteredOptionsList();
  EXPECT_EQ(options.Find<TMwCLROptions>()->HostedFrameworkVersion, "v2.0");
  EXPECT_FALSE(options.Find<TMwCLROptions>()->UseCustomAppDomain);
}

}  // namespace
}  // namespace Brantex
