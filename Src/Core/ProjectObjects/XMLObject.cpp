#include "Core/ProjectObjects/XMLObject.h"

#include "Core/ProjectObjects/DesignService.h"

namespace Brantex {
namespace {
std::map<std::string, const TClass*, Text::LessNoCase>& Classes() {
  static std::map<std::string, const TClass*, Text::LessNoCase> classes;
  return classes;
}
}  // namespace

void TXMLObjectTypeRegistry::RegisterXMLObjectClass(const TClass& type) {
  Classes().emplace(std::static_pointer_cast<TMwXMLObject>(type.Create())->TypeName(), &type);
}

std::vector<std::string> TXMLObjectTypeRegistry::GetTypeNames() {
  std::vector<std::string> names;
  for (const auto& [name, type] : Classes()) names.push_back(name);
  return names;
}

const TClass* TXMLObjectTypeRegistry::GetClass(std::string_view typeName) {
  auto it = Classes().find(typeName);
  return it == Classes().end() ? nullptr : it->second;
}

std::vector<std::shared_ptr<TMwXMLObject>> GetXMLObjects(const std::string& typeNames) {
  return DesignObjects<TMwXMLObject>(typeNames, &TMwXMLObject::TypeName);
}

void RegisterXMLObjectTypes() {
  TSerializationRegistry::RegisterClasses<TMwXMLObject>();
  TXMLObjectTypeRegistry::RegisterXMLObjectClass(TMwXMLObject::Class());
}

// clang-format off
const TClass& TMwXMLObject::Class() {
  static const TClass& info = Describe<TMwXMLObject, TSerializableObject>("TMwXMLObject")
      .StoredAs("xmldoc")
      .Published<&TMwXMLObject::GetName, &TMwXMLObject::SetName>("Name");
  return info;
}

}  // namespace Brantex
