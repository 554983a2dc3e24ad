#pragma once
#include "Core/Actions/ExecuteBaseAction.h"
#include "Core/Options/Interfaces.h"

namespace Brantex {

enum class TDemeanorNamingOption { dnoName, dnoNumeric, dnoUnicode };
CORVANE_ENUM(TDemeanorNamingOption, "dnoName", "dnoNumeric", "dnoUnicode")
enum class TDemeanorCategory { dcEnumerations, dcEvents, dcFields, dcMethods, dcParameters, dcProperties, dcTypes, dcResources };
CORVANE_ENUM(TDemeanorCategory, "dcEnumerations", "dcEvents", "dcFields", "dcMethods", "dcParameters", "dcProperties", "dcTypes",
             "dcResources")
using TDemeanorCategories = TSet<TDemeanorCategory>;

class TMwDemeanorOptions : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TMwDemeanorOptions)
  TMwDemeanorOptions() : TMwOptionsObject({.Name = "Demeanor", .Key = "Demeanor", .Category = ".Net Tools"}) {}
  void LoadOptions(const TMwOptionsStore& reader) override;

  std::string DemeanorExe;
};

class TMwDemeanorAction : public TMwExecuteAbstractAction {
 public:
  CORVANE_CLASS(TMwDemeanorAction)
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + AssemblyName + " ]"; }
  bool Validate(TMwActionValidationError& error) override;

  TFileName AssemblyName, ReportFile;
  TFolderName OutputFolder;
  bool ObfuscateAll = false, CompilerControlled = false, InSitu = false, ForceParameters = false, Verbose = false;
  std::shared_ptr<TStrings> Exclude = New<TStrings>(), RegularExpressions = New<TStrings>();
  TDemeanorNamingOption Naming = TDemeanorNamingOption::dnoName;
  TDemeanorCategories ObfuscateCategories = TDemeanorCategories::FromMask(0xFF);

  // Only kept.
  bool IsEnterprise = false, EnterpriseApplication = false, EnterpriseEncryptStrings = false, EnterpriseNoSerializable = false;
  std::string EnterpriseAssemblyName, EnterpriseConfigFile;
  std::shared_ptr<TStrings> EnterpriseExcludeAssemblyName = New<TStrings>(), EnterpriseSatelliteAssemblies = New<TStrings>();

 protected:
  std::string GetExecutable() override;
  std::string GetStartingDir(const std::string& exe) override { return {}; }
  bool GetCommandLine(TCommandLine& builder) override;
  bool InterpretResult(int exitCode) override;
};

}  // namespace Brantex
