/*
 * Runs one operation on a property set that is found by name. Execute acquires the set, stores its
 * expanded name and calls DoPropertySetOperation, which each concrete action overrides to
 * increment, log, assign or join values. An operation logs its own error and returns false;
 * exceptions other than EFailAction are logged and turned into false by Execute. The assigning
 * action and the loading actions derived from this base share SetValues, while the Validate
 * methods share ValidateProperty and report the same fault texts that appear at run time. The
 * Class functions at the end give the fields the names under which project files store them.
 */
#include "Core/BuiltInActions/PropertySets/BaseAction.h"

#include "Core/Actions/ActionLog.h"
#include "Core/Actions/Helpers.h"
#include "Core/Actions/Validation.h"
#include "Core/ProjectObjects/Service.h"

namespace Brantex {

// The acquired set is a local object, so it is held until the function returns: the operation, its
// log lines and the error handling all happen before another branch gets its turn.
bool TPropertySetBaseAction::Execute() {
  if (PropertySetName.empty()) {
    LogError("Property set name is not set");
    return false;
  }
  TAcquiredObject<IPropertySet> set(GetProjectObjectService(), PropertySetName, "PropertySetObject");
  if (!set) {
    LogError("Property set object not found: " + PropertySetName);
    return false;
  }
  try {
    // The lookup above uses the name as it stands. The expanded one has to be there before the
    // operation starts, because loading from the project's info uses it as the section name. It is
    // expanded inside the try, so that an exception from it is logged as well.
    ExpandedPropertySetName = Expand(PropertySetName);
    return DoPropertySetOperation(*set.Get());
  } catch (const EFailAction&) {
    // This handler stands before the wider one so that the exception reaches the caller unchanged
    // instead of being logged and turned into a plain false.
    throw;
  } catch (const Exception& e) {
    LogError("An error occured : " + e.Message());
    return false;
  }
}

// 0 is the value a RegRoot field starts with, so it means that none was given. Any other number
// passes, whether or not it names a root.
bool TPropertySetBaseAction::RequireRegRoot(TMwActionValidationError& error, uint32_t root) {
  if (root == 0) error.AddError("RegRoot", "The root key of the registry has not been set");
  return root != 0;
}

// Empty when the set has it.
static std::string MissingProperty(IPropertySet& set, const std::string& name) {
  // An empty result means success, so callers declare the text in an if and take its being
  // non-empty as the fault.
  if (set.HasProperty(name)) return {};
  // This list can be shorter than what the set accepts. For a numbers set the tests expect the
  // four version fields here, yet LinkProductVersion, which isn't among them, passes HasProperty.
  std::vector<std::string> known = set.GetMemberNames(true);
  std::erase(known, "Name");
  return "Property set " + set.GetName() + " has no property \"" + name + "\"; it has " + Text::Join(known, ", ");
}

// Both lists run by line index. The first failure ends the work and what earlier lines set stays:
// with the flags MinorVersion=1 and MajorVersion=1 and the values "" and "v3", MinorVersion is
// emptied before MajorVersion is refused.
bool TPropertySetBaseAction::SetValues(IPropertySet& set, const TStrings& valuesToSet, const TStrings& setValuesTo) {
  for (int i = 0; i < valuesToSet.Count(); ++i) {
    // A flag that isn't a boolean counts as off. The line is skipped before its value is looked
    // at, so a missing or odd value does no harm there.
    if (!TryStrToBool(valuesToSet.GetValueFromIndex(i)).value_or(false)) continue;
    const std::string name = valuesToSet.GetName(i);
    std::string value;
    // A value list that is too short makes the index throw. This lies outside the try below, so
    // Execute reports it as "List index out of bounds". Expansion also precedes the check for Name
    // and ObjectID, so a value that can't be expanded fails even on those lines.
    if (!Expand(name, setValuesTo[i], value, MayBeEmpty)) return false;
    if (!IsValue(name)) continue;
    if (const std::string fault = MissingProperty(set, name); !fault.empty()) {  // the set may have had another type when it was chosen
      // An absent property only warns here and the following lines still count, whereas the
      // increment and the join fail on it.
      ActionLog().WarnOnce(name, fault);
      continue;
    }
    try {
      std::string type;
      // An empty value skips the type check. The exception lands in the handler just below, so a
      // refused value and a failing setter are reported in the same way.
      if (!value.empty() && !set.CanAcceptValue(name, value, type))
        throw Exception("'" + value + "' is not a valid value of the type " + type);
      set.SetPropertyAsString(name, value, true);
    } catch (const Exception& e) {
      LogError("Error setting " + name + " to " + value);
      LogError(e.Message());
      return false;
    }
    LogInfo("Property " + name + " set to " + value);
  }
  return true;
}

// True also means "can't tell yet": the set isn't registered, the name is empty, or it holds % or
// $ and gets its final text only when the action runs. Only a plain name that a known set lacks is
// an error.
bool TPropertySetBaseAction::ValidateProperty(TMwActionValidationError& error, const std::string& setting, const std::string& name) {
  auto service = GetProjectObjectService();
  const auto set = service ? Supports<IPropertySet>(service->GetRegisteredObject(PropertySetName, "PropertySetObject")) : nullptr;
  if (!set || name.empty() || name.find_first_of("%$") != name.npos) return true;
  const std::string fault = MissingProperty(*set, name);
  if (!fault.empty()) error.AddError(setting, fault);
  return fault.empty();
}

// ---- The single actions ----------------------------------------------------------------------------------------------------------------

bool TMwPropertySetIncAction::DoPropertySetOperation(IPropertySet& set) {
  std::string name;
  if (!Expand("The Property", TheProperty, name)) return false;
  if (const std::string fault = MissingProperty(set, name); !fault.empty()) {
    LogError(fault);
    return false;
  }
  const std::string value = set.GetPropertyAsString(name, false);
  const auto number = TryStrToInt(value);
  // The sum is wider than the property, so that an overflow shows: 5 + 2147483647 is 2147483652,
  // which changes when cast to int32_t, and the action fails before it sets anything. For a text
  // that isn't a number the 0 merely lets the sum be formed; the next line rejects it.
  const int64_t result = number.value_or(0) + IncrementBy;
  if (!number || result != int32_t(result)) {
    // The quoted part at the end is the sum when the old text was a number, otherwise that text.
    LogError("Error converting property value \"" + value + "\" to integer: '" + (number ? std::to_string(result) : value) +
             "' is not a valid integer value");
    return false;
  }
  set.SetPropertyAsString(name, std::to_string(result), false);
  LogInfo("Property " + name + " is now " + std::to_string(result));
  return true;
}

bool TMwPropertySetIncAction::Validate(TMwActionValidationError& error) {
  return Require(error, TheProperty, "TheProperty", "The number has not been set") && ValidateProperty(error, "TheProperty", TheProperty);
}

bool TMwPropertySetLogAction::DoPropertySetOperation(IPropertySet& set) {
  for (const std::string& name : set.GetMemberNames()) {
    if (IsValue(name)) LogInfo("Property " + name + " is set to " + set.GetPropertyAsString(name, false));
  }
  return true;
}

bool TMwPropertySetSetValuesAction::DoPropertySetOperation(IPropertySet& set) {
  int count = 0;
  // Counts the flags, not what will be set: BuildVersion=True with Name=True logs 2, though
  // SetValues passes over Name.
  for (int i = 0; i < ValuesToSet->Count(); ++i) count += TryStrToBool(ValuesToSet->GetValueFromIndex(i)).value_or(false);
  LogInfo("Setting " + std::to_string(count) + " property values on PropertySet " + set.GetName());
  return SetValues(set, *ValuesToSet, *SetValuesTo);
}

// The whole text is built before the variable is touched, so a failing expansion or an absent
// property leaves the variable as it was.
bool TMwPropertySetToVariableAction::DoPropertySetOperation(IPropertySet& set) {
  std::string prefix, separator, suffix, padLength, pad;
  if (!Expand("Prefix", Prefix, prefix, MayBeEmpty) || !Expand("Separator", Separator, separator, MayBeEmpty) ||
      !Expand("Suffix", Suffix, suffix, MayBeEmpty) || !Expand("Pad Length", PadLength, padLength, MayBeEmpty) ||
      !Expand("Pad Character", PadCharacter, pad, MayBeEmpty)) {
    return false;
  }
  if (MwVariable.empty()) {
    LogError("Mw Variable has not been set");
    return false;
  }
  pad = Text::SubString(pad, 1, 1);
  // Without a pad character, or with a length that isn't a number, -1 keeps the count of missing
  // characters below 1 and nothing is padded.
  const int64_t length = pad.empty() ? -1 : TryStrToInt(padLength).value_or(-1);
  std::vector<std::string> values;
  for (const std::string& name : *ChosenProperties) {
    if (const std::string fault = MissingProperty(set, name); !fault.empty()) {
      LogError(fault);
      return false;
    }
    std::string& value = values.emplace_back(set.GetPropertyAsString(name, false));
    // With length 2 and pad 0, "5" lacks one character and becomes "05", while "17" lacks none. A
    // longer value isn't cut.
    for (int64_t missing = length - int64_t(Text::Length(value)); missing > 0; --missing) value.insert(0, pad);
  }
  const std::string result = prefix + Text::Join(values, separator) + suffix;
  SetVariable(MwVariable, result);
  // The variable gets the real text but the log gets what ValueForLog makes of it, since a joined
  // value may hold a password.
  LogInfo(MwVariable + " set to " + ValueForLog(MwVariable, result));
  return true;
}

bool TMwPropertySetToVariableAction::Validate(TMwActionValidationError& error) {
  // The results are gathered with &= and not with &&, so that every check runs and the user sees
  // all errors at once.
  bool isValid = PadLength.empty() || !PadCharacter.empty();
  if (!isValid) error.AddError("PadCharacter", "A Pad Character must be specified");
  isValid &= Require(error, MwVariable, "MwVariable", "The variable has not been set");
  for (const std::string& name : *ChosenProperties) isValid &= ValidateProperty(error, "ChosenProperties", name);
  return isValid;
}

// ---- What files see of them ------------------------------------------------------------------------------------------------------------

// clang-format off
const TClass& TPropertySetBaseAction::Class() {
  // The description is built at the first call and kept. Derived actions name this class as their
  // base.
  static const TClass& info = Describe<TPropertySetBaseAction, TMwAction>("TPropertySetBaseAction")
      .HelpPage(-1, "PropertySets.html")
      .Abstract()
      .Published<&TPropertySetBaseAction::PropertySetName>("PropertySetName")
          .Help("The name of the property set, as its Define action has it");
  return info;
}

const TClass& TMwPropertySetIncAction::Class() {
  // The StoredAs text is how project files name the action, so changing it would leave existing
  // files with an unknown name.
  static const TClass& info = Describe<TMwPropertySetIncAction, TPropertySetBaseAction>("TMwPropertySetIncAction")
      .StoredAs("action.propertyset.incvalue")
      .Title("PropertySet increment value", "value increase").HelpPage(4760)
      .Summary("Adds to a number of a property set.")
      .Published<&TMwPropertySetIncAction::TheProperty>("TheProperty").Help("The name of the number, such as buildversion")
      .Published<&TMwPropertySetIncAction::IncrementBy>("IncrementBy").Help("How much to add; less than 0 takes away");
  return info;
}

const TClass& TMwPropertySetLogAction::Class() {
  static const TClass& info = Describe<TMwPropertySetLogAction, TPropertySetBaseAction>("TMwPropertySetLogAction")
      .StoredAs("action.propertyset.logvalues")
      .Title("PropertySet log current values").HelpPage(4770)
      .Summary("Writes the values of a property set into the log.");
  return info;
}

const TClass& TMwPropertySetSetValuesAction::Class() {
  static const TClass& info = Describe<TMwPropertySetSetValuesAction, TPropertySetBaseAction>("TMwPropertySetSetValuesAction")
      .StoredAs("action.propertyset.setvalues")
      .Title("PropertySet assign properties").HelpPage(4780)
      .Summary("Gives values to a property set.")
      .Sample(R"(action.propertyset.setvalues
begin
  propertysetname = VERSION
  valuestoset = "majorversion=True" +
                "minorversion=True"
  setvaluesto = "5" +
                "1"
end)")
      .Published<&TMwPropertySetSetValuesAction::ValuesToSet>("ValuesToSet").Help("The properties to set, as lines majorversion=True")
      .Published<&TMwPropertySetSetValuesAction::SetValuesTo>("SetValuesTo")
          .Help("The new values, as many lines as valuestoset has, in the same order");
  return info;
}

const TClass& TMwPropertySetToVariableAction::Class() {
  using T = TMwPropertySetToVariableAction;
  static const TClass& info = Describe<T, TPropertySetBaseAction>("TMwPropertySetToVariableAction")
      .Title("PropertySet to Variable").HelpPage(4790)
      .StoredAs("action.propertyset.tovariable")
      .Summary("Joins values of a property set to one text, such as 5.02.17.")
      .Sample(R"(action.propertyset.tovariable
begin
  propertysetname = VERSION
  chosenproperties = "majorversion" +
                     "buildversion"
  separator = "."
  mwvariable = NAME
end)")
      .Published<&T::ChosenProperties>("ChosenProperties").Help("The names of the values, one in each line, such as majorversion")
      .Published<&T::MwVariable>("MwVariable").Help("Gets the text")
      .Published<&T::Prefix>("Prefix").Help("What stands before it")
      .Published<&T::Suffix>("Suffix").Help("What stands behind it")
      .Published<&T::Separator>("Separator").Help("What stands between the values, such as a point")
      .Published<&T::PadLength>("PadLength").Help("How many characters each value has at least; needs padcharacter")
      .Published<&T::PadCharacter>("PadCharacter").Help("What is put before a shorter value, such as 0");
  return info;
}

}  // namespace Brantex
