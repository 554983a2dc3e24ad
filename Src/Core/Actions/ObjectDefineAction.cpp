#include "Core/Actions/ObjectDefineAction.h"

namespace Brantex {

TObjectDefineAction::~TObjectDefineAction() { UnRegister(); }

void TObjectDefineAction::BeforeDeletion() {
  TMwAction::BeforeDeletion();
  UnRegister();
}

// Only the own object: another one may bear the name by now.
void TObjectDefineAction::UnRegister() {
  auto service = FObject ? GetProjectObjectService() : nullptr;
  if (service && service->GetRegisteredObject(FObject->GetName(), FCategory) == FObject) service->UnRegisterObject(FObject);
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
  FObject = object;
  FObject->SetName(FName);
  if (auto service = GetProjectObjectService()) service->RegisterObject(FObject);
}

void TObjectDefineAction::SetObjectName(const std::string& value) {
  if (value.empty()) return;
  std::string name = value;
  if (auto service = GetProjectObjectService()) {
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
