#include "PlugIns/DotNetTools/Tools/MwNUnitAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/Actions/Validation.h"
#include "Core/Context/DravelinContext.h"
#include "Core/Options/Service.h"
#include "Core/Utils/FileInfo.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/Registry.h"
#include "Core/Utils/TextParts.h"
#include "PlugIns/DotNetFrameWork/ToolArguments.h"

namespace Brantex {
namespace {

// The console runner beside the program that opens test projects, else the one that the system finds by its name.
std::string FindRunner() {
  std::string command;
  for (const char* type : {"Applications\\nunit.exe", "NUnitTestProject"}) {
    if (!RegGetString(HKEY_CLASSES_ROOT, std::string(type) + "\\shell\\Open\\command\\", command)) continue;
    const std::string program = StripQuotes(Text::Trim(Text::Replace(Text::Replace(command, " \"%1\"", ""), "\\\\", "\\")));
    const std::string runner = FileOps::FolderOf(TPathUtils::Native(program)) + "nunit-console.exe";
    if (TPathUtils::FileExists(program) && TPathUtils::FileExists(runner)) return runner;
    break;
  }
  std::string path;
  TPathUtils::SearchPath({}, "nunit-console", path);
  return path;
}

}  // namespace

std::string TMwNUnitOptions::GetLocation(TNUnitVersion version) const {
  if (version == TNUnitVersion::Version30) return NUnit30Location;
  return NUnitLocation.empty() ? WithoutExpressions(FindRunner()) : NUnitLocation;
}

// clang-format off
const TClass& TMwNUnitOptions::Class() {
  static const TClass& info = Describe<TMwNUnitOptions, TMwOptionsObject>("TMwNUnitOptions")
      .Published<&TMwNUnitOptions::NUnitLocation>("NUnitLocation")
      .Published<&TMwNUnitOptions::NUnit30Location>("NUnit30Location");
  return info;
}
// clang-format on

// ---- The action ------------------------------------------------------------------------------------------------------------------------

std::string TMwNUnitAction::GetFormattedDescription() {
  if (UseProjectFile) return GetActionName() + " [ " + ProjectFile + " ]";
  std::vector<std::string> names;
  for (const std::string& assembly : *Assemblies) names.push_back(FileOps::NameOf(TPathUtils::Native(assembly)));
  return GetActionName() + " [ " + Text::Join(names, ", ") + " ]";
}

bool TMwNUnitAction::Validate(TMwActionValidationError& error) {
  bool result = TMwExecuteAbstractAction::Validate(error);
  if (GetExecutable().empty()) {
    const char* version = NUnitVersion == TNUnitVersion::Version26 ? "NUnit 2.6" : "NUnit 3.0";
    error.AddError("NUnit Options", std::string("Path to nunit-console.exe not defined for [") + version + "]", "NUnit");
    result = false;
  }
  if (UseProjectFile) return Require(error, ProjectFile, "ProjectFile", "Project file has not been set") && result;
  return Require(error, Assemblies->GetText(), "Assemblies", "No assemblies have been specified") && result;
}

std::string TMwNUnitAction::GetExecutable() {
  const auto options = OptionsService().Find<TMwNUnitOptions>();
  return options ? options->GetLocation(NUnitVersion) : std::string();
}

std::string TMwNUnitAction::GetStartingDir(const std::string& exe) {
  TFullPath path;
  if (UseProjectFile) Expand("ProjectFile", ProjectFile, path, MayBeEmpty);
  else if (!Assemblies->Empty()) Expand("Assembly", TFileName((*Assemblies)[0]), path, MayBeEmpty);
  return path.empty() ? TMwExecuteAbstractAction::GetStartingDir(exe) : FileOps::FolderOf(path);
}

bool TMwNUnitAction::Execute() {
  const TFinally drop([&] {
    if (std::exchange(FHasTemporaryFile, false)) std::remove(FResultsFile.c_str());
  });
  return TMwExecuteAbstractAction::Execute();
}

bool TMwNUnitAction::AddInputs(TCommandLine& builder) {
  TFullPath path;
  if (UseProjectFile) {
    if (!Expand("Project File", ProjectFile, path)) return false;
    builder.AddArgument({}, path, qtDouble);
    return true;
  }
  for (const std::string& assembly : *Assemblies) {
    if (!Expand("Assembly", TFileName(assembly), path, MayBeEmpty)) return false;
    if (!path.empty()) builder.AddArgument({}, path, qtDouble);
  }
  return true;
}

bool TMwNUnitAction::GetCommandLine(TCommandLine& builder) {
  builder.DefaultValueSeparator = "";
  if (!AddInputs(builder)) return false;
  const bool is26 = NUnitVersion == TNUnitVersion::Version26;
  if (SetFrameworkVer) {
    std::string version;
    if (!Expand("FrameworkVer", FrameworkVer.substr(FrameworkVer.starts_with('v')), version, MayBeEmpty)) return false;
    if (!version.empty()) builder.AddArgument(is26 ? "-framework:mono-" : "--framework:mono-", version, qtNone);
  }
  if (!Expand("XMLOutputFile", XMLOutputFile, FResultsFile, MayBeEmpty)) return false;
  if (!Expand("TransformFile", TransformFile, FTransformFile, MayBeEmpty)) return false;
  if (FResultsFile.empty()) {
    FResultsFile = TFileInfo::GetTemporaryFileName("MWN");
    FHasTemporaryFile = true;
  }
  if (!(is26 ? AddSwitches26(builder) : AddSwitches30(builder))) return false;
  return true;
}

// The runner takes "/" for the start of a path here, so every switch begins with "-".
bool TMwNUnitAction::AddSwitches26(TCommandLine& builder) {
  if (!AddValue(*this, builder, qtDouble, {"-fixture=", Fixture, "Fixture"})) return false;
  builder.AddArgument("-xml=", FResultsFile, qtDouble);
  if (!AddValue(*this, builder, qtDouble, {"-config=", ProjectConfig, "ProjectConfig"})) return false;
  AddSwitches(builder, {{NoLogo, "-nologo"}, {XMLToConsole, "-xmlConsole"}, {NoThread, "-nothread"}, {NoShadow, "-noshadow"}});
  if (CategoryMaskType == TNUnitCategoryMaskType::None) return true;
  const char* name = CategoryMaskType == TNUnitCategoryMaskType::Include ? "-Include:" : "-Exclude:";
  return AddValue(*this, builder, qtDouble, {name, CategoryMask, "CategoryMask"});
}

bool TMwNUnitAction::AddSwitches30(TCommandLine& builder) {
  if (!AddValue(*this, builder, qtDouble, {"--test=", Fixture, "Fixture"})) return false;
  builder.AddArgument("--result=", FResultsFile + (FTransformFile.empty() ? "" : ";transform=" + FTransformFile), qtDouble);
  if (!AddValue(*this, builder, qtDouble, {"--config=", ProjectConfig, "ProjectConfig"})) return false;
  AddSwitches(builder, {{NoLogo, "--noheader"}, {!NoShadow, "--shadowcopy"}});
  std::string unused;
  if (CategoryMaskType != TNUnitCategoryMaskType::None && !Expand("CategoryMask", CategoryMask, unused, MayBeEmpty)) return false;
  if (!AddValue(*this, builder, qtDouble, {"--where=", WhereExpression, "WhereExpression"})) return false;
  builder.AddArgument("--trace=Verbose", {}, qtNone);
  return true;
}

void TMwNUnitAction::BeforeExecute(TCommandLine& builder) {
  TMwExecuteAbstractAction::BeforeExecute(builder);
  // A runner that ends early must not leave the results of the last run behind.
  if (!FHasTemporaryFile && FileOps::IsFile(FResultsFile)) FileOps::Delete(FResultsFile);
}

// ---- The results -----------------------------------------------------------------------------------------------------------------------

bool TMwNUnitAction::InterpretResult(int exitCode) {
  std::vector<TMwUnitTestResult> results;
  try {
    results = TNUnitUtils::LoadNUnitResultsFile(NUnitVersion, FResultsFile, Now());
  } catch (const Exception& e) {
    return FailWith(*this, {"Could not interpret NUnit results: " + e.Message(), "NUnit test results file: " + FResultsFile});
  }
  const bool isTransformed = LogTransformed();
  if (DravelinRegisterResults && DravelinContext()->GetIsRunningUnderDravelin()) TellServer();
  const TMwUnitTestRun run = TMwUnitTestRun::GetResultsTotal(std::move(results), ExpandToShow(GetDescription()));
  SendMetrics(run);
  if (FailIfNoTests && run.TotalPassed + run.TotalFailed == 0) return FailWith(*this, {"Failing because no tests were run."});
  // The exit code is the number of tests that failed, of which the system keeps the lowest eight bits.
  if (exitCode == 0 && run.TotalFailed > 0) return FailWith(*this, {"Tests failed: " + std::to_string(run.TotalFailed)});
  return exitCode == 0 && isTransformed;
}

// Version 3.0 transforms its results itself.
bool TMwNUnitAction::LogTransformed() {
  if (FTransformFile.empty() || NUnitVersion != TNUnitVersion::Version26 || FileOps::SizeOf(FResultsFile) == 0) return true;
  try {
    LogInfo(Text::FromBytes(TXslStylesheet(FTransformFile).Transform(TXmlDocument::FromFile(FResultsFile))));
    return true;
  } catch (const Exception& e) {
    return FailWith(*this, {"Could not transform the NUnit results: " + e.Message()});
  }
}

void TMwNUnitAction::TellServer() {
  if (FHasTemporaryFile) return LogWarning("Action using temporary file for results, cannot register with Dravelin CI");
  if (FResultsFile.find_first_of("'\r\n") != FResultsFile.npos) {
    return LogWarning("The results can't be registered with Dravelin CI, as the name of their file holds an apostrophe or a line break");
  }
  std::string message = "@@dravelin[importUnitTestResults type='nunit' filePatterns='" + FResultsFile + "'";
  const std::pair<const char*, bool> settings[] = {{"failIfTestFails", DravelinFailIfTestsFail},
                                                   {"failIfTestErrors", DravelinFailIfTestsError},
                                                   {"quiet", DravelinQuiet},
                                                   {"verbose", DravelinVerbose}};
  for (const auto& [name, value] : settings) message += std::string(" ") + name + "='" + (value ? "true" : "false") + "'";
  LogInfo(message + "]");
}

void TMwNUnitAction::SendMetrics(const TMwUnitTestRun& run) {
  constexpr const char* kCategory = "Unit_Tests";
  SendMetricString(kCategory, "Test_Results", run.AsXmlString(), false);
  SendMetricString(kCategory, "Test_Run_Name", run.Name, false);
  SendMetricInt(kCategory, "Tests_Successful", run.TotalPassed, false);
  SendMetricInt(kCategory, "Tests_Failed", run.TotalFailed, false);
  SendMetricInt(kCategory, "Tests_Not_Run", run.TotalNotRun, false);
  SendMetricInt(kCategory, "Tests_Run_Time", int(run.TotalDuration), false);
}

// clang-format off
const TClass& TMwNUnitAction::Class() {
  using T = TMwNUnitAction;
  static const TClass& info = Describe<T, TMwExecuteAbstractAction>("TMwNUnitAction")
      .Title("NUnit").HelpPage(2610, "Plugins\\NUnit.html")
      .StoredAs("action.nunit.execute")
      .Summary("Runs unit tests with the NUnit console runner.")
      .Published<&T::UseProjectFile>("UseProjectFile").Default(true)
      .Published<&T::ProjectFile>("ProjectFile")
      .Published<&T::Assemblies>("Assemblies")
      .Published<&T::Fixture>("Fixture")
      .Published<&T::XMLOutputFile>("XMLOutputFile")
      .Published<&T::TransformFile>("TransformFile")
      .Published<&T::NoLogo>("NoLogo").Default(false)
      .Published<&T::XMLToConsole>("XMLToConsole").Default(false)
      .Published<&T::ProjectConfig>("ProjectConfig")
      .Published<&T::FailIfNoTests>("FailIfNoTests").Default(false)
      .Published<&T::NoThread>("NoThread").Default(false)
      .Published<&T::SetFrameworkVer>("SetFrameworkVer").Default(false)
      .Published<&T::FrameworkVer>("FrameworkVer")
      .Published<&T::NoShadow>("NoShadow").Default(false)
      .Published<&T::NUnitVersion>("NUnitVersion").Default(TNUnitVersion::Version26)
      .Published<&T::WhereExpression>("WhereExpression")
      .Published<&T::CategoryMask>("CategoryMask")
      .Published<&T::CategoryMaskType>("CategoryMaskType").Default(TNUnitCategoryMaskType::None)
      .Published<&T::DravelinRegisterResults>("DravelinRegisterResults").Default(false)
      .Published<&T::DravelinFailIfTestsFail>("DravelinFailIfTestsFail").Default(true)
      .Published<&T::DravelinFailIfTestsError>("DravelinFailIfTestsError").Default(true)
      .Published<&T::DravelinQuiet>("DravelinQuiet").Default(false)
      .Published<&T::DravelinVerbose>("DravelinVerbose").Default(false);
  return info;
}

}  // namespace Brantex
