/*
 * Builds the gacutil command lines that install and remove assemblies or handle the download
 * cache, and declares the properties of these actions. For installing and uninstalling, the base
 * method adds the force switch and the reference first, and the descendant then adds the one
 * switch that names the assemblies. The flags UseListFile and UseAssemblyPath select which
 * property that switch takes, and validation and description follow the same choice. The download
 * cache action goes its own way and uses none of the shared settings.
 */
#include "PlugIns/DotNetFrameWork/MwDotNetGACAction.h"

#include "Core/Actions/Helpers.h"
#include "PlugIns/DotNetFrameWork/ToolArguments.h"

namespace Brantex {

bool TMwGACAction::GetCommandLine(TCommandLine& builder) {
  AddSwitches(builder, {{Force, "/f"}});
  // Without ReferenceCount there is nothing more to add and the result is true. Otherwise the
  // three values follow /r in the order scheme, ID, description; the empty names of the last two
  // keep them part of the same /r. FILEPATH, C:\app.exe and My App thus give one /r with three
  // values after it.
  return !ReferenceCount ||
         AddFullValues(*this, builder, qtDouble,
                       {{"/r", RefScheme, "Scheme", true}, {"", RefID, "ID", true}, {"", RefDescription, "Description", true}});
}

bool TGACInstallAction::GetCommandLine(TCommandLine& builder) {
  // If the reference can't be added, && stops here and no install switch follows.
  return TMwGACAction::GetCommandLine(builder) &&
         AddFullValues(*this, builder, qtDouble,
                       {UseListFile ? TToolValue("/il", AssemblyListFile, "Assembly Listfile", true)
                                    : TToolValue("/i", AssemblyPath, "Assembly Path", true)});
}

bool TGACUninstallAction::GetCommandLine(TCommandLine& builder) {
  if (!TMwGACAction::GetCommandLine(builder)) return false;
  // The list file wins when both flags are set. Validate and GetFormattedDescription test the
  // flags in this same order and have to stay in step, or the action would check or show something
  // other than what it removes.
  if (UseListFile) return AddFullValues(*this, builder, qtDouble, {{"/ul", AssemblyListFile, "Assembly Listfile", true}});
  // After "/u" a file would be taken for the name of an assembly, which nobody finds.
  if (UseAssemblyPath) return AddFullValues(*this, builder, qtDouble, {{"/us", AssemblyPath, "Assembly Path", true}});
  // Reached only when both flags are off, so the display name is the default way to uninstall.
  return AddFullValues(*this, builder, qtDouble, {{"/u", AssemblyName, "Assembly", true}});
}

bool TGACListAction::Execute() {
  // On Mono no tool is started and the action succeeds, even when it was told to delete. The
  // service is called directly here, so an installation that can't be read raises an exception in
  // place of counting as "not Mono".
  if (!DotNetFrameWorkInfoService().IsMono()) return TMwGACAction::Execute();
  LogInfo("There is no download cache: Mono downloads no assemblies.");
  return true;
}

bool TGACListAction::GetCommandLine(TCommandLine& builder) {
  // The base method isn't called, so Force and the reference settings have no effect here. The
  // value is empty because both switches stand alone.
  builder.AddArgument(DeleteDownloadCache ? "/cdl" : "/ldl", {}, qtNone);
  return true;
}

bool TGACInstallAction::Validate(TMwActionValidationError& error) {
  // The base's result is tested last. If it came first in the &&, an error found there would keep
  // Require from reporting the unset property as well.
  const bool isValid = TMwGACAction::Validate(error);
  return (UseListFile ? Require(error, AssemblyListFile, "AssemblyListFile", "Assembly list file has not been set")
                      : Require(error, AssemblyPath, "AssemblyPath", "Assembly path has not been set")) &&
         isValid;
}

bool TGACUninstallAction::Validate(TMwActionValidationError& error) {
  // Only the property that the flags select is required. A path left over from another choice
  // isn't looked at.
  const bool isValid = TMwGACAction::Validate(error);
  return (UseListFile       ? Require(error, AssemblyListFile, "AssemblyListFile", "Assembly list file has not been set")
          : UseAssemblyPath ? Require(error, AssemblyPath, "AssemblyPath", "Assembly path has not been set")
                            : Require(error, AssemblyName, "AssemblyName", "Assembly name has not been set")) &&
         isValid;
}

std::string TGACInstallAction::GetFormattedDescription() {
  // Both branches open the bracket and the common tail closes it: for C:\a.dll the text ends in [
  // Assembly Path: C:\a.dll ].
  return GetActionName() + (UseListFile ? " [ Assembly List: " + AssemblyListFile : " [ Assembly Path: " + AssemblyPath) + " ]";
}

std::string TGACUninstallAction::GetFormattedDescription() {
  // The inner parentheses are needed, since + binds more tightly than ?: and would otherwise pull
  // the action's name into the condition.
  return GetActionName() +
         (UseListFile       ? " [ Assembly List: " + AssemblyListFile
          : UseAssemblyPath ? " [ Assembly Path: " + AssemblyPath
                            : " [ Assembly Name: " + AssemblyName) +
         " ]";
}

// clang-format off
const TClass& TMwGACAction::Class() {
  using T = TMwGACAction;
  // What is published here appears in all three descendants. They adapt the texts with Redeclare,
  // so a new shared property belongs here and only its differing help there.
  static const TClass& info = Describe<T, TMwDotNetAction>("TMwGACAction")
      .Title("GAC Util")
      .Abstract()
      .Section("Assembly")
      .Published<&T::AssemblyName>("AssemblyName").Help("Its display name, to uninstall it; a bare name removes every version")
      .Published<&T::AssemblyPath>("AssemblyPath").Caption("Assembly path").Help("A file that holds an assembly manifest")
      .Published<&T::AssemblyListFile>("AssemblyListFile").Caption("Assembly list file")
          .Help("A text file that names one assembly in each line")
      .Published<&T::UseListFile>("UseListFile").Default(false).Help("Takes the assemblies from the list file")
      .Published<&T::Force>("Force").Default(false).Help("Installs over an assembly of the same name; uninstalls whoever refers to it")
      .Section("Reference")
      .Published<&T::ReferenceCount>("ReferenceCount").Default(false)
          .Help("Adds a reference to the assembly or removes it: its scheme, identifier and description are needed then")
      .Published<&T::RefScheme>("RefScheme").Caption("Scheme")
      .Published<&T::RefID>("RefID").Caption("ID")
      .Published<&T::RefDescription>("RefDescription").Caption("Description");
  return info;
}

const TClass& TGACInstallAction::Class() {
  // The Needs entries name the flags that GetCommandLine tests before it reads these properties,
  // so the two have to change together.
  static const TClass& info = Describe<TGACInstallAction, TMwGACAction>("TGACInstallAction")
      .StoredAs("tgacinstallaction")
      .Title("GAC Install").HelpPage(2630, "Plugins\\GACInstall.html")
      .Summary("Installs assemblies into the global assembly cache.")
      .Redeclare("AssemblyName").Help("Only for GAC Uninstall: the assembly's display name; a bare name removes every version")
      .Redeclare("AssemblyPath").Help("The assembly to install")
      .Redeclare("AssemblyListFile").Help("A text file that names one assembly in each line; needs uselistfile").Needs("uselistfile")
      .Redeclare("RefScheme").Help("Who refers to the assembly, such as FILEPATH; needs referencecount").Needs("referencecount");
  return info;
}

const TClass& TGACUninstallAction::Class() {
  using T = TGACUninstallAction;
  // UseAssemblyPath is published only here, because installing takes the path whenever there is no
  // list file.
  static const TClass& info = Describe<T, TMwGACAction>("TGACUninstallAction")
      .Title("GAC Uninstall").HelpPage(2640, "Plugins\\GACUninstall.html")
      .StoredAs("tgacuninstallaction")
      .Summary("Removes assemblies from the global assembly cache.")
      .Published<&T::UseAssemblyPath>("UseAssemblyPath").Default(false)
          .Help("Removes the assembly that the file at the assembly path holds")
      .Redeclare("AssemblyPath").Help("A file that holds the assembly to remove; needs useassemblypath").Needs("useassemblypath");
  return info;
}

const TClass& TGACListAction::Class() {
  using T = TGACListAction;
  // With its default the action only lists, so deleting has to be asked for.
  static const TClass& info = Describe<T, TMwGACAction>("TGACListAction")
      .Title("GAC Download Cache").HelpPage(2650, "Plugins\\GACList.html")
      .StoredAs("tgaclistaction")
      .Summary("Lists the assemblies that were downloaded for the global assembly cache, or deletes them. Mono downloads none. Only deletedownloadcache counts.")
      .Sample(R"(tgaclistaction
begin
  deletedownloadcache = true
end)", "It needs Mono: apt install mono-devel")
      .Published<&T::DeleteDownloadCache>("DeleteDownloadCache").Default(false).Help("Deletes them in place of listing them");
  return info;
}

}  // namespace Brantex
