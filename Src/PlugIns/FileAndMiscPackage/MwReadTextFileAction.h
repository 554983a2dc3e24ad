#pragma once
#include "Core/Actions/Helpers.h"

namespace Brantex {

// Reads a text file into a variable, and gives each of its lines to a script.
class TMwReadTextFileAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwReadTextFileAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;

  TFileName FileName;
  TVariableName MwVariable;
  bool PutContentsInVar = false;
  bool EscapeVariables = true;      // so that "%" and "$(" in the text mean themselves where the variable is used
  bool AllowSharedReading = false;  // files here are always shared

 private:
  void PutIntoVariable(std::string& text);
  void RunScriptForLines(const std::string& text);
};

}  // namespace Brantex
