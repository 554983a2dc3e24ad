#include "PlugIns/DotNetUnoffered/MwDemeanorAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/Actions/Validation.h"
#include "Core/Options/Service.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/Registry.h"
#include "Platform/Files.h"
#include "PlugIns/DotNetTools/MwDotNetUtils.h"
#include "PlugIns/DotNetFrameWork/ToolArguments.h"

namespace Brantex {

void TMwDemeanorOptions::LoadOptions(const TMwOptionsStore& reader) {
  TMwOptionsObject::LoadOptions(reader);
  if (DemeanorExe.empty())
    DemeanorExe = FindAssemblyPath("Demeanor.exe", HKEY_CURRENT_USER, "\\SOFTWARE\\Microsoft\\Installer\\Assemblies");
  std::string folder;
  if (DemeanorExe.empty() &&
      RegGetString(HKEY_CURRENT_USER, "Software\\Wise Owl, Inc.\\Demeanor for .NET, Personal Edition\\InstallDir", folder) &&
      !folder.empty()) {
    DemeanorExe = TPathUtils::EnsureTrailingDelimiter(folder) + "Demeanor.exe";
  }
  ClearModified();
}

// clang-format off
const TClass& TMwDemeanorOptions::Class() {
  static const TClass& info = Describe<TMwDemeanorOptions, TMwOptionsObject>("TMwDemeanorOptions")
      .Published<&TMwDemeanorOptions::DemeanorExe>("DemeanorExe");
  return info;
}
// clang-format on

// ---- The action ------------------------------------------------------------------------------------------------------------------------

bool TMwDemeanorAction::Validate(TMwActionValidationError& error) {
  bool result = TMwExecuteAbstractAction::Validate(error);
  if (!FileOps::IsFile(TPathUtils::Native(Expand(GetExecutable(), BestPossible)))) {
    error.AddError("Demeanor Options", "Path to demeanor.exe not specified or not found", "Demeanor");
    result = false;
  }
  return Require(error, AssemblyName, "AssemblyName", "Assembly name has not been set") && result;
}

std::string TMwDemeanorAction::GetExecutable() {
  const auto options = OptionsService().Find<TMwDemeanorOptions>();
  return options ? options->DemeanorExe : std::string();
}

bool TMwDemeanorAction::GetCommandLine(TCommandLine& builder) {
  builder.DefaultValueSeparator = "";
  AddSwitches(builder, {{ObfuscateAll, "/all"}, {CompilerControlled, "/cc"}, {InSitu, "/insitu"}, {Verbose, "/v"}});
  if (!Exclude->Empty()) AddNameAndValue(builder, "/x:", Exclude->GetCommaText());
  for (const std::string& pattern : *RegularExpressions) AddNameAndValue(builder, "/xr:", pattern);
  builder.AddArgument(TextOf(Naming, {"/names:alpha", "/names:numeric", "/names:unicode"}), {}, qtNone);

  TFullPath folder, report, assembly;
  if (!Expand("Output Folder", OutputFolder, folder, MayBeEmpty) || !Expand("Report File", ReportFile, report, MayBeEmpty)) return false;
  try {
    if (!folder.empty()) ForceDirectories(folder);
    if (!report.empty()) ForceDirectories(FileOps::FolderOf(report));
  } catch (const Exception& e) {
    return FailWith(*this, {e.Message()});
  }
  if (!folder.empty()) builder.AddArgument("/out:", folder, qtAutoDouble);
  if (!report.empty()) builder.AddArgument("/report:", report, qtAutoDouble);

  const TEnumInfo& categories = EnumInfoOf<TDemeanorCategory>();
  for (size_t i = 0; i < categories.Members.size(); ++i) {
    if (!ObfuscateCategories.Has(TDemeanorCategory(i))) builder.AddArgument("/no" + categories.Members[i].substr(2), {}, qtNone);
  }
  if (ForceParameters) builder.AddArgument("/forceparameters", {}, qtNone);
  if (!Expand("Assembly Name", AssemblyName, assembly)) return false;
  builder.AddArgument({}, assembly, qtDouble);
  return true;
}

bool TMwDemeanorAction::InterpretResult(int exitCode) {
  return exitCode == 0 || FailWith(*this, {"ReturnValue is " + AsHexadecimal(exitCode)});
}

// clang-format off
const TClass& TMwDemeanorAction::Class() {
  using T = TMwDemeanorAction;
  static const TClass& info = Describe<T, TMwExecuteAbstractAction>("TMwDemeanorAction")
      .Title("Demeanor").HelpPage(3840, "Plugins\\Demeanor.html")
      .StoredAs("tmwdemeanoraction")
      .Summary("Obfuscates a .NET assembly with Demeanor.")
      .Section("Demeanor (All Versions)")
      .Published<&T::AssemblyName>("AssemblyName").Caption("Assembly Name").Help("Filename of the assembly to obfuscate.")
      .Published<&T::ObfuscateAll>("ObfuscateAll").Caption("Obfuscate All")
          .Help("Obfuscate as many symbols as possible ignoring the visibility of the type.")
      .Published<&T::CompilerControlled>("CompilerControlled").Caption("Compiler Controlled Obfuscation")
          .Help("Requests to change the accessibility of obfuscated methods and fields to compiler-controlled (a.k.a. privatescope) "
                "accessibility.")
      .Published<&T::Exclude>("Exclude").Caption("Exclude").Help("Do not obfuscate the specified types or members")
      .Published<&T::InSitu>("InSitu").Caption("Obfuscate In Situ")
          .Help("Obfuscate the metadata in situ and leave the rest of the portable-executable (PE) file untouched")
      .Published<&T::OutputFolder>("OutputFolder").Caption("Output Folder")
          .Help("Directory in which to place the obfuscated assembly. The folder cannot be the same as the folder containing the "
                "input assembly.")
      .Published<&T::Naming>("Naming").Caption("Naming")
          .Help("Forces obfuscation to use either alphabetic Latin characters, numbers or Unicode code points as the obfuscated names.")
      .Published<&T::ReportFile>("ReportFile").Caption("Report File")
          .Help("Creates an XML-based obfuscation report file in the output folder.")
      .Published<&T::ObfuscateCategories>("ObfuscateCategories").Caption("Obfuscate Elements")
          .Help("These diagnostic options allow you to disable all obfuscation of the specified category of types or members.")
      .Published<&T::ForceParameters>("ForceParameters").Caption("Force Parameters")
          .Help("Forces all parameter names to be obfuscated, for obfuscated and unobfuscated methods.")
      .Published<&T::RegularExpressions>("RegularExpressions").Caption("Regular Expressions")
          .Help("Do not obfuscate types and members that match the specified regular expressions.")
      .Published<&T::Verbose>("Verbose").Caption("Verbose Output").Help("Display obfuscation statistics to the console.")
      .Published<&T::IsEnterprise>("IsEnterprise").Caption("Is Enterprise").Hidden()
          .Help("Specifies whether the Personal or the Enterprise Edition is installed. Some options are only supported in the Enterpise "
                "Edition.")
      .Section("Demeanor (Enterprise Only)")
      .Published<&T::EnterpriseAssemblyName>("EnterpriseAssemblyName").Caption("Assembly Name").Hidden()
          .Help("Adds an assembly to the set of assemblies obfuscated when you specify the Obfuscate Application option.")
      .Published<&T::EnterpriseExcludeAssemblyName>("EnterpriseExcludeAssemblyName").Caption("Exclude Assembly Name").Hidden()
          .Help("Excludes an assembly from the set of assemblies obfuscated when you specify the Obfuscate Application option.")
      .Published<&T::EnterpriseApplication>("EnterpriseApplication").Caption("Obfuscate Application").Hidden()
          .Help("Requests obfuscation of an entire application plus all dependent private assemblies that are statically referenced by "
                "the specified "
                "application, plus their statically referenced dependent private assemblies, and so on.")
      .Published<&T::EnterpriseConfigFile>("EnterpriseConfigFile").Caption("Configuration File").Hidden()
          .Help("Reads a previously written report file and use the information in the file when performing the current obfuscation.")
      .Published<&T::EnterpriseEncryptStrings>("EnterpriseEncryptStrings").Caption("Encrypt Strings").Hidden()
          .Help("Encrypts the literal strings present in the obfuscated assemblies.")
      .Published<&T::EnterpriseNoSerializable>("EnterpriseNoSerializable").Caption("No Serializable").Hidden()
          .Help("Does not obfuscate the name of types to which you have applied the [Serializable] attribute.")
      .Published<&T::EnterpriseSatelliteAssemblies>("EnterpriseSatelliteAssemblies").Caption("Satellite Assemblies").Hidden()
          .Help("Updates the names of managed resources in culture-specific satellite resource assemblies.");
  return info;
}

}  // namespace Brantex
