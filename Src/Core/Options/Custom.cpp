#include "Core/Options/Custom.h"

#include "Core/Options/Service.h"

namespace Brantex {
namespace {

constexpr const char* cLineBreak = "##_1310_##";

}  // namespace

TMwUserOptionsObject::TMwUserOptionsObject(TUserOptionsDef definition)
    : TMwOptionsObject({.Name = definition.Title,
                        .Key = definition.Title,
                        .Category = definition.Category,
                        .Type = definition.Location,
                        .SearchKeyWords = definition.SearchKeyWords}),
      FDefinition(std::move(definition)) {
  for (const TUserOptionsDef::TProperty& property : FDefinition.Properties)
    FPropertyStore->AddProperty(property.Name, property.Type, property.DefaultValue);
}

void TMwUserOptionsObject::LoadOptions(const TMwOptionsStore& reader) {
  using enum TMwUserActionPropertyType;
  for (const TUserOptionsDef::TProperty& property : FDefinition.Properties) {
    const std::string& name = property.Name;
    if (!reader.ValueExists(name)) continue;
    const TVariant& value = FPropertyStore->Value(name);
    switch (property.Type) {
      case ptInteger: FPropertyStore->SetValue(name, reader.ReadInteger(name, value.ToInt())); break;
      case ptBoolean: FPropertyStore->SetValue(name, reader.ReadBool(name, value.ToBool())); break;
      case ptDateTime: FPropertyStore->SetValue(name, reader.ReadDateTime(name, value.ToDateTime())); break;
      case ptDouble: FPropertyStore->SetValue(name, reader.ReadFloat(name, value.ToDouble())); break;
      default: {
        std::string text = reader.ReadString(name, {});
        FPropertyStore->SetValue(name, Text::Replace(property.Encrypted ? DecryptString(text) : text, cLineBreak, "\r\n"));
      }
    }
  }
  ClearModified();
  FIsComplete = std::all_of(FUnmodified.begin(), FUnmodified.end(), [&](auto& entry) { return reader.ValueExists(entry.first); });
}

void TMwUserOptionsObject::SaveOptions(TMwOptionsStore& writer) {
  TMwOptionsObject::SaveOptions(writer);
  FIsComplete = true;
}

TMwOptionsObject::TEntries TMwUserOptionsObject::Entries() {
  TEntries entries;
  for (const TUserOptionsDef::TProperty& property : FDefinition.Properties) {
    const TVariant& value = FPropertyStore->Value(property.Name);
    std::string text = value.IsBoolean() ? (value.ToBool() ? "1" : "0") : Text::Replace(value.ToText(), "\r\n", cLineBreak);
    entries.emplace_back(property.Name, property.Encrypted && value.IsText() ? EncryptString(text) : text);
  }
  return entries;
}

void RegisterCustomOptions(const TUserOptionsDef& definition) {
  static std::map<std::string, std::shared_ptr<TUserOptionsDef>, Text::LessNoCase> registered;
  auto& known = registered[definition.ID];
  if (known && !definition.ID.empty()) {
    *known = definition;
    return OptionsService().ResetRegisteredOptionsList();
  }
  known = std::make_shared<TUserOptionsDef>(definition);
  OptionsService().RegisterOptions([own = known] { return POptionsObject(New<TMwUserOptionsObject>(*own)); });
}

}  // namespace Brantex
