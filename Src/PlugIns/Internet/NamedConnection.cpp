#include "PlugIns/Internet/NamedConnection.h"

#include "Core/Project/Proxy.h"
#include "Core/Serialization/Problems.h"

namespace Brantex {

void TConnectionUser::SignalStop() {
  TMwAction::SignalStop();
  EndWaits();
}

void TConnectionUser::Terminate() {
  TMwAction::Terminate();
  EndWaits();
}

void TConnectionUser::EndWaits() {
  std::lock_guard lock(FUseLock);
  if (FUsed) FUsed->SetStopRequested(true);
}

bool TConnectionUser::Use(const std::shared_ptr<INamedConnection>& connection, const std::function<bool()>& operation) {
  connection->SetStopRequested(false);
  {
    std::lock_guard lock(FUseLock);
    FUsed = connection;
  }
  TFinally leave([&] {
    std::lock_guard lock(FUseLock);
    FUsed = nullptr;
  });
  if (IsEnding()) EndWaits();  // it came before there was anything to end
  std::stop_callback stopped(GetActionContext()->GetStopToken(), [this] { EndWaits(); });
  return operation();
}

void TConnectionUser::Store(const TVariableName& variable, const TVariant& value) {
  if (!IsVariableDefined(variable)) throw Exception("Variable not defined : " + variable);
  SetVariable(variable, value);
}

const TClass& TConnectionUser::Class() {
  static const TClass& info = Describe<TConnectionUser, TMwAction>("TConnectionUser").Abstract();
  return info;
}

// ---- TConnectionPlace ------------------------------------------------------------------------------------------------------------------

void TConnectionPlace::SetName(const std::string& value) {
  if (value.empty()) return;
  std::string name = value;
  if (auto service = FOwner.GetProjectObjectService()) {
    while (!Text::Same(name, FName) && service->IsDuplicateObject(name, FConnection->GetCategory())) name.insert(0, "Copy of ");
  }
  if (name != value) {  // the steps of another list may expect this one
    TReadingProblems::AddWarning("There is a connection \"" + value + "\" already. This one is called \"" + name + "\"");
  }
  FName = name;
  FConnection->SetName(name);
  Register();
}

void TConnectionPlace::Register() {
  if (auto service = FName.empty() ? nullptr : FOwner.GetProjectObjectService()) service->RegisterObject(FConnection);
}

bool TConnectionPlace::IsRegistered() const {
  auto service = FOwner.GetProjectObjectService();
  return service && service->GetRegisteredObject(FName, FConnection->GetCategory()) == FConnection;
}

void TConnectionPlace::UnRegister() {
  if (IsRegistered()) FOwner.GetProjectObjectService()->UnRegisterObject(FConnection);
}

bool TConnectionPlace::IsUsedBy(const TMwAction& action) const {
  const TProperty* name = action.ClassType().FindProperty("ConnectionName");
  if (&action != &FOwner && name && Text::Same(GetPropAsString(const_cast<TMwAction&>(action), *name), FName)) return true;
  return std::any_of(action.ChildActions().begin(), action.ChildActions().end(), [&](const PAction& child) { return IsUsedBy(*child); });
}

std::shared_ptr<IProjectObjectService> TConnectionPlace::ServiceOfSteps() const {
  PProject project = FOwner.GetProject();
  PAction root = FOwner.GetParent();
  while (root && root->GetParent()) root = root->GetParent();
  if (root && IsUsedBy(*root)) return FOwner.GetProjectObjectService();
  while (auto proxy = std::dynamic_pointer_cast<TProjectProxy>(project)) project = proxy->RootProject();
  auto service = project ? project->GetProjectObjectService() : nullptr;
  return service && service->GetRegisteredObject(FName, FConnection->GetCategory()) ? service : FOwner.GetProjectObjectService();
}

}  // namespace Brantex
