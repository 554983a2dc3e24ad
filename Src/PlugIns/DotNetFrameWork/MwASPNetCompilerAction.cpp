/*
 * Builds the command line with which aspnet_compiler precompiles a web application, and declares
 * the properties that are stored for the action. GetCommandLine appends to one builder in a fixed
 * order: what names the application, where the output goes, the error switch and then the signing
 * options. The Add methods return false when AddValue does, and that ends the building at once.
 * Settings that don't belong to the chosen mode are passed over without a message, so a stored
 * value may have no effect on a run.
 */
#include "PlugIns/DotNetFrameWork/MwASPNetCompilerAction.h"

#include "Core/Actions/Helpers.h"
#include "PlugIns/DotNetFrameWork/ToolArguments.h"

namespace Brantex {

bool TASPNetCompilerAction::AddLocation(TCommandLine& builder) {
  // A metabase path stands alone. Both other modes begin with -v, and only apVirtualPhysical goes
  // on to -p: with /app and C:\site it gives -v for /app and then -p for C:\site, while apVirtual
  // stops after -v.
  if (UsePathSpecifier == TPathSpecifier::apMetabase) {
    return AddValue(*this, builder, qtAutoDouble, {"-m", FullMetabasePath, "Full IIS Metabase Path", true});
  }
  return AddValue(*this, builder, qtAutoDouble, {"-v", VirtualDirPath, "Virtual Directory Path", true}) &&
         (UsePathSpecifier == TPathSpecifier::apVirtual ||
          AddValue(*this, builder, qtAutoDouble, {"-p", PhysicalDirPath, "Physical Directory Path", true}));
}

bool TASPNetCompilerAction::AddTarget(TCommandLine& builder) {
  // In place, -c is the only switch that applies, and no value is needed that could fail. The
  // comma lets the call and the result true share one return.
  if (!UseTargetDir) return AddSwitches(builder, {{FullRebuild, "-c"}}), true;
  AddSwitches(builder, {{MakeUpdatable, "-u"}, {Overwrite, "-f"}, {Debug, "-d"}});
  // The empty name makes the folder an argument without a switch of its own.
  if (!AddValue(*this, builder, qtAutoDouble, {"", TargetDirPath, "Target Directory Path", true})) return false;
  AddSwitches(builder, {{FixedNames, "-fixednames"}});
  return true;
}

bool TASPNetCompilerAction::AddStrongName(TCommandLine& builder) {
  // A key file ends the method here, so AllowPartiallyTrusted and DelaySigning reach the tool only
  // with a key container.
  if (UseStrongName == TStrongName::snKeyFile)
    return AddValue(*this, builder, qtAutoDouble, {"-keyfile", KeyFilePath, "Key File Path", true});
  if (UseStrongName == TStrongName::snNone) return true;
  if (!AddValue(*this, builder, qtAutoDouble, {"-keycontainer", KeyContainerName, "Key Container Name", true})) return false;
  AddSwitches(builder, {{AllowPartiallyTrusted, "-aptca"}, {DelaySigning, "-delaySign"}});
  return true;
}

bool TASPNetCompilerAction::GetCommandLine(TCommandLine& builder) {
  if (!AddLocation(builder) || !AddTarget(builder)) return false;
  AddSwitches(builder, {{ErrorStack, "-errorstack"}});
  return AddStrongName(builder);
}

std::string TASPNetCompilerAction::GetStartingDir(const std::string&) {
  std::string folder;
  // MayBeEmpty lets an unset property through, and the result is then an empty folder.
  Expand("Starting Directory", StartingDirectory, folder, MayBeEmpty);
  return folder;
}

std::string TASPNetCompilerAction::GetFormattedDescription() {
  // Shows the settings as they were typed, so a variable such as %PROJECTDIR% stays unexpanded.
  // With apVirtualPhysical only the virtual path appears.
  return GetActionName() + " [ " + (UsePathSpecifier == TPathSpecifier::apMetabase ? FullMetabasePath : VirtualDirPath) + " ]";
}

// clang-format off
const TClass& TASPNetCompilerAction::Class() {
  using T = TASPNetCompilerAction;
  // Built at the first call and shared by later ones. Caption, Help, Default and Needs belong to
  // the property published just before them, so a new property must not be put between another one
  // and its details.
  static const TClass& info = Describe<T, TMwDotNetAction>("TASPNetCompilerAction")
      .Title("Precompile ASP.NET 2.0 Application").HelpPage(4950, "Plugins\\DotNetASPCompiler.html")
      .StoredAs("taspnetcompileraction")
      .Summary("Compiles an ASP.NET application ahead of its first use. Mono has no tool for that: without another one the action fails.")
      .Sample(R"(taspnetcompileraction
begin
  usepathspecifier = apVirtualPhysical
  virtualdirpath = "/app"
  physicaldirpath = "%PROJECTDIR%/app"
  usetargetdir = true
  targetdirpath = "%PROJECTDIR%/compiled"
end)")
      .Section("Application")
      .Published<&T::UsePathSpecifier>("UsePathSpecifier").Caption("Named by")
          .Help("What names the application")
      .Published<&T::VirtualDirPath>("VirtualDirPath").Caption("Virtual path")
      .Published<&T::PhysicalDirPath>("PhysicalDirPath").Caption("Physical folder")
      .Published<&T::FullMetabasePath>("FullMetabasePath").Caption("Full metabase path")
      .Published<&T::StartingDirectory>("StartingDirectory").Caption("Starting folder")
      .Section("Target")
      .Published<&T::UseTargetDir>("UseTargetDir").Default(false).Help("Compiles into the target folder in place of the application's own")
      .Published<&T::TargetDirPath>("TargetDirPath").Caption("Target folder")
          .Help("The target folder; needs usetargetdir").Needs("usetargetdir")
      .Published<&T::MakeUpdatable>("MakeUpdatable").Default(false).Help("With a target folder: its pages can still be changed")
      .Published<&T::Overwrite>("Overwrite").Default(false).Help("With a target folder: writes over what is there")
      .Published<&T::Debug>("Debug").Default(false).Help("With a target folder: adds debug information")
      .Published<&T::FixedNames>("FixedNames").Default(false).Help("With a target folder: the assemblies always have the same names")
      .Published<&T::FullRebuild>("FullRebuild").Default(false).Help("In place: compiles also what has not changed")
      .Published<&T::ErrorStack>("ErrorStack").Default(false).Help("Shows where in the compiler an error arose")
      .Section("Strong name")
      .Published<&T::UseStrongName>("UseStrongName")
          .Help("Whether the assemblies are signed")
      .Published<&T::KeyFilePath>("KeyFilePath").Caption("Key file")
          .Help("The key file; needs usestrongname = snKeyFile").Needs("usestrongname=snKeyFile")
      .Published<&T::KeyContainerName>("KeyContainerName").Caption("Key container")
          .Help("The key container; needs usestrongname = snKeyContainer").Needs("usestrongname=snKeyContainer")
      .Published<&T::AllowPartiallyTrusted>("AllowPartiallyTrusted").Default(false)
          .Help("With a key container: callers need not be fully trusted")
      .Published<&T::DelaySigning>("DelaySigning").Default(false).Help("With a key container: leaves room for a signature that comes later");
  return info;
}

}  // namespace Brantex
