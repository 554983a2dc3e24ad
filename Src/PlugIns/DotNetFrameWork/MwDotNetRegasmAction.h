#pragma once
#include "PlugIns/DotNetFrameWork/MwDotNetAction.h"

namespace Brantex {

enum class TRegAsmMode { asmRegister, asmUnregister, asmGenerateRegFile, asmGenAndRegTLB };
CORVANE_ENUM(TRegAsmMode, "asmRegister: Register assembly", "asmUnregister: Unregister assembly",
             "asmGenerateRegFile: Write a registry script", "asmGenAndRegTLB: Make a type library and register it")

// Makes the classes of an assembly known to COM.
class TMwRegasmAction : public TMwDotNetAction {
 public:
  CORVANE_CLASS(TMwRegasmAction)
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + AssemblyPath + " ]"; }
  TMwDotNetToolType GetDotNetToolType() override { return TMwDotNetToolType::ttFramework; }
  std::string GetDotNetTool() override { return "Regasm.exe"; }

  TRegAsmMode RegAsmMode = TRegAsmMode::asmRegister;
  TFileName AssemblyPath;
  TFileName ExportToTLB;  // the type library
  TFileName GenRegFile;
  bool Codebase = false, Registered = false;
  std::string AsmPath;  // only kept for projects that have it
  bool NoLogo = false, Silent = false, Verbose = false;
  bool UnregisterTlb = false;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;

 private:
  bool AddFile(TCommandLine& builder, const char* name, const char* caption, const TFileName& file, bool isBareAllowed);
};

}  // namespace Brantex
