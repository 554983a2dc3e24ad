/*
 * Declares the action that runs regsvcs.exe, with the enum that chooses between creating, finding
 * and uninstalling. The public fields hold the settings from which GetCommandLine builds the
 * arguments, and the tool is sought in the framework's folder alone.
 */
#pragma once
#include "PlugIns/DotNetFrameWork/MwDotNetAction.h"

namespace Brantex {

enum class TSvcCreateMode { raFindCreate, raFindExpect, raCreate, raUninstall };
// The strings follow the enumerators in name and order, and the switches they mention have to
// match those that GetCommandLine adds.
CORVANE_ENUM(TSvcCreateMode, "raFindCreate: Find or create COM+ application and register types (/fc)",
             "raFindExpect: Find existing COM+ application and register types (/fc /exapp)",
             "raCreate: Create new COM+ application and register types (/c)", "raUninstall: Uninstall types (/u)")

// Puts the serviced components of an assembly into a COM+ application, or takes them out.
class TRegsvcsAction : public TMwDotNetAction {
 public:
  CORVANE_CLASS(TRegsvcsAction)
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + AssemblyFile + " ]"; }
  TMwDotNetToolType GetDotNetToolType() override { return TMwDotNetToolType::ttFramework; }
  std::string GetDotNetTool() override { return "regsvcs.exe"; }

  TFileName AssemblyFile;
  TFolderName AppRootDir;
  std::string AppName;
  TSvcCreateMode CreateMode = TSvcCreateMode::raFindCreate;
  // raUninstall ignores all three, and raCreate ignores NoReconfigure as well.
  bool ComponentsOnly = false, UseExistingTypeLibrary = false, NoReconfigure = false;
  std::string PartitionName;
  TFileName TlbFileName;  // a relative one lies beside the assembly
  bool QuietMode = false;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
  std::string GetStartingDir(const std::string& exe) override;

 private:
  // Set by GetCommandLine, without quotes or a trailing delimiter, and read by GetStartingDir.
  std::string FFolder;  // of the assembly
};

}  // namespace Brantex
