/*
 * Builds the NAnt command line from the action's properties, while the base class
 * TMwExecuteAbstractAction supplies the rest of the action. The program's path comes from the
 * options and is used by Validate as well as GetCommandLine, which also reads the file's version
 * to choose a switch name. Any expansion that fails stops the building and makes GetCommandLine
 * return false.
 */
#include "PlugIns/DotNetUnoffered/MwNAnt.h"

#include "Core/Actions/Helpers.h"
#include "Core/Actions/Validation.h"
#include "Core/Options/Service.h"
#include "Core/Utils/VersionInfo.h"
#include "PlugIns/DotNetFrameWork/ToolArguments.h"

namespace Brantex {
namespace {

// What "-targetframework:" was called before 0.85. A program that doesn't say its version is older.
const char* FrameworkSwitch(const std::string& program) {
  const TVersionRec version = TVersionInfo::GetVersion(program);
  // Major and minor are read as one decimal number: 0 and 85 give 0.85 and the new switch, 0 and
  // 84 give 0.84 and the old one. Text that can't be read counts as 0, hence as old.
  const double number = TryStrToFloat(std::to_string(version.MajorVersion) + "." + std::to_string(version.MinorVersion)).value_or(0);
  return number >= 0.85 ? "-targetframework:" : "-defaultframework:";
}

}  // namespace

// clang-format off
const TClass& TMwNAntOptions::Class() {
  static const TClass& info = Describe<TMwNAntOptions, TMwOptionsObject>("TMwNAntOptions")
      .Published<&TMwNAntOptions::NAntLocation>("NAntLocation");
  return info;
}
// clang-format on

bool TNAntAction::Validate(TMwActionValidationError& error) {
  bool result = TMwExecuteAbstractAction::Validate(error);
  if (GetExecutable().empty()) {
    error.AddError("NAnt Options", "Path to nant.exe not defined", "NAnt");
    result = false;
  }
  // Require stands on the left so that a missing build file is reported even when the program's
  // path is missing too.
  return Require(error, BuildFile, "BuildFile", "Build file has not been set") && result;
}

std::string TNAntAction::GetExecutable() {
  const auto options = OptionsService().Find<TMwNAntOptions>();
  return options ? options->NAntLocation : std::string();
}

// Uses the build file's folder and takes no notice of exe; if the expansion fails, the result is
// empty.
std::string TNAntAction::GetStartingDir(const std::string& exe) {
  TFullPath path;
  return Expand("Starting Dir", BuildFile, path, MayBeEmpty) ? FileOps::FolderOf(path) : std::string();
}

bool TNAntAction::GetCommandLine(TCommandLine& builder) {
  builder.DefaultValueSeparator = "";
  std::string program;
  TFullPath file;
  if (!Expand("NAnt location", TFileName(GetExecutable()), program, MayBeEmpty)) return false;
  // Must come before FrameworkSwitch, which reads the version out of this file.
  if (!FileOps::IsFile(program)) return FailWith(*this, {"[" + program + "] not found, check location in Options"});
  // The texts are picked by the enumerator's position, so llVerbose gives "-verbose". The empty
  // text only holds the place of llNormal, which adds no argument.
  if (LogLevel != TNAntLogLevel::llNormal) builder.AddArgument(TextOf(LogLevel, {"-quiet", "", "-verbose", "-debug"}), {}, qtNone);
  if (!Expand("Build File", BuildFile, file)) return false;
  if (!FileOps::IsFile(file)) return FailWith(*this, {"Build file does not exist : " + file});
  builder.AddArgument("-buildfile:", file, qtDouble);
  if (!AddValue(*this, builder, qtDouble, {FrameworkSwitch(program), Framework, "Target Framework"}) || !AddProperties(builder))
    return false;
  if (OutputToLog && !AddFullValues(*this, builder, qtDouble, {{"-logfile:", LogFile, "Logfile", true}})) return false;
  if (NoLogo) builder.AddArgument("-nologo", {}, qtNone);
  // iDefault takes position 0, which puts each level one too high: i3 is 4 and gives "-indent:3".
  if (IndentLevel != TNAntIndent::iDefault) builder.AddArgument("-indent:", std::to_string(int(IndentLevel) - 1), qtDouble);
  std::string targets;
  if (!Expand("Targets", Targets, targets, MayBeEmpty)) return false;
  // Left unquoted so that "clean build" reaches NAnt as two targets.
  if (!targets.empty()) builder.AddArgument(targets, {}, qtNone);
  return true;
}

bool TNAntAction::AddProperties(TCommandLine& builder) {
  for (int i = 0; i < Properties->Count(); ++i) {
    std::string name, value;
    // A line without a name can't form a -D: switch, so it is passed over and isn't an error.
    if (Text::IsBlank(Properties->GetName(i))) continue;
    if (!Expand("Property", Properties->GetName(i), name)) return false;
    if (!Expand("Value", Properties->GetValueFromIndex(i), value)) return false;
    // "Config=Release" is passed as the name part "-D:Config=" and the value "Release". Equal
    // names aren't merged; each is added in list order.
    AddNameAndValue(builder, "-D:" + name + "=", value);
  }
  return true;
}

// clang-format off
const TClass& TNAntAction::Class() {
  using T = TNAntAction;
  // The Default values repeat the initialisers in the class, so the two should be changed
  // together.
  static const TClass& info = Describe<T, TMwExecuteAbstractAction>("TNAntAction")
      .Title("NAnt Project").HelpPage(2590, "Plugins\\NAnt.html")
      .StoredAs("action.nant.execute")
      .Summary("Runs the build tool NAnt on a build file.")
      .Published<&T::BuildFile>("BuildFile")
      .Published<&T::Properties>("Properties")
      .Published<&T::PropFile>("PropFile")
      .Published<&T::LogLevel>("LogLevel").Default(TNAntLogLevel::llNormal)
      .Published<&T::OutputToLog>("OutputToLog").Default(false)
      .Published<&T::LogFile>("LogFile")
      .Published<&T::Targets>("Targets")
      .Published<&T::IndentLevel>("IndentLevel").Default(TNAntIndent::iDefault)
      .Published<&T::NoLogo>("NoLogo").Default(false)
      .Published<&T::Framework>("Framework");
  return info;
}

}  // namespace Brantex
