#pragma once
#include "Core/Actions/TestActions.h"
#include "Core/Options/TestSettings.h"
#include "Core/Scripting/DotNetFrameWork.h"
#include "Core/Utils/Registry.h"
#include "PlugIns/DotNetFrameWork/Package.h"

namespace Brantex::Test {

// One folder of settings for the whole program, before anything else: each run sets the environment's variables back to what they were
// first.
struct TSettingsOfProgram {
  TSettingsOfProgram() { static const TTestSettings settings; }
};

// Machine settings of the test's own with a framework "v4.0" and its SDK, which have the tools that the test gives them.
struct TDotNetActionTest : TSettingsOfProgram, TActionTest {
  TDotNetActionTest() {
    RegisterDotNetPackage(false);
    std::filesystem::create_directories(Framework);
    std::filesystem::create_directories(SDK);
    RegSetString(HKEY_LOCAL_MACHINE, "Software\\Microsoft\\Microsoft SDKs\\Windows\\v7.1\\WinSDK-NetFx40Tools\\InstallationFolder", SDK);
    SetInstallRoot(Folder / "net");
  }
  void SetInstallRoot(const std::string& folder) {
    RegSetString(HKEY_LOCAL_MACHINE, "Software\\Microsoft\\.NETFramework\\InstallRoot", folder);
    DotNetFrameWorkInfoService().Refresh();
  }

  // A script in the place of a tool. It says how it was called, each argument in brackets, unless it has another text.
  static void Tool(const std::string& path, const std::string& text = "printf '[%s]' \"$@\"; echo") {
    WriteAll(path, "#!/bin/sh\n" + text + "\n");
    std::filesystem::permissions(path, std::filesystem::perms(0755));
  }
  // What an action logs after its title, without what it tells of the start.
  std::string Log(const std::string& action) {
    const size_t type = std::min(action.find(' '), action.size());
    const std::string log = Run(action.substr(0, type) + " logprocessparameters=false" + action.substr(type));
    return log.substr(log.find('\n') + 1);
  }
  // With "~" for the folder in which the run was started.
  std::string LogFromHere(const std::string& action) { return Text::Replace(Log(action), Folder.Path.string(), "~"); }

  std::string Framework = Folder / "net/v4.0.30319", SDK = Folder / "sdk";
};

}  // namespace Brantex::Test
