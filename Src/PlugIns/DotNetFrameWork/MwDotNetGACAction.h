#pragma once
#include "PlugIns/DotNetFrameWork/MwDotNetAction.h"

namespace Brantex {

// Base of the actions on the global assembly cache.
class TMwGACAction : public TMwDotNetAction {
 public:
  CORVANE_CLASS(TMwGACAction)
  std::string GetActionName() const override { return "GAC Util"; }
  TMwDotNetToolType GetDotNetToolType() override { return TMwDotNetToolType::ttSDK; }
  std::string GetDotNetTool() override { return "gacutil.exe"; }

  std::string AssemblyName;
  TFileName AssemblyPath, AssemblyListFile;
  bool UseListFile = false, Force = false;
  bool ReferenceCount = false;  // the assembly is installed for somebody, whom these three name
  std::string RefScheme, RefID, RefDescription;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
};

class TGACInstallAction : public TMwGACAction {
 public:
  CORVANE_CLASS(TGACInstallAction)
  bool Validate(TMwActionValidationError& error) override;
  std::string GetActionName() const override { return "GAC Install"; }
  std::string GetFormattedDescription() override;
  std::string GetQuickHelpFilename() override { return "Plugins\\GACInstall.html"; }
  int GetHelpTopicID() override { return 2630; }

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
};

class TGACUninstallAction : public TMwGACAction {
 public:
  CORVANE_CLASS(TGACUninstallAction)
  bool Validate(TMwActionValidationError& error) override;
  std::string GetActionName() const override { return "GAC Uninstall"; }
  std::string GetFormattedDescription() override;
  std::string GetQuickHelpFilename() override { return "Plugins\\GACUninstall.html"; }
  int GetHelpTopicID() override { return 2640; }

  bool UseAssemblyPath = false;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
};

class TGACListAction : public TMwGACAction {
 public:
  CORVANE_CLASS(TGACListAction)
  std::string GetActionName() const override { return "GAC Download Cache"; }
  std::string GetQuickHelpFilename() override { return "Plugins\\GACList.html"; }
  int GetHelpTopicID() override { return 2650; }

  bool DeleteDownloadCache = false;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
};

}  // namespace Brantex
