#pragma once
#include "Core/Actions/Helpers.h"

namespace Brantex {

// Adds up the sizes of the files that match a specification, of those in a folder (a path that ends in a separator) and below, or of a file
// set.
class TMwGetFileSizeAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwGetFileSizeAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;

  TFileName FileName;
  TFileSetName FileSetName;
  bool UseFileSet = false;
  TVariableName FormattedSizeVariable, ValueInBytesVariable;

 private:
  struct TTotal {
    int64_t Bytes = 0;
    int Files = 0;
  };
  bool MeasureFileSet(TTotal& total);
  bool MeasureFiles(TTotal& total);
};

std::string FormatFileSize(int64_t bytes);  // "1,023.5 KB"

}  // namespace Brantex
