#pragma once
#include "Core/Options/Interfaces.h"

namespace Brantex {

// How long the classes of assemblies last that do the work of actions. Actions that use tools of the framework take its version from here.
class TMwCLROptions : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TMwCLROptions)
  TMwCLROptions() : TMwOptionsObject({.Name = ".NET Framework Version", .Key = "CLRHOST"}) {}
  void LoadOptions(const TMwOptionsStore& reader) override;

  std::string HostedFrameworkVersion = "4.0";
  bool UseCustomAppDomain = true;  // they can be forgotten
  bool UnloadOnBuildEnd = false;   // and are when a run ends
};

void RegisterCLROptions();
std::shared_ptr<TMwCLROptions> CLROptions();  // the live object; null in a host that has not registered it

}  // namespace Brantex
