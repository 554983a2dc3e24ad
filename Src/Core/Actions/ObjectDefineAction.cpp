#include "Core/Actions/ObjectDefineAction.h"

#include "Core/ProjectObjects/Proxy.h"
#include "Core/ProjectObjects/Service.h"
#include "Core/Serialization/Problems.h"

namespace Brantex {

bool IsObjectNameGiven(const TMwAction& action) {
  const TObjectStates states = action.GetObjectStates();
  const bool isForRun = std::dynamic_pointer_cast<TProjectProxy>(action.GetProject()) != nullptr;
  return states.Has(TObjectState::osReading) && (isForRun || !states.Has(TObjectState::osCopying));
}

TObjectDefineAction::~TObjectDefineAction() { UnRegister(); }

void TObjectDefineAction::BeforeDeletion() {
  TMwAction::BeforeDeletion();
  UnRegister();
}

void TObjectDefineAction::UnRegister() {
  if (auto service = FObject ? TMwProjectObjectServiceImpl::Of(GetProject()) : nullptr) service->DropObject(FObject);
}

void TObjectDefineAction::DefineObject() {
  if (auto service = FObject && !FName.empty() ? TMwProjectObjectServiceImpl::Of(GetProject()) : nullptr) service->DefineObject(FObject);
}

void TObjectDefineAction::GetChildren(const TSerializeChildProc& proc) {
  TMwAction::GetChildren(proc);
  if (auto child = std::dynamic_pointer_cast<TSerializableObject>(FObject)) proc(child);
}

void TObjectDefineAction::AddChildObject(const TSerializable& child) {
  TMwAction::AddChildObject(child);
  auto object = Supports<IProjectObject>(child);
  if (!object || object->GetCategory() != FCategory) return;
  UnRegister();
  TReadingProblems::TakePlace(FObject, object);
  FObject->SetName(FName);
  if (auto service = GetProjectObjectService()) service->RegisterObject(FObject);
}

void TObjectDefineAction::SetObjectName(const std::string& value) {
  if (value.empty()) return;
  std::string name = value;
  if (auto service = GetProjectObjectService(); service && !IsObjectNameGiven(*this)) {
    while (!Text::Same(name, FName) && service->IsDuplicateObject(name, FCategory)) name.insert(0, "Copy_of_");
  }
  FName = name;
  if (FObject) FObject->SetName(name);
}

const TClass& TObjectDefineAction::Class() {
  static const TClass& info = Describe<TObjectDefineAction, TMwAction>("TObjectDefineAction").Abstract();
  return info;
}

}  // namespace Brantex
