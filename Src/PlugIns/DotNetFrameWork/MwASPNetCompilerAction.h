/*
 * Declares the action that runs aspnet_compiler.exe, with the enums that choose how the
 * application is named and how its assemblies are signed. The public fields are the settings, and
 * the private methods each turn one group of them into arguments. The base class uses the tool's
 * name, kind and minimum version given here to find the executable and to refuse a run.
 */
#pragma once
#include "PlugIns/DotNetFrameWork/MwDotNetAction.h"

namespace Brantex {

enum class TPathSpecifier { apVirtual, apMetabase, apVirtualPhysical };
// Each string begins with the name of its enumerator, in the same order, so a change to the enum
// has to be made here too.
CORVANE_ENUM(TPathSpecifier, "apVirtual: By virtualdirpath", "apMetabase: By fullmetabasepath",
             "apVirtualPhysical: By virtualdirpath and physicaldirpath")
enum class TStrongName { snNone, snKeyFile, snKeyContainer };
CORVANE_ENUM(TStrongName, "snNone: Do not sign assembly with strong name key", "snKeyFile: Sign it with the key in keyfilepath",
             "snKeyContainer: Sign it with the key in keycontainername")

// Compiles a web application before anybody asks for its pages, in place or into another folder.
class TASPNetCompilerAction : public TMwDotNetAction {
 public:
  CORVANE_CLASS(TASPNetCompilerAction)
  bool Validate(TMwActionValidationError& error) override { return true; }
  std::string GetFormattedDescription() override;
  // Init falls back to this version when the configured one is lower, and BeforeGetCommandLine
  // refuses to run below it.
  std::string GetMinimumSDKVersion() override { return "v2.0"; }
  TMwDotNetToolType GetDotNetToolType() override { return TMwDotNetToolType::ttFramework; }
  std::string GetDotNetTool() override { return "aspnet_compiler.exe"; }

  TPathSpecifier UsePathSpecifier = TPathSpecifier::apVirtual;
  std::string FullMetabasePath;
  // The slash is the root of the site, so the default apVirtual has a value from the start.
  std::string VirtualDirPath = "/";
  TFolderName PhysicalDirPath;
  bool MakeUpdatable = false, Overwrite = false, Debug = false, FixedNames = false;  // with a target folder
  bool UseTargetDir = false;
  TFolderName TargetDirPath;
  bool FullRebuild = false;  // in place
  TStrongName UseStrongName = TStrongName::snNone;
  TFileName KeyFilePath;
  std::string KeyContainerName;
  bool AllowPartiallyTrusted = false, DelaySigning = false;  // with a key container
  bool ErrorStack = false;
  TFolderName StartingDirectory;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
  std::string GetStartingDir(const std::string& exe) override;

 private:
  bool AddLocation(TCommandLine& builder);
  bool AddTarget(TCommandLine& builder);
  bool AddStrongName(TCommandLine& builder);
};

}  // namespace Brantex
