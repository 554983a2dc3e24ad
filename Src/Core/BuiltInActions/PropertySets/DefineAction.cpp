/*
 * Registers a property set under a name so that later actions and expressions can find it. Execute
 * lets the base class define the object first, then checks name and object, and only then changes
 * the set while holding it. The excluded names are handed over both after loading and on each
 * successful run, so the set knows them before anything has run.
 */
#include "Core/BuiltInActions/PropertySets/DefineAction.h"

#include "Core/Actions/BaseIterator.h"
#include "Core/ProjectObjects/Service.h"

namespace Brantex {

bool TMwPropertySetDefineAction::Execute() {
  DefineObject();
  const std::string& name = GetObjectName();
  // The first condition that holds gives the message, so a blank name is reported before a set
  // that is absent, and that before a blank inside the name.
  const char* error = name.empty()                  ? "Property set name is blank"
                      : !GetPropertySet()           ? "Property set object is nil - have you set the property set name?"
                      : name.find(' ') != name.npos ? "PropertySet names cannot contain spaces."
                                                    : nullptr;
  if (error) {
    LogError(error);
    return false;
  }
  // Held to the end of the function, so that a parallel branch doesn't work on the set between the
  // reset and the exclusions.
  const TAcquiredObject<TMwPropertySetObject> held(GetProjectObjectService(), name, TMwPropertySetObject::kCategory);
  // A further pass of a loop begins anew; what was set before the first one stays, and what a list that is called again finds.
  if (GetRunCount() > 1 && !LoopsAround(*this).empty()) GetPropertySet()->Reset();
  ExcludeProperties();
  return true;
}

// The base class goes first; afterwards the set can already answer HasProperty correctly for
// validation and editing.
void TMwPropertySetDefineAction::Loaded() {
  TObjectDefineAction::Loaded();
  ExcludeProperties();
}

// Assign replaces the old list, so repeated calls don't pile names up. Without a set there is
// nothing to do.
void TMwPropertySetDefineAction::ExcludeProperties() {
  if (auto set = GetPropertySet()) set->GetExcludedProperties().Assign(*ExcludedProperties);
}

// clang-format off
const TClass& TMwPropertySetDefineAction::Class() {
  using T = TMwPropertySetDefineAction;
  static const TClass& info = Describe<T, TObjectDefineAction>("TMwPropertySetDefineAction")
      .Title("PropertySet define").HelpPage(4690, "PropertySets.html")
      .StoredAs("action.propertyset.define")
      .Summary("Names a set of values that belong together, such as a version, for the actions that follow. In a loop each pass begins with the values "
               "that stand here; a list that is called again finds those of its last call.")
      .Sample(R"(action.propertyset.define
begin
  propertysetname = VERSION
  propertyset.win32.numbers
  begin
    majorversion = 5
  end
end
action.propertyset.incvalue
begin
  propertysetname = VERSION
  theproperty = buildversion
end
action.variable.set
begin
  variablename = NAME
  newvalue = "%VERSION.MajorVersion%.%VERSION.BuildVersion%"
end)")
      .Published<&T::GetObjectName, &T::SetObjectName>("PropertySetName")
          .Help("The name by which actions and expressions know it, such as %VERSION.MajorVersion%; it has no blanks")
      .Published<&T::ExcludedProperties>("ExcludedProperties").Help("Properties that this set does not have, one in each line")
      .Public<&T::GetPropertySet>("PropertySetObject").ScriptMember();
  return info;
}

}  // namespace Brantex
