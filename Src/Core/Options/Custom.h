#pragma once
#include "Core/Classes/PropertyStore.h"
#include "Core/Options/Interfaces.h"

namespace Brantex {

// The settings that a package of custom actions defines.
struct TUserOptionsDef {
  struct TProperty {
    std::string Name;
    TMwUserActionPropertyType Type = TMwUserActionPropertyType::ptString;
    std::string DefaultValue;
    bool Encrypted = false;  // texts only
  };
  std::string ID, Title, Category, SearchKeyWords;
  TMwOptionType Location = TMwOptionType::ktMachine;
  std::vector<TProperty> Properties;
};

// The live values of such settings, in the section named after their title.
class TMwUserOptionsObject : public TMwOptionsObject {
 public:
  explicit TMwUserOptionsObject(TUserOptionsDef definition);

  const std::string& GetOptionTypeID() const { return FDefinition.ID; }
  const std::shared_ptr<TPropertyStore>& GetPropertyStore() const { return FPropertyStore; }  // what scripts see of the object
  std::vector<std::string> Secrets() const;  // what its encrypted settings hold: who gives them away hides them in the log
  void LoadOptions(const TMwOptionsStore& reader) override;

 protected:
  TEntries Entries() override;

 private:
  TUserOptionsDef FDefinition;
  std::shared_ptr<TPropertyStore> FPropertyStore = New<TPropertyStore>();
};

// Those of the same ID take the place of the earlier ones.
void RegisterCustomOptions(const TUserOptionsDef& definition);

}  // namespace Brantex
