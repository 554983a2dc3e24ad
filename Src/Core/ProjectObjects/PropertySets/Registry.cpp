#include "Core/ProjectObjects/PropertySets/Registry.h"

#include "Core/ProjectObjects/DesignService.h"

namespace Brantex {
namespace {

struct TType {
  std::string Name;
  const TClass* Class;
  std::optional<TUserPropertySetDef> Definition;
};

std::deque<TType>& Types() {  // a deque, since definitions are handed out
  static std::deque<TType> types;
  return types;
}

const TType* Find(std::string_view name) {
  for (const TType& type : Types()) {
    if (Text::Same(type.Name, name)) return &type;
  }
  return nullptr;
}

}  // namespace

void TMwPropertySetTypeRegistry::RegisterPropertySetClass(const TClass& type) {
  const std::string name = std::static_pointer_cast<TMwPropertySetObject>(type.Create())->TypeName();
  if (!Find(name)) Types().push_back({name, &type, {}});
}

void TMwPropertySetTypeRegistry::RegisterUserPropertySet(const TUserPropertySetDef& definition) {
  for (TType& type : Types()) {
    const bool isSame = type.Definition && !definition.ID.empty() && Text::Same(type.Definition->ID, definition.ID);
    if (isSame && Text::Same(type.Name, definition.TypeName)) type.Definition = definition;
  }
  if (Find(definition.TypeName)) return;
  Types().push_back({definition.TypeName, &TMwCustomPropertySetObject::Class(), definition});
  std::string id;
  const std::string storedName = definition.GetSerializeName();
  if (TSerializationRegistry::FindClass(storedName, id)) return;
  TSerializationRegistry::RegisterProxy(TMwCustomPropertySetObject::Class(), storedName, definition.TypeName);
}

std::vector<std::string> TMwPropertySetTypeRegistry::GetPropertySetTypeNames() {
  std::vector<std::string> names;
  for (const TType& type : Types()) names.push_back(type.Name);
  return names;
}

std::shared_ptr<TMwPropertySetObject> TMwPropertySetTypeRegistry::CreatePropertySet(std::string_view typeName) {
  const TType* type = Find(typeName);
  if (!type) return nullptr;
  auto set = std::static_pointer_cast<TMwPropertySetObject>(type->Class->Create());
  if (type->Definition) std::static_pointer_cast<TMwCustomPropertySetObject>(set)->Setup(*type->Definition);
  return set;
}

const TUserPropertySetDef* TMwPropertySetTypeRegistry::FindUserPropertySetDef(std::string_view typeName) {
  const TType* type = Find(typeName);
  return type && type->Definition ? &*type->Definition : nullptr;
}

std::vector<std::shared_ptr<TMwPropertySetObject>> GetPropertySets(const std::string& names) {
  return DesignObjects<TMwPropertySetObject>(names, &TMwPropertySetObject::GetName);
}

void RegisterPropertySetTypes() {
  TSerializationRegistry::RegisterClass(TMwCustomPropertySetObject::Class());
  for (const TClass* type : {&TMwWin32VersionNumberPropertySetObject::Class(), &TMwWin32VersionInfoPropertySet::Class(),
                             &TMwDotNetVersionNumberPropertySetObject::Class(), &TMwDotNetVersionInfoPropertySetObject::Class()}) {
    TSerializationRegistry::RegisterClass(*type);
    TMwPropertySetTypeRegistry::RegisterPropertySetClass(*type);
  }
}

}  // namespace Brantex
