#include "Core/Serialization/Common.h"

#include "Platform/Guid.h"

namespace Brantex {

void TSerializableObject::Init() { FId = NewGUIDString(); }

void TSerializableObject::InitEx(const TSerializable& parent, const std::string& originalClass) {
  if (parent) FRootObject = parent->FRootObject;
  Init();
}

void TSerializableObject::SetObjectID(const std::string& id) {
  FId = id;
  FHasStoredID = true;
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

}  // namespace

TClassNotFoundProc ClassNotFoundProc;

void RegisterClass(const TClass& type, std::string_view serializeName) {
  for (const std::string& old : type.ClassAliases) RegisterClassAlias(type, old);
  std::string name(serializeName.empty() ? std::string_view(type.SerializeName) : serializeName);
  if (name.empty()) {
    if (!type.Construct || !type.ChoosesStoredName) return;
    name = type.Name;
  }
  name = Text::Lower(name);
  Maps().SerializeNames[&type] = name;
  Maps().Classes[type.Name] = &type;
  if (!Maps().Types.emplace(name, TEntry{&type, {}}).second) return;
  for (const std::string& alias : type.SerializeAliases) Maps().Types.emplace(alias, TEntry{&type, {}});
}

void RegisterClassAlias(const TClass& type, std::string_view oldClassName) { Maps().ClassAliases[std::string(oldClassName)] = type.Name; }

void RegisterTypeConversion(std::string_view oldTypeName, std::string_view newTypeName, TConversion conversion) {
  Maps().Conversions[std::string(oldTypeName) + "_" + std::string(newTypeName)] = std::move(conversion);
}

void RegisterProxy(const TClass& proxyClass, std::string_view serializeName, std::string_view id) {
  if (!Maps().Types.emplace(std::string(serializeName), TEntry{&proxyClass, std::string(id)}).second) {
    throw Exception("Serialization type name : " + std::string(serializeName) + " is already registered!");
  }
}

void UnregisterProxy(std::string_view serializeName) {
  auto it = Maps().Types.find(std::string(serializeName));
  if (it != Maps().Types.end() && !it->second.Id.empty()) Maps().Types.erase(it);
}

const TClass* FindClass(std::string_view serializeName, std::string& id) {
  auto it = Maps().Types.find(serializeName);
  if (it == Maps().Types.end()) return id.clear(), nullptr;
  id = it->second.Id;
  return it->second.Type;
}

std::vector<std::string> GetStoredNames() {
  std::vector<std::string> names;
  for (const auto& [name, entry] : Maps().Types) names.push_back(name);
  return names;
}

std::string GetClassAlias(std::string_view className) {
  auto it = Maps().ClassAliases.find(std::string(className));
  return it == Maps().ClassAliases.end() ? std::string(className) : it->second;
}

const TClass* FindClassByClassName(std::string_view className) {
  auto it = Maps().Classes.find(GetClassAlias(className));
  return it == Maps().Classes.end() ? nullptr : it->second;
}

std::string FindSerializeName(const TClass& type) {
  auto it = Maps().SerializeNames.find(&type);
  return it == Maps().SerializeNames.end() ? std::string() : it->second;
}

const TConversion* GetTypeConvertor(std::string_view oldTypeName, std::string_view newTypeName) {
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

std::string FileEncoding = "UTF-16";
TEncoding GetDefaultFileEncoding() { return FileEncoding == "UTF-8" ? TEncoding::UTF8 : TEncoding::UTF16; }

}  // namespace Brantex
