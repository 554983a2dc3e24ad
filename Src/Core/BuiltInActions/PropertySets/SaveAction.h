#pragma once
#include "Core/BuiltInActions/PropertySets/BaseAction.h"

namespace Brantex {

// Each of these writes all values of a property set to one place, under the names of the properties.
class TMwPropertySetSaveAction : public TPropertySetBaseAction {
 public:
  CORVANE_CLASS(TMwPropertySetSaveAction)

 protected:
  using TValues = std::vector<std::pair<std::string, std::string>>;
  static TValues ValuesOf(IPropertySet& set);
};

class TMwPropertySetSaveToINIAction : public TMwPropertySetSaveAction {
 public:
  CORVANE_CLASS(TMwPropertySetSaveToINIAction)
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override { return "PropertySet  [ " + PropertySetName + " ] Save To [ " + INIFilename + " ]"; }
  TFileName INIFilename;
  std::string Section;

 protected:
  bool DoPropertySetOperation(IPropertySet& set) override;
};

class TMwPropertySetSaveToRegAction : public TMwPropertySetSaveAction {
 public:
  CORVANE_CLASS(TMwPropertySetSaveToRegAction)
  std::string GetFormattedDescription() override { return "PropertySet  [ " + PropertySetName + " ] Save To [ " + RegKey + " ]"; }
  bool Validate(TMwActionValidationError& error) override;
  uint32_t RegRoot = 0;  // TRegRootKey
  std::string RegKey;

 protected:
  bool DoPropertySetOperation(IPropertySet& set) override;
};

// Into the side file of the project.
class TMwPropertySetSaveToMWDAction : public TMwPropertySetSaveAction {
 public:
  CORVANE_CLASS(TMwPropertySetSaveToMWDAction)
  std::string GetFormattedDescription() override { return "PropertySet  [ " + PropertySetName + " ] Save to Proj Info"; }

 protected:
  bool DoPropertySetOperation(IPropertySet& set) override;
};

}  // namespace Brantex
