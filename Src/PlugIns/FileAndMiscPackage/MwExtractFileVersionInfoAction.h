#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Puts what the version resource of a program or library says into variables.
class TMwExtractFileVerInfoAction : public TMwAction, public IActionRenameVariableReferences {
 public:
  CORVANE_CLASS(TMwExtractFileVerInfoAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  void RenameVariableReference(const TStrings& renames) override;
  std::string GetFormattedDescription() override { return GetActionName() + " [" + FileName + "]"; }

  TFileName FileName;
  std::shared_ptr<TStrings> VerInfoList = New<TStrings>();  // lines entry=variable
  bool IgnoreIfNotFound = true;                             // an entry that the file lacks is a warning
  bool IgnoreVerBlockMissing = false;                       // a file without a version resource gives empty texts

 private:
  void SetVariables(const std::vector<std::string>& values);
};

}  // namespace Brantex
