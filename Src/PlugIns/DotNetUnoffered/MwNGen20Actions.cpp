#include "PlugIns/DotNetUnoffered/MwNGen20Actions.h"

#include "Core/Actions/Helpers.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/TextParts.h"
#include "PlugIns/DotNetFrameWork/ToolArguments.h"

namespace Brantex {

bool TMwNGen20BaseAction::GetCommandLine(TCommandLine& builder) {
  builder.DefaultValueSeparator = ":";
  builder.AddArgument(GetNGenCommand(), {}, qtNone);
  if (!AddAssembly(builder)) return false;
  if (Queued) builder.AddArgument(GetQueueSwitch(), {}, qtNone);
  AddSwitches(builder, {{Verbose, "/verbose"}});
  return true;
}

bool TMwNGen20AssemblyAction::AddAssembly(TCommandLine& builder) {
  const char* caption = UseAssemblyName ? "Assembly Name" : "Assembly Path";
  if (!AddValue(*this, builder, qtAutoDouble,
                UseAssemblyName ? TToolValue("", AssemblyName, caption, true) : TToolValue("", AssemblyPath, caption, true)))
    throw EFailAction(std::string(caption) + " could not be expanded.");
  const auto assembly = builder.GetArgument(builder.GetCount() - 1);
  // A text with quotes in it is what the user would type.
  if (assembly->Value.find('"') != std::string::npos) assembly->Quoted = qtNone;
  // The tool starts in the assembly's folder, where a path that leads there from elsewhere would lead on.
  else if (!UseAssemblyName) assembly->Value = TPathUtils::ExpandRelativePath(assembly->Value);
  AddSwitches(builder, {{Debug, "/Debug"}, {Profile, "/Profile"}, {NoDep, "/NoDependencies"}});
  if (UseExecConfig && !AddFullValues(*this, builder, qtAutoDouble, {{"/ExeConfig", ExeConfigPath, "Exe Config Path", true}}))
    throw EFailAction("Exe Config Path is invalid.");
  if (UseAppBase && !AddFullValues(*this, builder, qtAutoDouble, {{"/AppBase", AppBasePath, "App base path", true}}))
    throw EFailAction("App base path is invalid.");
  return true;
}

std::string TMwNGen20AssemblyAction::GetStartingDir(const std::string&) {
  std::string path;
  if (UseAssemblyName) return {};
  if (!Expand("Assembly Path", AssemblyPath, path)) LogWarning("Warning : Assembly Path could not be expanded.");
  return FileOps::FolderOf(StripQuotes(path));
}

// clang-format off
const TClass& TMwNGen20BaseAction::Class() {
  using T = TMwNGen20BaseAction;
  static const TClass& info = Describe<T, TMwDotNetAction>("TMwNGen20BaseAction")
      .Abstract()
      .Section("Work")
      .Published<&T::Queued>("Queued").Default(false).Help("Leaves the work to the native image service")
      .Published<&T::Verbose>("Verbose").Default(false);
  return info;
}

const TClass& TMwNGen20AssemblyAction::Class() {
  using T = TMwNGen20AssemblyAction;
  static const TClass& info = Describe<T, TMwNGen20BaseAction>("TMwNGen20AssemblyAction")
      .Abstract()
      .Section("Assembly")
      .Published<&T::UseAssemblyName>("UseAssemblyName").Default(false).Help("Takes the assembly of this name, otherwise the file")
      .Published<&T::AssemblyName>("AssemblyName").Help("In the global assembly cache")
      .Published<&T::AssemblyPath>("AssemblyPath").Caption("Assembly file")
      .Section("Native image")
      .Published<&T::Debug>("Debug").Default(false).Help("For use with a debugger")
      .Published<&T::Profile>("Profile").Default(false).Help("For use with a profiler")
      .Published<&T::NoDep>("NoDep").Default(false).Caption("No dependencies").Help("Makes as few images of what it uses as possible")
      .Published<&T::UseExecConfig>("UseExecConfig").Default(false).Help("Takes the settings of an executable")
      .Published<&T::ExeConfigPath>("ExeConfigPath").Caption("Executable")
      .Published<&T::UseAppBase>("UseAppBase").Default(false).Help("Looks for what the assembly uses in an application's folder")
      .Published<&T::AppBasePath>("AppBasePath").Caption("Application folder");
  return info;
}

const TClass& TMwNGen20InstallAction::Class() {
  using T = TMwNGen20InstallAction;
  static const TClass& info = Describe<T, TMwNGen20AssemblyAction>("TMwNGen20InstallAction")
      .Title("NGen 2.0 Install Native Image").HelpPage(5120, "Plugins\\DotNetNGenInstall.html")
      .StoredAs("tmwngen20installaction")
      .Summary("Makes native images of an assembly and what it uses.")
      .Published<&T::QueuePriority>("QueuePriority").Default(3).Help("1, the highest, to 3: when the service does it");
  return info;
}

const TClass& TMwNGen20UninstallAction::Class() {
  static const TClass& info = Describe<TMwNGen20UninstallAction, TMwNGen20AssemblyAction>("TMwNGen20UninstallAction")
      .StoredAs("tmwngen20uninstallaction")
      .Title("NGen 2.0 Uninstall Native Image").HelpPage(5130, "Plugins\\DotNetNGenUninstall.html")
      .Summary("Removes the native images of an assembly.");
  return info;
}

const TClass& TMwNGen20UpdateAction::Class() {
  static const TClass& info = Describe<TMwNGen20UpdateAction, TMwNGen20BaseAction>("TMwNGen20UpdateAction")
      .StoredAs("tmwngen20updateaction")
      .Title("NGen 2.0 Update Native Images").HelpPage(5140, "Plugins\\DotNetNGenUpdate.html")
      .Summary("Makes native images anew that no longer fit their assemblies.");
  return info;
}

}  // namespace Brantex
