#include "Core/Project/TargetParameters.h"

namespace Brantex {

void TTargetParameter::Init() {
  TCustomVariable::Init();
  SetVariableScope(TVariableScope::vtParameters);
  SetParamType(TTargetParamType::paString);
}

void TTargetParameter::SetParamType(TTargetParamType value) {
  static constexpr TVariableType types[] = {TVariableType::btString, TVariableType::btInteger, TVariableType::btDouble,
                                            TVariableType::btBoolean, TVariableType::btDateTime};
  FParamType = value;
  SetVariableType(types[size_t(value)]);
}

PVariable TTargetParameter::Clone() {
  auto copy = New<TTargetParameter>();
  copy->CopyFrom(*this);
  copy->FParamType = FParamType;
  copy->FReturnValueTo = FReturnValueTo;
  copy->FDisplayOrder = FDisplayOrder;
  return copy;
}

const TClass& TTargetParameter::Class() {
  static const TClass& info =
      Describe<TTargetParameter, TCustomVariable>("TTargetParameter")
          .StoredAs("target.arg")
          .OldClassName("TMwActionListParameter")
          .Published<&TTargetParameter::GetName, &TTargetParameter::SetName>("Name")
          .Help("The list's actions write it as %NAME%")
          .Published<&TTargetParameter::GetParamType, &TTargetParameter::SetParamType>("ParamType")
          .Default(TTargetParamType::paString)
          .Help("What it holds")
          .Published<&TTargetParameter::GetReturnValueToVariable, &TTargetParameter::SetReturnValueToVariable>("ReturnValueTo")
          .NoEffect()
          .Published<&TTargetParameter::GetDisplayOrder, &TTargetParameter::SetDisplayOrder>("DisplayOrder")
          .Help("Its place in an editor's list")
          .Published<&TTargetParameter::GetDefaultValue, &TTargetParameter::SetDefaultValue>("DefaultValue")
          .StoredIf<&TTargetParameter::GetDefaultStored>()
          .Help("Its value where a call gives none");
  return info;
}

void TTargetParametersCollection::Init() {
  TVariableNamespace::Init();
  SetName("TargetParameters");
  SetNameSpaceScope(TVariableScope::vtParameters);
}

void TTargetParametersCollection::GetChildren(const TSerializeChildProc& proc) {
  for (const auto& parameter : ToList()) proc(parameter);
}

void TTargetParametersCollection::AddChildObject(const TSerializable& child) {
  if (auto parameter = Supports<TTargetParameter>(child)) AddExistingParameter(parameter);
}

std::shared_ptr<TTargetParameter> TTargetParametersCollection::AddNewParameter(const std::string& name) {
  auto parameter = New<TTargetParameter>();
  parameter->SetName(name);
  AddVariable(parameter);
  return parameter;
}

void TTargetParametersCollection::AddExistingParameter(const std::shared_ptr<TTargetParameter>& value) { AddVariable(value); }

void TTargetParametersCollection::RemoveParam(const std::shared_ptr<TTargetParameter>& value) {
  if (value) RemoveVariable(value->GetName());
}

std::shared_ptr<TTargetParameter> TTargetParametersCollection::GetParamByName(const std::string& name) {
  return Supports<TTargetParameter>(GetVariable(name));
}

std::vector<std::shared_ptr<TTargetParameter>> TTargetParametersCollection::ToList() {
  std::vector<std::shared_ptr<TTargetParameter>> out;
  for (const PVariable& variable : Variables()) {
    if (auto parameter = Supports<TTargetParameter>(variable)) out.push_back(parameter);
  }
  return out;
}

std::shared_ptr<TTargetParametersCollection> TTargetParametersCollection::Clone() {
  auto copy = New<TTargetParametersCollection>();
  copy->SetName("ClonedTargetParameters");
  for (const auto& parameter : ToList()) copy->AddVariable(parameter->Clone());
  return copy;
}

// clang-format off
const TClass& TTargetParametersCollection::Class() {
  static const TClass& info = Describe<TTargetParametersCollection, TVariableNamespace>("TTargetParametersCollection")
      .StoredAs("target.args")
      .AlsoReadAs("actionlist.parameters")
      .OldClassName("TMwActionListParametersCollection");
  return info;
}

}  // namespace Brantex
