#pragma once
#include "PlugIns/DotNetFrameWork/MwDotNetAction.h"

namespace Brantex {

enum class TMwDotNetManifestMode { mmApplication, mmDeployment, mmUpdate };
CORVANE_ENUM(TMwDotNetManifestMode, "mmApplication", "mmDeployment", "mmUpdate")

// Makes or updates the manifests with which an application is deployed.
class TMwMageAction : public TMwDotNetAction {
 public:
  CORVANE_CLASS(TMwMageAction)
  TMwMageAction() { LiveCapture = false; }
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + ProjectName + " ]"; }
  TMwDotNetToolType GetDotNetToolType() override { return TMwDotNetToolType::ttSDK; }
  std::string GetDotNetTool() override { return "mage.exe"; }

  TFolderName ProjectPath;  // in which the tool runs
  std::string ProjectName;
  TFolderName ApplicationFilesPath;
  std::string Version;
  bool InstallLocal = true;
  TMwDotNetManifestMode ManifestType = TMwDotNetManifestMode::mmApplication;
  TFileName Certificate;
  TSecretText CertPassword;
  bool SignManifest = false;  // only kept for projects that have it
  std::string ProviderUrl;
  TFileName AppManifestPath, AppToFile, DeployToFile, UpdateTarget;
  std::string TargetProcessor = "msil", TrustLevel = "Intranet";

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
  std::string GetStartingDir(const std::string& exe) override;
  void OnProcessOutput(TStrings& output) override;
  bool InterpretResult(int exitCode) override { return exitCode == 0 && FIsUnderstood; }

 private:
  bool AddMode(TCommandLine& builder);
  bool AddCommon(TCommandLine& builder);
  bool FIsUnderstood = true;
};

}  // namespace Brantex
