#include "PlugIns/FileAndMiscPackage/MwRegAction.h"

#include "Core/Scripting/Service.h"
#include "Core/Actions/Helpers.h"

namespace Brantex {

// ---- All three -------------------------------------------------------------------------------------------------------------------------

bool TCustomRegAction::Execute() {
  std::string key, valueName;
  try {
    key = Expand(RegKey, GetKeyNeed());
    valueName = Expand(RegValueName);
  } catch (const std::exception& e) {
    return FailWith(*this, {std::string("Error Expanding String property : ") + e.what()});
  }
  TRegistry registry(RegRoot);
  try {
    if (!registry.OpenKey(key, AllowCreateKey)) return FailWith(*this, {"Key does not exist : [" + key + "]"});
  } catch (const Exception& e) {  // nobody can say whether it exists
    return FailWith(*this, {e.what()});
  }
  return InternalDoRegAction(registry, valueName);
}

bool TCustomRegAction::Validate(TMwActionValidationError& error) {
  return Require(error, RegKey, "RegKey", "Registry Key has not been set");
}

std::string TCustomRegAction::GetFormattedDescription() {
  constexpr const char* kRoots[] = {"HKCR", "HKCU", "HKLM", "HKU", "HKPD", "HKCC", "HKD"};
  const uint32_t index = RegRoot - HKEY_CLASSES_ROOT;
  const std::string root = index < std::size(kRoots) ? kRoots[index] : "";
  return GetActionName() + " [ " + root + "\\" + RegKey + GetExtraDescription() + " ]";
}

// clang-format off
const TClass& TCustomRegAction::Class() {
  using T = TCustomRegAction;
  static const TClass& info = Describe<T, TMwAction>("TCustomRegAction")
      .Section("Registry")
      .Published<&T::RegRoot>("RegRoot").Caption("Root").Help("2147483649 is HKEY_CURRENT_USER, 2147483650 HKEY_LOCAL_MACHINE")
      .Published<&T::RegKey>("RegKey").Caption("Key Name").Help("The key without its root, such as Software\\MyTeam")
      .Published<&T::RegValType>("RegValType").Caption("Value Type").Help("The Value Type, ie integer or string")
      .Published<&T::RegValueName>("RegValueName").Caption("Value Name")
          .Help("The name of the value; empty for the default value of the key")
      .Published<&T::Read64BitKey>("Read64BitKey").Caption("Read 64-bit Key").Help("Kept for older projects: there is only one registry");
  return info;
}
// clang-format on

// ---- Read ------------------------------------------------------------------------------------------------------------------------------

bool TReadRegValueAction::InternalDoRegAction(TRegistry& registry, const std::string& valueName) {
  if (!IsVariableDefined(MwVariable)) return FailWith(*this, {"Variable : " + MwVariable + " is not defined"});
  TVariant value;
  try {
    value = Read(registry, valueName);
  } catch (const Exception& e) {
    return FailWith(*this, {e.what()});
  }
  SetResult(*this, MwVariable, value);
  LogInfo("Read Value : " + ValueForLog(MwVariable, value));
  return true;
}

TVariant TReadRegValueAction::Read(const TRegistry& registry, const std::string& valueName) const {
  switch (RegValType) {
    case rtInteger: return registry.ReadInteger(valueName);
    case rtDWord: return registry.ReadDWord(valueName);
    case rtBoolean: return registry.ReadBool(valueName);
    case rtString:
    case rtExpandString: return registry.ReadString(valueName);
  }
  throw Exception("Invalid value type");
}

// clang-format off
const TClass& TReadRegValueAction::Class() {
  static const TClass& info = Describe<TReadRegValueAction, TCustomRegAction>("TReadRegValueAction")
      .StoredAs("treadregvalueaction")
      .Title("Read Registry Value").HelpPage(1260, "Plugins\\ReadRegValue.html")
      .Summary("Reads a value of Corvane's own registry, a file for each user and one for the machine, into a variable.")
      .Sample(R"(treadregvalueaction
begin
  regroot = 2147483649
  regkey = "Software\\MyTeam"
  regvaluename = Host
  mwvariable = NAME
end)")
      .Published<&TReadRegValueAction::MwVariable>("MwVariable").Caption("Variable").Help("Gets the value. A text that the key doesn't have is empty. A number that it doesn't have is a failure, and so is a key that isn't there: ignorefailure = true then leaves the variable as it is")
      .Redeclare("RegValType").Help("The type with which the value was written; another one is a failure");
  return info;
}
// clang-format on

// ---- Set -------------------------------------------------------------------------------------------------------------------------------

bool TSetRegValueAction::InternalDoRegAction(TRegistry& registry, const std::string& valueName) {
  std::string text;
  uint32_t number = 0;
  try {
    text = Expand(RegValue);
    const TVariant value(text);
    if (RegValType == rtInteger) number = uint32_t(value.ToInt());
    if (RegValType == rtDWord) number = uint32_t(value.ToInt64());
    if (RegValType == rtBoolean) number = value.ToBool();
  } catch (const std::exception& e) {
    return FailWith(*this, {std::string("Error expanding Value : ") + e.what()});
  }
  if (RegValType == rtString) {
    registry.WriteString(valueName, text);
  } else if (RegValType == rtExpandString) {
    registry.WriteString(valueName, text, TRegDataType::ExpandString);
  } else {
    registry.WriteDWord(valueName, number);
  }
  LogSuccess("Set Value " + valueName + " to : " + text);
  return true;
}

// clang-format off
const TClass& TSetRegValueAction::Class() {
  static const TClass& info = Describe<TSetRegValueAction, TCustomRegAction>("TSetRegValueAction")
      .StoredAs("tsetregvalueaction")
      .Title("Set Registry Value").HelpPage(1260, "Plugins\\SetRegValue.html")
      .Summary("Writes a value into Corvane's own registry, a file for each user and one for the machine.")
      .Sample(R"(tsetregvalueaction
begin
  regroot = 2147483649
  regkey = "Software\\MyTeam"
  regvaluename = Host
  regvalue = "%NAME%"
  allowcreatekey = true
end)")
      .Published<&TSetRegValueAction::AllowCreateKey>("AllowCreateKey").Caption("AllowCreate")
          .Help("Whether a missing key is made; otherwise it is a failure")
      .Published<&TSetRegValueAction::RegValue>("RegValue").Caption("Value").Help("The new value")
      .Redeclare("RegValType")
          .Help("What kind of value it is");
  return info;
}
// clang-format on

// ---- Delete ----------------------------------------------------------------------------------------------------------------------------

bool TDeleteRegValueAction::InternalDoRegAction(TRegistry& registry, const std::string& valueName) {
  if (DeleteKey) return DeleteWholeKey(registry);
  if (registry.GetDataType(valueName) == TRegDataType::None) {
    return FailWith(*this, {"Error Deleting Value " + valueName + " - Value does not exist"});
  }
  try {
    registry.DeleteValue(valueName);
  } catch (const Exception& e) {
    return FailWith(*this, {"Error Deleting Value " + valueName + " : " + e.what()});
  }
  LogSuccess("Deleted Value " + valueName);
  return true;
}

bool TDeleteRegValueAction::DeleteWholeKey(const TRegistry& registry) {
  const std::string path = registry.GetCurrentPath();
  if (path.empty()) return FailWith(*this, {"Registry Key has not been set"});  // it would be all that there is
  LogInfo("Deleting key " + path + "...");
  if (!Recursive && !registry.GetKeyNames().empty()) {
    return FailWith(*this, {"The key cannot be deleted as it contains subkeys. Enable recursion to delete all child keys and values."});
  }
  try {
    if (!TRegistry(RegRoot).DeleteKey(path)) return FailWith(*this, {"Failed to delete key. An unknown error occurred."});
  } catch (const Exception& e) {
    return FailWith(*this, {std::string("Failed to delete key. ") + e.what()});
  }
  LogSuccess("Key deleted");
  return true;
}

bool TDeleteRegValueAction::Validate(TMwActionValidationError& error) {
  const bool hasKey = TCustomRegAction::Validate(error);
  return (DeleteKey || Require(error, RegValueName, "RegValueName", "Registry Value name has not been set")) && hasKey;
}

// clang-format off
const TClass& TDeleteRegValueAction::Class() {
  static const TClass& info = Describe<TDeleteRegValueAction, TCustomRegAction>("TDeleteRegValueAction")
      .StoredAs("tdeleteregvalueaction")
      .Title("Delete Registry Key/Value").HelpPage(1260, "Plugins\\DeleteRegValue.html")
      .Summary("Deletes a value or a key of Corvane's own registry.")
      .Sample(R"(tdeleteregvalueaction
begin
  regroot = 2147483649
  regkey = "Software\\MyTeam"
  regvaluename = Host
end)")
      .Published<&TDeleteRegValueAction::DeleteKey>("DeleteKey").Help("Whether the whole key is deleted and not only the value")
      .Published<&TDeleteRegValueAction::Recursive>("Recursive")
          .Help("With deletekey: whether keys below it are deleted, too; otherwise they are a failure")
      .Redeclare("RegValType").Help("It doesn't count here")
      .Redeclare("RegValueName").Help("The name of the value to delete");
  return info;
}
// clang-format on

void RegisterRegistryConstants() {
  CoreScriptingService().RegisterEnumeration<TRegValueType>("The type of a value in the registry");
  const std::pair<const char*, uint32_t> roots[] = {{"HKEY_CLASSES_ROOT", HKEY_CLASSES_ROOT},
                                                    {"HKEY_CURRENT_USER", HKEY_CURRENT_USER},
                                                    {"HKEY_LOCAL_MACHINE", HKEY_LOCAL_MACHINE},
                                                    {"HKEY_USERS", HKEY_USERS},
                                                    {"HKEY_CURRENT_CONFIG", HKEY_CURRENT_CONFIG}};
  for (const auto& [name, root] : roots) CoreScriptingService().RegisterConstant(name, root, "One of the trees of the registry");
}

}  // namespace Brantex
