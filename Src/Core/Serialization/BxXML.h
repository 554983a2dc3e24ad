#pragma once
#include "Core/Serialization/Common.h"
#include "Platform/Xml.h"

// The form of older project files: objects are named after their classes and properties after their declarations, and every object keeps
// its identity. Secrets stand in it as they are.
namespace Brantex {

// The root object first; further objects go beside it.
class TBxXMLWriter : ICustomPropertyWriter {
 public:
  TBxXMLWriter() { FElement = FDocument.SetRoot("BXXML"); }
  void WriteObject(const TSerializable& object);
  const TXmlDocument& GetDocument() const { return FDocument; }

 private:
  void WriteProperty(const std::string& name, TCustomPropType propType, const std::string& value) override;
  TXmlDocument FDocument;
  TXmlNode FElement;
};

namespace TBxXMLReader {
// The first object of the document; null when there is none or its class is not known. Properties whose type or name has changed are passed
// over. `begin` is called with the new object before its content is read. `text`: what the document was read from, for the places of problems.
TSerializable ReadRootObject(const TXmlDocument& document, const std::function<void(const TSerializable&)>& begin = {},
                             std::string_view text = {});
}  // namespace TBxXMLReader

}  // namespace Brantex
