#pragma once
#include "Core/Utils/Hash.h"
#include "Core/Utils/Path.h"
#include "Core/Actions/Helpers.h"

namespace Brantex {

// Logs the digest of a file and keeps it in a variable.
class TFileHashAction : public TMwAction {
 public:
  CORVANE_CLASS(TFileHashAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return GetActionName() + " [" + FileOps::NameOf(TPathUtils::Native(FileName)) + "]"; }

  TFileName FileName;
  TVariableName Variable;
  TFileHashAlgorithm Algorithm = TFileHashAlgorithm::SHA256;
  bool UpperCase = false;
};

}  // namespace Brantex
