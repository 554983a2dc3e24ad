#pragma once
#include "Core/Actions/BaseIterator.h"
#include "Core/Actions/Helpers.h"

namespace Brantex {

enum class TIniIteratorMode { iiSections, iiValues };
CORVANE_ENUM(TIniIteratorMode, "iiSections: Iterate sections", "iiValues: Iterate section values")

// Runs its child actions once for each section of an ini file, or for each entry of one section.
class TIniFileIterator : public TMwBaseIterator {
 public:
  CORVANE_CLASS(TIniFileIterator)
  void Init() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + IniFilename + " ]"; }

  TFileName IniFilename;
  TIniIteratorMode IteratorMode = TIniIteratorMode::iiSections;
  TVariableName SectionsVar;
  std::string SectionName;
  TVariableName NameVariable, ValueVariable;

 protected:
  bool BeforeFirstIteration() override;
  TVariant GetCurrentValue() override;  // sets the action's own variables
  void AfterLastIteration() override { FItems.clear(); }

 private:
  void ReadItems(const std::string& path);

  std::vector<std::string> FItems;
};

}  // namespace Brantex
