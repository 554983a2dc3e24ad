#pragma once
#include "Core/Interfaces.h"
#include "Core/Serialization/Common.h"
#include "Core/Variables/Namespace.h"
#include "Platform/Xml.h"

namespace Brantex {

// An XML document that the actions of a project share by its name. The project keeps only the name; whoever loads the document says where
// it came from.
class TMwXMLObject : public TSerializableObject, public IProjectObject {
 public:
  CORVANE_CLASS(TMwXMLObject)
  static constexpr const char* kCategory = "XMLObject";
  std::string GetCategory() const override { return kCategory; }
  std::string GetName() const override { return FName; }
  void SetName(const std::string& value) override { FName = value; }
  void Reset() override {}  // the document stays
  virtual std::string TypeName() const { return "BaseXMLObject"; }

  std::optional<TXmlDocument> Document;
  std::string SourceFile;

 private:
  std::string FName;
};

// What an editor offers: the types of XML objects by name, and the objects of the open project. Types are registered while the core starts.
namespace TXMLObjectTypeRegistry {
void RegisterXMLObjectClass(const TClass& type);  // nothing when its type name is taken
std::vector<std::string> GetTypeNames();
const TClass* GetClass(std::string_view typeName);  // null when there is none
}  // namespace TXMLObjectTypeRegistry

// Only those of the types in a comma-separated text, unless it is empty. None outside an editor host.
std::vector<std::shared_ptr<TMwXMLObject>> GetXMLObjects(const std::string& typeNames);

void RegisterXMLObjectTypes();

}  // namespace Brantex
