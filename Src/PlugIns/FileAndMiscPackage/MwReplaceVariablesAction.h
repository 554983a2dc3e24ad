#pragma once
#include "Core/Actions/FileSpec.h"
#include "Core/Actions/FileTurn.h"
#include "Core/Utils/TextFile.h"

namespace Brantex {

enum class TMwReplaceDataType { rfVariable, rfFile };
CORVANE_ENUM(TMwReplaceDataType, "rfVariable", "rfFile")

// Takes the content of a file or a variable for a template: every expression in it is expanded, and the result goes back or elsewhere.
class TMwReplaceVariablesAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwReplaceVariablesAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  void SetObjectID(const std::string& id) override;
  void Loaded() override;
  std::string GetFormattedDescription() override;

  TMwReplaceDataType SourceType = TMwReplaceDataType::rfFile;
  TFileName SourceFile;
  TVariableName SourceVariable;
  bool GetWriteBackToSource() const { return FWriteBackToSource; }
  void SetWriteBackToSource(bool value);
  TMwReplaceDataType DestType = TMwReplaceDataType::rfFile;
  TFileName DestFile;
  TVariableName DestVariable;
  bool FailOnVariableErrors = true, WriteToLog = false;
  bool IgnoreDollarExpressions = false, IgnorePercentExpressions = false;  // what stays as it is

 private:
  bool FWriteBackToSource = true, FSaysWhereTo = false, FHasStoredID = false;
  bool ReadSource(TTextFile& text, TFileSpec& file, std::optional<TFileTurn>& turn, std::optional<TChangedEntry>& target);
  void KeepValues(const std::string& file, const std::string& text, const std::string& before);
  void WarnOfEarlierValues(const std::string& file, const std::string& text);
  std::string Replaced(const std::string& text);
  std::string ExpandWhatCanBe(const std::string& text);
  bool WriteResult(const TTextFile& text, TFileSpec file, std::optional<TChangedEntry>& target);
};

}  // namespace Brantex
