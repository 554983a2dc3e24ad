/*
 * Fills a property set from an ini section, a registry key or the project's own info. Each
 * operation first looks whether its source exists and leaves through Missing if not; otherwise it
 * passes the texts one by one through SetLoaded and ends with ReportLoaded. Missing either fails
 * or falls back to the default lists, which go through SetValues of the base class. A refused
 * value ends the load at once, and values set before it stay.
 */
#include "Core/BuiltInActions/PropertySets/LoadAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/ProjectObjects/Info.h"
#include "Core/Utils/IniFile.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/Registry.h"

namespace Brantex {

// The defaults are expanded and checked like those of the assigning action. With empty lists this
// succeeds without changing anything.
bool TMwPropertySetLoadAction::SetDefaultValues(IPropertySet& set) {
  LogInfo("Loading default values");
  return SetValues(set, *ValuesToSet, *SetValuesTo);
}

// The error is logged even when it is no failure, so a log can show "Section not found" and the
// action still succeeds with its defaults. With fail set, the defaults aren't touched.
bool TMwPropertySetLoadAction::Missing(IPropertySet& set, const std::string& error, bool fail) {
  LogError(error);
  return !fail && SetDefaultValues(set);
}

// A text of the wrong type is an error and not a 0, because a build number that silently fell to 0
// would start counting anew. An empty text skips the check.
bool TMwPropertySetLoadAction::SetLoaded(IPropertySet& set, const std::string& name, const std::string& value) {
  std::string type;
  if (!value.empty() && !set.CanAcceptValue(name, value, type)) {
    LogError(name + " can't be \"" + value + "\", which is not a valid value of the type " + type);
    return false;
  }
  set.SetPropertyAsString(name, value, false);
  return true;
}

bool TMwPropertySetLoadAction::ReportLoaded() {
  LogSuccess("PropertySet loaded");
  return true;
}

bool TMwPropertySetLoadFromINIAction::DoPropertySetOperation(IPropertySet& set) {
  std::string fileName, section;
  if (!Expand("INI File name", INIFilename, fileName) || !Expand("Section", Section, section)) return false;
  if (!TPathUtils::FileExists(fileName)) return Missing(set, "INI file not found: " + fileName, FailIfFileMissing);
  const TBrantexIniFile file(fileName);
  // A missing section counts like a missing file and obeys the same flag.
  if (!file.SectionExists(section)) return Missing(set, "Section not found: " + section, FailIfFileMissing);
  // The defaults come first so that the file can override them: with a default MajorVersion of 7
  // and a file that has just MinorVersion=8, the set ends with 7 and 8. In the other order the
  // defaults would hide what was read.
  SetDefaultValues(set);  // for what the file doesn't have
  for (const std::string& name : file.ReadSection(section)) {
    // The section may hold entries that mean nothing to this set; they are passed over without a
    // message.
    if (!IsValue(name) || !set.HasProperty(name)) continue;
    if (!SetLoaded(set, name, file.ReadString(section, name, {}))) return false;
    LogInfo("[" + name + "]");
  }
  return ReportLoaded();
}

bool TMwPropertySetLoadFromINIAction::Validate(TMwActionValidationError& error) {
  return Require(error, INIFilename, "INIFilename", "The ini file has not been set");
}

// The key itself isn't checked here; an unusable one shows when the action runs.
bool TMwPropertySetLoadFromRegAction::Validate(TMwActionValidationError& error) { return RequireRegRoot(error, RegRoot); }

bool TMwPropertySetLoadFromRegAction::DoPropertySetOperation(IPropertySet& set) {
  std::string key;
  if (!Expand("Key", RegKey, key)) return false;
  TRegistry registry(RegRoot);
  if (!registry.OpenKey(key, false)) return Missing(set, "Registry key not found: " + key, FailIfRegKeyMissing);
  // Here the names come from the set and not from the store, so further values under the key are
  // not asked for.
  std::vector<std::string> names = set.GetMemberNames();
  std::erase_if(names, [](const std::string& name) { return !IsValue(name); });
  // All names are read in one call. The tests load while parallel branches save and accept no
  // mixture of two saved sets, which a separate read for each name couldn't promise. Defaults
  // aren't set first as for an ini file: a value that the key lacks leaves the property as it was.
  for (const auto& [name, value] : registry.ReadStrings(names)) {
    if (!SetLoaded(set, name, value)) return false;
  }
  return ReportLoaded();
}

bool TMwPropertySetLoadFromMWDAction::DoPropertySetOperation(IPropertySet& set) {
  const PProject project = GetProject();
  // The section goes by the expanded name that Execute stored just before; calling this operation
  // without Execute would look under an old or empty one.
  if (!project->GetInfo().PropertySetSectionExists(ExpandedPropertySetName)) {
    return Missing(set, "Section not found: " + set.GetName(), FailIfFileMissing);
  }
  TStrings names;
  project->GetInfo().PropertySetGetNames(ExpandedPropertySetName, names);
  for (const std::string& name : names) {
    if (IsValue(name) && set.HasProperty(name)) {
      // What is kept isn't the plain value: Read needs the secrets of the variable namespace to
      // give it back.
      const TKeptText value = project->GetInfo().PropertySetRetrieveValue(ExpandedPropertySetName, name);
      if (!SetLoaded(set, name, value.Read(*GetVariableNameSpace()->GetSecrets()))) return false;
    }
  }
  return ReportLoaded();
}

// ---- What files see of them ------------------------------------------------------------------------------------------------------------

// clang-format off
const TClass& TMwPropertySetLoadAction::Class() {
  static const TClass& info = Describe<TMwPropertySetLoadAction, TPropertySetBaseAction>("TMwPropertySetLoadAction")
      .Abstract()
      .Published<&TMwPropertySetLoadAction::ValuesToSet>("ValuesToSet")
          .Help("Which values to set when there are none to read, as lines property=True")
      .Published<&TMwPropertySetLoadAction::SetValuesTo>("SetValuesTo")
          .Help("The values, as many lines as valuestoset has, in the same order");
  return info;
}

const TClass& TMwPropertySetLoadFromINIAction::Class() {
  // The inherited ValuesToSet gets another help text here, because for an ini file the defaults
  // also serve when the section exists but lacks an entry.
  static const TClass& info = Describe<TMwPropertySetLoadFromINIAction, TMwPropertySetLoadAction>("TMwPropertySetLoadFromINIAction")
      .StoredAs("action.propertyset.loadfromini")
      .Title("PropertySet load from INI file").HelpPage(4730)
      .Summary("Reads the values of a property set from a section of an ini file.")
      .Sample(R"(action.propertyset.loadfromini
begin
  propertysetname = VERSION
  inifilename = "%PROJECTDIR%/version.ini"
  section = Version
end)")
      .Published<&TMwPropertySetLoadFromINIAction::FailIfFileMissing>("FailIfFileMissing")
          .Help("Whether a missing file or section is a failure")
      .Published<&TMwPropertySetLoadFromINIAction::INIFilename>("INIFilename").Help("The ini file")
      .Published<&TMwPropertySetLoadFromINIAction::Section>("Section").Help("Its section")
      .Redeclare("ValuesToSet").Help("The properties that get a value of setvaluesto when the file has none, as lines majorversion=True");
  return info;
}

const TClass& TMwPropertySetLoadFromRegAction::Class() {
  // The roots are written in decimal: 2147483649 is 0x80000001 and 2147483650 is 0x80000002. Both
  // exceed a signed 32-bit number, so the field is unsigned.
  static const TClass& info = Describe<TMwPropertySetLoadFromRegAction, TMwPropertySetLoadAction>("TMwPropertySetLoadFromRegAction")
      .StoredAs("action.propertyset.loadfromreg")
      .Title("PropertySet load from registry").HelpPage(4740)
      .Summary("Reads the values of a property set from the registry.")
      .Sample(R"(action.propertyset.loadfromreg
begin
  propertysetname = VERSION
  regroot = 2147483649
  regkey = "Software\\MyTeam\\Version"
end)")
      .Published<&TMwPropertySetLoadFromRegAction::RegRoot>("RegRoot")
          .Help("2147483649 for HKEY_CURRENT_USER or 2147483650 for HKEY_LOCAL_MACHINE; it must be given")
      .Published<&TMwPropertySetLoadFromRegAction::RegKey>("RegKey").Help("The key without its root, such as Software\\MyTeam\\Version")
      .Published<&TMwPropertySetLoadFromRegAction::FailIfRegKeyMissing>("FailIfRegKeyMissing").Help("Whether a missing key is a failure")
      .Redeclare("ValuesToSet")
          .Help("The properties that get a value of setvaluesto when the key is missing, as lines majorversion=True");
  return info;
}

const TClass& TMwPropertySetLoadFromMWDAction::Class() {
  // The name of the set is enough for this action, since it is also the name of the section in the
  // project's info.
  static const TClass& info = Describe<TMwPropertySetLoadFromMWDAction, TMwPropertySetLoadAction>("TMwPropertySetLoadFromMWDAction")
      .StoredAs("action.propertyset.loadfrommwd")
      .Title("PropertySet load from proj info").HelpPage(4750)
      .Summary("Reads the values that PropertySet save to proj info has kept in an earlier run.")
      .Sample(R"(action.propertyset.loadfrommwd
begin
  propertysetname = VERSION
end)")
      .Published<&TMwPropertySetLoadFromMWDAction::FailIfFileMissing>("FailIfFileMissing")
          .Help("Whether it is a failure when nothing was kept")
      .Redeclare("ValuesToSet")
          .Help("The properties that get a value of setvaluesto when nothing is kept yet, as lines majorversion=True");
  return info;
}

}  // namespace Brantex
