#pragma once
#include "Core/Actions/Base.h"
#include "Core/Options/Interfaces.h"

namespace Brantex {

// Where FxCopCmd.exe is. Unless it is told, it is looked for.
class TMwFxCopOptions : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TMwFxCopOptions)
  TMwFxCopOptions() : TMwOptionsObject({.Name = "FxCop", .Key = "FxCop", .Category = ".Net Tools"}) {}
  std::string GetFxCopExe();
  std::string ReplaceFxCopDir(const std::string& text);  // for a text whose expressions are to be expanded

  std::string FxCopExe;
};

// Has FxCop analyse assemblies, and tells the run's metrics how much it had to say.
class TMwFxCopAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwFxCopAction)
  void Init() override;
  bool Execute() override;
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + ProjectFile + " ]"; }
  bool Validate(TMwActionValidationError& error) override;

  TFileName ProjectFile, OutputFilename, TransformationXSL, OutXSL;
  TFolderName PlatformFolder;
  std::string Targets, Rules, Directories, ImportReports, AnalyzeTypes, ExludeRules;  // each a list in one text, parted by commas
  std::string Culture, AdditionalCommandLineArgs;
  bool IgnoreGenerated = false, CaptureOutput = true, SummaryReport = false, VerboseReport = false, UpdateProjectFile = false,
       ApplyXSLToReport = false, SearchGac = false;

 private:
  std::string Expanded(const std::string& text, const char* caption = "the command line");
  void GetParams(class TCommandLine& builder);
  bool SendErrorMessage(int exitCode);
  void LogOutput(const TStrings& output);
  std::string FStartFolder;
};

}  // namespace Brantex
