#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/Xml.h"

// Named values in a tree of keys, as Windows programs keep them. The keys of the user and those of the machine lie in one file each, which
// processes may use side by side. Keys are parted by "\"; names of keys and values have no case.
namespace Brantex {

enum TRegRootKey : uint32_t {
  HKEY_CLASSES_ROOT = 0x80000000,  // what stands under Software\Classes of the machine
  HKEY_CURRENT_USER,
  HKEY_LOCAL_MACHINE,
  HKEY_USERS,
  HKEY_PERFORMANCE_DATA,
  HKEY_CURRENT_CONFIG,
};

enum class TRegDataType : uint32_t { None = 0, String = 1, ExpandString = 2, DWord = 4, MultiString = 7 };

struct ERegistryException : Exception {
  using Exception::Exception;
};

// An open key. Everything is read from and written to the file at once.
class TRegistry {
 public:
  explicit TRegistry(uint32_t rootKey);

  bool OpenKey(std::string_view key, bool canCreate);          // below the root; false when there is none, raises when it can't be made
  const std::string& GetCurrentPath() const { return FPath; }  // below the root
  std::vector<std::string> GetKeyNames() const;
  std::vector<std::string> GetValueNames() const;
  bool DeleteKey(std::string_view key);  // below the open one, with all that it holds; false when there is none
  bool DeleteValue(std::string_view name);
  TRegDataType GetDataType(std::string_view name) const;  // None when there is no such value

  // A missing text is empty. Items of a MultiString end in a character 0 each. The others raise for a missing value, and all for one of
  // another kind.
  std::string ReadString(std::string_view name) const;
  uint32_t ReadDWord(std::string_view name) const;
  int ReadInteger(std::string_view name) const { return int(ReadDWord(name)); }
  bool ReadBool(std::string_view name) const { return ReadDWord(name) != 0; }
  void WriteString(std::string_view name, std::string_view value, TRegDataType type = TRegDataType::String);
  void WriteDWord(std::string_view name, uint32_t value);

  // Several texts in one step, so that nobody sees some without the others. Reading leaves out the names that the key doesn't have.
  using TTexts = std::vector<std::pair<std::string, std::string>>;
  TTexts ReadStrings(const std::vector<std::string>& names) const;
  void WriteStrings(const TTexts& values);

 private:
  std::vector<TXmlNode> Keys() const;  // the user's and the administrator's; none when it was deleted meanwhile
  TXmlNode Value(std::string_view name) const;
  std::vector<std::string> Names(const char* kind) const;
  void Write(std::string_view name, std::string_view data, TRegDataType type);
  bool Change(const std::function<bool(TXmlNode key)>& change);

  std::string FFileName, FCommonFile, FRoot, FPath;
};

// One value for one call. The last part of the path names the value, empty for the key's own. Without a "\" in the path, and for every
// failure, they answer false.
bool RegSetString(uint32_t root, std::string_view path, std::string_view value);
bool RegSetExpandString(uint32_t root, std::string_view path, std::string_view value);
bool RegSetMultiString(uint32_t root, std::string_view path, std::string_view value);  // items parted by a character 0
bool RegSetDWORD(uint32_t root, std::string_view path, uint32_t value);
bool RegGetString(uint32_t root, std::string_view path, std::string& value);
bool RegGetExpandString(uint32_t root, std::string_view path, std::string& value);
bool RegGetMultiString(uint32_t root, std::string_view path, std::string& value);
bool RegGetDWORD(uint32_t root, std::string_view path, uint32_t& value);
bool RegValueExists(uint32_t root, std::string_view path);
bool RegGetValueType(uint32_t root, std::string_view path, TRegDataType& type);
bool RegKeyExists(uint32_t root, std::string_view path);  // the key before the last "\"
bool RegDelValue(uint32_t root, std::string_view path);
bool RegDelKey(uint32_t root, std::string_view path);  // the last part names the key, which must have no keys of its own
bool RegEnumValues(uint32_t root, std::string_view key, std::string& list);  // names, one in a line
bool RegEnumKeys(uint32_t root, std::string_view key, std::string& list);

}  // namespace Brantex
