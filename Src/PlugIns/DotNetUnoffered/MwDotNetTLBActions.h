#pragma once
#include "PlugIns/DotNetFrameWork/MwDotNetAction.h"

namespace Brantex {

// Writes the type library of an assembly, for COM.
class TTLBExportAction : public TMwDotNetAction {
 public:
  CORVANE_CLASS(TTLBExportAction)
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + AssemblyName + " ]"; }
  TMwDotNetToolType GetDotNetToolType() override { return TMwDotNetToolType::ttSDK; }
  std::string GetDotNetTool() override { return "TLBExp.exe"; }

  TFileName OutputFile, AssemblyName;
  bool NoLogo = false, Silent = false;
  TFileName NamesCaseFile;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
};

// Makes an assembly of a type library, for .NET programs that use COM.
class TTLBImportAction : public TMwDotNetAction {
 public:
  CORVANE_CLASS(TTLBImportAction)
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + TypeLibraryName + " ]"; }
  TMwDotNetToolType GetDotNetToolType() override { return TMwDotNetToolType::ttSDK; }
  std::string GetDotNetTool() override { return "TLBImp.exe"; }

  TFileName TypeLibraryName, AssemblyOutFile;
  std::string Namespace, AsmVersion;
  std::shared_ptr<TStrings> References = New<TStrings>();
  TFileName PublicKeyFile, KeyFile;
  std::string KeyContainer;
  bool DelaySign = false, AllowUnsafe = false, NoLogo = false, Silent = false, Verbose = false, Primary = false, SysArray = false;
  bool Transform = false, StrictRef = false;
  std::string ResourceID;  // of the library within its file

 protected:
  bool GetCommandLine(TCommandLine& builder) override;

 private:
  bool AddReferences(TCommandLine& builder);
};

}  // namespace Brantex
