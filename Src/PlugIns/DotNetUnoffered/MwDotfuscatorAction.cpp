#include "PlugIns/DotNetUnoffered/MwDotfuscatorAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/Actions/Validation.h"
#include "Core/Options/Service.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/Registry.h"
#include "PlugIns/DotNetTools/MwDotNetUtils.h"
#include "PlugIns/DotNetFrameWork/ToolArguments.h"

namespace Brantex {

void TMwDotfuscatorOptions::LoadOptions(const TMwOptionsStore& reader) {
  TMwOptionsObject::LoadOptions(reader);
  if (DotfuscatorExe.empty())
    DotfuscatorExe = FindAssemblyPath("Dotfuscator.exe", HKEY_CURRENT_USER, "\\SOFTWARE\\Microsoft\\Installer\\Assemblies");
  constexpr std::pair<uint32_t, const char*> kPlaces[] = {
      {HKEY_CURRENT_USER, "Software\\Microsoft\\VisualStudio\\7.1\\External Tools\\ToolCmd2"},
      {HKEY_LOCAL_MACHINE, "SOFTWARE\\Microsoft\\VisualStudio\\7.1\\External Tools\\Dot&fuscator Community Edition\\ToolCmd"},
      {HKEY_LOCAL_MACHINE,
       "SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Installer\\UserData\\S-1-5-18\\Components\\16128618CA0D70D44A319D85E0C6ED76\\"
       "9040160281AC6A14E9129AA38EE27E5C"}};
  for (const auto& [root, path] : kPlaces) {
    if (DotfuscatorExe.empty() || !TPathUtils::FileExists(DotfuscatorExe)) RegGetString(root, path, DotfuscatorExe);
  }
  ClearModified();
}

// clang-format off
const TClass& TMwDotfuscatorOptions::Class() {
  static const TClass& info =
      Describe<TMwDotfuscatorOptions, TMwOptionsObject>("TMwDotfuscatorOptions")
          .Published<&TMwDotfuscatorOptions::DotfuscatorExe>("DotfuscatorExe");
  return info;
}
// clang-format on

// ---- The action ------------------------------------------------------------------------------------------------------------------------

bool TMwDotfuscatorAction::Validate(TMwActionValidationError& error) {
  const bool hasProgram = !GetExecutable().empty();
  if (!hasProgram) error.AddError("Dotfuscation Option", "Dotfuscator Executable path not set", "Dotfuscator");
  return Require(error, ConfigurationFile, "ConfigurationFile", "Configuration file is not set") && hasProgram;
}

std::string TMwDotfuscatorAction::GetExecutable() {
  const auto options = OptionsService().Find<TMwDotfuscatorOptions>();
  return options ? options->DotfuscatorExe : std::string();
}

std::string TMwDotfuscatorAction::GetStartingDir(const std::string& exe) {
  TFullPath path;
  return Expand("Configuration File", ConfigurationFile, path) ? FileOps::FolderOf(path) : std::string();
}

bool TMwDotfuscatorAction::GetCommandLine(TCommandLine& builder) {
  HideWindow = !ShowDotfuscatorWindow;
  if (Verbosity != TMwDotfuscatorVerbosity::dvNormal) builder.AddArgument(TextOf(Verbosity, {"/q", "", "/v"}), {}, qtNone);
  if (InvestigateOnly) builder.AddArgument("/i", {}, qtNone);
  std::vector<std::string> properties;
  for (int i = 0; i < Properties->Count(); ++i) {
    if ((*Properties)[i].size() <= 2) continue;
    properties.push_back(Expand(Properties->GetName(i)) + "=" + Expand(Properties->GetValueFromIndex(i)));
  }
  if (!properties.empty()) AddNameAndValue(builder, "/p=", Text::Join(properties, ","));
  TFullPath file;
  if (!Expand("Configuration File", ConfigurationFile, file)) return false;
  if (!FileOps::IsFile(file)) return FailWith(*this, {"Error: Configuration file does not exists or not specified"});
  builder.AddArgument({}, file, qtDouble);
  return true;
}

bool TMwDotfuscatorAction::InterpretResult(int exitCode) {
  const std::string text = "Return value is: " + AsHexadecimal(exitCode);
  if (exitCode != 0) return FailWith(*this, {text});
  LogSuccess(Verbosity == TMwDotfuscatorVerbosity::dvQuiet ? "Done" : text);
  return true;
}

// clang-format off
const TClass& TMwDotfuscatorAction::Class() {
  using T = TMwDotfuscatorAction;
  static const TClass& info = Describe<T, TMwExecuteAbstractAction>("TMwDotfuscatorAction")
      .Title("Dotfuscator").HelpPage(3830, "Plugins\\Dotfuscator.html")
      .StoredAs("tmwdotfuscatoraction")
      .Summary("Obfuscates .NET assemblies with Dotfuscator.")
      .Section("Dotfuscator")
      .Published<&T::InvestigateOnly>("InvestigateOnly").Caption("Investigate Only")
          .Help("If activated, Dotfuscator runs without writing anything to the output. For testing only")
      .Published<&T::Properties>("Properties").Caption("Properties")
          .Help("Lists additional properties needed to configure the configuration file. Optional")
      .Published<&T::ConfigurationFile>("ConfigurationFile").Caption("Configuration File")
          .Help("THe file containing the configuration for the obfuscation. This file should be created in the Dotfuscator GUI. Required")
      .Published<&T::Verbosity>("Verbosity").Caption("Verbosity").Help("Sets the analysis report level.")
      .Published<&T::ShowDotfuscatorWindow>("ShowDotfuscatorWindow").Caption("Show Dotfuscator Window")
          .Help("Show Dotfuscator window, useful for community edition as it pops up a dialog");
  return info;
}

}  // namespace Brantex
