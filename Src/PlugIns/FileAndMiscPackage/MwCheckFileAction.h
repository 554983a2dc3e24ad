#pragma once
#include "Core/Actions/Helpers.h"

namespace Brantex {

enum class TFileExistsMode { feFailIfExists, feFailIfMissing, feIgnore };
CORVANE_ENUM(TFileExistsMode, "feFailIfExists: File or folder exists", "feFailIfMissing: File or folder is missing",
             "feIgnore: Do not fail")

// Looks whether a file, a folder, anything that matches a specification, or any file of a file set exists.
class TFileExistsAction : public TMwAction {
 public:
  CORVANE_CLASS(TFileExistsAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;

  // How older projects say it.
  bool GetFailIfExists() const { return ExistsMode == TFileExistsMode::feFailIfExists; }
  void SetFailIfExists(bool value) { ExistsMode = value ? TFileExistsMode::feFailIfExists : TFileExistsMode::feFailIfMissing; }

  TFileName FileOrDirectory;
  TFileSetName FileSet;
  TFileExistsMode ExistsMode = TFileExistsMode::feFailIfMissing;
  TVariableName Variable;
  bool UseFileSpec = true;

 private:
  bool CheckFileMask();
  bool CheckFileSet();
  bool Answer(bool found, const std::string& text);
};

}  // namespace Brantex
