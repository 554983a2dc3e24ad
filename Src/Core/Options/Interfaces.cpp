#include "Core/Options/Interfaces.h"

#include "Core/Utils/Crypto.h"
#include "Platform/Strings.h"

namespace Brantex {
namespace {

std::string ToEntry(TObject& object, const TProperty& property) {
  TVariant value = property.Get(object);
  switch (property.Type.Kind) {
    case TValueKind::Boolean: return value.ToBool() ? "1" : "0";
    case TValueKind::Enumeration: return std::to_string(value.ToInt());
    case TValueKind::DateTime: return DateTimeToStr(value.ToDateTime());
    case TValueKind::Strings: return value.ToObject<TStrings>()->GetDelimitedText();
    default: return property.IsEncrypted ? TMwOptionsObject::EncryptString(value.ToText()) : GetPropAsString(object, property);
  }
}

template <class F>
void ForEachSetting(const TMwOptionsObject& object, F call) {
  for (const TProperty* property : object.ClassType().Properties()) {
    if (property->IsPublished) call(*property);
  }
}

}  // namespace

TCryptoAlgorithm TMwOptionsObject::_DefaultCryptoAlgorithm = TCryptoAlgorithm::Blowfish;

std::string TMwOptionsObject::EncryptString(const std::string& value) {
  return TCryptoUtils::EncryptString(_DefaultCryptoAlgorithm, value);
}
std::string TMwOptionsObject::DecryptString(const std::string& value) {
  return TCryptoUtils::DecryptString(_DefaultCryptoAlgorithm, value);
}

void TMwOptionsObject::ReadProperty(const TProperty& property, const TMwOptionsStore& reader) {
  const std::string& name = property.Name;
  TVariant value = property.Get(*this);
  switch (property.Type.Kind) {
    case TValueKind::Boolean: return property.Set(*this, reader.ReadBool(name, value.ToBool()));
    case TValueKind::Integer: return property.Set(*this, reader.ReadInteger(name, value.ToInt()));
    case TValueKind::Float: return property.Set(*this, reader.ReadFloat(name, value.ToDouble()));
    case TValueKind::DateTime: return property.Set(*this, reader.ReadDateTime(name, value.ToDateTime()));
    case TValueKind::Strings: return value.ToObject<TStrings>()->SetDelimitedText(reader.ReadString(name, {}));
    case TValueKind::Enumeration: {
      int ordinal = reader.ReadInteger(name, value.ToInt());
      if (!property.Type.Enum->NameOf(ordinal).empty()) property.Set(*this, ordinal);
      return;
    }
    default: {
      std::string text = reader.ReadString(name, {});
      SetPropAsString(*this, property, property.IsEncrypted ? DecryptString(text) : text);
    }
  }
}

void TMwOptionsObject::LoadOptions(const TMwOptionsStore& reader) {
  ForEachSetting(*this, [&](const TProperty& property) {
    if (reader.ValueExists(property.Name)) ReadProperty(property, reader);
  });
  ClearModified();
}

void TMwOptionsObject::SaveOptions(TMwOptionsStore& writer) {
  const TEntries before = std::exchange(FUnmodified, Entries());
  for (const auto& entry : FUnmodified) {
    const bool isChange = std::find(before.begin(), before.end(), entry) == before.end();
    isChange ? writer.WriteString(entry.first, entry.second) : writer.WriteUnchanged(entry.first, entry.second);
  }
}

bool TMwOptionsObject::IsModified() { return Entries() != FUnmodified; }

TMwOptionsObject::TEntries TMwOptionsObject::Entries() {
  TEntries entries;
  ForEachSetting(*this, [&](const TProperty& property) { entries.emplace_back(property.Name, ToEntry(*this, property)); });
  return entries;
}

const TClass& TMwOptionsObject::Class() {
  static const TClass& info = Describe<TMwOptionsObject>("TMwOptionsObject");
  return info;
}

}  // namespace Brantex
