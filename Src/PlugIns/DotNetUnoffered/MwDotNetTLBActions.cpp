#include "PlugIns/DotNetUnoffered/MwDotNetTLBActions.h"

#include "Core/Actions/Helpers.h"
#include "Core/Utils/TextParts.h"
#include "PlugIns/DotNetFrameWork/ToolArguments.h"

namespace Brantex {

bool TTLBExportAction::GetCommandLine(TCommandLine& builder) {
  builder.DefaultValueSeparator = "";
  if (!AddValues(*this, builder, qtDouble, {{"", AssemblyName, "AssemblyName", true}, {"/out:", OutputFile, "OutputFile", true}}))
    return false;
  AddSwitches(builder, {{NoLogo, "/nologo"}, {Silent, "/silent"}});
  return AddValue(*this, builder, qtDouble, {"/names:", NamesCaseFile, "NamesCaseFile"});
}

bool TTLBImportAction::GetCommandLine(TCommandLine& builder) {
  builder.DefaultValueSeparator = "";
  std::string library, resource;
  if (!Expand("TypeLibraryName", TypeLibraryName, library) || !Expand("Resource ID", ResourceID, resource, MayBeEmpty)) return false;
  builder.AddArgument({}, resource.empty() ? library : StripQuotes(library) + "\\" + resource, qtDouble);
  if (!AddValues(*this, builder, qtDouble,
                 {{"/out:", AssemblyOutFile, "AssemblyOutFile"},
                  {"/namespace:", Namespace, "Namespace"},
                  {"/asmversion:", AsmVersion, "AsmVersion"}}) ||
      !AddReferences(builder) ||
      !AddValues(*this, builder, qtDouble,
                 {{"/publickey:", PublicKeyFile, "PublicKeyFile"},
                  {"/keyfile:", KeyFile, "KeyFile"},
                  {"/keycontainer:", KeyContainer, "KeyContainer"}}))
    return false;
  AddSwitches(builder, {{Transform, "/transform:DispRet"},
                        {DelaySign, "/delaysign"},
                        {AllowUnsafe, "/unsafe"},
                        {NoLogo, "/nologo"},
                        {Silent, "/silent"},
                        {Verbose, "/verbose"},
                        {Primary, "/primary"},
                        {SysArray, "/sysarray"},
                        {StrictRef, "/strictref"}});
  return true;
}

bool TTLBImportAction::AddReferences(TCommandLine& builder) {
  for (int i = 0; i < References->Count(); ++i) {
    const TFileName reference = References->Get(i);
    const std::string caption = "Reference " + std::to_string(i + 1);
    if (!AddValue(*this, builder, qtDouble, {"/reference:", reference, caption.c_str()})) return false;
  }
  return true;
}

bool TTLBExportAction::Validate(TMwActionValidationError& error) {
  bool isValid = TMwDotNetAction::Validate(error);
  isValid &= Require(error, OutputFile, "OutputFile", "Output filename has not been set");
  isValid &= Require(error, AssemblyName, "AssemblyName", "Assembly name has not been set");
  return isValid;
}

bool TTLBImportAction::Validate(TMwActionValidationError& error) {
  bool isValid = TMwDotNetAction::Validate(error);
  isValid &= Require(error, TypeLibraryName, "TypeLibraryName", "Type Library name has not been set");
  isValid &= Require(error, AssemblyOutFile, "AssemblyOutFile", "Assembly output filename has not been set");
  return isValid;
}

// clang-format off
const TClass& TTLBExportAction::Class() {
  using T = TTLBExportAction;
  static const TClass& info = Describe<T, TMwDotNetAction>("TTLBExportAction")
      .Title("Type Library Export").HelpPage(2730, "Plugins\\DotNetTLBExport.html")
      .StoredAs("ttlbexportaction")
      .Summary("Writes the type library of an assembly.")
      .Section("Type library")
      .Published<&T::OutputFile>("OutputFile").Caption("Output type library")
      .Published<&T::AssemblyName>("AssemblyName").Caption("Assembly")
      .Published<&T::NoLogo>("NoLogo").Default(false)
      .Published<&T::Silent>("Silent").Default(false).Help("Says nothing when all went well")
      .Published<&T::NamesCaseFile>("NamesCaseFile").Caption("Names file").Help("Says which letters of names are capitals");
  return info;
}

const TClass& TTLBImportAction::Class() {
  using T = TTLBImportAction;
  static const TClass& info = Describe<T, TMwDotNetAction>("TTLBImportAction")
      .Title("Type Library Import").HelpPage(2720, "Plugins\\DotNetTLBImport.html")
      .StoredAs("ttlbimportaction")
      .Summary("Makes an assembly of a type library.")
      .Section("Type library")
      .Published<&T::TypeLibraryName>("TypeLibraryName").Caption("Type library")
      .Published<&T::ResourceID>("ResourceID").Caption("Resource ID").Help("Of the type library, in a file that holds several")
      .Section("Assembly")
      .Published<&T::AssemblyOutFile>("AssemblyOutFile").Caption("Output assembly")
      .Published<&T::Namespace>("Namespace")
      .Published<&T::AsmVersion>("AsmVersion").Caption("Version")
      .Published<&T::References>("References").Help("Assemblies whose types the library uses, one a line")
      .Published<&T::StrictRef>("StrictRef").Default(false).Help("Uses only these references")
      .Published<&T::AllowUnsafe>("AllowUnsafe").Default(false).Help("Calls are not checked at run time")
      .Published<&T::Primary>("Primary").Default(false).Help("Makes the primary interop assembly")
      .Published<&T::SysArray>("SysArray").Default(false).Help("Takes each SAFEARRAY for a System.Array")
      .Published<&T::Transform>("Transform").Default(false).Help("Methods of dispatch interfaces return their [out, retval] parameter")
      .Section("Strong name")
      .Published<&T::PublicKeyFile>("PublicKeyFile").Caption("Public key file")
      .Published<&T::KeyFile>("KeyFile").Caption("Key file")
      .Published<&T::KeyContainer>("KeyContainer").Caption("Key container")
      .Published<&T::DelaySign>("DelaySign").Default(false).Help("Leaves room for a signature that comes later")
      .Section("Output")
      .Published<&T::NoLogo>("NoLogo").Default(false)
      .Published<&T::Silent>("Silent").Default(false).Help("Says only what went wrong")
      .Published<&T::Verbose>("Verbose").Default(false);
  return info;
}

}  // namespace Brantex
