#pragma once
#include "Core/Classes/PropertyStore.h"
#include "Core/ProjectObjects/PropertySets/Classes.h"

namespace Brantex {

TCustomPropType StoredKindOf(TMwUserActionPropertyType type);  // in project files

// Takes a value from a project file. The definition may have given the property another type since: a value that it can't hold is an error for
// whoever reads the file, and the store keeps it for the next writer.
void SetStoredValue(TPropertyStore& store, const std::string& name, const std::string& value);

// A type of property sets that a package of custom actions defines.
struct TUserPropertySetDef {
  struct TProperty {
    std::string Name;
    TMwUserActionPropertyType Type = TMwUserActionPropertyType::ptString;
    std::string DefaultValue;
  };
  std::string TypeName;
  std::vector<TProperty> Properties;
  std::string ID;  // a later definition of the same one takes its place
  std::string GetSerializeName() const;
};

// A set of such a type. It has no properties until its type is known. Scripts reach the properties by their names.
class TMwCustomPropertySetObject : public TMwPropertySetObject, public ISerializeAs, public ICustomPropertyObject, public IDispatch {
 public:
  CORVANE_CLASS(TMwCustomPropertySetObject)
  void Setup(const TUserPropertySetDef& definition);
  const TPropertyStore& GetPropertyStore() const { return FStore; }

  void Reset() override {}  // the values stay
  std::string TypeName() const override { return FTypeName; }
  void SetTypeName(const std::string& value);  // with the properties of that type; a type that is not registered changes none
  std::string ToString() override { return {}; }
  bool HasProperty(const std::string& name) override { return FStore.ItemByName(name) != nullptr; }
  std::string GetPropertyAsString(const std::string& name, bool raiseExceptions) override;
  void SetPropertyAsString(const std::string& name, const std::string& value, bool raiseExceptions) override;
  bool CanAcceptValue(const std::string& name, const std::string& value, std::string& typeName) override;
  std::vector<std::string> GetMemberNames(bool excludeOptions = false) override;

  std::string GetSerializeAs() const override;
  void UpdateProperty(const std::string& name, const std::string& value) override;
  bool HasProperty(const std::string& name) const override { return FStore.ItemByName(name) != nullptr; }
  void WriteProperties(ICustomPropertyWriter& writer) override;

  int GetIDOfName(std::string_view name) override;
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override;
  TMemberKind MemberKind(int id) override;
  std::vector<std::string> MemberNames() override { return GetMemberNames(); }

 private:
  bool Find(const std::string& name, bool raiseExceptions) const;
  std::string FTypeName;
  TPropertyStore FStore;
};

}  // namespace Brantex
