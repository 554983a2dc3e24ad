/*
 * Declares the actions that run gacutil.exe: a base with the shared settings, and one class each
 * for installing, uninstalling and the download cache. The base's GetCommandLine adds what
 * installing and uninstalling have in common, and those two call it before they add their own
 * switch. The tool is sought in an SDK, so a framework without one isn't enough.
 */
#pragma once
#include "PlugIns/DotNetFrameWork/MwDotNetAction.h"

namespace Brantex {

// Base of the actions on the global assembly cache.
class TMwGACAction : public TMwDotNetAction {
 public:
  CORVANE_CLASS(TMwGACAction)
  TMwDotNetToolType GetDotNetToolType() override { return TMwDotNetToolType::ttSDK; }
  std::string GetDotNetTool() override { return "gacutil.exe"; }

  // Only uninstalling reads this, and only when neither a list file nor an assembly path is
  // chosen.
  std::string AssemblyName;
  TFileName AssemblyPath, AssemblyListFile;
  // UseListFile takes precedence over a single path or name.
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
  std::string GetFormattedDescription() override;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
};

class TGACUninstallAction : public TMwGACAction {
 public:
  CORVANE_CLASS(TGACUninstallAction)
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;

  bool UseAssemblyPath = false;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
};

// Overrides Execute too, because on Mono there is nothing to start.
class TGACListAction : public TMwGACAction {
 public:
  CORVANE_CLASS(TGACListAction)
  bool Execute() override;

  bool DeleteDownloadCache = false;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
};

}  // namespace Brantex
