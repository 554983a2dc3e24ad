/*
 * Runs the command-line FxCop on .NET assemblies and turns its exit code and output into log lines
 * and a metric. The options class locates the program, from its setting or by a search, and
 * supplies the folder that $(FxCopDir) stands for in the action's texts. Execute builds the
 * arguments with GetParams, runs the process and hands the outcome to SendErrorMessage and
 * LogOutput. GetParams also sets FStartFolder, which Execute needs for the start folder and the
 * report's path, so it has to run first. A value that can't be expanded ends the run with an
 * exception from Expanded.
 */
#include "PlugIns/DotNetUnoffered/MwFxCopAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/Actions/Validation.h"
#include "Core/Options/Service.h"
#include "Core/Process/CommandLine.h"
#include "Core/Process/MwProcess.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/Registry.h"
#include "PlugIns/DotNetTools/MwDotNetUtils.h"
#include "PlugIns/DotNetFrameWork/ToolArguments.h"

namespace Brantex {
namespace {

constexpr const char* kProgram = "FxCopCmd.exe";

// Asks the installer's assembly list first, then the registry places below in their order. An
// empty result means that no place led to the program.
std::string FindFxCop() {
  if (std::string path = FindAssemblyPath(kProgram, HKEY_CURRENT_USER, "\\SOFTWARE\\Microsoft\\Installer\\Assemblies"); !path.empty())
    return path;
  // Each row holds a root, a key and the name of the value with the folder. The order is the
  // preference: the user's own entry goes before the machine's, and Visual Studio 9.0 before 8.0.
  const std::tuple<uint32_t, const char*, const char*> places[] = {
      {HKEY_CURRENT_USER, "Software\\Microsoft\\FxCop", "InstallRoot"},
      {HKEY_LOCAL_MACHINE, "Software\\Microsoft\\FxCop", "InstallRoot"},
      {HKEY_LOCAL_MACHINE, "Software\\Microsoft\\VisualStudio\\9.0\\Setup\\EDev", "FxCopDir"},
      {HKEY_LOCAL_MACHINE, "Software\\Microsoft\\VisualStudio\\8.0\\Setup\\EDev", "FxCopDir"},
      {HKEY_LOCAL_MACHINE, "Software\\Microsoft\\VisualStudio\\8.0Exp\\Setup\\EDev", "FxCopDir"},
  };
  for (const auto& [root, key, name] : places) {
    std::string folder;
    if (!RegGetString(root, std::string(key) + "\\" + name, folder) || folder.empty()) continue;
    const std::string path = TPathUtils::EnsureTrailingDelimiter(folder) + kProgram;
    // A registry entry can outlive the program it points to, so a folder counts only if the file
    // is there; otherwise the next row gets its turn.
    if (TPathUtils::FileExists(path)) return path;
  }
  return {};
}

}  // namespace

std::string TMwFxCopOptions::GetFxCopExe() {
  // The found path is kept in the published setting, so the search runs once; while nothing is
  // found the field stays empty and each call searches again. WithoutExpressions is applied
  // because the path later goes through Expand like a typed one.
  if (FxCopExe.empty()) FxCopExe = WithoutExpressions(FindFxCop());
  return FxCopExe;
}

std::string TMwFxCopOptions::ReplaceFxCopDir(const std::string& text) {
  constexpr const char* kMark = "$(FxCopDir)";
  // The program is looked up only when the text holds the mark, in whatever case, so other texts
  // don't set off the search. With FxCop at C:\FxCop\FxCopCmd.exe, "$(FxCopDir)\Rules" becomes
  // "C:\FxCop\Rules".
  return Text::ContainsNoCase(text, kMark) ? Text::ReplaceNoCase(text, kMark, FileOps::FolderOf(TPathUtils::Native(GetFxCopExe()))) : text;
}

// clang-format off
const TClass& TMwFxCopOptions::Class() {
  static const TClass& info = Describe<TMwFxCopOptions, TMwOptionsObject>("TMwFxCopOptions")
      .Published<&TMwFxCopOptions::FxCopExe>("FxCopExe");
  return info;
}
// clang-format on

// ---- The action ------------------------------------------------------------------------------------------------------------------------

void TMwFxCopAction::Init() {
  TMwAction::Init();
  // Goes with the TerminateEvent and the IsEnding check in Execute, which let a running FxCop be
  // stopped.
  SetCanTerminate(true);
}

bool TMwFxCopAction::Validate(TMwActionValidationError& error) {
  bool result = TMwAction::Validate(error);
  // Records an error and goes on, so one validation can report several problems at once.
  const auto fail = [&](const char* property, const char* message, const char* options = "") {
    error.AddError(property, message, options);
    result = false;
  };
  const auto options = OptionsService().Find<TMwFxCopOptions>();
  // Asking for the path may start the search, so an empty setting is an error only if the search
  // fails too.
  if (!options || options->GetFxCopExe().empty())
    fail("FxCop Options", "The path to FxCopCmd.exe has not been set in the options", "FxCop");
  if (OutputFilename.empty() && !CaptureOutput) fail("OutputFilename", "Either OutputFilename or CaptureOutput must be set");
  // A project file can name targets and rules itself, so the checks below matter only without one.
  if (!ProjectFile.empty()) return result;
  // With SearchGac on, Targets alone is enough; with it off, Rules must be given as well. The two
  // conditions exclude each other, so at most one of these errors is added.
  if (SearchGac && Targets.empty()) fail("ProjectFile", "Either ProjectFile or Targets must be specified");
  if (!SearchGac && (Targets.empty() || Rules.empty()))
    fail("ProjectFile", "Either ProjectFile or both Targets and Rules must be specified");
  return result;
}

// Raises when the value can't be expanded.
std::string TMwFxCopAction::Expanded(const std::string& text, const char* caption) {
  const auto options = OptionsService().Find<TMwFxCopOptions>();
  try {
    // $(FxCopDir) has to be replaced before Expand sees the text, as it is the options object that
    // knows its value.
    return Expand(options ? options->ReplaceFxCopDir(text) : text);
  } catch (const Exception& e) {
    // The caption tells the user which setting is at fault. GetParams is called outside the try
    // block in Execute, so this exception passes through to Execute's caller.
    throw EFailAction(std::string("Error expanding ") + caption + " : " + e.Message());
  }
}

void TMwFxCopAction::GetParams(TCommandLine& builder) {
  using T = TMwFxCopAction;
  // The switch names below bring their own colon, so nothing may be put between name and value.
  builder.DefaultValueSeparator = "";
  // Without this, a run with no project file would start in the project folder of an earlier run.
  FStartFolder.clear();
  // Leaves out a switch whose value is empty, so the calls below needn't test for unset
  // properties.
  const auto add = [&](const char* name, const std::string& value) {
    if (!value.empty()) builder.AddArgument(name, value, qtAutoDouble);
  };
  if (!ProjectFile.empty()) {
    // The process starts in the project's folder, so the path is made full first; a relative one
    // would be looked up from that folder a second time.
    const std::string project = TPathUtils::ExpandRelativePath(Expanded(ProjectFile));
    FStartFolder = FileOps::FolderOf(project);
    add("/p:", project);
  }
  // The lists share one loop through member pointers, and each item repeats its switch: Targets
  // "a.dll,b.dll" gives /f:a.dll /f:b.dll.
  const std::pair<const char*, std::string T::*> lists[] = {
      {"/f:", &T::Targets}, {"/r:", &T::Rules}, {"/directory:", &T::Directories}, {"/i:", &T::ImportReports}, {"/rid:-", &T::ExludeRules}};
  for (const auto& [name, list] : lists) {
    TStrings items;
    const bool areRules = list == &T::ExludeRules;
    // FxCop's own folder comes last, since its name may hold blanks.
    constexpr const char *kMark = "$(FxCopDir)", *kPlace = "\uE000";
    // A private-use character holds the folder's place during the split. Were the folder put in
    // now, "C:\Program Files\FxCop" could fall apart at its blank. Everything else is expanded
    // before the split, so an expression may yield several items.
    items.SetCommaText(Expanded(Text::ReplaceNoCase(this->*list, kMark, kPlace), areRules ? "Exclude Rules" : "the command line"));
    for (std::string item : items) {
      if (item.find(kPlace) != item.npos) item = Text::Replace(item, kPlace, Expanded(kMark));
      // Excluded rules are names and not paths, so they are left out of the conversion by Native.
      add(name, areRules ? item : TPathUtils::Native(item));
    }
  }
  add("/o:", TPathUtils::Native(Expanded(OutputFilename)));
  add("/plat:", TPathUtils::Native(Expanded(PlatformFolder)));
  add("/t:", Expanded(AnalyzeTypes));
  const std::string transformation = TPathUtils::Native(Expanded(TransformationXSL, "Transformation XSL"));
  add("/cXsl:", transformation);
  // The switch makes sense only with a stylesheet, so it depends on the expanded text and not on
  // the property alone.
  if (ApplyXSLToReport && !transformation.empty()) builder.AddArgument("/aXsl", {}, qtNone);
  add("/oXsl:", TPathUtils::Native(Expanded(OutXSL, "Out XSL")));
  AddSwitches(builder,
              {{CaptureOutput, "/c"}, {SummaryReport, "/s"}, {VerboseReport, "/v"}, {UpdateProjectFile, "/u"}, {SearchGac, "/searchgac"}});
  add("/culture:", Culture);
  AddSwitches(builder, {{IgnoreGenerated, "/igc"}});
  // Added unquoted and as it stands, so one text can carry several arguments.
  if (const std::string more = Expanded(AdditionalCommandLineArgs, "Additional Command Line Arguments"); !more.empty())
    builder.AddArgument(more, {}, qtNone);
}

bool TMwFxCopAction::Execute() {
  const auto options = OptionsService().Find<TMwFxCopOptions>();
  TMwProcess process;
  // MayBeEmpty lets an empty path through, so that the check below can answer with a message that
  // says where to set it.
  if (!Expand("FxCopExe", TFileName(options ? options->GetFxCopExe() : ""), process.Executable, MayBeEmpty)) return false;
  if (process.Executable.empty()) {
    return FailWith(*this, {"The path to the FxCop executable has not been set under Tools->Options->.NET Tools"});
  }
  TCommandLine builder;
  std::string report;
  GetParams(builder);
  // Resolved against the folder the process starts in, so that the file checked afterwards is the
  // one FxCop was told to write.
  if (!OutputFilename.empty()) report = TPathUtils::ExpandRelativePath(Expanded(OutputFilename), FStartFolder);
  process.SetCommandLine(builder);
  process.StartDir = FStartFolder;
  process.TerminateEvent = GetRunEvent();
  LogInfo("Calling FxCop with command line: " + builder.GetAsLogString());

  // Taken before the run, since only a changed time tells a new report from one left by an earlier
  // run.
  const TDateTime before = FileOps::Exists(report) ? FileOps::LastWriteTime(report) : TDateTime{};
  TStrings output;
  try {
    process.Execute(output);
  } catch (const Exception& e) {
    return FailWith(*this, {"Error running FXCop : " + e.Message()});
  }
  // A stopped run fails without a look at the exit code, which would say nothing about the
  // analysis.
  if (IsEnding()) return false;
  const int exitCode = process.GetLastReturn();
  bool result = SendErrorMessage(exitCode);
  // After a failure the output is logged even if capturing is off, as it may hold the details.
  // LogOutput also sends the metric, so a successful run without capturing sends none.
  if (exitCode != 0 || CaptureOutput) LogOutput(output);
  // It writes none when it has nothing to report. But the system keeps only the lowest eight bits of the exit code, so that some errors look
  // the same.
  if (result && !report.empty() && (!FileOps::Exists(report) || FileOps::LastWriteTime(report) == before)) {
    LogWarning("FxCop has not written a new report : " + report);
  }
  return result;
}

// The exit code is a set of flags, and each known one gets its own line: 72 is 0x40 + 0x8 and logs
// both "Could not load an assembly" and "Could not create the output". Success needs the whole
// code to be 0, so an unlisted flag fails the run too.
bool TMwFxCopAction::SendErrorMessage(int exitCode) {
  // clang-format off
  constexpr std::pair<int, const char*> kErrors[] = {
      {0x1, "No analysis performed"},        {0x2, "An exception occurred"},    {0x4, "Could not load the project file"},
      {0x8, "Could not load an assembly"},   {0x10, "Could not load a rules library"}, {0x20, "Could not import a report"},
      {0x40, "Could not create the output"}, {0x80, "Invalid command-line"},    {0x100, "Initialization error"},
      {0x200, "Assembly reference error"},   {0x1000000, "Unknown error"}};
  // clang-format on
  bool isFirst = true;
  for (const auto& [bit, message] : kErrors) {
    if (!(exitCode & bit)) continue;
    // The exchange yields true only once, so the heading comes before the first message and isn't
    // repeated.
    if (std::exchange(isFirst, false)) LogError("FXCOP ERROR(S):");
    LogError(message);
  }
  return exitCode == 0;
}

// Logs each line and picks the number of messages out of the summary line. The prefix must match
// exactly, including the two blanks before the colon.
void TMwFxCopAction::LogOutput(const TStrings& output) {
  constexpr std::string_view kCount = "Messages  : ";
  for (const std::string& line : output) {
    LogInfo(line);
    if (!line.starts_with(kCount)) continue;
    const std::string rest = line.substr(kCount.size());
    const size_t blank = rest.find(' ');
    // The number ends at the next blank: "Messages  : 12 (3 new)" gives 12. Text that isn't a
    // number is sent as 0.
    const auto count = TryStrToInt(blank == rest.npos ? "" : rest.substr(0, blank), false);
    SendMetricInt("Static_Analysis", "Messages", int(count.value_or(0)), false);
  }
}

// clang-format off
const TClass& TMwFxCopAction::Class() {
  using T = TMwFxCopAction;
  // Built on the first call and shared afterwards. FStartFolder isn't published, as GetParams
  // works it out anew for each run.
  static const TClass& info = Describe<T, TMwAction>("TMwFxCopAction")
      .Title("FxCop").HelpPage(3820, "Plugins\\FxCop.html")
      .StoredAs("tmwfxcopaction")
      .Summary("Has FxCop analyse .NET assemblies.")
      .Section("FxCop")
      .Published<&T::ProjectFile>("ProjectFile").Caption("FxCop Project File")
          .Help("The FxCop Project File to read settings from. Can be combined with Target Assemblies. If not set, both Targets and Rules "
                "must be set.")
      .Published<&T::Targets>("Targets").Caption("Target Assemblies")
          .Help("Assemblies or folders containing assemblies to check with FxCop.")
      .Published<&T::Rules>("Rules").Caption("Rule Assemblies").Help("Assemblies or folders with assemblies containing FxCop rules.")
      .Published<&T::Directories>("Directories").Caption("Target Dependency Folders")
          .Help("Directories where assemblies required by the targets are located.")
      .Published<&T::OutputFilename>("OutputFilename").Caption("Output Filename")
          .Help("The file to save the output to. If not specified, Capture Output must be set to true.")
      .Published<&T::ImportReports>("ImportReports").Caption("Imported Reports and Projects")
          .Help("Reports and/or FxCop Projects to import in this run.")
      .Published<&T::PlatformFolder>("PlatformFolder").Caption("MsCorLib Folder")
          .Help("The location of the version of mscorlib.dll used to build the target assemblies. Not needed if the target assemblies use "
                "the same "
                "mscorlib as FxCop.")
      .Published<&T::AnalyzeTypes>("AnalyzeTypes").Caption("Types To Analyze")
          .Help("List of types and members that should be analyzed. If empty, all types and members are analyzed.")
      .Published<&T::TransformationXSL>("TransformationXSL").Caption("Output XSL Transform FIle")
          .Help("XSL or XSLT file used to transform the output to another format.")
      .Published<&T::OutXSL>("OutXSL")
      .Published<&T::IgnoreGenerated>("IgnoreGenerated")
      .Published<&T::Culture>("Culture")
      .Published<&T::CaptureOutput>("CaptureOutput").Caption("Capture Output")
          .Help("Indicates whether the output should be captured or not. If this property is false, Output Filename must be set to a "
                "valid filename.")
      .Published<&T::SummaryReport>("SummaryReport").Caption("Include Summary In Report")
          .Help("Indicates whether a sumary report should be added to the output.")
      .Published<&T::VerboseReport>("VerboseReport").Caption("Verbose Report").Help("Indicates whether the output is verbose or not.")
      .Published<&T::UpdateProjectFile>("UpdateProjectFile").Caption("Update Project File")
          .Help("Indicates whether the project file should be updated with the result of this run or not. Only valid if Project Filename "
                "is set.")
      .Published<&T::ApplyXSLToReport>("ApplyXSLToReport")
      .Published<&T::AdditionalCommandLineArgs>("AdditionalCommandLineArgs")
      .Published<&T::ExludeRules>("ExludeRules")
      .Published<&T::SearchGac>("SearchGac");
  return info;
}

}  // namespace Brantex
