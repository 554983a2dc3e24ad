#include "PlugIns/DotNetFrameWork/MwDotNetRegasmAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/Utils/TextParts.h"
#include "PlugIns/DotNetFrameWork/ToolArguments.h"

namespace Brantex {

// The tool wants the file in the same argument: /tlb:file. Without one it takes a name of its own, if the bare switch is given.
bool TMwRegasmAction::AddFile(TCommandLine& builder, const char* name, const char* caption, const TFileName& file, bool isBareAllowed) {
  TFullPath path;
  if (!Expand(caption, file, path, MayBeEmpty)) return false;
  if (!path.empty()) builder.AddArgument(name, ":" + StripQuotes(path), qtDouble);
  else if (isBareAllowed) builder.AddArgument(name, {}, qtDouble);
  return true;
}

bool TMwRegasmAction::GetCommandLine(TCommandLine& builder) {
  builder.DefaultValueSeparator = "";
  if (!AddFullValues(*this, builder, qtDouble, {{"", AssemblyPath, "Assembly", true}})) return false;
  const bool unregisters = RegAsmMode == TRegAsmMode::asmUnregister;
  if (unregisters) {
    builder.AddArgument("/unregister", {}, qtNone);
    if (!AddFile(builder, "/tlb", "Tlb File", ExportToTLB, false)) return false;
  }
  if (RegAsmMode == TRegAsmMode::asmGenerateRegFile && !AddFile(builder, "/regfile", "Reg File", GenRegFile, true)) return false;
  if ((RegAsmMode == TRegAsmMode::asmGenAndRegTLB || (unregisters && UnregisterTlb)) &&
      !AddFile(builder, "/tlb", "Tlb File", ExportToTLB, true))
    return false;
  AddSwitches(builder,
              {{Codebase, "/codebase"}, {Registered, "/registered"}, {NoLogo, "/nologo"}, {Silent, "/silent"}, {Verbose, "/verbose"}});
  return true;
}

bool TMwRegasmAction::Validate(TMwActionValidationError& error) {
  bool isValid = TMwDotNetAction::Validate(error);
  isValid &= Require(error, AssemblyPath, "AssemblyPath", "Assembly has not been set");
  if (RegAsmMode == TRegAsmMode::asmGenerateRegFile) isValid &= Require(error, GenRegFile, "GenRegFile", "Reg file has not been set");
  if (RegAsmMode == TRegAsmMode::asmGenAndRegTLB)
    isValid &= Require(error, ExportToTLB, "ExportToTLB", "Type Library file has not been set");
  return isValid;
}

// clang-format off
const TClass& TMwRegasmAction::Class() {
  using T = TMwRegasmAction;
  static const TClass& info = Describe<T, TMwDotNetAction>("TMwRegasmAction")
      .Title("Register Assembly in COM [REGASM]").HelpPage(2710, "Plugins\\DotNetRegASM.html")
      .StoredAs("tmwregasmaction")
      .Summary("Registers the classes of a .NET assembly for COM, or removes them. Mono has no tool for that: without another one the action fails.")
      .Section("Assembly")
      .Published<&T::RegAsmMode>("RegAsmMode").Caption("Mode")
          .Help("What it does")
      .Published<&T::AssemblyPath>("AssemblyPath").Caption("Assembly file")
      .Published<&T::ExportToTLB>("ExportToTLB").Caption("Type library file")
          .Help("The type library that asmGenAndRegTLB makes, or that asmUnregister removes from the registry")
      .Published<&T::GenRegFile>("GenRegFile").Caption("Registry script file").Help("The registry script that asmGenerateRegFile writes")
      .Published<&T::UnregisterTlb>("UnregisterTlb").Default(false).Caption("Unregister the type library too")
          .Help("Whether asmUnregister removes the type library too; if exporttotlb names one, it always does")
      .Section("Options")
      .Published<&T::Codebase>("Codebase").Default(false).Help("Adds where the assembly is to the registry")
      .Published<&T::Registered>("Registered").Default(false).Help("Refers only to type libraries that are registered already")
      .Published<&T::AsmPath>("AsmPath").Hidden()
      .Published<&T::NoLogo>("NoLogo").Default(false)
      .Published<&T::Silent>("Silent").Default(false).Help("Says nothing when all went well")
      .Published<&T::Verbose>("Verbose").Default(false);
  return info;
}

}  // namespace Brantex
