#include "Core/Scripting/CLRHost.h"

#include "Core/Options/Service.h"

namespace Brantex {

void TMwCLROptions::LoadOptions(const TMwOptionsStore& reader) {
  HostedFrameworkVersion = "v4.0";  // as the frameworks are called
  TMwOptionsObject::LoadOptions(reader);
}

void RegisterCLROptions() { OptionsService().RegisterOptions<TMwCLROptions>(); }
std::shared_ptr<TMwCLROptions> CLROptions() { return OptionsService().Find<TMwCLROptions>(); }

// clang-format off
const TClass& TMwCLROptions::Class() {
  using T = TMwCLROptions;
  static const TClass& info = Describe<T, TMwOptionsObject>("TMwCLROptions")
      .Published<&T::HostedFrameworkVersion>("HostedFrameworkVersion")
          .Help("The version whose tools actions use that name none")
      .Published<&T::UseCustomAppDomain>("UseCustomAppDomain").Caption("Classes of actions that were built anew count from the next run on")
          .Help("If not, an editor keeps the classes that it has loaded until it ends")
      .Published<&T::UnloadOnBuildEnd>("UnloadOnBuildEnd").Caption("Classes of actions forget with each run what they have kept")
          .Help("If not, their static fields last from one run of an editor to the next, unless they were built anew");
  return info;
}
// clang-format on

}  // namespace Brantex
