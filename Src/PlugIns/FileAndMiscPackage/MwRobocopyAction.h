#pragma once
#include "Core/Actions/ExecuteBaseAction.h"
#include "Platform/Guid.h"
#include "PlugIns/FileAndMiscPackage/CopyProgram.h"

namespace Brantex {

enum TRobocopyAttribs { aReadOnly, aSystem, aNotContentIndexed, aArchive, aHidden, aTemporary, aCompressed, aOffline, aEncrypted };
CORVANE_ENUM(TRobocopyAttribs, "aReadOnly: Nobody may write to it", "aSystem", "aNotContentIndexed",
             "aArchive: Written to since somebody took this away", "aHidden: Hidden, or its name begins with a dot", "aTemporary",
             "aCompressed", "aOffline", "aEncrypted")
using TRobocopyAttribSet = TSet<TRobocopyAttribs>;
enum TRobocopyCopyFlags { cfData, cfAttrib, cfTimestamps, cfSecurity, cfOwnership, cfAuditing };
CORVANE_ENUM(TRobocopyCopyFlags, "cfData: Data", "cfAttrib: Attributes", "cfTimestamps: Dates", "cfSecurity: Rights", "cfOwnership: Owner",
             "cfAuditing")
using TRobocopyCFSet = TSet<TRobocopyCopyFlags>;

// Base of the actions that make a command line for robocopy of their settings.
class TMwRobocopyAction : public TMwExecuteAbstractAction {
 public:
  CORVANE_CLASS(TMwRobocopyAction)
  TMwRobocopyAction() { RedirectStdErr = true; }
  bool Validate(TMwActionValidationError& error) override;
  std::vector<std::string> GetDoubts() const override;
  std::string GetFormattedDescription() override;

  TFolderName SourceDir, DestDir;
  int Retries = 10, RetryWaitSec = 30;
  std::shared_ptr<TStrings> ExtraCmdLine = New<TStrings>();
  bool ReportExtraFiles = false, VerboseOutput = false, DisplayFileTimestamps = false, DisplayFullPathnames = false;
  bool SuppressFileClasses = false, SuppressFileDirSizes = false, DisableLoggingDirNames = false, DisableLoggingFileNames = false;
  bool DisableLoggingJobHeader = false, DisableLoggingJobSummary = false;
  TFileName LogFile;
  bool AppendToLogFile = false;

 protected:
  virtual std::string GetVerb() { return "Copy"; }
  virtual bool AddFilesParameter(TCommandLine& builder) { return true; }
  std::string GetExecutable() override;
  std::string GetStartingDir(const std::string& exe) override { return {}; }
  bool GetCommandLine(TCommandLine& builder) override;
  void OnStdOutData(TMwProcess&, const std::string& text) override { LogCopyProgram(*this, text); }
  void BeforeExecute(TCommandLine& builder) override;
  bool InterpretResult(int exitCode) override;

  static void AddSwitches(TCommandLine& builder, std::initializer_list<std::pair<bool, const char*>> switches);
  static void AddAttributes(TCommandLine& builder, const char* name, TRobocopyAttribSet attributes);

 private:
  bool AddFolder(TCommandLine& builder, const struct TFileSpec& spec, bool isChanged);  // whether anything in it may go
};

class TMwRobocopyJobAction : public TMwRobocopyAction {
 public:
  CORVANE_CLASS(TMwRobocopyJobAction)

  std::shared_ptr<TStrings> JobFiles = New<TStrings>();

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
};

// Base of those that say which files they mean.
class TMwRobocopyMainAction : public TMwRobocopyAction {
 public:
  CORVANE_CLASS(TMwRobocopyMainAction)

  bool DoIncludeUsingAttrib = false;
  TRobocopyAttribSet IncludeFilesAttrib, ExcludeFilesAttrib;
  bool OnlyArchiveFilesAndClearArchiveBit = false, IncludeTaggedSame = false, IncludeTaggedTweaked = false, ExcludeJunctionPoints = false;
  std::shared_ptr<TStrings> IncludeFiles = New<TStrings>(), ExcludeFiles = New<TStrings>(), ExcludeDirs = New<TStrings>();
  bool ExcludeTaggedChanged = false, ExcludeTaggedNewer = false, ExcludeTaggedOlder = false, ExcludeTaggedExtra = false,
       ExcludeTaggedLonely = false;
  bool ExcludeLargeFiles = false, ExcludeSmallFiles = false;
  TAmount MaxFileSizeBytes, MinFileSizeBytes;
  // Ages of the last change and (LAD) of the last access: days, or a date when `Use...Days` is off.
  bool ExcludeOldFiles = false, ExcludeNewFiles = false, ExcludeLADOldFiles = false, ExcludeLADNewFiles = false;
  uint32_t MaxAgeDays = 0, MinAgeDays = 0, MaxLADDays = 0, MinLADDays = 0;
  TDateTime MaxAgeDate, MinAgeDate, MaxLADDate, MinLADDate;
  bool UseMaxAgeDays = false, UseMinAgeDays = false, UseMaxLADDays = false, UseMinLADDays = false;
  bool OnlyListFiles = false, WaitForSharesToBeDefined = false;
  TAmount DelayToFreeUpBandwidth;  // milliseconds after each 64 KB
  bool IncludeSubDirs = false, IncludeEmptyDirs = false;

 protected:
  bool AddFilesParameter(TCommandLine& builder) override;
  bool GetCommandLine(TCommandLine& builder) override;

 private:
  bool AddNames(TCommandLine& builder, const char* option, const TStrings& names, const char* what, bool areFolders);
};

class TMwRobocopyCopyAction : public TMwRobocopyMainAction {
 public:
  CORVANE_CLASS(TMwRobocopyCopyAction)
  TMwRobocopyCopyAction() { IncludeSubDirs = true; }

  TRobocopyCFSet CopyFlags = {cfData, cfAttrib, cfTimestamps};
  TRobocopyAttribSet SetAttribInCopiedFiles, TurnOffAttribInCopiedFiles;
  bool FATFileNames = false, FATFileTimes = false, RestartableMode = false;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
};

class TMwRobocopyMoveAction : public TMwRobocopyMainAction {
 public:
  CORVANE_CLASS(TMwRobocopyMoveAction)

  bool PreserveSourceDirTree = false;

 protected:
  std::string GetVerb() override { return "Move"; }
  bool GetCommandLine(TCommandLine& builder) override;
};

class TMwRobocopyMirrorAction : public TMwRobocopyMainAction {
 public:
  CORVANE_CLASS(TMwRobocopyMirrorAction)
  std::vector<std::string> GetDoubts() const override;
  bool GetIncludeSubDirs() const { return IncludeSubDirs; }
  void SetIncludeSubDirs(bool value) { IncludeSubDirs = value, FNamesSubDirs = true; }
  bool NamesSubDirs() const { return FNamesSubDirs || !IsByHand(); }

 protected:
  std::string GetVerb() override { return "Mirror"; }
  bool GetCommandLine(TCommandLine& builder) override;

 private:
  bool IsByHand() const { return IsMadeGUIDString(GetObjectID()); }
  // Who writes by hand that folders aren't included doesn't expect them to be deleted. An editor writes it into each project.
  bool SparesFolders() const { return FNamesSubDirs && !IncludeSubDirs && IsByHand(); }
  bool FNamesSubDirs = false;
};

}  // namespace Brantex
