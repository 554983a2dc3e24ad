#include "PlugIns/FileAndMiscPackage/MwRobocopyAction.h"

#include "Core/Utils/Path.h"
#include "Core/Utils/Strings.h"
#include "Core/Validation.h"
#include "Core/Actions/Helpers.h"
#include "PlugIns/FileAndMiscPackage/MwRobocopyOptions.h"

namespace Brantex {

// ---- All -------------------------------------------------------------------------------------------------------------------------------

std::string TMwRobocopyAction::GetFormattedDescription() {
  return GetActionName() + " [ " + GetVerb() + " " + SourceDir + " to " + DestDir + " ]";
}

std::string TMwRobocopyAction::GetExecutable() {
  const auto options = RobocopyOptions();
  return options ? options->RobocopyPath : "";
}

bool TMwRobocopyAction::Validate(TMwActionValidationError& error) {
  const bool hasProgram = !GetExecutable().empty();
  if (!hasProgram) error.AddError("Robocopy Options", "The Robocopy.exe file path has not been specified", "Robocopy");
  const bool hasSource = Require(error, SourceDir, "Source Directory", "The source directory must be specified");
  return Require(error, DestDir, "Destination Directory", "The destination directory must be specified") && hasSource && hasProgram;
}

void TMwRobocopyAction::AddSwitches(TCommandLine& builder, std::initializer_list<std::pair<bool, const char*>> switches) {
  for (const auto& [isOn, name] : switches) {
    if (isOn) builder.AddArgument(name, {}, qtNone);
  }
}

void TMwRobocopyAction::AddAttributes(TCommandLine& builder, const char* name, TRobocopyAttribSet attributes) {
  const std::string letters = "RSNAHTCOE";
  for (size_t i = 0; i < letters.size(); ++i) {
    if (attributes.Has(TRobocopyAttribs(i))) builder.AddArgument(name + letters.substr(i, 1), {}, qtNone);
  }
}

bool TMwRobocopyAction::AddFolder(TCommandLine& builder, const char* name, const std::string& value) {
  std::string folder;
  if (!TryExpandExpression(name, value, folder, true)) return false;
  if (folder.find(' ') != folder.npos) folder = TPathUtils::RemoveTrailingPathDelimeter(folder);
  builder.AddArgument({}, folder, qtAutoDouble);
  return true;
}

bool TMwRobocopyAction::GetCommandLine(TCommandLine& builder) {
  builder.DefaultValueSeparator = "";
  if (!AddFolder(builder, "Source Dir", SourceDir) || !AddFolder(builder, "Destination Dir", DestDir) || !AddFilesParameter(builder))
    return false;
  builder.AddArgument("/NP", {}, qtNone);
  builder.AddArgument("/R:", std::to_string(Retries), qtNone);
  builder.AddArgument("/W:", std::to_string(RetryWaitSec), qtNone);
  std::string text;
  for (int i = 0; i < ExtraCmdLine->Count(); ++i) {
    if (!TryExpandExpression("Extra Command Line line " + std::to_string(i), ExtraCmdLine->Get(i), text, false)) return false;
    if (!text.empty()) builder.AddArgument(text, {}, qtNone);
  }
  AddSwitches(builder, {{SuppressFileDirSizes, "/NS"},
                        {DisableLoggingJobHeader, "/NJH"},
                        {DisableLoggingFileNames, "/NFL"},
                        {DisableLoggingDirNames, "/NDL"},
                        {DisableLoggingJobSummary, "/NJS"},
                        {DisplayFileTimestamps, "/TS"},
                        {SuppressFileClasses, "/NC"},
                        {VerboseOutput, "/V"},
                        {DisplayFullPathnames, "/FP"},
                        {ReportExtraFiles, "/X"}});
  if (!TryExpandExpression("Log file", LogFile, text, false)) return false;
  if (text.empty()) return true;
  builder.AddArgument(AppendToLogFile ? "/LOG+:" : "/LOG:", text, qtAutoDouble);
  builder.AddArgument("/TEE", {}, qtNone);
  return true;
}

void TMwRobocopyAction::BeforeExecute(TCommandLine& builder) {
  TMwExecuteAbstractAction::BeforeExecute(builder);
  LogInfo("Calling Robocopy with command line: " + builder.GetAsLogString());
}

bool TMwRobocopyAction::InterpretResult(int exitCode) {
  switch (exitCode) {
    case 0: LogSuccess("Done - No changes"); break;
    case 1: LogSuccess("Done - Copy successful"); break;
    case 2: LogSuccess("Done - Extra files"); break;
    case 4: LogError("Done - Mismatches"); break;
    case 8: LogError("Done - Failed Copies"); break;
    case 16: LogError("Done - Fatal Error"); break;
    default: break;
  }
  return exitCode < 4;
}

const TClass& TMwRobocopyAction::Class() {
  using T = TMwRobocopyAction;
  static const TClass& info = Describe<T, TMwExecuteAbstractAction>("TMwRobocopyAction").Abstract()
      .Published<&T::SourceDir>("SourceDir")
      .Published<&T::DestDir>("DestDir")
      .Published<&T::Retries>("Retries")
      .Published<&T::RetryWaitSec>("RetryWaitSec")
      .Published<&T::ExtraCmdLine>("ExtraCmdLine")
      .Published<&T::HideWindow>("HideWindow")
      .Published<&T::ReportExtraFiles>("ReportExtraFiles")
      .Published<&T::VerboseOutput>("VerboseOutput")
      .Published<&T::DisplayFileTimestamps>("DisplayFileTimestamps")
      .Published<&T::DisplayFullPathnames>("DisplayFullPathnames")
      .Published<&T::SuppressFileClasses>("SuppressFileClasses")
      .Published<&T::SuppressFileDirSizes>("SuppressFileDirSizes")
      .Published<&T::DisableLoggingDirNames>("DisableLoggingDirNames")
      .Published<&T::DisableLoggingFileNames>("DisableLoggingFileNames")
      .Published<&T::DisableLoggingJobHeader>("DisableLoggingJobHeader")
      .Published<&T::DisableLoggingJobSummary>("DisableLoggingJobSummary")
      .Published<&T::LogFile>("LogFile")
      .Published<&T::AppendToLogFile>("AppendToLogFile");
  return info;
}

// ---- Job -------------------------------------------------------------------------------------------------------------------------------

bool TMwRobocopyJobAction::GetCommandLine(TCommandLine& builder) {
  if (!TMwRobocopyAction::GetCommandLine(builder)) return false;
  if (JobFiles->Empty()) {
    return FailWith(*this, {"Error : No Robocopy jobs have been specified. To run Robocopy without jobs, use the \"Robocopy\" action."});
  }
  for (int i = 0; i < JobFiles->Count(); ++i) {
    std::string file;
    if (!TryExpandExpression("Jobfile " + std::to_string(i), JobFiles->Get(i), file, false)) return false;
    if (!file.empty()) builder.AddArgument("/JOB:", file, qtAutoDouble);
  }
  return true;
}

const TClass& TMwRobocopyJobAction::Class() {
  static const TClass& info = Describe<TMwRobocopyJobAction, TMwRobocopyAction>("TMwRobocopyJobAction")
      .StoredAs("tmwrobocopyjobaction")
      .Published<&TMwRobocopyJobAction::JobFiles>("JobFiles");
  return info;
}

// ---- Those with a choice of files ------------------------------------------------------------------------------------------------------

// Each name is one argument, whatever it holds: one from a listed folder must not add switches.
bool TMwRobocopyMainAction::AddNames(TCommandLine& builder, const char* option, const TStrings& names, const char* what, bool areFolders) {
  bool isFirst = true;
  for (int i = 0; i < names.Count(); ++i) {
    std::string name;
    if (!TryExpandExpression(what + names.Get(i), names.Get(i), name, false)) return false;
    if (areFolders) name = TPathUtils::RemoveTrailingPathDelimeter(name);
    if (name.empty()) continue;
    if (std::exchange(isFirst, false) && *option) builder.AddArgument(option, {}, qtNone);
    builder.AddArgument({}, name, qtAutoDouble);
  }
  return true;
}

bool TMwRobocopyMainAction::AddFilesParameter(TCommandLine& builder) {
  return AddNames(builder, "", *IncludeFiles, "Include file: ", false);
}

bool TMwRobocopyMainAction::GetCommandLine(TCommandLine& builder) {
  if (!TMwRobocopyAction::GetCommandLine(builder)) return false;
  AddSwitches(builder, {{IncludeSubDirs, "/S"}, {IncludeSubDirs && IncludeEmptyDirs, "/E"}});
  if (DoIncludeUsingAttrib) AddAttributes(builder, "/IA:", IncludeFilesAttrib);
  AddAttributes(builder, "/XA:", ExcludeFilesAttrib);
  AddSwitches(builder, {{OnlyArchiveFilesAndClearArchiveBit, "/M"},
                        {ExcludeJunctionPoints, "/XJ"},
                        {ExcludeTaggedChanged, "/XC"},
                        {ExcludeTaggedNewer, "/XN"},
                        {ExcludeTaggedOlder, "/XO"},
                        {ExcludeTaggedExtra, "/XX"},
                        {ExcludeTaggedLonely, "/XL"}});
  auto addNumber = [&](bool isOn, const char* name, uint32_t number) {
    if (isOn && number) builder.AddArgument(name, std::to_string(number), qtNone);
  };
  addNumber(ExcludeLargeFiles, "/MAX:", MaxFileSizeBytes);
  addNumber(ExcludeSmallFiles, "/MIN:", MinFileSizeBytes);
  auto addAge = [&](bool isOn, const char* name, bool useDays, uint32_t days, TDateTime date) {
    if (isOn) builder.AddArgument(name, useDays ? std::to_string(days) : FormatDateTime("yyyymmdd", date), qtNone);
  };
  addAge(ExcludeOldFiles, "/MAXAGE:", UseMaxAgeDays, MaxAgeDays, MaxAgeDate);
  addAge(ExcludeNewFiles, "/MINAGE:", UseMinAgeDays, MinAgeDays, MinAgeDate);
  addAge(ExcludeLADOldFiles, "/MAXLAD:", UseMaxLADDays, MaxLADDays, MaxLADDate);
  addAge(ExcludeLADNewFiles, "/MINLAD:", UseMinLADDays, MinLADDays, MinLADDate);
  if (!AddNames(builder, "/XF", *ExcludeFiles, "Exclude file: ", false) || !AddNames(builder, "/XD", *ExcludeDirs, "Exclude dir: ", true))
    return false;
  AddSwitches(builder,
              {{IncludeTaggedSame, "/IS"}, {IncludeTaggedTweaked, "/IT"}, {OnlyListFiles, "/L"}, {WaitForSharesToBeDefined, "/TBD"}});
  addNumber(true, "/IPG:", DelayToFreeUpBandwidth);
  return true;
}

const TClass& TMwRobocopyMainAction::Class() {
  using T = TMwRobocopyMainAction;
  static const TClass& info = Describe<T, TMwRobocopyAction>("TMwRobocopyMainAction").Abstract()
      .Published<&T::DoIncludeUsingAttrib>("DoIncludeUsingAttrib")
      .Published<&T::IncludeFilesAttrib>("IncludeFilesAttrib")
      .Published<&T::OnlyArchiveFilesAndClearArchiveBit>("OnlyArchiveFilesAndClearArchiveBit")
      .Published<&T::IncludeTaggedSame>("IncludeTaggedSame")
      .Published<&T::IncludeTaggedTweaked>("IncludeTaggedTweaked")
      .Published<&T::IncludeFiles>("IncludeFiles")
      .Published<&T::ExcludeFilesAttrib>("ExcludeFilesAttrib")
      .Published<&T::ExcludeJunctionPoints>("ExcludeJunctionPoints")
      .Published<&T::ExcludeFiles>("ExcludeFiles")
      .Published<&T::ExcludeDirs>("ExcludeDirs")
      .Published<&T::ExcludeTaggedChanged>("ExcludeTaggedChanged")
      .Published<&T::ExcludeTaggedNewer>("ExcludeTaggedNewer")
      .Published<&T::ExcludeTaggedOlder>("ExcludeTaggedOlder")
      .Published<&T::ExcludeTaggedExtra>("ExcludeTaggedExtra")
      .Published<&T::ExcludeTaggedLonely>("ExcludeTaggedLonely")
      .Published<&T::ExcludeLargeFiles>("ExcludeLargeFiles")
      .Published<&T::MaxFileSizeBytes>("MaxFileSizeBytes")
      .Published<&T::ExcludeSmallFiles>("ExcludeSmallFiles")
      .Published<&T::MinFileSizeBytes>("MinFileSizeBytes")
      .Published<&T::ExcludeOldFiles>("ExcludeOldFiles")
      .Published<&T::MaxAgeDays>("MaxAgeDays")
      .Published<&T::MaxAgeDate>("MaxAgeDate")
      .Published<&T::UseMaxAgeDays>("UseMaxAgeDays")
      .Published<&T::ExcludeNewFiles>("ExcludeNewFiles")
      .Published<&T::MinAgeDays>("MinAgeDays")
      .Published<&T::MinAgeDate>("MinAgeDate")
      .Published<&T::UseMinAgeDays>("UseMinAgeDays")
      .Published<&T::ExcludeLADOldFiles>("ExcludeLADOldFiles")
      .Published<&T::MaxLADDays>("MaxLADDays")
      .Published<&T::MaxLADDate>("MaxLADDate")
      .Published<&T::UseMaxLADDays>("UseMaxLADDays")
      .Published<&T::ExcludeLADNewFiles>("ExcludeLADNewFiles")
      .Published<&T::MinLADDays>("MinLADDays")
      .Published<&T::MinLADDate>("MinLADDate")
      .Published<&T::UseMinLADDays>("UseMinLADDays")
      .Published<&T::OnlyListFiles>("OnlyListFiles")
      .Published<&T::WaitForSharesToBeDefined>("WaitForSharesToBeDefined")
      .Published<&T::DelayToFreeUpBandwidth>("DelayToFreeUpBandwidth")
      .Published<&T::IncludeSubDirs>("IncludeSubDirs")
      .Published<&T::IncludeEmptyDirs>("IncludeEmptyDirs");
  return info;
}

// ---- Copy, move, mirror ----------------------------------------------------------------------------------------------------------------

bool TMwRobocopyCopyAction::GetCommandLine(TCommandLine& builder) {
  if (!TMwRobocopyMainAction::GetCommandLine(builder)) return false;
  const std::string letters = "DATSOU";
  std::string flags = "/COPY:";
  for (size_t i = 0; i < letters.size(); ++i) {
    if (CopyFlags.Has(TRobocopyCopyFlags(i))) flags += letters[i];
  }
  builder.AddArgument(flags, {}, qtNone);
  AddAttributes(builder, "/A+:", SetAttribInCopiedFiles);
  AddAttributes(builder, "/A-:", TurnOffAttribInCopiedFiles);
  AddSwitches(builder, {{FATFileTimes, "/FFT"}, {FATFileNames, "/FAT"}, {RestartableMode, "/Z"}});
  return true;
}

bool TMwRobocopyMoveAction::GetCommandLine(TCommandLine& builder) {
  if (!TMwRobocopyMainAction::GetCommandLine(builder)) return false;
  AddSwitches(builder, {{true, PreserveSourceDirTree ? "/MOV" : "/MOVE"}});
  return true;
}

bool TMwRobocopyMirrorAction::GetCommandLine(TCommandLine& builder) {
  if (!TMwRobocopyMainAction::GetCommandLine(builder)) return false;
  AddSwitches(builder, {{true, "/MIR"}});
  return true;
}

const TClass& TMwRobocopyCopyAction::Class() {
  using T = TMwRobocopyCopyAction;
  static const TClass& info = Describe<T, TMwRobocopyMainAction>("TMwRobocopyCopyAction")
      .StoredAs("tmwrobocopycopyaction")
      .Published<&T::CopyFlags>("CopyFlags")
      .Published<&T::SetAttribInCopiedFiles>("SetAttribInCopiedFiles")
      .Published<&T::TurnOffAttribInCopiedFiles>("TurnOffAttribInCopiedFiles")
      .Published<&T::FATFileNames>("FATFileNames")
      .Published<&T::FATFileTimes>("FATFileTimes")
      .Published<&T::RestartableMode>("RestartableMode");
  return info;
}

const TClass& TMwRobocopyMoveAction::Class() {
  static const TClass& info = Describe<TMwRobocopyMoveAction, TMwRobocopyMainAction>("TMwRobocopyMoveAction")
      .StoredAs("tmwrobocopymoveaction")
      .Published<&TMwRobocopyMoveAction::PreserveSourceDirTree>("PreserveSourceDirTree");
  return info;
}

const TClass& TMwRobocopyMirrorAction::Class() {
  static const TClass& info = Describe<TMwRobocopyMirrorAction, TMwRobocopyMainAction>("TMwRobocopyMirrorAction")
      .StoredAs("tmwrobocopymirroraction");
  return info;
}

}  // namespace Brantex
