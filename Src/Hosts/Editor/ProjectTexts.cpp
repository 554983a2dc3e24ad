#include "Hosts/Editor/ProjectTexts.h"

#include <algorithm>

#include "Core/Actions/Base.h"
#include "Core/ProjectCheck.h"
#include "Core/ProjectObjects/FileSets/Patterns.h"
#include "Core/Serialization/Properties.h"
#include "Forms/RenameVariable.h"
#include "Platform/Guid.h"

namespace Brantex {
namespace {

// Choices that their class holds as plain texts.
constexpr std::string_view kChoices[] = {"AddressType", "ListType", "ScriptLanguage", "BreakPointsStore"};

class TVisitor : ICustomPropertyWriter {
 public:
  explicit TVisitor(const std::function<void(const TProjectText& text)>& call) : FCall(call) {}

  void Visit(TSerializableObject& stored, TProjectText text) {
    const TSerializable object = stored.GetImplementation();
    const auto action = dynamic_cast<TMwAction*>(object.get());
    FSecrets.Clear();
    if (action) {
      text.Level = action->GetVariableNameSpace();
      action->GetNonSearchProperties(FSecrets);
      if (action->GetParent()) text.ActionID = action->GetObjectID();
    }
    if (const TProperty* name = object->ClassType().FindProperty("Name")) text.Property = GetPropAsString(*object, *name);
    if (const TProperty* language = object->ClassType().FindProperty("ScriptLanguage")) text.Language = GetPropAsString(*object, *language);
    if (dynamic_cast<IMwProject*>(object.get())) text.Property = kProjectSettings;
    const bool hasName = text.ActionID.empty() || dynamic_cast<TBuildScript*>(object.get());
    ForEachStoredProperty(*object, [&](const TProperty& property, const std::string& value) {
      const bool isChoice = property.Type.Kind == TValueKind::Enumeration || property.Type.Kind == TValueKind::Boolean;
      if (isChoice || IsSecret(property) || IsGUIDString(value)) return;
      FText = text;
      if (!hasName) FText.Property = property.Name;
      FText.Of = &property;
      FText.Kind = KindOf(*object, property);
      FText.Set = [object, &property](const std::string& changed) { SetStoredProperty(*object, property, changed); };
      Tell(value);
    });
    if (auto custom = dynamic_cast<ICustomPropertyObject*>(object.get())) {
      FText = text;
      FText.Of = nullptr;
      FCustom = {object, custom};
      custom->WriteProperties(*this);
    }
    if (action && action->GetParent()) {
      FText = text;
      FText.Property.clear();
      FText.Of = nullptr;
      FText.Kind = TProjectText::Fixed;
      Tell(action->InternalGetActionName() + "\n" + action->GetDescription());
    }
    object->GetChildren([&](const TSerializable& child) { Visit(*child, text); });
  }

 private:
  bool IsSecret(const TProperty& property) const {
    return property.IsEncrypted || property.Type.Text == TTextKind::Secret || property.Name == "EncryptedValue" ||
           property.Name == "EncryptedEditPassword" || FSecrets.IndexOf(property.Name) >= 0;
  }

  static TProjectText::TKind KindOf(TSerializableObject& object, const TProperty& property) {
    const auto variable = dynamic_cast<IVariable*>(&object);
    const bool isNumber =
        variable && variable->GetVariableType() != TVariableType::btVariant && variable->GetVariableType() != TVariableType::btString;
    const bool isText = property.Type.Kind == TValueKind::String || property.Type.Kind == TValueKind::Strings;
    const bool isNamedByUs = dynamic_cast<TBuildScript*>(&object) || dynamic_cast<TMwFileSetPatternList*>(&object);
    if (std::ranges::count(kChoices, property.Name) || (isNamedByUs && property.Name == "Name")) return TProjectText::Fixed;
    if (!isText || (variable && (property.Name == "Name" || (property.Name == "DefaultValue" && isNumber)))) return TProjectText::Fixed;
    if (IsNameOfVariable(property) || property.Name == "VariableName") return TProjectText::Variable;  // a parameter of a call
    if (property.IsScript) return TProjectText::Script;
    return IsTakenAsItIs(object, property) ? TProjectText::Plain : TProjectText::Expression;
  }

  void WriteProperty(const std::string& name, TCustomPropType type, const std::string& value) override {
    if (FSecrets.IndexOf(name) >= 0) return;
    if (!FText.ActionID.empty()) FText.Property = name;
    const bool isText = type == TCustomPropType::ptString || type == TCustomPropType::ptStrings;
    FText.Kind = isText ? TProjectText::Expression : TProjectText::Fixed;
    FText.Set = [object = FCustom.Object, custom = FCustom.Properties, name](const std::string& changed) {
      custom->UpdateProperty(name, changed);
    };
    Tell(value);
  }

  void Tell(const std::string& value) {
    FText.Value = value;
    FCall(FText);
  }

  const std::function<void(const TProjectText& text)>& FCall;
  TProjectText FText;
  TStrings FSecrets;  // names of properties of the object
  struct {
    TSerializable Object;
    ICustomPropertyObject* Properties;
  } FCustom;  // whose own properties are written
};

}  // namespace

void ForEachText(const PProject& project, const std::function<void(const TProjectText& text)>& call) {
  TProjectText text;
  text.Level = project->GetVariables();
  TVisitor(call).Visit(*project->AsSerializable(), text);
}

}  // namespace Brantex
