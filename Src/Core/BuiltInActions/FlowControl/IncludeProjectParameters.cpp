#include "Core/BuiltInActions/FlowControl/IncludeProjectParameters.h"

namespace Brantex {

std::string TProjectParameter::GetValue() {
  if (StrValue.empty() && !OldValue->Empty()) {
    StrValue = OldValue->GetText();
    if (StrValue.ends_with("\r\n")) StrValue.resize(StrValue.size() - 2);
  }
  return StrValue;
}

// clang-format off
const TClass& TProjectParameter::Class() {
  static const TClass& info = Describe<TProjectParameter, TSerializableObject>("TProjectParameter")
      .StoredAs("projectparameter")
      .Published<&TProjectParameter::Name>("Name")
      .Published<&TProjectParameter::GetValue, &TProjectParameter::SetValue>("StrValue")
      .Published<&TProjectParameter::OutVariableName>("OutOutVariableName")
      .Published<&TProjectParameter::OldValue>("Value").NotStored();
  return info;
}
// clang-format on

void TProjectParameterCollection::GetChildren(const TSerializeChildProc& proc) {
  for (const PProjectParameter& item : FItems) proc(item);
}

void TProjectParameterCollection::AddChildObject(const TSerializable& child) {
  if (auto parameter = Supports<TProjectParameter>(child)) Add(parameter);
}

void TProjectParameterCollection::Add(const std::string& name, const std::string& value) {
  auto parameter = New<TProjectParameter>();
  parameter->Name = name;
  parameter->StrValue = value;
  Add(parameter);
}

// clang-format off
const TClass& TProjectParameterCollection::Class() {
  static const TClass& info = Describe<TProjectParameterCollection, TSerializableObject>("TProjectParameterCollection").StoredAs("projectparametercollection");
  return info;
}

}  // namespace Brantex
