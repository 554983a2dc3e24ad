#include "Core/Scripting/ScriptObject.h"

#include "Core/Scripting/ScriptError.h"

namespace Brantex {
namespace {

// Ids by kind of member; 0 is the default member.
constexpr int kProperties = 1, kMethods = 10000, kIndexed = 20000;

template <class T>
int IndexOf(const std::vector<const T*>& members, std::string_view name) {
  for (size_t i = 0; i < members.size(); ++i) {
    if (Text::Same(members[i]->Name, name)) return int(i);
  }
  return -1;
}

// Arguments behind a property belong to the object that it holds: Files("a.txt").
TVariant ReadProperty(TObject& self, const TProperty& property, std::vector<TVariant>& arguments) {
  TVariant value = property.Get(self);
  if (arguments.empty()) return value;
  auto object = value.ToObject<IDispatch>();
  if (!object) throw EDispatchError(EDispatchError::BadParamCount);
  return object->Invoke(0, TInvokeKind::Get, arguments);
}

}  // namespace

int TScriptObject::GetIDOfName(std::string_view name) {
  const TClass& table = ClassType();
  if (int i = IndexOf(table.Methods(), name); i >= 0) return kMethods + i;
  if (int i = IndexOf(table.Properties(), name); i >= 0) return kProperties + i;
  if (int i = IndexOf(table.IndexedProperties(), name); i >= 0) return kIndexed + i;
  return -1;
}

TVariant TScriptObject::Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) {
  const TClass& table = ClassType();
  if (id == 0) {
    for (size_t i = 0; i < table.IndexedProperties().size(); ++i) {
      if (table.IndexedProperties()[i]->IsDefault) id = kIndexed + int(i);
    }
    if (id == 0) id = GetIDOfName(DefaultProperty());
  }
  bool isPut = kind == TInvokeKind::Put;
  try {
    if (id >= kIndexed) {
      const TIndexedProperty& property = *table.IndexedProperties().at(size_t(id - kIndexed));
      if (arguments.size() != (isPut ? 2u : 1u) || (isPut && !property.Set)) throw EDispatchError(EDispatchError::BadParamCount);
      if (!isPut) return property.Get(*this, arguments[0]);
      property.Set(*this, arguments[0], arguments[1]);
      return {};
    }
    if (id >= kMethods) {
      if (isPut) throw EDispatchError(EDispatchError::MemberNotFound);
      return table.Methods().at(size_t(id - kMethods))->Call(*this, arguments);
    }
    if (id < kProperties) throw EDispatchError(EDispatchError::MemberNotFound);
    const TProperty& property = *table.Properties().at(size_t(id - kProperties));
    if (!isPut) return ReadProperty(*this, property, arguments);
    if (!property.Set || arguments.size() != 1) throw EDispatchError(EDispatchError::BadParamCount);
    property.Set(*this, arguments[0]);
    return {};
  } catch (const EConvertError&) {
    throw EDispatchError(EDispatchError::TypeMismatch);
  }
}

std::vector<std::string> TScriptObject::MemberNames() {
  std::vector<std::string> out;
  for (auto* m : ClassType().Methods()) out.push_back(m->Name);
  for (auto* m : ClassType().Properties()) out.push_back(m->Name);
  for (auto* m : ClassType().IndexedProperties()) out.push_back(m->Name);
  return out;
}

}  // namespace Brantex
