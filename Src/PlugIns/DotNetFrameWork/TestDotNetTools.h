#pragma once
#include "Core/Actions/TestActions.h"
#include "Core/Options/TestSettings.h"
#include "Core/Utils/RegEx.h"
#include "Core/Utils/Registry.h"
#include "PlugIns/DotNetFrameWork/TestActionTypes.h"

namespace Brantex::Test {

// Runs the actions that the package holds back, with a script in the place of every tool.
struct TDotNetToolsTest : TActionTest {
  TDotNetToolsTest() {
    [[maybe_unused]] static const bool isRegistered = (RegisterCarriedActions(), true);
    OptionsService().ResetRegisteredOptionsList();
    MakeTool("tool");
    Environment::Set("Q", "\"");  // the projects of tests can't write one
  }
  // Keeps what it was started with. `more` are further lines of the script.
  void MakeTool(const std::string& name, const std::string& more = {}) {
    WriteAll(name, "#!/bin/sh\nhere=$(dirname \"$0\")\nprintf '%s|' \"$@\" > \"$here/arguments\"\npwd > \"$here/folder\"\n" + more + "\n");
    std::filesystem::permissions(name, std::filesystem::perms(0755));
  }
  // A framework 4.0 with an SDK, whose tools are scripts in the folders "net" and "sdk".
  void MakeFramework() {
    std::filesystem::create_directories("net/v4.0.30319");
    std::filesystem::create_directories("sdk");
    RegSetString(HKEY_LOCAL_MACHINE, "Software\\Microsoft\\.NETFramework\\InstallRoot", Folder / "net");
    RegSetString(HKEY_LOCAL_MACHINE, "Software\\Microsoft\\Microsoft SDKs\\NETFXSDK\\4.8\\WinSDK-NetFx40Tools\\InstallationFolder", Folder / "sdk");
    DotNetFrameWorkInfoService().Refresh();
  }
  std::string Tool() const { return Folder / "tool"; }
  std::string Short(const std::string& text) const { return Text::Replace(text, Folder.Path.string(), "~"); }

  // The log after the action's title; the test's folder reads "~".
  std::string Log(const std::string& action, const std::string& around = {}) {
    const std::string log = Run(around + action);
    return Short(log.substr(log.find('\n') + 1));
  }
  // What the tool got, each argument followed by "|"; the log when it was not started.
  std::string Arguments(const std::string& action, const std::string& around = {}) {
    std::filesystem::remove("arguments");
    const std::string log = Log(action, around);
    if (std::filesystem::exists("arguments")) return Short(ReadAll("arguments"));
    return RegEx::Replace(log, " : \\[Expression Error\\].*", "");
  }

  struct TMetrics : IMessageTarget {
    void HandleMessage(const IMessage& message) override {
      const auto metric = message.As<TCoreMetricsDataMessage>();
      if (metric) Text += metric->Name + "=" + (metric->MetricType == TCoreMetricType::mtInt ? std::to_string(metric->IntValue) : metric->StringValue) + "\n";
    }
    std::string Text;
  };
  // What the action tells the metrics of the run.
  std::string Metrics(const std::string& action) {
    Open(action);
    TMetrics metrics;
    auto dispatcher = TMessageDispatcherFactory::CreateDispatcher();
    dispatcher->SetTarget(&metrics);
    dispatcher->SetChannel(Instance->GetActionMessageChannel());
    RunAgain();
    dispatcher->SetChannel(nullptr);
    dispatcher->SetTarget(nullptr);
    return metrics.Text;
  }

  TTestSettings Settings;
};

}  // namespace Brantex::Test
