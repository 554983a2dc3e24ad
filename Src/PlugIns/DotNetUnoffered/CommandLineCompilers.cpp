#include "PlugIns/DotNetUnoffered/CommandLineCompilers.h"

#include "Core/Actions/Helpers.h"

namespace Brantex {
namespace {

constexpr TCompilerInfo kVBDotNet = {"vbc.exe", ") : error ", ") : warning "};
constexpr TCompilerInfo kJSharp = {"vjc.exe", "): error ", "): warning "};

}  // namespace

// ---- VB.NET ----------------------------------------------------------------------------------------------------------------------------

TMwVBDotNetCompilerAction::TMwVBDotNetCompilerAction() : TMwCustomVBDotNetCompilerAction(kVBDotNet) {}

void TMwCustomVBDotNetCompilerAction::ResetOptions() {
  TMwManagedCompilerAction::ResetOptions();
  static_cast<TVBDotNetOptions&>(*this) = {};
  RootNameSpace.clear();
}

bool TMwCustomVBDotNetCompilerAction::GenerateResponseFile(const std::string& projectDir, TStrings& lines) {
  AddFlags(lines, {{TargetCF || IsCompactFramework(), "/netcf"}, {Verbose, "/verbose"}, {DelaySign, "/delaysign"}});
  if (!AddOptionToResponseFile(lines, "/imports", "Import namespace", Imports) ||
      !AddOptionToResponseFile(lines, "/keycontainer", "Key Container", KeyContainer) ||
      !AddOptionToResponseFile(lines, "/keyfile", "Key File", KeyFile, true)) {
    return false;
  }
  AddFlags(lines, {{Quiet, "/quiet"},
                   {RemoveIntChecks, "/removeintchecks"},
                   {OptionExplicit, "/optionexplicit"},
                   {OptionStrict, "/optionstrict"},
                   {OptionCompare == TVBDotNetOptionCompare::OptCompareText, "/optioncompare:text"}});
  return AddOptionToResponseFile(lines, "/sdkpath", "SDK Path", SDKPath, true) &&
         AddOptionToResponseFile(lines, "/rootnamespace", "Root NameSpace", RootNameSpace) &&
         AddMultiplePathsToResponseFile(lines, "libpath", "Library Paths", LibLocations) &&
         AddMultiplePathsToResponseFile(lines, "win32icon", "Icons", Icon) &&
         AddMultiplePathsToResponseFile(lines, "win32resource", "Win32 Resources", Win32Resources) &&
         AddItems(lines, "/win32resource:", TProjectItem::Win32Resource) &&
         TMwManagedCompilerAction::GenerateResponseFile(projectDir, lines);
}

// clang-format off
const TClass& TMwCustomVBDotNetCompilerAction::Class() {
  static const TClass& info = Describe<TMwCustomVBDotNetCompilerAction, TMwManagedCompilerAction>("TMwCustomVBDotNetCompilerAction")
      .Abstract();
  return info;
}

const TClass& TMwVBDotNetCompilerAction::Class() {
  using T = TMwVBDotNetCompilerAction;
  static const TClass& info = Describe<T, TMwCustomVBDotNetCompilerAction>("TMwVBDotNetCompilerAction")
      .Title("Microsoft VB.NET Compiler", "Visual Basic").HelpPage(2530, "Plugins\\VBDotNetCompiler.html")
      .StoredAs("tmwvbdotnetcompileraction")
      .Summary("Compiles VB.NET files.")
      .Published<&T::NoLogo>("NoLogo")
      .Published<&T::OutputInUTF8>("OutputInUTF8")
      .Published<&T::Verbose>("Verbose")
      .Published<&T::Optimize>("Optimize")
      .Published<&T::TargetCF>("TargetCF")
      .Published<&T::OutputFile>("OutputFile")
      .Published<&T::Target>("Target")
      .Published<&T::Modules>("Modules")
      .Published<&T::DelaySign>("DelaySign")
      .Published<&T::Imports>("Imports")
      .Published<&T::KeyContainer>("KeyContainer")
      .Published<&T::KeyFile>("KeyFile")
      .Published<&T::LibLocations>("LibLocations")
      .Published<&T::References>("References").Help("Libraries, parted by ; or ,")
      .Published<&T::Debug>("Debug")
      .Published<&T::SupressWarnings>("SupressWarnings")
      .Published<&T::Quiet>("Quiet")
      .Published<&T::RemoveIntChecks>("RemoveIntChecks")
      .Published<&T::WarnAsError>("WarnAsError")
      .Published<&T::OptionExplicit>("OptionExplicit")
      .Published<&T::OptionStrict>("OptionStrict")
      .Published<&T::OptionCompare>("OptionCompare")
      .Published<&T::Defines>("Defines")
      .Published<&T::LinkResources>("LinkResources").Help("Files, parted by ,; FILE=NAME gives one a name")
      .Published<&T::Resources>("Resources").Help("Files, parted by ,; FILE=NAME gives one a name")
      .Published<&T::Icon>("Icon")
      .Published<&T::Win32Resources>("Win32Resources").Help("Files, parted by ; or ,")
      .Published<&T::BaseAddress>("BaseAddress")
      .Published<&T::MainClass>("MainClass")
      .Published<&T::RecurseDir>("RecurseDir")
      .Published<&T::RecurseFiles>("RecurseFiles")
      .Published<&T::RootNameSpace>("RootNameSpace")
      .Published<&T::SDKPath>("SDKPath")
      .Published<&T::Files>("Files").Help("The sources, parted by ;")
      .Published<&T::ProjectDir>("ProjectDir");
  return info;
}
// clang-format on

// ---- J# --------------------------------------------------------------------------------------------------------------------------------

TMwJSharpCompilerAction::TMwJSharpCompilerAction() : TMwCustomJSharpCompilerAction(kJSharp) {}

void TMwCustomJSharpCompilerAction::ResetOptions() {
  TMwManagedCompilerAction::ResetOptions();
  static_cast<TJSharpOptions&>(*this) = {};
  JCPA->Clear();
}

bool TMwCustomJSharpCompilerAction::GenerateResponseFile(const std::string& projectDir, TStrings& lines) {
  lines.Add(WarningLine(WarningLevel));
  AddFlags(lines, {{SecureScoping, "/securescoping"}, {DisableLangExt, "/x"}});
  if (!JCPA->Empty()) {
    const std::string path = projectDir + "jcpa.rsp";
    if (!WriteOptions(path, *JCPA, "jcpa")) return false;
    lines.Add("/jcpa:@" + Quoted(path));
  }
  return AddOptionToResponseFile(lines, "/lib", "Library Locations", LibLocations, true) &&
         AddMultiplePathsToResponseFile(lines, "win32res", "Win32 Resources", Win32Resources) &&
         AddItems(lines, "/win32res:", TProjectItem::Win32Resource) && TMwManagedCompilerAction::GenerateResponseFile(projectDir, lines);
}

const TClass& TMwCustomJSharpCompilerAction::Class() {
  static const TClass& info = Describe<TMwCustomJSharpCompilerAction, TMwManagedCompilerAction>("TMwCustomJSharpCompilerAction").Abstract();
  return info;
}

// clang-format off
const TClass& TMwJSharpCompilerAction::Class() {
  using T = TMwJSharpCompilerAction;
  static const TClass& info = Describe<T, TMwCustomJSharpCompilerAction>("TMwJSharpCompilerAction")
      .Title("Microsoft J# Compiler").HelpPage(2550, "Plugins\\JSharpCompiler.html")
      .StoredAs("tmwjsharpcompileraction")
      .Summary("Compiles J# files.")
      .Published<&T::Optimize>("Optimize")
      .Published<&T::OutputFile>("OutputFile")
      .Published<&T::Target>("Target")
      .Published<&T::Modules>("Modules")
      .Published<&T::LibLocations>("LibLocations")
      .Published<&T::References>("References").Help("Libraries, parted by ; or ,")
      .Published<&T::Debug>("Debug")
      .Published<&T::SupressWarnings>("SupressWarnings")
      .Published<&T::WarningLevel>("WarningLevel")
      .Published<&T::WarnAsError>("WarnAsError")
      .Published<&T::Defines>("Defines")
      .Published<&T::LinkResources>("LinkResources").Help("Files, parted by ,; FILE=NAME gives one a name")
      .Published<&T::Resources>("Resources").Help("Files, parted by ,; FILE=NAME gives one a name")
      .Published<&T::Win32Resources>("Win32Resources").Help("Files, parted by ; or ,")
      .Published<&T::MainClass>("MainClass")
      .Published<&T::RecurseDir>("RecurseDir")
      .Published<&T::RecurseFiles>("RecurseFiles")
      .Published<&T::Files>("Files").Help("The sources, parted by ;")
      .Published<&T::ProjectDir>("ProjectDir")
      .Published<&T::BaseAddress>("BaseAddress")
      .Published<&T::CodePage>("CodePage")
      .Published<&T::NoLogo>("NoLogo")
      .Published<&T::OutputInUTF8>("OutputInUTF8")
      .Published<&T::SecureScoping>("SecureScoping")
      .Published<&T::JCPA>("JCPA")
      .Published<&T::DisableLangExt>("DisableLangExt");
  return info;
}

}  // namespace Brantex
