#include "PlugIns/DotNetUnoffered/MwXenoCodeAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/Actions/Validation.h"
#include "Core/Options/Service.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/Registry.h"
#include "Platform/Files.h"
#include "PlugIns/DotNetTools/MwDotNetUtils.h"
#include "PlugIns/DotNetFrameWork/ToolArguments.h"

namespace Brantex {
namespace {

struct TVersionRow {
  std::string TMwXenoCodeOptions::*Location;
  const char* Program;
  uint32_t Root;
  const char* Key;
};

constexpr const char *kOfUser = "\\SOFTWARE\\Microsoft\\Installer\\Assemblies", *kOfClasses = "\\Installer\\Assemblies";

// In the order of TXenoCodeVersion.
constexpr TVersionRow kVersions[] = {
    {&TMwXenoCodeOptions::XenoCodeLocation, "xc.exe", HKEY_CURRENT_USER, kOfUser},
    {&TMwXenoCodeOptions::XenoCode2005Location, "xcc.exe", HKEY_CURRENT_USER, kOfUser},
    {&TMwXenoCodeOptions::XenoCode2006Location, "xbuild.exe", HKEY_CLASSES_ROOT, kOfClasses},
    {&TMwXenoCodeOptions::XenoCode2007Location, "xbuild.exe", HKEY_CLASSES_ROOT, kOfClasses},
    {&TMwXenoCodeOptions::XenoCode2008Location, "xbuild.exe", HKEY_CLASSES_ROOT, kOfClasses},
};

}  // namespace

std::string TMwXenoCodeOptions::GetLocation(TXenoCodeVersion version) {
  const TVersionRow& row = kVersions[int(version)];
  std::string& location = this->*row.Location;
  if (location.empty()) location = WithoutExpressions(FindAssemblyPath(row.Program, row.Root, row.Key));
  return location;
}

TXenoCodeVersion TMwXenoCodeOptions::GetXenoCodeVersion() {
  using enum TXenoCodeVersion;
  if (!XenoCodeVersion.empty()) {
    const int version = EnumInfoOf<TXenoCodeVersion>().Find(XenoCodeVersion);
    return version < 0 ? XenoCode2007 : TXenoCodeVersion(version);
  }
  for (const TXenoCodeVersion version : {XenoCode2007, XenoCode2006, XenoCode2005, XenoCode2004}) {
    if (!GetLocation(version).empty()) return version;
  }
  return XenoCode2008;
}

// clang-format off
const TClass& TMwXenoCodeOptions::Class() {
  using T = TMwXenoCodeOptions;
  static const TClass& info = Describe<T, TMwOptionsObject>("TMwXenoCodeOptions")
      .Published<&T::XenoCodeLocation>("XenoCodeLocation")
      .Published<&T::XenoCode2005Location>("XenoCode2005Location")
      .Published<&T::XenoCode2006Location>("XenoCode2006Location")
      .Published<&T::XenoCode2007Location>("XenoCode2007Location")
      .Published<&T::XenoCode2008Location>("XenoCode2008Location")
      .Published<&T::XenoCodeVersion>("XenoCodeVersion");
  return info;
}
// clang-format on

// ---- The action ------------------------------------------------------------------------------------------------------------------------

void TMwXenoCodeAction::Init() {
  TMwExecuteAbstractAction::Init();
  if (const auto options = OptionsService().Find<TMwXenoCodeOptions>()) XenoCodeVersion = options->GetXenoCodeVersion();
}

bool TMwXenoCodeAction::Validate(TMwActionValidationError& error) {
  bool result = TMwExecuteAbstractAction::Validate(error);
  if (GetExecutable().empty()) {
    error.AddError("XenoCode Option", "XenoCode Executable path not set", "XenoCode");
    result = false;
  }
  result &= Require(error, ConfigFile, "ConfigFile", "Configuration file is not set");
  if (!PathReplacement.empty()) {
    result &= Require(error, PathPrefix, "PathPrefix", "You must specify a path prefix pattern if you specify a path replacement pattern");
  }
  if (PathPrefix.empty()) return result;
  return Require(error, PathReplacement, "PathReplacement",
                 "You must specify a path replacement pattern if you specify a path prefix pattern") &&
         result;
}

std::string TMwXenoCodeAction::GetExecutable() {
  const auto options = OptionsService().Find<TMwXenoCodeOptions>();
  return options ? options->GetLocation(XenoCodeVersion) : std::string();
}

std::string TMwXenoCodeAction::GetStartingDir(const std::string& exe) {
  TFullPath path;
  return Expand("Configuration File", ConfigFile, path) ? FileOps::FolderOf(path) : std::string();
}

bool TMwXenoCodeAction::GetCommandLine(TCommandLine& builder) {
  TFullPath file;
  std::string passPhrase;
  if (!Expand("Configuration File", ConfigFile, file, MayBeEmpty)) return false;
  if (!FileOps::IsFile(file)) return FailWith(*this, {"Project/Configuration File not specified or not found. Unable to continue"});
  builder.AddArgument({}, file, qtDouble);
  if (!AddOutputFolder(builder) || !AddFullValues(*this, builder, qtAutoDouble, {{"/m", MapFile, "Map File"}})) return false;
  for (const std::string& watermark : *Watermarks) {
    if (const std::string text = Expand(watermark, BestPossible); !text.empty()) builder.AddArgument("/w", text, qtAutoDouble);
  }
  if (!AddPreset(builder) || !Expand("Pass Phrase", PassPhrase, passPhrase, MayBeEmpty)) return false;
  if (!passPhrase.empty()) builder.AddPasswordArgument("/passphrase", passPhrase, qtDouble);
  AddSwitches(builder, {{EncryptStrings, "/allstrings"}, {SuppressMarker, "/suppressmarker"}});
  if (!AddFullValues(*this, builder, qtAutoDouble, {{"/msi", MSIPath, "Path to source MSI"}}) || !AddPathMap(builder)) return false;
  return true;
}

bool TMwXenoCodeAction::AddOutputFolder(TCommandLine& builder) {
  TFullPath folder;
  if (!Expand("Output directory", OutputFolder, folder, MayBeEmpty)) return false;
  if (folder.empty()) {
    const std::string program = Expand(GetExecutable());
    if (program.empty()) return true;  // which the run says next
    folder = {FileOps::FolderOf(TPathUtils::ExpandRelativePath(program)) + "XenoCode"};
  }
  try {
    ForceDirectories(folder);
  } catch (const Exception& e) {
    return FailWith(*this, {"Could not create output folder. Unable to continue.", e.Message()});
  }
  builder.AddArgument(XenoCodeVersion == TXenoCodeVersion::XenoCode2004 ? "" : "/o", folder, qtAutoDouble);
  return true;
}

bool TMwXenoCodeAction::AddPreset(TCommandLine& builder) {
  if (Preset == TXenoCodePreset::xcpUseDefault) return true;
  if (XenoCodeVersion == TXenoCodeVersion::XenoCode2004) {
    if (Preset == TXenoCodePreset::xpcSize) return FailWith(*this, {"Size preset not applicable for XenoCode 2004"});
    if (Preset == TXenoCodePreset::xpcMeta) return FailWith(*this, {"Meta preset not applicable for XenoCode 2004"});
  }
  builder.AddArgument("/p", TextOf(Preset, {"", "aggr", "cons", "null", "size", "meta"}), qtDouble);
  return true;
}

bool TMwXenoCodeAction::AddPathMap(TCommandLine& builder) {
  std::string prefix, replacement;
  if (!Expand("Path Prefix Pattern", PathPrefix, prefix, MayBeEmpty)) return false;
  if (!Expand("Path replacement pattern", PathReplacement, replacement, MayBeEmpty)) return false;
  if (prefix.empty() != replacement.empty()) {
    return FailWith(*this, {"You must specify both a path prefix pattern and a path replacement pattern (or neither)"});
  }
  if (prefix.empty()) return true;
  builder.AddArgument("/pathmap", prefix, qtDouble);
  builder.AddArgument({}, replacement, qtDouble);
  return true;
}

bool TMwXenoCodeAction::InterpretResult(int exitCode) {
  if (exitCode != 0) return FailWith(*this, {"Return value is: " + AsHexadecimal(exitCode)});
  LogSuccess("Done");
  return true;
}

// clang-format off
const TClass& TMwXenoCodeAction::Class() {
  using T = TMwXenoCodeAction;
  static const TClass& info = Describe<T, TMwExecuteAbstractAction>("TMwXenoCodeAction")
      .Title("XenoCode").HelpPage(3850, "Plugins\\XenoCode.html")
      .StoredAs("tmwxenocodeaction")
      .Summary("Obfuscates .NET assemblies with XenoCode.")
      .Published<&T::ConfigFile>("ConfigFile")
      .Published<&T::OutputFolder>("OutputFolder")
      .Published<&T::MapFile>("MapFile")
      .Published<&T::Watermarks>("Watermarks")
      .Published<&T::Preset>("Preset")
      .Published<&T::PassPhrase>("PassPhrase").Encrypted()
      .Published<&T::EncryptStrings>("EncryptStrings")
      .Published<&T::XenoCodeVersion>("XenoCodeVersion")
      .Published<&T::PathPrefix>("PathPrefix")
      .Published<&T::PathReplacement>("PathReplacement")
      .Published<&T::SuppressMarker>("SuppressMarker")
      .Published<&T::MSIPath>("MSIPath");
  return info;
}

}  // namespace Brantex
