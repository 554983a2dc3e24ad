#include "PlugIns/DotNetUnoffered/MwDotNetMageAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/Utils/Path.h"
#include "PlugIns/DotNetFrameWork/ToolArguments.h"

namespace Brantex {

bool TMwMageAction::GetCommandLine(TCommandLine& builder) {
  FIsUnderstood = true;
  return AddMode(builder);
}

bool TMwMageAction::AddMode(TCommandLine& builder) {
  if (ManifestType == TMwDotNetManifestMode::mmUpdate) {
    builder.AddArgument("-Update", {}, qtNone);
    return AddValue(*this, builder, qtDouble, {"", UpdateTarget, "TargetManifest", true}) && AddCommon(builder);
  }
  if (ManifestType == TMwDotNetManifestMode::mmDeployment) {
    builder.AddArgument("-New Deployment", {}, qtNone);
    if (!AddCommon(builder) || !AddValues(*this, builder, qtDouble,
                                          {{"-ToFile", DeployToFile, "ToFilename"},
                                           {"-AppManifest", AppManifestPath, "AppManifestPath", true},
                                           {"-ProviderUrl", ProviderUrl, "ProviderUrl", true}}))
      return false;
    builder.AddArgument("-Install", InstallLocal ? "true" : "false", qtDouble);
    return true;
  }
  builder.AddArgument("-New Application", {}, qtNone);
  if (!AddCommon(builder) || !AddValue(*this, builder, qtDouble, {"-ToFile", AppToFile, "ToFilename"})) return false;
  if (TrustLevel != "Intranet" && !AddValue(*this, builder, qtDouble, {"-TrustLevel", TrustLevel, "TrustLevel"})) return false;
  std::string files;
  if (!Expand("ApplicationFilesPath", ApplicationFilesPath, files)) return false;
  builder.AddArgument("-FromDirectory", TPathUtils::RemoveTrailingPathDelimiter(files), qtDouble);
  return true;
}

bool TMwMageAction::AddCommon(TCommandLine& builder) {
  if (!AddValues(*this, builder, qtDouble, {{"-Name", ProjectName, "ProjectName", true}, {"-Version", Version, "Version"}})) return false;
  if (TargetProcessor != "msil" && !AddValue(*this, builder, qtDouble, {"-Processor", TargetProcessor, "TargetProcessor"})) return false;
  std::string password;
  if (!AddValue(*this, builder, qtDouble, {"-CertFile", Certificate, "Certificate"}) ||
      !Expand("CertPassword", CertPassword, password, MayBeEmpty))
    return false;
  if (!password.empty()) builder.AddPasswordArgument("-Password", password, qtDouble);
  return true;
}

std::string TMwMageAction::GetStartingDir(const std::string&) { return ExpandWorkingFolder(*this, ProjectPath); }

void TMwMageAction::OnProcessOutput(TStrings& output) {
  for (const std::string& line : output) {
    if (line.find("Unrecognized command line argument") == line.npos) continue;
    FIsUnderstood = false;
    LogError(line);
  }
}

bool TMwMageAction::Validate(TMwActionValidationError& error) {
  bool isValid = TMwDotNetAction::Validate(error);
  isValid &= Require(error, ProjectPath, "ProjectPath", "Project path is not set");
  isValid &= Require(error, ProjectName, "ProjectName", "Project name is not set");
  if (ManifestType == TMwDotNetManifestMode::mmApplication)
    isValid &= Require(error, ApplicationFilesPath, "ApplicationFilesPath", "Application files path is not set");
  if (ManifestType == TMwDotNetManifestMode::mmDeployment) isValid &= Require(error, AppManifestPath, "AppManifestPath", "Path not set");
  if (!CertPassword.empty()) isValid &= Require(error, Certificate, "Certificate", "A Certificate has not been set");
  return isValid;
}

// clang-format off
const TClass& TMwMageAction::Class() {
  using T = TMwMageAction;
  static const TClass& info = Describe<T, TMwDotNetAction>("TMwMageAction")
      .Title("Manifest Generation and Editing Tool [MAGE]").HelpPage(6900, "Plugins\\DotNetMage.html")
      .StoredAs("tmwmageaction")
      .Summary("Makes or updates the manifests with which an application is deployed.")
      .Section("Manifest")
      .Published<&T::ManifestType>("ManifestType").Help("Of an application or of its deployment; or updates the target manifest")
      .Published<&T::ProjectPath>("ProjectPath").Caption("Project folder").Help("In which the tool runs")
      .Published<&T::ProjectName>("ProjectName").Caption("Project name")
      .Published<&T::Version>("Version")
      .Published<&T::TargetProcessor>("TargetProcessor").Caption("Target processor").Help("msil, x86, ia64 or amd64")
      .Section("Application")
      .Published<&T::ApplicationFilesPath>("ApplicationFilesPath").Caption("Application files")
      .Published<&T::TrustLevel>("TrustLevel").Caption("Trust level").Help("Internet, Intranet or FullTrust")
      .Published<&T::AppToFile>("AppToFile").Caption("Output file").Help("Empty: the tool chooses its name")
      .Section("Deployment")
      .Published<&T::AppManifestPath>("AppManifestPath").Caption("Application manifest")
      .Published<&T::ProviderUrl>("ProviderUrl").Caption("Provider URL").Help("Where updates come from")
      .Published<&T::InstallLocal>("InstallLocal").Default(true).Help("The application is installed, not only run from there")
      .Published<&T::DeployToFile>("DeployToFile").Caption("Output file").Help("Empty: the tool chooses its name")
      .Section("Update")
      .Published<&T::UpdateTarget>("UpdateTarget").Caption("Target manifest")
      .Section("Signature")
      .Published<&T::Certificate>("Certificate").Caption("Certificate file")
      .Published<&T::CertPassword>("CertPassword").Encrypted().Caption("Certificate password")
          .Help("Users of this machine can see it while the tool runs")
      .Published<&T::SignManifest>("SignManifest").Default(false).Hidden();
  return info;
}

}  // namespace Brantex
