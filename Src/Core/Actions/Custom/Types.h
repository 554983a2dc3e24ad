#pragma once
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "Core/Actions/ActionScript.h"
#include "Core/Classes/PropertyStore.h"
#include "Core/Options/Store.h"

// What a package of custom actions defines, as its file tells it. Everything keeps the order of the file. PackageFile.h reads and writes
// it.
namespace Brantex {

// The order is the stored ordinal.
enum class TMwUserActionImplType { atScript, atComObject, atDotNet, atRuntimeScript };
enum class TMwUserActionBaseType { StandardAction, ExecuteProgramAction, IteratorAction, DecisionAction };
enum class TMwEventParamType { ptIn, ptInOut };
enum class TMwScriptType { stFunction, stProcedure, stStandalone };

inline constexpr std::array MwUserActionTypeToString = {"Script", "ComObject", "DotNet", "PowerShell"};
inline constexpr std::array MwUserActionBaseTypeToString = {"Standard Action", "Execute Program Action", "Iterator Action",
                                                            "Decision Action"};
inline constexpr std::array MwUserActionPropertyTypeToString = {"string", "strings", "integer", "boolean", "datetime", "double"};
inline constexpr std::array MwEventParamTypeToString = {"in", "inout"};

// Case doesn't matter; another text raises.
TMwUserActionImplType MwUserActionStringToType(const std::string& text);
TMwUserActionBaseType MwUserActionStringToBaseType(const std::string& text);
TMwUserActionPropertyType MwUserPropertyStringToType(const std::string& text);
TMwEventParamType MwUserEventStringToType(const std::string& text);

struct TMwUserActionScriptParamDef {
  std::string Name;
  TMwEventParamType ParamType = TMwEventParamType::ptIn;
};

// One script of an implementation.
struct TMwUserScriptDef {
  std::string Name, Script;
  std::vector<TMwUserActionScriptParamDef> Params;
  TMwScriptType ScriptType = TMwScriptType::stFunction;
  const char* Help = "";  // of one that actions call
  std::shared_ptr<TBuildScript> ToBuildScript(const std::string& language) const;  // for one run
};

// An event that projects may attach scripts to.
struct TMwUserActionEventDef {
  std::string Name, EventDescription;
  std::vector<TMwUserActionScriptParamDef> Parameters;
};

// A script bound to an event of a control on a page.
struct TMwUserActionControlEventDef {
  std::string Name, ControlName, Script;
  std::vector<std::string> Parameters;
};

// An editor page. The runner only keeps it, so that an encrypted package carries it whole.
struct TMwUserActionPropertyPageDef {
  enum TKind { OfAction, OfOptions, Shared, SharedPageProxy };  // the last stands for the package's shared page of its name
  TKind Kind = OfAction;
  std::string Name;
  std::string ScriptLanguage = "JavaScript";  // but for a page of an action, which has the action's
  std::string ControlsXMLSource = "<controls/>";
  std::vector<TMwUserActionControlEventDef> ControlEvents;
  TMwUserScriptDef ReadDataScript, WriteDataScript, ValidateScript;
  explicit TMwUserActionPropertyPageDef(TKind kind = OfAction);
};

class TMwUserActionPackageDef;

// One type of actions.
struct TMwUserActionDef {
  std::string ActionName, ActionID, SerializeAs, ActionDescription, DescriptionFormat = "{Action Name}", Category = "Custom",
                                                                    SearchKeyWords, IconString;
  std::string ProgID, Assembly, PropertyPageFactory, ScriptLanguage = "JavaScript", UIScriptLanguage, QuickHelpFilename, Author, Copyright;
  int ActionVersion = 0, CodePage = 1, HelpTopicID = 0;  // code page 1: the default encoding
  bool AutoIncVer = false, Enabled = true;
  TMwUserActionImplType ActionImplType = TMwUserActionImplType::atDotNet;
  TMwUserActionBaseType BaseType = TMwUserActionBaseType::StandardAction;
  std::vector<PropertyDefinition> Properties;
  std::vector<TMwUserActionEventDef> Events;
  std::vector<TMwUserActionPropertyPageDef> PropertyPages;
  std::vector<TMwUserScriptDef> Scripts;

