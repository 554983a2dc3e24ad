/*
 * Keeps named values in an XML file of the user or of the machine, and reads a second machine file
 * of the administrator behind the latter. Reads load the files anew and ask the own file first, so
 * its values hide the administrator's. Writes go through Change, which loads, edits and saves the
 * own file under one lock. The single calls at the end split a path, open a TRegistry for it and
 * turn exceptions into false.
 */
#include "Core/Utils/Registry.h"

#include <unistd.h>

#include "Core/Utils/FileMutex.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/ProductFiles.h"
#include "Platform/Files.h"
#include "Platform/Text.h"
#include "Platform/Variant.h"

namespace Brantex {
namespace {

// The file is a tree of elements "key", with an element "value" for each value.
constexpr const char *kKey = "key", *kValue = "value", *kItem = "item";

// A missing file gives an empty tree, so reads find nothing and the first write makes the file. A
// damaged one raises, which keeps Change from saving a new tree over it.
TXmlDocument Load(const std::string& fileName) {
  if (!TPathUtils::FileExists(fileName)) {
    TXmlDocument document;
    document.SetRoot("registry");
    return document;
  }
  try {
    return TXmlDocument::FromFile(fileName);
  } catch (const EXmlError& e) {
    throw ERegistryException("The registry file " + fileName + " is damaged: " + e.Message());
  }
}

// Empty parts drop out, so "\A\\B\" gives "A" and "B", and an empty path gives no parts at all.
std::vector<std::string> Parts(std::string_view path) {
  std::vector<std::string> parts = Text::Split(path, '\\');
  std::erase(parts, "");
  return parts;
}

// Names are compared without case and the first match counts. The answer is an empty node when
// there is none.
TXmlNode Find(const TXmlNode& key, const char* kind, std::string_view name) {
  for (const TXmlNode& node : key.Elements(kind)) {
    if (Text::Same(node.Attribute("name"), name)) return node;
  }
  return {};
}

// Doesn't stop at a missing part: it goes on with the empty node, which must have no elements for
// the answer to stay empty. A path without parts gives the key itself.
TXmlNode FindKey(TXmlNode key, std::string_view path) {
  for (const std::string& name : Parts(path)) key = Find(key, kKey, name);
  return key;
}

TXmlNode Add(TXmlNode key, const char* kind, std::string_view name) {
  TXmlNode node = key.AddElement(kind);
  node.SetAttribute("name", name);
  return node;
}

// Parts that exist keep the spelling they were made with; only the missing ones are added.
TXmlNode EnsureKey(TXmlNode key, std::string_view path) {
  for (const std::string& name : Parts(path)) {
    TXmlNode next = Find(key, kKey, name);
    key = next ? next : Add(key, kKey, name);
  }
  return key;
}

// XML has no control characters: a text with some says "coded", and has them and its percent signs as "%1B".
constexpr const char* kCoded = "coded";

void SetData(TXmlNode node, std::string_view text) {
  // Tab and line breaks stay as they are. A character 0 isn't seen as a control character, because
  // strchr finds the end of its list; SetValue cuts or splits its texts at 0 before they get here.
  const auto isControl = [](char c) { return static_cast<unsigned char>(c) < ' ' && !std::strchr("\t\r\n", c); };
  // The value may have been coded before. A mark left behind would make GetData decode the percent
  // signs of a plain text.
  node.RemoveAttribute(kCoded);
  if (std::ranges::none_of(text, isControl)) return node.SetAttribute("data", text);
  std::string coded;
  for (char c : text) {
    // Holds the character alone, or a percent sign with two digits; with the closing 0 that fills
    // the four bytes. An escape character followed by "5%" becomes "%1B5%25".
    char code[4] = {c};
    if (isControl(c) || c == '%') std::snprintf(code, sizeof code, "%%%02X", c);
    coded += code;
  }
  node.SetAttribute("data", coded);
  node.SetAttribute(kCoded, "1");
}

std::string GetData(const TXmlNode& node) {
  const std::string data = node.Attribute("data");
  if (!node.HasAttribute(kCoded)) return data;
  std::string text;
  for (size_t i = 0; i < data.size(); ++i) {
    // Both digits must be there. In "5%25" the sign is at 1 and 1 + 2 is below the size 4, so the
    // code becomes "%" and the loop goes on behind it.
    const bool isCode = data[i] == '%' && i + 2 < data.size();
    text += isCode ? char(std::strtol(data.substr(i + 1, 2).c_str(), nullptr, 16)) : data[i];
    if (isCode) i += 2;
  }
  return text;
}

// A type that can't be read as a number counts as None.
TRegDataType TypeOf(const TXmlNode& value) { return TRegDataType(TryStrToInt(value.Attribute("type")).value_or(0)); }

[[noreturn]] void RaiseWrongType(std::string_view name) { throw ERegistryException("Invalid data type for '" + std::string(name) + "'"); }

// A missing value has the type None and takes the default branch, which is why reading it gives an
// empty text and doesn't raise.
std::string TextOf(const TXmlNode& value, std::string_view name) {
  switch (TypeOf(value)) {
    case TRegDataType::DWord: RaiseWrongType(name);
    case TRegDataType::MultiString: break;
    default: return GetData(value);
  }
  std::string items;
  // Each item gets its own closing 0, the last one too: "a" and "b" become four characters.
  for (const TXmlNode& item : value.Elements(kItem)) items.append(GetData(item)) += '\0';
  return items;
}

void SetValue(TXmlNode key, std::string_view name, std::string_view data, TRegDataType type) {
  TXmlNode value = Find(key, kValue, name);
  if (!value) value = Add(key, kValue, name);
  // The value may have been of another kind, so its old content and data go before the new ones
  // are set.
  value.SetValue({});
  value.RemoveAttribute("data");
  value.SetAttribute("type", std::to_string(uint32_t(type)));
  if (type != TRegDataType::MultiString) {
    // A single text ends at its first character 0; without one, find gives npos and substr takes
    // the whole.
    SetData(value, data.substr(0, data.find('\0')));
  } else if (!data.empty()) {
    // "a\0b" gives two items. Empty data is kept out above, as it stands for a list without items
    // and not for one empty item.
    for (const std::string& item : Text::Split(data, '\0')) SetData(value.AddElement(kItem), item);
  }
}

}  // namespace

// Only HKEY_CURRENT_USER lives in the user's file; the other roots share the machine's file and
// are told apart by FRoot as the first key in it.
TRegistry::TRegistry(uint32_t rootKey)
    : FFileName(rootKey == HKEY_CURRENT_USER ? GetUserRegistryFileName() : GetMachineRegistryFileName()) {
  const std::string common = rootKey == HKEY_CURRENT_USER ? std::string() : GetAdministratorsFolder();
  if (!common.empty()) FCommonFile = common + std::filesystem::path(FFileName).filename().string();
  // Whether the administrator's file can be read is found out here once. One that appears later is
  // seen only by a new TRegistry.
  if (access(FCommonFile.c_str(), R_OK) != 0) FCommonFile.clear();
  switch (rootKey) {
    // Not a tree of its own: "Firm" below this root is the same key as "Software\Classes\Firm"
    // below HKEY_LOCAL_MACHINE.
    case HKEY_CLASSES_ROOT: FRoot = "HKEY_LOCAL_MACHINE\\Software\\Classes"; break;
    case HKEY_CURRENT_USER: FRoot = "HKEY_CURRENT_USER"; break;
    case HKEY_LOCAL_MACHINE: FRoot = "HKEY_LOCAL_MACHINE"; break;
    case HKEY_USERS: FRoot = "HKEY_USERS"; break;
    case HKEY_CURRENT_CONFIG: FRoot = "HKEY_CURRENT_CONFIG"; break;
    // FRoot stays empty for other numbers, and OpenKey takes that as the sign of an invalid root.
    default: break;
  }
}

// The order of the files decides which value wins, as Value and ReadStrings take the first key
// that has the name. The nodes are used after the document from Load is gone, so a node has to
// keep its tree alive.
std::vector<TXmlNode> TRegistry::Keys() const {
  std::vector<TXmlNode> keys;
  for (const std::string& file : {FFileName, FCommonFile}) {
    const TXmlNode key = file.empty() ? TXmlNode() : FindKey(Load(file).Root(), FRoot + "\\" + FPath);
    if (key) keys.push_back(key);
  }
  return keys;
}

TXmlNode TRegistry::Value(std::string_view name) const {
  for (const TXmlNode& key : Keys()) {
    if (const TXmlNode value = Find(key, kValue, name)) return value;
  }
  return {};
}

// Joins the names of both files without doubles. A name in both comes once, in the spelling of the
// own file.
std::vector<std::string> TRegistry::Names(const char* kind) const {
  std::vector<std::string> names;
  for (const TXmlNode& key : Keys()) {
    for (const TXmlNode& node : key.Elements(kind)) {
      const std::string name = node.Attribute("name");
      if (std::ranges::none_of(names, [&](const std::string& other) { return Text::Same(name, other); })) names.push_back(name);
    }
  }
  return names;
}

// `change` answers whether it changed something.
bool TRegistry::Change(const std::function<bool(TXmlNode key)>& change) {
  ForceDirectories(TPathUtils::GetParentDir(FFileName));
  // The lock is taken before the file is read and held until it is saved. A writer that had read
  // earlier would put its old tree back and lose what another wrote in between.
  TFileMutex lock(FFileName);
  TXmlDocument document = Load(FFileName);
  // Without a change nothing is saved, and the file stays untouched.
  if (!change(document.Root())) return false;
  // The user's file is made for its owner alone; the machine's is open to other users as well.
  SaveFile(FFileName, document.ToBytes(true), FRoot == "HKEY_CURRENT_USER" ? 0600 : 0666);
  return true;
}

// The path counts from the root, not from the key that is open. A failure leaves the earlier key
// open, since FPath is set last.
bool TRegistry::OpenKey(std::string_view path, bool canCreate) {
  if (FRoot.empty()) {
    if (canCreate) throw ERegistryException("The root key of the registry is not valid");
    return false;
  }
  const std::string whole = FRoot + "\\" + std::string(path);
  const auto isIn = [&](const std::string& file) { return !file.empty() && FindKey(Load(file).Root(), whole); };
  // An empty path means the root, which is open even when the file doesn't hold it yet. A key that
  // only the administrator's file has counts too; the first write makes it in the own file.
  const bool exists = Parts(path).empty() || isIn(FFileName) || isIn(FCommonFile);
  if (!exists && !canCreate) return false;
  if (!exists) Change([&](TXmlNode root) { return bool(EnsureKey(root, whole)); });
  // Stored without empty parts, so "\A\\B\" is kept as "A\B".
  FPath = Text::Join(Parts(path), "\\");
  return true;
}

std::vector<std::string> TRegistry::GetKeyNames() const { return Names(kKey); }
std::vector<std::string> TRegistry::GetValueNames() const { return Names(kValue); }

bool TRegistry::DeleteKey(std::string_view path) {
  // Without this an empty path would lead FindKey to the open key itself, and that would be
  // removed.
  if (Parts(path).empty()) return false;
  return Change([&](TXmlNode root) {
    TXmlNode key = FindKey(root, FRoot + "\\" + FPath + "\\" + std::string(path));
    if (key) key.Remove();
    return bool(key);
  });
}

// Looks in the own file only; a value of the administrator stays and shows again once the own one
// is gone.
bool TRegistry::DeleteValue(std::string_view name) {
  return Change([&](TXmlNode root) {
    TXmlNode value = Find(FindKey(root, FRoot + "\\" + FPath), kValue, name);
    if (value) value.Remove();
    return bool(value);
  });
}

TRegDataType TRegistry::GetDataType(std::string_view name) const { return TypeOf(Value(name)); }

std::string TRegistry::ReadString(std::string_view name) const { return TextOf(Value(name), name); }

TRegistry::TTexts TRegistry::ReadStrings(const std::vector<std::string>& names) const {
  const std::vector<TXmlNode> keys = Keys();  // read once, so that all come from one state of the files
  TTexts values;
  for (const std::string& name : names) {
    // The choice is made for each name by itself, so one answer can hold texts of both files. A
    // number among them raises in TextOf.
    const auto key = std::ranges::find_if(keys, [&](const TXmlNode& each) { return bool(Find(each, kValue, name)); });
    if (key == keys.end()) continue;
    if (const TXmlNode value = Find(*key, kValue, name)) values.emplace_back(name, TextOf(value, name));
  }
  return values;
}

uint32_t TRegistry::ReadDWord(std::string_view name) const {
  const TXmlNode value = Value(name);
  if (!value) throw ERegistryException("Failed to get data for '" + std::string(name) + "'");
  if (TypeOf(value) != TRegDataType::DWord) RaiseWrongType(name);
  // Data that isn't a number reads as 0.
  return uint32_t(TryStrToInt(value.Attribute("data")).value_or(0));
}

// Makes the key again if it was deleted after OpenKey.
void TRegistry::Write(std::string_view name, std::string_view data, TRegDataType type) {
  Change([&](TXmlNode root) {
    SetValue(EnsureKey(root, FRoot + "\\" + FPath), name, data, type);
    return true;
  });
}

void TRegistry::WriteStrings(const TTexts& values) {
  Change([&](TXmlNode root) {
    const TXmlNode key = EnsureKey(root, FRoot + "\\" + FPath);
    for (const auto& [name, value] : values) SetValue(key, name, value, TRegDataType::String);
    // With no values nothing is saved, not even the key that was just added to the tree in memory.
    return !values.empty();
  });
}

void TRegistry::WriteString(std::string_view name, std::string_view value, TRegDataType type) { Write(name, value, type); }
void TRegistry::WriteDWord(std::string_view name, uint32_t value) { Write(name, std::to_string(value), TRegDataType::DWord); }

// ---- Single calls ----------------------------------------------------------------------------------------------------------------------

namespace {

// Hands the open key and the name behind it to `use`.
bool With(uint32_t root, std::string_view path, bool canCreate, const std::function<bool(TRegistry&, std::string_view name)>& use) {
  // Parts the path at its last "\": "Software\Firm\" gives the key "Software\Firm" and an empty
  // name, "\Count" gives the root and "Count".
  size_t end = path.rfind('\\');
  if (end == path.npos) return false;
  try {
    TRegistry registry(root);
    return registry.OpenKey(path.substr(0, end), canCreate) && use(registry, path.substr(end + 1));
  } catch (const Exception&) {
    return false;
  }
}

bool SetText(uint32_t root, std::string_view path, std::string_view value, TRegDataType type) {
  return With(root, path, true, [&](TRegistry& registry, std::string_view name) { return registry.WriteString(name, value, type), true; });
}

// The kind must match exactly: an ExpandString isn't handed out as a String. On failure the
// caller's value stays as it was.
bool GetText(uint32_t root, std::string_view path, std::string& value, TRegDataType type) {
  return With(root, path, false, [&](TRegistry& registry, std::string_view name) {
    if (registry.GetDataType(name) != type) return false;
    value = registry.ReadString(name);
    return true;
  });
}

bool Enumerate(uint32_t root, std::string_view key, std::string& list, std::vector<std::string> (TRegistry::*names)() const) {
  // The added "\" makes With take the whole text as the key; the name behind it is empty and not
  // used.
  return With(root, std::string(key) + "\\", false, [&](TRegistry& registry, std::string_view) {
    list = Text::Join((registry.*names)(), "\r\n");
    return true;
  });
}

}  // namespace

bool RegSetString(uint32_t root, std::string_view path, std::string_view value) { return SetText(root, path, value, TRegDataType::String); }
bool RegSetExpandString(uint32_t root, std::string_view path, std::string_view value) {
  return SetText(root, path, value, TRegDataType::ExpandString);
}
bool RegSetMultiString(uint32_t root, std::string_view path, std::string_view value) {
  return SetText(root, path, value, TRegDataType::MultiString);
}
bool RegSetDWORD(uint32_t root, std::string_view path, uint32_t value) {
  return With(root, path, true, [&](TRegistry& registry, std::string_view name) { return registry.WriteDWord(name, value), true; });
}
bool RegGetString(uint32_t root, std::string_view path, std::string& value) { return GetText(root, path, value, TRegDataType::String); }
bool RegGetExpandString(uint32_t root, std::string_view path, std::string& value) {
  return GetText(root, path, value, TRegDataType::ExpandString);
}
bool RegGetMultiString(uint32_t root, std::string_view path, std::string& value) {
  return GetText(root, path, value, TRegDataType::MultiString);
}
bool RegGetDWORD(uint32_t root, std::string_view path, uint32_t& value) {
  // The assignment comes after the read, so a missing value or one of another kind leaves the
  // caller's number alone.
  return With(root, path, false, [&](TRegistry& registry, std::string_view name) { return value = registry.ReadDWord(name), true; });
}
bool RegValueExists(uint32_t root, std::string_view path) {
  TRegDataType type;
  return RegGetValueType(root, path, type);
}
bool RegGetValueType(uint32_t root, std::string_view path, TRegDataType& type) {
  // Set first, because With may fail before it reaches the value; None is then the answer.
  type = TRegDataType::None;
  With(root, path, false, [&](TRegistry& registry, std::string_view name) { return type = registry.GetDataType(name), true; });
  return type != TRegDataType::None;
}
bool RegKeyExists(uint32_t root, std::string_view path) {
  return With(root, path, false, [](TRegistry&, std::string_view) { return true; });
}
bool RegDelValue(uint32_t root, std::string_view path) {
  return With(root, path, false, [](TRegistry& registry, std::string_view name) { return registry.DeleteValue(name); });
}
// Asks for keys below first, as TRegistry::DeleteKey would take them along. The list covers both
// files, so a key below it in the administrator's file prevents the deletion too.
bool RegDelKey(uint32_t root, std::string_view path) {
  std::string keys;
  return RegEnumKeys(root, path, keys) && keys.empty() &&
         With(root, path, false, [](TRegistry& registry, std::string_view name) { return registry.DeleteKey(name); });
}
bool RegEnumValues(uint32_t root, std::string_view key, std::string& list) { return Enumerate(root, key, list, &TRegistry::GetValueNames); }
bool RegEnumKeys(uint32_t root, std::string_view key, std::string& list) { return Enumerate(root, key, list, &TRegistry::GetKeyNames); }

// Apart from the other paths: the programs that copy files need no registry.
std::string TPathUtils::GetAppPathForApplication(std::string_view executable) {
  // The "\" at the end of the path asks for the key's own value. Without such a key the path stays
  // empty.
  std::string path;
  RegGetString(HKEY_LOCAL_MACHINE, "SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\App Paths\\" + std::string(executable) + "\\", path);
  return path;
}

}  // namespace Brantex
