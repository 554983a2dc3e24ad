#include "Core/Classes/PropertyStore.h"

namespace Brantex {
namespace {

using enum TMwUserActionPropertyType;

constexpr int cValue = 0, cCount = 1, cItems = 2;  // ids for scripts

TVariant Converted(TMwUserActionPropertyType type, const TVariant& value) {
  switch (type) {
    case ptInteger: return value.ToInt();
    case ptBoolean: return value.ToBool();
    case ptDateTime: return value.ToDateTime();
    case ptDouble: return value.ToDouble();
    default: return value.ToText();
  }
}

TVariant Beginning(TMwUserActionPropertyType type) {
  switch (type) {
    case ptInteger: return 0;
    case ptBoolean: return false;
    case ptDateTime: return TDateTime();
    case ptDouble: return 0.0;
    default: return "";
  }
}

}  // namespace

void TPropertyStore::AddProperty(const std::string& name, TMwUserActionPropertyType type, const std::string& defaultValue) {
  TItem& item = FItems.emplace_back(TItem{name, type, Beginning(type)});
  try {
    item.Value = Converted(type, defaultValue);
  } catch (const EConvertError&) {
    // It keeps the type's beginning.
  }
}

int TPropertyStore::IndexOf(std::string_view name) const {
  auto at = std::find_if(FItems.begin(), FItems.end(), [&](const TItem& item) { return Text::Same(item.Name, name); });
  return at == FItems.end() ? -1 : int(at - FItems.begin());
}

const TPropertyStore::TItem* TPropertyStore::ItemByName(std::string_view name) const {
  int index = IndexOf(name);
  return index < 0 ? nullptr : &FItems[size_t(index)];
}

size_t TPropertyStore::Find(std::string_view name) const {
  int index = IndexOf(name);
  if (index < 0) throw EDispatchError(EDispatchError::UnknownName, "There is no property \"" + std::string(name) + "\"");
  return size_t(index);
}

const TVariant& TPropertyStore::Value(std::string_view name) const { return FItems[Find(name)].Value; }

void TPropertyStore::SetValue(std::string_view name, const TVariant& value) {
  TItem& item = FItems[Find(name)];
  item.Value = Converted(item.Type, value);
}

// ---- Scripts ---------------------------------------------------------------------------------------------------------------------------

int TPropertyStore::GetIDOfName(std::string_view name) {
  if (int index = IndexOf(name); index >= 0) return cItems + index;
  return Text::Same(name, "Value") ? cValue : Text::Same(name, "Count") ? cCount : -1;
}

TMemberKind TPropertyStore::MemberKind(int id) { return id == cValue ? TMemberKind::Indexed : TMemberKind::Value; }

TVariant TPropertyStore::Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) {
  const bool isPut = kind == TInvokeKind::Put;
  if (arguments.size() != size_t(isPut) + size_t(id == cValue)) throw EDispatchError(EDispatchError::BadParamCount);
  if (id == cCount && isPut) throw EDispatchError(EDispatchError::MemberNotFound);
  if (id == cCount) return Count();
  const std::string name = id == cValue ? arguments[0].ToText() : Item(id - cItems).Name;
  if (!isPut) return Value(name);
  SetValue(name, arguments.back());
  return {};
}

std::vector<std::string> TPropertyStore::MemberNames() {
  std::vector<std::string> names;
  for (const TItem& item : FItems) names.push_back(item.Name);
  return names;
}

}  // namespace Brantex
