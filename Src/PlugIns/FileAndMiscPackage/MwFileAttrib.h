#pragma once
#include "Core/Actions/FileSpec.h"

namespace Brantex {

struct EFileAttributeException : EFailAction {
  using EFailAction::EFailAction;
};

enum class TAttributeSetting { asNone, asSet, asClear };
CORVANE_ENUM(TAttributeSetting, "asNone: Don't touch", "asSet: Set attribute", "asClear: Clear attribute")

// Makes the files of a specification or a file set read-only, or writable again. Only disks of Windows have the other attributes: elsewhere to ask for
// one is worth a warning.
class TSetFileAttributesAction : public TMwAction {
 public:
  CORVANE_CLASS(TSetFileAttributesAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;

  TFileName FileSpec;
  TFileSetName FileSetName;
  bool Recurse = false;
  bool LogAllFiles = false;
  bool FailIfFileNotFound = true;
  bool UseFileSet = false;
  TAttributeSetting ReadOnly = TAttributeSetting::asNone;
  TAttributeSetting Archive = TAttributeSetting::asNone;
  TAttributeSetting SystemFile = TAttributeSetting::asNone;
  TAttributeSetting Hidden = TAttributeSetting::asNone;

 private:
  bool ExecuteFileSet();
  bool ExecuteFileSpec();
  bool InGroup(const std::function<void()>& change);
  bool ChangeMarks(const std::string& file) const;  // false: the disk has none
  void ProcessFile(const TFileSpec& spec, const std::string& path);
};

}  // namespace Brantex
