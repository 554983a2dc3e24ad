#include "PlugIns/FileAndMiscPackage/MwRobocopyOptions.h"

#include "Core/Options/Service.h"
#include "Core/Utils/Path.h"

namespace Brantex {

std::shared_ptr<TMwRobocopyOptions> RobocopyOptions() { return OptionsService().Find<TMwRobocopyOptions>(); }

void TMwRobocopyOptions::LoadOptions(const TMwOptionsStore& reader) {
  TMwOptionsObject::LoadOptions(reader);
  const std::string own = TPathUtils::GetAppPath() + "robocopy";
  if (RobocopyPath.empty() && TPathUtils::FileExists(own)) RobocopyPath = own;
  ClearModified();
}

// clang-format off
const TClass& TMwRobocopyOptions::Class() {
  static const TClass& info = Describe<TMwRobocopyOptions, TMwOptionsObject>("TMwRobocopyOptions")
      .Published<&TMwRobocopyOptions::RobocopyPath>("Location")
      .Public<&TMwRobocopyOptions::RobocopyPath>("RobocopyPath").ScriptMember();
  return info;
}

}  // namespace Brantex
