#pragma once
#include "Core/BuiltInActions/PropertySets/BaseAction.h"

namespace Brantex {

// Each of these gives a property set the values that lie in one place. Where there are none, it fails or sets its own default values.
class TMwPropertySetLoadAction : public TPropertySetBaseAction {
 public:
  CORVANE_CLASS(TMwPropertySetLoadAction)

  std::shared_ptr<TStrings> ValuesToSet = New<TStrings>(), SetValuesTo = New<TStrings>();  // as those of TPropertySetBaseAction::SetValues

 protected:
  bool SetDefaultValues(IPropertySet& set);
  bool Missing(IPropertySet& set, const std::string& error, bool fail);
  bool SetLoaded(IPropertySet& set, const std::string& name, const std::string& value);  // an empty value is 0 or none
  bool ReportLoaded();
};

class TMwPropertySetLoadFromINIAction : public TMwPropertySetLoadAction {
 public:
  CORVANE_CLASS(TMwPropertySetLoadFromINIAction)
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return "PropertySet  [ " + PropertySetName + " ] Load From [ " + INIFilename + " ]"; }
  TFileName INIFilename;
  std::string Section;
  bool FailIfFileMissing = true;

 protected:
  bool DoPropertySetOperation(IPropertySet& set) override;
};

class TMwPropertySetLoadFromRegAction : public TMwPropertySetLoadAction {
 public:
  CORVANE_CLASS(TMwPropertySetLoadFromRegAction)
  std::string GetFormattedDescription() override { return "PropertySet  [ " + PropertySetName + " ] Load From [ " + RegKey + " ]"; }
  bool Validate(TMwActionValidationError& error) override;
  uint32_t RegRoot = 0;  // TRegRootKey
  std::string RegKey;
  bool FailIfRegKeyMissing = true;

 protected:
  bool DoPropertySetOperation(IPropertySet& set) override;
};

// From the side file of the project.
class TMwPropertySetLoadFromMWDAction : public TMwPropertySetLoadAction {
 public:
  CORVANE_CLASS(TMwPropertySetLoadFromMWDAction)
  std::string GetFormattedDescription() override { return "PropertySet  [ " + PropertySetName + " ] Load From Proj Info"; }
  bool FailIfFileMissing = false;

 protected:
  bool DoPropertySetOperation(IPropertySet& set) override;
};

}  // namespace Brantex
