#pragma once
#include "Core/Actions/Helpers.h"
#include "Core/Actions/FileSpec.h"

namespace Brantex {

enum class TTouchOperation { toFiles, toDirs, toFilesDirs };
CORVANE_ENUM(TTouchOperation, "toFiles: Files only", "toDirs: Directories only", "toFilesDirs: Files and directories")

// Sets the date, the time or both of the last write of files and folders, in steps of two seconds.
class TTouchFilesAction : public TMwAction {
 public:
  CORVANE_CLASS(TTouchFilesAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  void Loaded() override;
  std::string GetFormattedDescription() override {
    return GetActionName() + " [" + (UseFileSet ? std::string(FileSetName) : FileSpec) + "]";
  }

  int GetFileCount() const { return FFileCount; }
  TDateTime GetDateTime() const { return FDateTime; }
  void SetDateTime(TDateTime value);
  bool HasDateTime() const { return FHasDateTime || !(UseNow || !VariableName.empty()); }
  std::string GetDateTimeAsString() const { return DateTimeToStr(FDateTime); }
  void SetDateTimeAsString(const std::string& value) { SetDateTime(TryStrToDateTime(value).value_or(FDateTime)); }

  TFileName FileSpec;
  TFileSetName FileSetName;
  bool TouchDate = true, TouchTime = true, TouchReadOnly = false;
  bool Recurse = false;
  bool UseNow = false;
  bool LogFilesAffected = false;
  bool UseFileSet = false;
  TTouchOperation TouchOperation = TTouchOperation::toFiles;
  TVariableName VariableName;  // where the date and time come from, unless it is "now"

 private:
  void ChooseDateTime();
  bool TouchAllOfFileSet();
  bool TouchAllOfSpec();
  bool TouchMatching(const TFileSpec& spec);
  void Touch(const TFileSpec& spec, const std::string& file);
  void CloseGroup();

  TDateTime FDateTime = Now();
  bool FHasDateTime = false, FTakesNow = false;  // since nobody has said anything
  int FFileCount = 0;
};

}  // namespace Brantex
