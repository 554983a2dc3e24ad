#include "Core/Classes/ScriptObject.h"

#include <algorithm>

#include "Core/Classes/ScriptError.h"

namespace Brantex {
namespace ScriptMembers {
namespace {

// Ids by kind of member; 0 is the default member.
constexpr int kProperties = 1, kMethods = 10000, kIndexed = 20000;

std::string_view NameOf(const TMethod& m, bool publicMethods) {
  return m.IsRegistered || publicMethods ? std::string_view(m.Name) : std::string_view();
}
std::string_view NameOf(const TIndexedProperty& p, bool) { return p.Name; }
std::string_view NameOf(const TProperty& p, bool) {
  if (!p.IsPublished && !p.IsScriptMember) return {};
  return p.Alias.empty() ? p.Name : p.Alias;
}

template <class T>
int IndexOf(const std::vector<const T*>& members, std::string_view name, bool publicMethods) {
  for (size_t i = 0; i < members.size(); ++i) {
    if (Text::Same(NameOf(*members[i], publicMethods), name)) return int(i);
  }
  return -1;
}

int DefaultMember(const TClass& table) {
  const auto& indexed = table.IndexedProperties();
  if (const auto found = std::ranges::find(indexed, true, &TIndexedProperty::IsDefault); found != indexed.end())
    return kIndexed + int(found - indexed.begin());
  const auto& properties = table.Properties();
  const auto found = std::ranges::find(properties, true, &TProperty::StandsForObject);
  return found == properties.end() ? -1 : kProperties + int(found - properties.begin());
}

TVariant InvokeIndexed(TObject& self, const TIndexedProperty& property, TInvokeKind kind, std::vector<TVariant>& arguments) {
  bool isPut = kind == TInvokeKind::Put;
  if (arguments.size() == size_t(isPut)) throw EDispatchError(EDispatchError::MemberNotFound);
  if (arguments.size() != (isPut ? 2u : 1u) || (isPut && !property.Set)) throw EDispatchError(EDispatchError::BadParamCount);
  if (!isPut) return property.Get(self, arguments[0]);
  property.Set(self, arguments[0], arguments[1]);
  return {};
}

TVariant InvokeProperty(TObject& self, const TProperty& property, TInvokeKind kind, std::vector<TVariant>& arguments) {
  bool isPut = kind == TInvokeKind::Put;
  if (arguments.size() > size_t(isPut)) {  // Files("a.txt"), Lines(0) = "x"
    auto object = property.Get(self).ToObject();
    if (!object) throw EDispatchError(EDispatchError::BadParamCount);
    if (auto dispatch = Supports<IDispatch>(object)) return dispatch->Invoke(0, kind, arguments);
    return Invoke(*object, 0, kind, arguments);
  }
  if (!isPut) return property.Get(self);
  if (!property.Set || arguments.empty()) throw EDispatchError(EDispatchError::TypeMismatch);
  if (property.Type.Enum && property.Type.Kind == TValueKind::Enumeration && property.Type.Enum->NameOf(arguments[0].ToInt64()).empty()) {
    throw EDispatchError(EDispatchError::TypeMismatch);
  }
  property.Set(self, arguments[0]);
  return {};
}

}  // namespace

int GetIDOfName(const TClass& table, std::string_view name, bool publicMethods) {
  if (name.empty()) return -1;
  if (int i = IndexOf(table.Methods(), name, publicMethods); i >= 0) return kMethods + i;
  if (int i = IndexOf(table.Properties(), name, publicMethods); i >= 0) return kProperties + i;
  if (int i = IndexOf(table.IndexedProperties(), name, publicMethods); i >= 0) return kIndexed + i;
  return -1;
}

TMemberKind KindOf(const TClass& table, int id) {
  if (id == 0) id = DefaultMember(table);
  if (const TMethod* method = FindMethod(table, id)) {
    bool isLink = method->Form == TMethod::Typed && method->Parameters.empty() && method->Result.VarType == TVarType::Dispatch;
    return isLink ? TMemberKind::Link : TMemberKind::Method;
  }
  return id >= kIndexed ? TMemberKind::Indexed : TMemberKind::Value;
}

const TMethod* FindMethod(const TClass& table, int id) {
  return id >= kMethods && id < kIndexed ? table.Methods().at(size_t(id - kMethods)) : nullptr;
}

const TProperty* FindProperty(const TClass& table, int id) {
  return id >= kProperties && id < kMethods ? table.Properties().at(size_t(id - kProperties)) : nullptr;
}

const TIndexedProperty* FindIndexed(const TClass& table, int id) {
  return id >= kIndexed ? table.IndexedProperties().at(size_t(id - kIndexed)) : nullptr;
}

TVariant Invoke(TObject& self, int id, TInvokeKind kind, std::vector<TVariant>& arguments) {
  const TClass& table = self.ClassType();
  if (id == 0) id = DefaultMember(table);
  if (id < kProperties) throw EDispatchError(EDispatchError::MemberNotFound);
  if (id >= kIndexed) return InvokeIndexed(self, *table.IndexedProperties().at(size_t(id - kIndexed)), kind, arguments);
  if (id < kMethods) return InvokeProperty(self, *table.Properties().at(size_t(id - kProperties)), kind, arguments);
  if (kind == TInvokeKind::Put) throw EDispatchError(EDispatchError::MemberNotFound);
  return FindMethod(table, id)->Call(self, arguments);
}

std::vector<std::string> Names(const TClass& table, bool publicMethods) {
  std::vector<std::string> out;
  auto add = [&](const auto& members) {
    for (auto* m : members) {
      if (!NameOf(*m, publicMethods).empty()) out.emplace_back(NameOf(*m, publicMethods));
    }
  };
  add(table.Methods());
  add(table.Properties());
  add(table.IndexedProperties());
  return out;
}

}  // namespace ScriptMembers

TVariant TScriptObject::Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) {
  try {
    return ScriptMembers::Invoke(*this, id, kind, arguments);
  } catch (const EConvertError&) {
    throw EDispatchError(EDispatchError::TypeMismatch);
  }
}

}  // namespace Brantex
