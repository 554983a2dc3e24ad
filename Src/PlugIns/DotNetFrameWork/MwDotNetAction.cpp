/*
 * Settles which installed .NET version an action runs with, finds the tool in it and refuses a run
 * that can't work. Init picks the starting version, GetSDKVersion answers with the action's own
 * version or the machine's default, and the path methods look that answer up again at each call.
 * Before a run, BeforeGetCommandLine checks that a framework is installed, that the version is
 * high enough and that a folder is known for it. The default and path queries bear a missing
 * framework: they answer "None" or an empty string.
 */
#include "PlugIns/DotNetFrameWork/MwDotNetAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/Actions/Validation.h"
#include "Core/Scripting/CLRHost.h"
#include "Core/Utils/Path.h"

namespace Brantex {
namespace {

// Init and Validate compare with this text, so the default version functions must return exactly
// it when they find nothing.
constexpr const char* kNone = "None";
constexpr const char* kNoFramework = "No .NET Framework is installed. On this system Mono is one.";

PDotNetFrameWork FindFramework(const std::string& version) {
  const TDotNetFrameWorkInfoService* frameworks = InstalledFrameworks();
  return frameworks ? frameworks->GetFrameWorkByVersion(version) : nullptr;
}

PDotNetFrameWork HostedFramework() {
  const auto options = CLROptions();
  // Without options the lookup falls back to v4.0, which may itself be missing and then gives
  // null.
  return FindFramework(options ? options->HostedFrameworkVersion : "v4.0");
}

}  // namespace

const TDotNetFrameWorkInfoService* InstalledFrameworks() {
  // The service raises when it can't tell what is installed. Callers of this function test for
  // null instead, so showing or validating an action goes on.
  try {
    return &DotNetFrameWorkInfoService();
  } catch (const std::exception&) {  // a run says why
    return nullptr;
  }
}

std::string GetDefaultFrameworkVersion() {
  const PDotNetFrameWork framework = HostedFramework();
  return framework ? framework->GetFrameWorkVersion() : kNone;
}

std::string GetDefaultSDKVersion() {
  // The configured version wins if it has an SDK. Otherwise the list is searched from its end:
  // with three frameworks the indexes are 2, 1 and 0, and the first one with an SDK folder is
  // taken. A null service counts as no frameworks.
  if (const PDotNetFrameWork hosted = HostedFramework(); hosted && !hosted->GetSDKLocation().empty()) return hosted->GetFrameWorkVersion();
  const TDotNetFrameWorkInfoService* frameworks = InstalledFrameworks();
  for (int i = frameworks ? frameworks->GetInstalledFrameWorkCount() : 0; i-- > 0;) {
    if (const PDotNetFrameWork framework = frameworks->GetFrameWork(i); !framework->GetSDKLocation().empty())
      return framework->GetFrameWorkVersion();
  }
  return kNone;
}

void TMwDotNetAction::Init() {
  TMwExecuteAbstractAction::Init();
  RedirectStdErr = true;
  // With a minimum of v2.0 and a configured v1.1, the action ends up with OverrideSDKDefault =
  // true and v2.0. If the default is high enough, the flag stays off and the action goes on
  // following the machine's options.
  FSDKVersion = GetSDKVersion();
  if (IsValidSDKVersion(FSDKVersion)) return;
  // Without any framework the default stays, so that the action runs as soon as one is installed.
  OverrideSDKDefault = FSDKVersion != kNone;
  FSDKVersion = GetMinimumSDKVersion();
}

std::string TMwDotNetAction::GetSDKVersion() {
  // While the flag is off, FSDKVersion isn't used and the default is worked out afresh, by the
  // kind of tool.
  if (OverrideSDKDefault) return FSDKVersion;
  return GetDotNetToolType() == TMwDotNetToolType::ttSDK ? GetDefaultSDKVersion() : GetDefaultFrameworkVersion();
}

// Code that sets both properties has to set OverrideSDKDefault first, or the version is lost
// without an error.
void TMwDotNetAction::SetSDKVersion(const std::string& value) {
  // In a file it may stand before the flag.
  if (OverrideSDKDefault || FObjectStates.Has(TObjectState::osReading)) FSDKVersion = value;
}

bool TMwDotNetAction::IsValidSDKVersion(const std::string& version) {
  // Compares numbers, since as text v10.0 would sort before v2.0.
  return VersionToBigInt(version) >= VersionToBigInt(GetMinimumSDKVersion());
}

std::string TMwDotNetAction::GetFrameWorkPath() {
  const PDotNetFrameWork framework = FindFramework(GetSDKVersion());
  if (!framework) return {};
  return Architecture == TMwDotNetArchitectureVer::ta64 ? framework->GetFrameWork64Location() : framework->GetFrameWorkLocation();
}

std::string TMwDotNetAction::GetSDKPath() {
  const PDotNetFrameWork framework = FindFramework(GetSDKVersion());
  if (!framework) return {};
  return Architecture == TMwDotNetArchitectureVer::ta64 ? framework->GetSDK64Location() : framework->GetSDKLocation();
}

std::string TMwDotNetAction::GetExecutable() {
  const PDotNetFrameWork framework = FindFramework(GetSDKVersion());
  const TMwDotNetToolType type = GetDotNetToolType();
  if (!framework) return {};
  // Such a tool goes by its bare name, but still only when the framework was found.
  if (type == TMwDotNetToolType::ttNone) return GetDotNetTool();
  const auto find = [&](TMwDotNetToolType where) { return framework->GetToolPath(GetDotNetTool(), where, Architecture); };
  std::string path = find(type == TMwDotNetToolType::ttSDK ? type : TMwDotNetToolType::ttFramework);
  // A ttBoth tool is looked for in the SDK only when the framework folder has no such file.
  if (type == TMwDotNetToolType::ttBoth && !TPathUtils::FileExists(path)) path = find(TMwDotNetToolType::ttSDK);
  return WithoutExpressions(path);
}

bool TMwDotNetAction::BeforeGetCommandLine() {
  // Raises, and so fails the action, when nobody can say what is installed.
  if (DotNetFrameWorkInfoService().GetInstalledFrameWorkCount() == 0) return FailWith(*this, {kNoFramework});
  const std::string version = GetSDKVersion();
  if (!IsValidSDKVersion(version)) {
    return FailWith(
        *this, {"The current SDK version (" + version + ") is less than the minimum version required (" + GetMinimumSDKVersion() + ")"});
  }
  const TMwDotNetToolType type = GetDotNetToolType();
  std::string folder, what = ".NET Framework";
  // This kind needs no folder, so the checks above are enough.
  if (type == TMwDotNetToolType::ttNone) return true;
  if (type != TMwDotNetToolType::ttSDK) folder = GetFrameWorkPath();
  // For ttBoth one of the two folders will do, and the framework's is asked for first.
  if (type != TMwDotNetToolType::ttFramework && folder.empty()) folder = GetSDKPath();
  if (!folder.empty()) return true;
  if (type == TMwDotNetToolType::ttSDK) what = ".NET SDK";
  if (type == TMwDotNetToolType::ttBoth) what = ".NET Framework or SDK";
  return FailWith(*this, {"The " + what + " version you are trying to use (" + version +
                          (Architecture == TMwDotNetArchitectureVer::ta64 ? " 64-bit" : "") +
                          ") is not installed. Change the version in the action properties or the default in the Stonemill Options."});
}

bool TMwDotNetAction::Validate(TMwActionValidationError& error) {
  const bool isValid = TMwExecuteAbstractAction::Validate(error);
  // The default is "None" only after every installed framework has been searched for an SDK, so
  // this error doesn't depend on the version that the action names.
  if (GetDotNetToolType() != TMwDotNetToolType::ttSDK || GetDefaultSDKVersion() != kNone) return isValid;
  error.AddError(
      ".NET SDK",
      "No .NET SDKs are currently installed. You will need to install at least one .NET Framework SDK in order to use this action.");
  return false;
}

// clang-format off
const TClass& TMwDotNetAction::Class() {
  using T = TMwDotNetAction;
  // SDKVersion is stored only while the flag is on, so a file doesn't pin the default of the
  // machine that saved it.
  static const TClass& info = Describe<T, TMwExecuteAbstractAction>("TMwDotNetAction")
      .Abstract()
      .Section(".NET version")
      // Read before the version, and always written: a new object may have chosen otherwise.
      .Published<&T::OverrideSDKDefault>("OverrideSDKDefault").Caption("Use a version of its own")
          .Help("Takes the version that sdkversion names, such as v3.5, in place of the one of the machine's options")
      .Published<&T::Architecture>("Architecture").Default(TMwDotNetArchitectureVer::ta32)
          .Help("Which tools are used")
      .Published<&T::GetSDKVersion, &T::SetSDKVersion>("SDKVersion").StoredIf<&T::IsSDKVersionStored>().Caption("Version")
          .Help("Such as v4.0. Counts only with overridesdkdefault = true");
  return info;
}

}  // namespace Brantex
