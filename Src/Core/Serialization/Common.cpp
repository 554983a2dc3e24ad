#include "Core/Serialization/Common.h"

#include <shared_mutex>

#include "Platform/Guid.h"

namespace Brantex {

void TSerializableObject::Init() { FId = NewGUIDString(); }

void TSerializableObject::InitEx(const TSerializable& parent, const std::string& originalClass) {
  if (parent) FRootObject = parent->FRootObject;
  Init();
}

void TSerializableObject::SetObjectID(const std::string& id) {
  FId = id;
  FHasStoredID = !IsMadeGUIDString(id);  // a save writes made ones, too: who wrote the object by hand is still asked what an editor isn't
}

void TSerializableObject::ResetID() {
  FId = NewGUIDString();
  FHasStoredID = false;
  GetChildren([](const TSerializable& child) { child->ResetID(); });
}

void TSerializableObject::ResetAllIDs() {
  FId = NewGUIDString();
  GetChildren([](const TSerializable& child) { child->ResetAllIDs(); });
}

void TSerializableObject::RestoreID() {
  GetChildren([](const TSerializable& child) { child->RestoreID(); });
}

// clang-format off
const TClass& TSerializableObject::Class() {
  static const TClass& info = Describe<TSerializableObject>("TSerializableObject")
      .StoredAs("tserializableobject")
      .Public<&TSerializableObject::GetObjectID, &TSerializableObject::SetObjectID>("ID");
  return info;
}
// clang-format on

namespace TSerializationRegistry {
namespace {

template <class V>
using TNameMap = std::unordered_map<std::string, V, Text::HashNoCase, Text::EqualNoCase>;
struct TEntry {
  const TClass* Type;
  std::string Id;
};
struct TMaps {
  std::shared_mutex Lock;
  std::unordered_map<const TClass*, std::string> SerializeNames;
  TNameMap<const TClass*> Classes;     // by class name
  TNameMap<TEntry> Types;              // by stored name
  TNameMap<std::string> ClassAliases;  // old class name -> current one
  TNameMap<TConversion> Conversions;
};
TMaps& Maps() {
  static auto* maps = new TMaps;
  return *maps;
}

// A copy of what a map has for the key.
template <class M, class K>
std::optional<typename M::mapped_type> Find(const M& map, const K& key) {
  std::shared_lock lock(Maps().Lock);
  auto it = map.find(key);
  return it == map.end() ? std::nullopt : std::optional(it->second);
}

// Looks again when a package may have brought what is missing.
template <class F>
auto FindOrLoad(std::string_view name, F find) {
  auto found = find();
  return found || !LoadPackagesFor || !LoadPackagesFor(name) ? found : find();
}

}  // namespace

std::function<bool(std::string_view)> LoadPackagesFor;

void RegisterClass(const TClass& type, std::string_view serializeName) {
  for (const std::string& old : type.ClassAliases) RegisterClassAlias(type, old);
  std::string name(serializeName.empty() ? std::string_view(type.SerializeName) : serializeName);
  if (name.empty()) {
    if (!type.Construct || !type.ChoosesStoredName) return;
    name = type.Name;
  }
  name = Text::Lower(name);
  std::lock_guard lock(Maps().Lock);
  Maps().SerializeNames[&type] = name;
  Maps().Classes[type.Name] = &type;
  if (!Maps().Types.emplace(name, TEntry{&type, {}}).second) return;
  for (const std::string& alias : type.SerializeAliases) Maps().Types.emplace(alias, TEntry{&type, {}});
}

void RegisterClassAlias(const TClass& type, std::string_view oldClassName) {
  std::lock_guard lock(Maps().Lock);
  Maps().ClassAliases[std::string(oldClassName)] = type.Name;
}

void RegisterTypeConversion(std::string_view oldTypeName, std::string_view newTypeName, TConversion conversion) {
  std::lock_guard lock(Maps().Lock);
  Maps().Conversions[std::string(oldTypeName) + "_" + std::string(newTypeName)] = std::move(conversion);
}

void RegisterProxy(const TClass& proxyClass, std::string_view serializeName, std::string_view id) {
  std::string taken;
  const bool isTaken = FindClass(serializeName, taken) != nullptr;  // perhaps by a package that waits
  std::lock_guard lock(Maps().Lock);
  if (isTaken || !Maps().Types.emplace(std::string(serializeName), TEntry{&proxyClass, std::string(id)}).second) {
    throw Exception("Serialization type name : " + std::string(serializeName) + " is already registered!");
  }
}

void UnregisterProxy(std::string_view serializeName) {
  std::lock_guard lock(Maps().Lock);
  auto it = Maps().Types.find(std::string(serializeName));
  if (it != Maps().Types.end() && !it->second.Id.empty()) Maps().Types.erase(it);
}

const TClass* FindClass(std::string_view serializeName, std::string& id) {
  const auto entry = FindOrLoad(serializeName, [&] { return Find(Maps().Types, serializeName); });
  id = entry ? entry->Id : "";
  return entry ? entry->Type : nullptr;
}

std::vector<std::string> GetStoredNames() {
  if (LoadPackagesFor) LoadPackagesFor({});
  std::shared_lock lock(Maps().Lock);
  std::vector<std::string> names;
  for (const auto& [name, entry] : Maps().Types) names.push_back(name);
  return names;
}

std::string GetClassAlias(std::string_view className) {
  const std::string name(className);
  return Find(Maps().ClassAliases, name).value_or(name);
}

const TClass* FindClassByClassName(std::string_view className) {
  return FindOrLoad({}, [&] { return Find(Maps().Classes, GetClassAlias(className)); }).value_or(nullptr);
}

std::string FindSerializeName(const TClass& type) { return Find(Maps().SerializeNames, &type).value_or(""); }

const TConversion* GetTypeConvertor(std::string_view oldTypeName, std::string_view newTypeName) {
  std::shared_lock lock(Maps().Lock);
  auto it = Maps().Conversions.find(std::string(oldTypeName) + "_" + std::string(newTypeName));
  return it == Maps().Conversions.end() ? nullptr : &it->second;
}

}  // namespace TSerializationRegistry

std::string GetSerializeName(const TSerializableObject& object) {
  const TClass& type = object.ClassType();
  return type.ChoosesStoredName ? dynamic_cast<const ISerializeAs&>(object).GetSerializeAs()
                                : TSerializationRegistry::FindSerializeName(type);
}

TSerializable CreateSerializable(const TClass& type, const TSerializable& parent, const std::string& originalClass,
                                 const std::string& definition) {
  auto object = type.Construct ? std::dynamic_pointer_cast<TSerializableObject>(type.Construct()) : nullptr;
  if (!object) throw Exception("Invalid Implememtation Class : " + type.Name);
  object->InitEx(parent, originalClass);
  if (definition.empty()) return object;
  for (const char* name : {"ActionTypeID", "CustomPropertySetTypeName"}) {
    if (const TProperty* property = type.FindProperty(name)) property->Set(*object, definition);
  }
  return object;
}

}  // namespace Brantex
