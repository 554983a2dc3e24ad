#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/ClassTable.h"

namespace Brantex {

// The kinds of values that packages of custom actions define; stored by ordinal.
enum class TMwUserActionPropertyType { ptString, ptStrings, ptInteger, ptBoolean, ptDateTime, ptDouble };
CORVANE_ENUM(TMwUserActionPropertyType, "ptString", "ptStrings", "ptInteger", "ptBoolean", "ptDateTime", "ptDouble")

enum class TMwStringPropertySubtype { stDefault, stFilePath, stFolderPath, stMwVariable };
CORVANE_ENUM(TMwStringPropertySubtype, "stDefault", "stFilePath", "stFolderPath", "stMwVariable")

// A value that a package or an action's implementation defines, and how an editor shows it.
struct PropertyDefinition {
  std::string Name;
  TMwUserActionPropertyType PropertyType = TMwUserActionPropertyType::ptString;
  std::string DefaultValue, Description, Category, Alias, FileFilter;
  TMwStringPropertySubtype StringPropertySubType = TMwStringPropertySubtype::stDefault;
  bool IsHidden = false, IsDesignTimeReadOnly = false, IsRequired = false, IsEncrypted = false;
};

// Named values of fixed types, in the order of their definition. Names have no case. Scripts read and write a value as a member of its name, or as
// Value(name), count them with Count, and reach what else is known of one through Item(index) or ItemByName(name).
class TPropertyStore : public TObject, public IDispatch {
 public:
  struct TItem : PropertyDefinition {
    TVariant Value;
    std::string Fault;      // why it has no value that anybody could rely on
    bool IsMissing = true;  // nobody has given it a value, and there is no default
    std::string Unfit;      // a text of the project that can't become a value of this type, until there is a new value
    std::string StoredText() const;
    std::string WhyUseless() const;  // for a run: "needs a value"; empty when it has one
  };

  // The default is a text whatever the type; one that means nothing gives the type's own beginning.
  void AddProperty(const PropertyDefinition& definition);
  void AddProperty(const std::string& name, TMwUserActionPropertyType type, const std::string& defaultValue) {
    AddProperty({.Name = name, .PropertyType = type, .DefaultValue = defaultValue});
  }
  void Clear() { FItems.clear(); }

  int Count() const { return int(FItems.size()); }
  const TItem& Item(int index) const { return FItems.at(size_t(index)); }
  const TItem* ItemByName(std::string_view name) const;  // null when there is none
  int IndexOf(std::string_view name) const;              // -1 when there is none

  // These raise for a name that is not defined.
  const TVariant& Value(std::string_view name) const;                                                   // raises the fault, if there is one
  void SetFault(std::string_view name, const std::string& fault) { FItems[Find(name)].Fault = fault; }  // until the next value
  void SetValue(std::string_view name, const TVariant& value);  // raises when the value can't become one of the property's type
  void KeepUnfit(std::string_view name, const std::string& text) {
    TItem& item = FItems[Find(name)];
    item.Unfit = text;
    item.IsMissing = false;
  }
  // Told of each new value of an encrypted property, which others must not see.
  std::function<void(const std::string& secret)> OnSecret;
  std::string ValueAsString(std::string_view name) const { return Value(name).ToText(); }
  bool ValueAsBoolean(std::string_view name) const { return Value(name).ToBool(); }

  int GetIDOfName(std::string_view name) override;
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override;
  TMemberKind MemberKind(int id) override;
  std::vector<std::string> MemberNames() override;

 private:
  size_t Find(std::string_view name) const;
  std::vector<TItem> FItems;
};

}  // namespace Brantex