  bool IsScripted() const {
    return ActionImplType == TMwUserActionImplType::atScript || ActionImplType == TMwUserActionImplType::atRuntimeScript;
  }
  const TMwUserScriptDef* FindScript(std::string_view name) const;  // without case; null when there is none
  std::string GetCommonScriptText() const;                          // all stand-alone scripts
  const std::string& GetUIScriptLanguage() const;
  std::string FormatDescription() const;  // that of a new action

  // The scripts of the base type, in its order, then the rest of `given`. One that is not among them gets its default text.
  void SetScripts(std::vector<TMwUserScriptDef> given);
  // Of a decision whose script never answers: the actions below it would always run, or never. Empty when it does.
  std::string WhyUndecided() const;
  void ResolveSharedPages(const TMwUserActionPackageDef& package);
  void Validate(std::vector<std::string>& errors) const;
};
using PMwUserActionDef = std::shared_ptr<const TMwUserActionDef>;

// The settings of a package.
struct TMwUserOptionsDef {
  std::string OptionGUID, OptionTitle = "Options Title", Category, IconString, OptionsKeyName, SearchKeyWords;
  TMwOptionType OptionsLocation = TMwOptionType::ktMachine;
  int OptionsFrameHelpTopic = 0;
  std::vector<PropertyDefinition> Properties;
  std::vector<TMwUserActionPropertyPageDef> OptionPages;
  TMwUserOptionsDef();
  void Validate(std::vector<std::string>& errors) const;
};

// A type of property sets.
struct TMwUserPropertySetDef {
  std::string ID, TypeName = "New Property Set - Rename Me!", Description;
  std::vector<PropertyDefinition> Properties;
  TMwUserPropertySetDef();
  void Validate(std::vector<std::string>& errors) const;
};

class TMwUserActionPackageDef {
 public:
  std::string Name, Description, Author, Copyright, AssociatedBPL;
  std::string FileName;  // last read or written
  int PackageVersion = 80;
  TDateTime LastLoaded;
  TDateTime FileTime;                                                  // as it was then
  std::map<std::string, std::string, Text::LessNoCase> CommonScripts;  // by language: for all actions of the package
  std::vector<std::shared_ptr<TMwUserActionDef>> Actions;
  std::vector<TMwUserActionPropertyPageDef> PropertyPages;  // shared ones
  std::vector<TMwUserPropertySetDef> PropertySets;
  TMwUserOptionsDef Options;
  std::vector<std::string> Warnings;  // what the file holds that means nothing, with the line
  mutable std::once_flag AreWarningsTold;

  bool GetIsEncrypted() const;
  std::string GetCommonScript(const std::string& language) const;
  PMwUserActionDef FindActionByID(std::string_view id) const;  // without case; null when there is none
  void Validate(std::vector<std::string>& errors) const;

  // All answer false with the reason for a file that is none; what raises says so. Loading twice adds to what there is.
  bool LoadFromFile(const std::string& fileName, std::string& error);  // a ".pkgx" is decrypted; disabled actions are left out
  // A file that isn't there is a success that reads nothing.
  bool LoadFromXMLFile(const std::string& fileName, std::string& error, bool checkVersion, bool includeDisabled);
  bool LoadFromBytes(const std::string& bytes, std::string& error, const std::string& password = {}, const std::string& fileName = {});

  bool SaveToFile(const std::string& fileName, bool newIDs = false);
  std::string SaveToBytes(const std::string& password);
};

// Writes the package encrypted. The old file stays until the new one is whole. The key is the same for all packages: their content is
// hidden from a casual look, not safe.
void ExportActionPackage(TMwUserActionPackageDef& package, const std::string& password, const std::string& fileName);
std::string DecryptActionPackage(const std::string& bytes);

}  // namespace Brantex
