#pragma once
#include "Core/Actions/Helpers.h"
#include "Core/Utils/FileInfo.h"

namespace Brantex {

// Makes a text file, and the folders that it needs.
class TMwCreateTextFileAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwCreateTextFileAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;

  TFileName NewFileName;
  TContentText FileContents;
  bool OverwriteExisting = false, CreateDirectory = true;
  TEncodingType Encoding = TEncodingType::UTF8;
  bool WriteBOM = false;
};

}  // namespace Brantex
