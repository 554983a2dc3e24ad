#pragma once
#include "Core/Options/Interfaces.h"

namespace Brantex {

// Which .NET runtime the system hosts, and how. Actions that use tools of the framework take its version from here.
class TMwCLROptions : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TMwCLROptions)
  TMwCLROptions() : TMwOptionsObject({.Name = ".NET Framework Version", .Key = "CLRHOST"}) {}
  void LoadOptions(const TMwOptionsStore& reader) override;

  std::string HostedFrameworkVersion = "4.0";
  bool UseCustomAppDomain = true;  // managed code runs apart from the rest
  bool UnloadOnBuildEnd = false;   // and is forgotten when a run ends
};

void RegisterCLROptions();
std::shared_ptr<TMwCLROptions> CLROptions();  // the live object; null in a host that has not registered it

// The assemblies that actions and scripts need. There is no runtime to load one into, so that every request raises the reason.
namespace CoreAssemblyCache {
[[noreturn]] void LoadAssembly(const std::string& name);
}

}  // namespace Brantex
