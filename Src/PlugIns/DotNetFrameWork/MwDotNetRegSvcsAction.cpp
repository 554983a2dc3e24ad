/*
 * Builds the regsvcs command line that installs the serviced components of an assembly into a COM+
 * application or removes them. GetCommandLine adds the mode first, then the named values and
 * switches, and the assembly last. On the way it works out the assembly's folder and keeps it in
 * FFolder, which GetStartingDir returns, so the command line has to be built before the starting
 * folder is asked for.
 */
#include "PlugIns/DotNetFrameWork/MwDotNetRegSvcsAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/TextParts.h"
#include "PlugIns/DotNetFrameWork/ToolArguments.h"

namespace Brantex {

bool TRegsvcsAction::GetCommandLine(TCommandLine& builder) {
  const bool creates = CreateMode == TSvcCreateMode::raCreate, uninstalls = CreateMode == TSvcCreateMode::raUninstall;
  // raFindExpect shares /fc with raFindCreate, and the next line adds the /exapp that tells them
  // apart.
  builder.AddArgument(creates ? "/c" : uninstalls ? "/u" : "/fc", {}, qtNone);
  AddSwitches(builder, {{CreateMode == TSvcCreateMode::raFindExpect, "/exapp"}});
  // Has to come before the first value, so that a name and its value are joined as in
  // /appname:Shop.
  builder.DefaultValueSeparator = ":";
  if (!AddValues(*this, builder, qtAutoDouble,
                 {{"/appdir", AppRootDir, "Application Root Directory"},
                  {"/appname", AppName, "Application Name"},
                  {"/parname", PartitionName, "COM+ Partition Name"}}))
    return false;
  // Removing the types takes none of these options. The two find modes get exactly one of
  // /reconfig and /noreconfig, while raCreate gets neither, as a new application has no earlier
  // settings to keep.
  if (!uninstalls) {
    AddSwitches(
        builder,
        {{ComponentsOnly, "/componly"}, {UseExistingTypeLibrary, "/extlb"}, {!creates, NoReconfigure ? "/noreconfig" : "/reconfig"}});
    if (!AddValue(*this, builder, qtAutoDouble, {"/tlb", TlbFileName, "TLB Filename"})) return false;
  }
  AddSwitches(builder, {{QuietMode, "/q"}});
  std::string assembly;
  if (!Expand("Assembly File Path", AssemblyFile, assembly)) return false;
  // The quotes go first, or the folder of a quoted path would begin with a stray quote. For
  // bin\app.dll the folder is bin, and from there the same path would mean bin\bin\app.dll, so it
  // is made a full one below. A bare app.dll has no folder and stays as it is.
  FFolder = TPathUtils::RemoveTrailingPathDelimiter(FileOps::FolderOf(StripQuotes(assembly)));
  // The tool starts in the assembly's folder, where a path that leads there from elsewhere would lead on.
  if (!FFolder.empty() && TPathUtils::IsRelativePath(StripQuotes(assembly)))
    assembly = TPathUtils::ExpandRelativePath(StripQuotes(assembly));
  builder.AddArgument({}, assembly, qtAutoDouble);
  return true;
}

// Empty when the assembly was given as a bare file name.
std::string TRegsvcsAction::GetStartingDir(const std::string&) { return FFolder; }

bool TRegsvcsAction::Validate(TMwActionValidationError& error) {
  return Require(error, AssemblyFile, "AssemblyFile", "No Assembly specified to register.");
}

// clang-format off
const TClass& TRegsvcsAction::Class() {
  using T = TRegsvcsAction;
  static const TClass& info = Describe<T, TMwDotNetAction>("TRegsvcsAction")
      .Title("Serviced Components Installation Tool  [REGSVCS]").HelpPage(6740, "Plugins\\Regsvcs.html")
      .StoredAs("tregsvcsaction")
      .Summary("Installs the serviced components of a .NET assembly into a COM+ application, or removes them. Mono has no tool for that: without another one the action fails.")
      .Section("Assembly")
      .Published<&T::AssemblyFile>("AssemblyFile").Caption("Assembly file")
      .Published<&T::TlbFileName>("TlbFileName").Caption("Type library file")
          .Help("The type library to write, or to use with useexistingtypelibrary; a relative path begins at the assembly's folder")
      .Published<&T::UseExistingTypeLibrary>("UseExistingTypeLibrary").Default(false)
      .Section("Application")
      .Published<&T::CreateMode>("CreateMode").Help("What it does")
      .Published<&T::AppName>("AppName").Caption("Application name").Help("Or its identifier")
      .Published<&T::AppRootDir>("AppRootDir").Caption("Application root folder")
      .Published<&T::PartitionName>("PartitionName").Caption("Partition name").Help("Or its identifier")
      .Published<&T::ComponentsOnly>("ComponentsOnly").Default(false).Help("Leaves out the methods and interfaces")
      .Published<&T::NoReconfigure>("NoReconfigure").Default(false).Help("Leaves the settings of an existing application as they are")
      .Published<&T::QuietMode>("QuietMode").Default(false);
  return info;
}

}  // namespace Brantex
