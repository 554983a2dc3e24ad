#include "Core/BuiltInActions/PropertySets/SaveAction.h"

#include "Core/Actions/FileSpec.h"
#include "Core/ProjectObjects/Info.h"
#include "Core/Utils/IniFile.h"
#include "Core/Utils/Registry.h"

namespace Brantex {

TMwPropertySetSaveAction::TValues TMwPropertySetSaveAction::ValuesOf(IPropertySet& set) {
  TValues values;
  for (const std::string& name : set.GetMemberNames()) {
    if (IsValue(name)) values.emplace_back(name, set.GetPropertyAsString(name, false));
  }
  return values;
}

bool TMwPropertySetSaveToINIAction::DoPropertySetOperation(IPropertySet& set) {
  TFileSpec file;
  std::string section;
  if (!Expand("INI File name", INIFilename, file) || !Expand("Section", Section, section)) return false;
  try {
    TValues values = ValuesOf(set);
    for (auto& [name, value] : values) value = QuotedForIni(value);
    TBrantexIniFile(TChangedEntry(file).Path()).WriteStrings(section, values);  // what else stands there may serve others
  } catch (const Exception& e) {
    LogError("An error occured trying to save the property set : ");
    LogError(e.Message());
    return false;
  }
  LogSuccess("PropertySet saved.");
  return true;
}

bool TMwPropertySetSaveToINIAction::Validate(TMwActionValidationError& error) {
  return Require(error, INIFilename, "INIFilename", "The ini file has not been set");
}

bool TMwPropertySetSaveToRegAction::Validate(TMwActionValidationError& error) { return RequireRegRoot(error, RegRoot); }

bool TMwPropertySetSaveToRegAction::DoPropertySetOperation(IPropertySet& set) {
  std::string key;
  if (!Expand("Key", RegKey, key)) return false;
  try {
    TRegistry registry(RegRoot);
    registry.OpenKey(key, true);
    registry.WriteStrings(ValuesOf(set));
  } catch (const Exception& e) {
    LogError("An error occurred trying to save to the registry : ");
    LogError(e.Message());
    return false;
  }
  LogSuccess("PropertySet saved");
  return true;
}

bool TMwPropertySetSaveToMWDAction::DoPropertySetOperation(IPropertySet& set) {
  const PProject project = GetProject();
  try {
    project->GetInfo().PropertySetClearValues(ExpandedPropertySetName);
    for (const auto& [name, value] : ValuesOf(set)) {
      project->GetInfo().PropertySetPersistValue(ExpandedPropertySetName, name,
                                                 TKeptText::Of(value, *GetVariableNameSpace()->GetSecrets()));
    }
  } catch (const Exception& e) {
    LogError("An error occurred trying to save the property set : ");
    LogError(e.Message());
    return false;
  }
  project->SaveProjectInfo();
  LogSuccess("PropertySet saved.");
  return true;
}

// ---- What files see of them ------------------------------------------------------------------------------------------------------------

const TClass& TMwPropertySetSaveAction::Class() {
  static const TClass& info = Describe<TMwPropertySetSaveAction, TPropertySetBaseAction>("TMwPropertySetSaveAction").Abstract();
  return info;
}

// clang-format off
const TClass& TMwPropertySetSaveToINIAction::Class() {
  static const TClass& info = Describe<TMwPropertySetSaveToINIAction, TMwPropertySetSaveAction>("TMwPropertySetSaveToINIAction")
      .StoredAs("action.propertyset.savetoini")
      .Title("PropertySet save to INI file").HelpPage(4700)
      .Summary("Writes the values of a property set into a section of an ini file.")
      .Sample(R"(action.propertyset.savetoini
begin
  propertysetname = VERSION
  inifilename = "%PROJECTDIR%/version.ini"
  section = Version
end)")
      .Published<&TMwPropertySetSaveToINIAction::INIFilename>("INIFilename").Help("The ini file")
      .Published<&TMwPropertySetSaveToINIAction::Section>("Section")
          .Help("The section. Its other entries stay as they are");
  return info;
}

const TClass& TMwPropertySetSaveToRegAction::Class() {
  static const TClass& info = Describe<TMwPropertySetSaveToRegAction, TMwPropertySetSaveAction>("TMwPropertySetSaveToRegAction")
      .StoredAs("action.propertyset.savetoregistry")
      .Title("PropertySet save to Registry").HelpPage(4710)
      .Summary("Writes the values of a property set to the registry.")
      .Sample(R"(action.propertyset.savetoregistry
begin
  propertysetname = VERSION
  regroot = 2147483649
  regkey = "Software\\MyTeam\\Version"
end)")
      .Published<&TMwPropertySetSaveToRegAction::RegRoot>("RegRoot").Help("2147483649 for HKEY_CURRENT_USER or 2147483650 for HKEY_LOCAL_MACHINE; it must be given")
      .Published<&TMwPropertySetSaveToRegAction::RegKey>("RegKey").Help("The key without its root, such as Software\\MyTeam\\Version");
  return info;
}

const TClass& TMwPropertySetSaveToMWDAction::Class() {
  static const TClass& info =
      Describe<TMwPropertySetSaveToMWDAction, TMwPropertySetSaveAction>("TMwPropertySetSaveToMWDAction")
      .StoredAs("action.propertyset.savetomwd")
      .Title("PropertySet save to proj info").HelpPage(4720)
      .Summary("Keeps the values of a property set beside the project, for the next run.");
  return info;
}

}  // namespace Brantex
