#include "PlugIns/DotNetUnoffered/MwSandCastleActions.h"

#include "Core/Actions/Helpers.h"
#include "Core/Actions/Validation.h"
#include "Core/Options/Service.h"
#include "Core/Utils/Path.h"
#include "Platform/Environment.h"
#include "PlugIns/DotNetFrameWork/ToolArguments.h"

namespace Brantex {

void TMwSandCastleOptions::LoadOptions(const TMwOptionsStore& reader) {
  TMwOptionsObject::LoadOptions(reader);
  const std::string programs = Environment::Get("PROGRAMFILES");
  const std::pair<std::string TMwSandCastleOptions::*, const char*> tools[] = {
      {&TMwSandCastleOptions::BuildAssemblerPath, "BuildAssembler.exe"},
      {&TMwSandCastleOptions::MRefBuilderPath, "MRefBuilder.exe"},
      {&TMwSandCastleOptions::XslTransformPath, "XslTransform.exe"}};
  for (const auto& [path, name] : tools) {
    const std::string installed = TPathUtils::Native(programs + "/Sandcastle/ProductionTools/" + name);
    if ((this->*path).empty() && TPathUtils::FileExists(installed)) this->*path = WithoutExpressions(installed);
  }
  ClearModified();
}

// clang-format off
const TClass& TMwSandCastleOptions::Class() {
  using T = TMwSandCastleOptions;
  static const TClass& info = Describe<T, TMwOptionsObject>("TMwSandCastleOptions")
      .Published<&T::BuildAssemblerPath>("SandCastleBuildAssemblerPath")
      .Published<&T::MRefBuilderPath>("SandCastleMRefBuilderPath")
      .Published<&T::XslTransformPath>("SandCastleXslTransformPath");
  return info;
}
// clang-format on

std::string TMwSandCastleAction::GetExecutable() {
  const auto options = OptionsService().Find<TMwSandCastleOptions>();
  return options ? (*options).*FProgram : std::string();
}

std::string TMwSandCastleAction::GetStartingDir(const std::string& exe) {
  TFullPath path;
  return Expand("Working Directory", TFileName(WorkingFile()), path, MayBeEmpty) ? FileOps::FolderOf(path) : std::string();
}

bool TMwSandCastleAction::AddFiles(TCommandLine& builder, const char* name, const char* caption, const TStrings& files) {
  for (const std::string& file : files) {
    TFullPath path;
    if (!Expand(caption, TFileName(file), path, MayBeEmpty)) return false;
    if (!path.empty()) builder.AddArgument(name, path, qtAutoDouble);
  }
  return true;
}

const TClass& TMwSandCastleAction::Class() {
  static const TClass& info = Describe<TMwSandCastleAction, TMwExecuteAbstractAction>("TMwSandCastleAction").Abstract();
  return info;
}

// ---- MRefBuilder -----------------------------------------------------------------------------------------------------------------------

std::string TMwSandCastleMRefBuilderAction::GetFormattedDescription() {
  const std::string input = UseInputFileSet ? std::string(InputFileSetName) : "Assemblies: " + std::to_string(Assemblies->Count());
  return GetActionName() + " [ " + input + " ]";
}

bool TMwSandCastleMRefBuilderAction::Validate(TMwActionValidationError& error) {
  bool result = TMwExecuteAbstractAction::Validate(error);
  result &= UseInputFileSet ? Require(error, InputFileSetName, "InputFileSetName",
                                      "The file set to retrieve the input assemblies from must be specified")
                            : Require(error, Assemblies->GetText(), "Assemblies", "One or more input assemblies must be specified");
  return Require(error, OutputFile, "OutputFile", "An output file must be specified") && result;
}

void TMwSandCastleMRefBuilderAction::AddFileSet(TCommandLine& builder, const char* name, const std::string& fileSet) {
  for (const std::string& file : FilesOfFileSet(*this, fileSet).value_or(std::vector<std::string>()))
    builder.AddArgument(name, file, qtAutoDouble);
}

bool TMwSandCastleMRefBuilderAction::GetCommandLine(TCommandLine& builder) {
  builder.DefaultValueSeparator = ":";
  if (UseInputFileSet) AddFileSet(builder, "", InputFileSetName);
  else if (!AddFiles(builder, "", "Assembly", *Assemblies)) return false;
  if (UseDependencyFileSet) AddFileSet(builder, "/dep", DependencyFileSetName);
  else if (!AddFiles(builder, "/dep", "Dependency Assembly", *DependencyAssemblies)) return false;
  if (!AddFullValues(*this, builder, qtAutoDouble, {{"/out", OutputFile, "Output File"}})) return false;
  builder.AddArgument(IncludeInternal ? "/internal+" : "/internal-", {}, qtNone);
  return true;
}

// clang-format off
const TClass& TMwSandCastleMRefBuilderAction::Class() {
  using T = TMwSandCastleMRefBuilderAction;
  static const TClass& info = Describe<T, TMwSandCastleAction>("TMwSandCastleMRefBuilderAction")
      .Title("SandCastle - MRefBuilder").HelpPage(7520, "Plugins\\SandCastle-MRefBuilder.html")
      .StoredAs("tmwsandcastlemrefbuilderaction")
      .Summary("Writes what .NET assemblies hold to a reflection file.")
      .Published<&T::UseInputFileSet>("UseInputFileSet")
      .Published<&T::InputFileSetName>("InputFileSetName")
      .Published<&T::Assemblies>("Assemblies")
      .Published<&T::OutputFile>("OutputFile")
      .Published<&T::DependencyAssemblies>("DependencyAssemblies")
      .Published<&T::UseDependencyFileSet>("UseDependencyFileSet")
      .Published<&T::DependencyFileSetName>("DependencyFileSetName")
      .Published<&T::IncludeInternal>("IncludeInternal")
      .Published<&T::IncludeNamespace>("IncludeNamespace");
  return info;
}
// clang-format on

// ---- BuildAssembler --------------------------------------------------------------------------------------------------------------------

bool TMwSandCastleBuildAssemblerAction::Validate(TMwActionValidationError& error) {
  const bool result = TMwExecuteAbstractAction::Validate(error);
  const bool hasManifest = Require(error, ManifestFile, "ManifestFile", "The Manifest file must be specified");
  return Require(error, ConfigFile, "ConfigFile", "The Configuration file must be specified") && hasManifest && result;
}

bool TMwSandCastleBuildAssemblerAction::GetCommandLine(TCommandLine& builder) {
  builder.DefaultValueSeparator = ":";
  return AddFullValues(*this, builder, qtAutoDouble,
                       {{"", ManifestFile, "Manifest", true}, {"/config", ConfigFile, "Configuration", true}});
}

// clang-format off
const TClass& TMwSandCastleBuildAssemblerAction::Class() {
  using T = TMwSandCastleBuildAssemblerAction;
  static const TClass& info = Describe<T, TMwSandCastleAction>("TMwSandCastleBuildAssemblerAction")
      .Title("SandCastle - BuildAssembler").HelpPage(7530, "Plugins\\SandCastle-BuildAssembler.html")
      .StoredAs("tmwsandcastlebuildassembleraction")
      .Summary("Assembles the topics of a documentation that a manifest lists.")
      .Published<&T::ManifestFile>("ManifestFile")
      .Published<&T::ConfigFile>("ConfigFile");
  return info;
}
// clang-format on

// ---- XslTransform ----------------------------------------------------------------------------------------------------------------------

bool TMwSandCastleXslTransformAction::Validate(TMwActionValidationError& error) {
  bool result = TMwExecuteAbstractAction::Validate(error);
  result &= Require(error, OutputFile, "OutputFile", "An output file must be specified");
  result &= Require(error, InputFile, "InputFile", "An input file must be specified");
  return Require(error, TransformFiles->GetText(), "TransformFiles", "One or more transform files need to be specified") && result;
}

bool TMwSandCastleXslTransformAction::GetCommandLine(TCommandLine& builder) {
  builder.DefaultValueSeparator = ":";
  if (!AddFiles(builder, "/xsl", "Transform File", *TransformFiles)) return false;
  if (!AddFullValues(*this, builder, qtAutoDouble, {{"", InputFile, "Input File"}})) return false;
  for (const std::string& argument : *Arguments) {
    if (!argument.empty()) AddNameAndValue(builder, "/arg:", argument);
  }
  if (!AddFullValues(*this, builder, qtAutoDouble, {{"/out", OutputFile, "Output File"}})) return false;
  return true;
}

// clang-format off
const TClass& TMwSandCastleXslTransformAction::Class() {
  using T = TMwSandCastleXslTransformAction;
  static const TClass& info = Describe<T, TMwSandCastleAction>("TMwSandCastleXslTransformAction")
      .Title("SandCastle - XslTransform").HelpPage(7510, "Plugins\\Sandcastle-XslTransform.html")
      .StoredAs("tmwsandcastlexsltransformaction")
      .Summary("Transforms an XML file by XSL stylesheets.")
      .Published<&T::Arguments>("Arguments")
      .Published<&T::InputFile>("InputFile")
      .Published<&T::OutputFile>("OutputFile")
      .Published<&T::TransformFiles>("TransformFiles");
  return info;
}

}  // namespace Brantex
