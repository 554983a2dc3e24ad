#include "Core/Scripting/CLRHost.h"

#include "Core/Options/Service.h"
#include "Core/Scripting/DotNetFrameWork.h"

namespace Brantex {

void TMwCLROptions::LoadOptions(const TMwOptionsStore& reader) {
  HostedFrameworkVersion = "v4.0";  // as the frameworks are called
  TMwOptionsObject::LoadOptions(reader);
}

void RegisterCLROptions() { OptionsService().RegisterOptions<TMwCLROptions>(); }
std::shared_ptr<TMwCLROptions> CLROptions() { return OptionsService().Find<TMwCLROptions>(); }

void CoreAssemblyCache::LoadAssembly(const std::string&) {
  if (!DotNetFrameWorkInfoService().GetFrameWorkByVersion("v4.0")) throw Exception(".NET Framework v4.0 not found.");
  throw Exception("CLR not loaded!");
}

const TClass& TMwCLROptions::Class() {
  using T = TMwCLROptions;
  static const TClass& info = Describe<T, TMwOptionsObject>("TMwCLROptions")
                                  .Published<&T::HostedFrameworkVersion>("HostedFrameworkVersion")
                                  .Published<&T::UseCustomAppDomain>("UseCustomAppDomain")
                                  .Published<&T::UnloadOnBuildEnd>("UnloadOnBuildEnd");
  return info;
}

}  // namespace Brantex
