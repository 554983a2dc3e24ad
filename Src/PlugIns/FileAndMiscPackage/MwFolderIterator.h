#pragma once
#include "Core/Actions/BaseIterator.h"
#include "Core/Actions/Helpers.h"

namespace Brantex {

// Runs its child actions once for each folder in another one; a folder comes before those below it.
class TFolderIterator : public TMwBaseIterator {
 public:
  CORVANE_CLASS(TFolderIterator)
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + StartingFolder + " ]"; }

  bool GetRecurse() const { return FRecurse; }
  void SetRecurse(bool value);
  bool GetIncludeFolderPath() const { return FIncludeFolderPath; }
  void SetIncludeFolderPath(bool value);

  TFolderName StartingFolder;
  bool IncludeHiddenSystem = false;

 protected:
  bool BeforeFirstIteration() override;
  TVariant GetCurrentValue() override { return FFolders.at(size_t(GetCurrentIteration() - 1)); }
  TOrigin GetValueOrigin() override { return TOrigin::FileName; }
  void AfterLastIteration() override { FFolders.clear(); }

 private:
  void FindFolders(const std::string& top);

  bool FRecurse = false, FIncludeFolderPath = true;
  std::vector<std::string> FFolders;
};

}  // namespace Brantex
