#pragma once
#include "Core/Actions/Helpers.h"

namespace Brantex {

// Keeps the free bytes of a disk in a variable. Drive C is the root of the file system and there is no other letter; a variable may name
// any folder on the disk instead.
class TDiskInfoAction : public TMwAction {
 public:
  CORVANE_CLASS(TDiskInfoAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;

  const std::string& GetDrive() const { return FDrive; }
  void SetDrive(const std::string& value) { FDrive = value.size() > 1 && value[1] == ':' ? value.substr(0, 1) : value; }

  TVariableName MwVariable, DriveVariable;
  bool DriveFromVariable = false;

 private:
  bool TryGetDrive(std::string& drive);

  TPathText FDrive = "C";
};

}  // namespace Brantex
