#pragma once
#include "Core/Actions/Helpers.h"
#include "Core/Utils/FileInfo.h"

namespace Brantex {

enum class TMwWriteToPos { toStart, toEnd, toOverwrite };
CORVANE_ENUM(TMwWriteToPos, "toStart", "toEnd", "toOverwrite")

// Puts a text before or behind what a text file holds, or in its place.
class TMwWriteToTextFileAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwWriteToTextFileAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return GetActionName() + " [" + FileName + "]"; }

  // How older projects say it.
  bool GetUnicode() const { return Encoding == TEncodingType::UTF16; }
  void SetUnicode(bool value) {
    if (value) Encoding = TEncodingType::UTF16;
  }

  std::string FileName, NewContent;
  bool ExpandVariables = true, IgnoreNoContent = true;
  TMwWriteToPos WriteToPosition = TMwWriteToPos::toEnd;
  bool CreateIfNotExists = false;
  // Of a new file; an old one keeps its own.
  TEncodingType Encoding = TEncodingType::ANSI;
  bool WriteBOM = true;

 private:
  void Create(const std::string& path, const std::string& content) const;
  void Prepend(const std::string& path, const std::string& content) const;
};

}  // namespace Brantex
