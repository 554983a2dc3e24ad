#pragma once
#include "Core/Actions/Base.h"
#include "Core/ProjectObjects/PropertySet.h"

namespace Brantex {

// Base of the actions that do one thing with a property set. They hold it while they work, so that parallel branches work on it one after
// another.
class TPropertySetBaseAction : public TMwAction {
 public:
  CORVANE_CLASS(TPropertySetBaseAction)
  bool Execute() override;
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + PropertySetName + " ]"; }

  TPropertySetName PropertySetName;     // finds the set as it stands
  std::string ExpandedPropertySetName;  // by which stores know the set

 protected:
  virtual bool DoPropertySetOperation(IPropertySet& set) = 0;
  static bool IsValue(const std::string& propertyName) { return propertyName != "ObjectID" && propertyName != "Name"; }
  // Sets the properties whose line "name=flag" is true to the expanded value that stands in the same line of the other list.
  bool SetValues(IPropertySet& set, const TStrings& valuesToSet, const TStrings& setValuesTo);
  bool ValidateProperty(TMwActionValidationError& error, const std::string& setting, const std::string& name);  // that the set has it
  static bool RequireRegRoot(TMwActionValidationError& error, uint32_t root);
};

class TMwPropertySetIncAction : public TPropertySetBaseAction {
 public:
  CORVANE_CLASS(TMwPropertySetIncAction)
  std::string GetFormattedDescription() override { return "PropertySet [ " + PropertySetName + " ] increment [ " + TheProperty + " ]"; }
  bool Validate(TMwActionValidationError& error) override;

  std::string TheProperty;
  int IncrementBy = 1;

 protected:
  bool DoPropertySetOperation(IPropertySet& set) override;
};

class TMwPropertySetLogAction : public TPropertySetBaseAction {
 public:
  CORVANE_CLASS(TMwPropertySetLogAction)

 protected:
  bool DoPropertySetOperation(IPropertySet& set) override;
};

class TMwPropertySetSetValuesAction : public TPropertySetBaseAction {
 public:
  CORVANE_CLASS(TMwPropertySetSetValuesAction)

  std::shared_ptr<TStrings> ValuesToSet = New<TStrings>(), SetValuesTo = New<TStrings>();

 protected:
  bool DoPropertySetOperation(IPropertySet& set) override;
};

// Joins values to one text, such as "5.02.17".
class TMwPropertySetToVariableAction : public TPropertySetBaseAction {
 public:
  CORVANE_CLASS(TMwPropertySetToVariableAction)
  std::string GetFormattedDescription() override { return "PropertySet  [ " + PropertySetName + " ] To Variable [ " + MwVariable + " ]"; }
  bool Validate(TMwActionValidationError& error) override;

  std::shared_ptr<TStrings> ChosenProperties = New<TStrings>();
  TVariableName MwVariable;
  TContentText Prefix, Suffix, Separator;
  std::string PadLength, PadCharacter;

 protected:
  bool DoPropertySetOperation(IPropertySet& set) override;
};

}  // namespace Brantex
