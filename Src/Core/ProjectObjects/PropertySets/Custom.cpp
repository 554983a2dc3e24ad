#include "Core/ProjectObjects/PropertySets/Custom.h"

#include "Core/ProjectObjects/PropertySets/Registry.h"
#include "Core/Serialization/Problems.h"
#include "Core/Utils/TextParts.h"

namespace Brantex {
namespace {

std::string SerializeNameOf(const std::string& typeName) {
  return "propertyset." + Text::Replace(Text::Replace(Text::Lower(typeName), " ", ""), ".", "");
}

constexpr std::array kScriptMethods = {"HasProperty", "GetPropertyAsString", "SetPropertyAsString", "GetPropertyList", "TypeName"};
constexpr int kFirstMethod = 1, kFirstProperty = 10;  // ids; 0 would be a default member

}  // namespace

TCustomPropType StoredKindOf(TMwUserActionPropertyType type) {
  static constexpr TCustomPropType kinds[] = {TCustomPropType::ptString, TCustomPropType::ptStrings,  TCustomPropType::ptInteger,
                                              TCustomPropType::ptString, TCustomPropType::ptDateTime, TCustomPropType::ptDouble};
  return kinds[size_t(type)];
}

void SetStoredValue(TPropertyStore& store, const std::string& name, const std::string& value) {
  try {
    store.SetValue(name, value);
  } catch (const Exception&) {
    if (value.empty()) return;
    store.KeepUnfit(name, value);
    TReadingProblems::AddError("as." + name + " " + store.ItemByName(name)->WhyUseless());
  }
}

std::string TUserPropertySetDef::GetSerializeName() const { return SerializeNameOf(TypeName); }

void TMwCustomPropertySetObject::Setup(const TUserPropertySetDef& definition) {
  FStore.Clear();
  for (const auto& property : definition.Properties) FStore.AddProperty(property.Name, property.Type, property.DefaultValue);
  FTypeName = definition.TypeName;
}

void TMwCustomPropertySetObject::SetTypeName(const std::string& value) {
  if (GetObjectStates().Has(TObjectState::osReading) && Text::Same(value, FTypeName))
    return;  // known by the stored name: values may have come
  FTypeName = value;
  if (const TUserPropertySetDef* definition = TMwPropertySetTypeRegistry::FindUserPropertySetDef(value)) Setup(*definition);
}

bool TMwCustomPropertySetObject::Find(const std::string& name, bool raiseExceptions) const {
  if (FStore.ItemByName(name)) return true;
  if (raiseExceptions) throw Exception("Property :" + name + " not found on PropertySet : " + GetName());
  return false;
}

std::string TMwCustomPropertySetObject::GetPropertyAsString(const std::string& name, bool raiseExceptions) {
  return Find(name, raiseExceptions) ? FStore.ValueAsString(name) : std::string();
}

void TMwCustomPropertySetObject::SetPropertyAsString(const std::string& name, const std::string& value, bool raiseExceptions) {
  if (Find(name, raiseExceptions)) FStore.SetValue(name, value);
}

bool TMwCustomPropertySetObject::CanAcceptValue(const std::string& name, const std::string& value, std::string& typeName) {
  typeName.clear();
  const TPropertyStore::TItem* item = FStore.ItemByName(name);
  if (!item) return false;
  switch (item->PropertyType) {
    case TMwUserActionPropertyType::ptString:
    case TMwUserActionPropertyType::ptStrings: typeName = "String"; return true;
    case TMwUserActionPropertyType::ptInteger: typeName = "Integer"; return StrIsInt(value);
    case TMwUserActionPropertyType::ptBoolean: typeName = "Boolean"; return value.empty() || StrIsBool(value);
    case TMwUserActionPropertyType::ptDateTime: typeName = "DateTime"; return TryStrToDateTime(value).has_value();
    case TMwUserActionPropertyType::ptDouble: typeName = "Float"; return StrIsFloat(value);
  }
  return false;
}

std::vector<std::string> TMwCustomPropertySetObject::GetMemberNames(bool) {
  std::vector<std::string> names;
  for (int i = 0; i < FStore.Count(); ++i) names.push_back(FStore.Item(i).Name);
  return names;
}

// ---- Project files ---------------------------------------------------------------------------------------------------------------------

std::string TMwCustomPropertySetObject::GetSerializeAs() const { return SerializeNameOf(FTypeName); }

void TMwCustomPropertySetObject::UpdateProperty(const std::string& name, const std::string& value) {
  if (Find(name, false)) SetStoredValue(FStore, name, value);
}

void TMwCustomPropertySetObject::WriteProperties(ICustomPropertyWriter& writer) {
  for (int i = 0; i < FStore.Count(); ++i) {
    const TPropertyStore::TItem& item = FStore.Item(i);
    const std::string text = item.StoredText();
    if (!text.empty() || !item.DefaultValue.empty()) writer.WriteProperty(item.Name, StoredKindOf(item.PropertyType), text);
  }
}

// ---- Scripts ---------------------------------------------------------------------------------------------------------------------------

int TMwCustomPropertySetObject::GetIDOfName(std::string_view name) {
  for (size_t i = 0; i < kScriptMethods.size(); ++i) {
    if (Text::Same(name, kScriptMethods[i])) return kFirstMethod + int(i);
  }
  const int property = FStore.IndexOf(name);
  return property < 0 ? -1 : kFirstProperty + property;
}

TMemberKind TMwCustomPropertySetObject::MemberKind(int id) {
  const bool isMethod = id >= kFirstMethod && id < kFirstMethod + int(kScriptMethods.size());
  return isMethod ? TMemberKind::Method : TMemberKind::Value;
}

TVariant TMwCustomPropertySetObject::Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) {
  if (id >= kFirstProperty) {
    const std::string& name = FStore.Item(id - kFirstProperty).Name;
    if (kind != TInvokeKind::Put) return FStore.Value(name);
    return FStore.SetValue(name, arguments.back()), TVariant();
  }
  static constexpr size_t counts[] = {1, 1, 2, 0, 0};
  if (id < kFirstMethod || kind == TInvokeKind::Put) throw EDispatchError(EDispatchError::MemberNotFound);
  const int method = id - kFirstMethod;
  if (arguments.size() < counts[method]) throw EDispatchError(EDispatchError::BadParamCount);
  const std::string name = arguments.empty() ? std::string() : arguments[0].ToText();
  if ((method == 1 || method == 2) && !FStore.ItemByName(name)) throw Exception("Property :" + name + " not found");
  switch (method) {
    case 0: return FStore.ItemByName(name) != nullptr;
    case 1: return FStore.ValueAsString(name);
    case 2: return FStore.SetValue(name, arguments[1].ToText()), TVariant();
    case 3: return TStrings(GetMemberNames()).GetCommaText();
    default: return FTypeName;
  }
}

// clang-format off
const TClass& TMwCustomPropertySetObject::Class() {
  static const TClass& info = Describe<TMwCustomPropertySetObject, TMwPropertySetObject>("TMwCustomPropertySetObject")
      .Published<&TMwCustomPropertySetObject::TypeName, &TMwCustomPropertySetObject::SetTypeName>("CustomPropertySetTypeName");
  return info;
}

}  // namespace Brantex
