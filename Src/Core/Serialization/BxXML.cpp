#include "Core/Serialization/BxXML.h"

#include "Core/Serialization/Problems.h"
#include "Core/Serialization/Properties.h"
#include "Core/Utils/TextParts.h"
#include "Core/Utils/XmlTexts.h"
#include "Platform/Guid.h"

namespace Brantex {
namespace {

// Texts say whether they may hold blanks, which an XML text would lose.
void AddText(TXmlNode element, const std::string& value) {
  bool isCData = DoesStringHaveWhitespace(value);
  element.SetAttribute("MultiValue", isCData ? "1" : "0");
  std::string escaped = EscapeForXML(value, true);
  if (isCData) element.AddCData(escaped);
  else if (!escaped.empty()) element.AddText(escaped);
}

std::string DeclaredType(const TProperty& property) { return property.IsScript ? "TScriptProperty" : property.Type.Name; }

bool IsOneOf(std::string_view name, std::initializer_list<std::string_view> names) {
  return std::any_of(names.begin(), names.end(), [&](std::string_view one) { return Text::Same(name, one); });
}

bool AreCompatible(std::string_view stored, std::string_view declared, TValueKind kind) {
  auto isText = [](std::string_view type) {
    return IsOneOf(type, {"string", "UTF8String", "WideString", "UnicodeString", "AnsiString", "ShortString", "TStrings", "TVariableName",
                          "TScriptProperty"});
  };
  auto areBoth = [&](std::initializer_list<std::string_view> names) { return IsOneOf(stored, names) && IsOneOf(declared, names); };
  if (kind == TValueKind::Set || kind == TValueKind::Strings) return true;  // names tell what they are, and any text makes lines
  if (kind == TValueKind::String && Text::Same(stored, "Char")) return true;
  if (kind == TValueKind::DateTime && Text::Same(stored, "TDate")) return true;
  if (kind == TValueKind::Integer && Text::Same(stored, "HKEY")) return true;
  return Text::Same(stored, declared) || (isText(stored) && isText(declared)) || areBoth({"Boolean", "WordBool"}) ||
         areBoth({"Integer", "Cardinal", "Int64"}) || areBoth({"Integer", "TBuildVariableType"});
}

std::string ValueOf(const TXmlNode& node) { return UnEscapeForXML(node.FirstChild().Value()); }

void ReadProperty(TSerializableObject& object, const TXmlNode& node) {
  const TProperty* property = FindWritableProperty(object, object.GetRenamedProperty(node.Attribute("name")));
  if (!property || !property->IsPublished) return;
  std::string value = ValueOf(node), stored = node.Attribute("type"), declared = DeclaredType(*property);
  if (!AreCompatible(stored, declared, property->Type.Kind)) {
    const TSerializationRegistry::TConversion* convert = TSerializationRegistry::GetTypeConvertor(stored, declared);
    const bool isMember = property->Type.Kind == TValueKind::Enumeration && property->Type.Enum->Find(value) >= 0;
    if (!convert && !isMember) return;  // a member tells itself what it is, whatever its type was called
    if (convert) value = (*convert)(value);
  }
  SetStoredProperty(object, *property, value);
}

TSerializable CreateObject(const TXmlNode& node, const TSerializable& parent) {
  std::string name = node.Attribute("Class");
  if (const TClass* type = TSerializationRegistry::FindClassByClassName(name)) return CreateSerializable(*type, parent, name);
  TReadingProblems::AddUnknownType(name);
  return nullptr;
}

// `place` is the element that is being read.
void ReadData(TSerializableObject& object, const TXmlNode& element, const TSerializable& root, TXmlNode& place, int depth = 1) {
  CheckNesting(depth);
  TObjectStateScope state(object, TObjectState::osReading);
  TReadingProblems::NoteObject(object, element.Line());
  for (const TXmlNode& node : element.Elements()) {
    place = node;
    if (node.Name() == "Property") {
      ReadProperty(object, node);
    } else if (node.Name() == "CustomProperty") {
      if (auto custom = dynamic_cast<ICustomPropertyObject*>(&object)) custom->UpdateProperty(node.Attribute("name"), ValueOf(node));
    } else if (node.Name() == "Object") {
      TSerializable child = CreateObject(node, object.Self<TSerializableObject>());
      if (!child) continue;
      child->SetRootObject(root);
      ReadData(*child, node, root, place, depth + 1);
      object.AddChildObject(child);
    }
  }
  if (element.HasAttribute("XMLID")) object.SetObjectID(element.Attribute("XMLID"));
  object.Loaded();
}

}  // namespace

void TBxXMLWriter::WriteObject(const TSerializable& object) {
  TSerializable implementation = object->GetImplementation();
  TObjectStateScope state(*object, TObjectState::osWriting);
  if (implementation->GetObjectID().empty()) implementation->SetObjectID(NewGUIDString());
  TXmlNode parent = FElement;
  FElement = parent.AddElement("Object");
  FElement.SetAttribute("Class", implementation->ClassName());
  FElement.SetAttribute("XMLID", implementation->GetObjectID());
  auto write = [&](const TProperty& property, const std::string& value) {
    TXmlNode element = FElement.AddElement("Property");
    if (property.Type.Kind == TValueKind::Strings) element.AddCData(EscapeForXML(value, true));
    else if (property.Type.Kind == TValueKind::String) AddText(element, value);
    else if (!value.empty()) element.AddText(EscapeForXML(value, true));
    element.SetAttribute("name", property.Name);
    element.SetAttribute("type", DeclaredType(property));
  };
  ForEachStoredProperty(*implementation, write, true);
  if (auto custom = dynamic_cast<ICustomPropertyObject*>(implementation.get())) custom->WriteProperties(*this);
  implementation->GetChildren([&](const TSerializable& child) { WriteObject(child); });
  FElement = parent;
}

void TBxXMLWriter::WriteProperty(const std::string& name, TCustomPropType propType, const std::string& value) {
  TXmlNode element = FElement.AddElement("CustomProperty");
  if (propType == TCustomPropType::ptString || propType == TCustomPropType::ptStrings) AddText(element, value);
  else element.AddText(EscapeForXML(value, true));
  element.SetAttribute("name", name);
  element.SetAttribute("type", EnumName(propType));
}

TSerializable TBxXMLReader::ReadRootObject(const TXmlDocument& document, const std::function<void(const TSerializable&)>& begin,
                                           std::string_view text) {
  TXmlNode element = document.Root().FirstChild(), place = element;
  const TReadingProblems::TReader reader([&] { return PlaceOf(place, text); });
  TSerializable object = element.Name() == "Object" ? CreateObject(element, nullptr) : nullptr;
  if (!object) return nullptr;
  if (begin) begin(object);
  ReadData(*object, element, object, place);
  return object;
}

}  // namespace Brantex
