#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Writes a package of custom actions in the form in which others get it: its scripts can't be read at a glance, and an editor asks for the
// password.
class TMwForgebenchEncryptPkgAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwForgebenchEncryptPkgAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;

  TFileName ActionPackageFile, OutputEncryptedFile;
  std::string Password;
  bool EncryptForCorvane = false;  // kept for projects that have it: there is one form only
  int GetPackageVersion() const { return FPackageVersion; }
  void SetPackageVersion(int value) { FPackageVersion = value == 0 ? 80 : value; }

 private:
  int FPackageVersion = 80;
};

}  // namespace Brantex
