#pragma once
#include "PlugIns/DotNetFrameWork/MwDotNetAction.h"

namespace Brantex {

// Base of the actions that run the native image generator.
class TMwNGen20BaseAction : public TMwDotNetAction {
 public:
  CORVANE_CLASS(TMwNGen20BaseAction)
  std::string GetMinimumSDKVersion() override { return "v2.0"; }
  TMwDotNetToolType GetDotNetToolType() override { return TMwDotNetToolType::ttFramework; }
  std::string GetDotNetTool() override { return "ngen.exe"; }
  virtual std::string GetNGenCommand() = 0;

  bool Queued = false;  // the native image service does the work later
  bool Verbose = false;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
  std::string GetStartingDir(const std::string& exe) override { return {}; }
  virtual bool AddAssembly(TCommandLine& builder) { return true; }
  virtual std::string GetQueueSwitch() { return "/queue"; }
};

// Base of those that work on one assembly.
class TMwNGen20AssemblyAction : public TMwNGen20BaseAction {
 public:
  CORVANE_CLASS(TMwNGen20AssemblyAction)
  std::string GetFormattedDescription() override {
    return GetActionName() + " [ " + (UseAssemblyName ? AssemblyName : AssemblyPath) + " ]";
  }

  std::string AssemblyName;  // in the global assembly cache
  TFileName AssemblyPath;
  bool UseAssemblyName = false;
  bool Debug = false, Profile = false, NoDep = false;
  bool UseExecConfig = false;
  TFileName ExeConfigPath;
  bool UseAppBase = false;
  TFolderName AppBasePath;

 protected:
  std::string GetStartingDir(const std::string& exe) override;
  bool AddAssembly(TCommandLine& builder) override;
};

class TMwNGen20InstallAction : public TMwNGen20AssemblyAction {
 public:
  CORVANE_CLASS(TMwNGen20InstallAction)
  std::string GetNGenCommand() override { return "install"; }

  int QueuePriority = 3;  // 1 is the highest

 protected:
  std::string GetQueueSwitch() override { return "/queue:" + std::to_string(QueuePriority); }
};

class TMwNGen20UninstallAction : public TMwNGen20AssemblyAction {
 public:
  CORVANE_CLASS(TMwNGen20UninstallAction)
  std::string GetNGenCommand() override { return "uninstall"; }
};

class TMwNGen20UpdateAction : public TMwNGen20BaseAction {
 public:
  CORVANE_CLASS(TMwNGen20UpdateAction)
  std::string GetNGenCommand() override { return "update"; }
};

}  // namespace Brantex
