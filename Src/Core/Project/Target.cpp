#include "Core/Project/Target.h"

#include "Core/Serialization/Problems.h"
#include "Platform/Guid.h"

namespace Brantex {
namespace {

// The first action, parents before their children, for which the test holds.
template <class F>
PAction FindAction(const PAction& action, const F& test) {
  if (test(*action)) return action;
  for (const PAction& child : action->ChildActions()) {
    if (PAction found = FindAction(child, test)) return found;
  }
  return nullptr;
}

}  // namespace

void TTarget::Init() {
  TSerializableObject::Init();
  FTargetID = FId;
  FRootAction = New<TRootAction>();
  FDependencies = New<TTargetDependencies>();
  SetParameters(New<TTargetParametersCollection>());
}

std::shared_ptr<TTarget> TTarget::CreatePseudoTarget(const std::string& targetID, const PVariableNameSpace& variableNameSpace) {
  auto target = New<TTarget>();
  target->FTargetID = targetID;
  target->FIsPseudo = true;
  target->FParameters->SetName("PseudoTargetParameters");
  target->FParameters->SetParentNamespace(variableNameSpace);
  target->FRootAction->SetRunCount(1);
  return target;
}

void TTarget::SetParameters(const std::shared_ptr<TTargetParametersCollection>& value) {
  FParameters = value;
  FRootAction->SetVariableNameSpace(FParameters);
}

void TTarget::GetChildren(const TSerializeChildProc& proc) {
  if (FParameters->GetCount() > 0) proc(FParameters);
  proc(FRootAction);
  if (FDependencies->GetCount() > 0) proc(FDependencies);
}

void TTarget::AddChildObject(const TSerializable& child) {
  if (auto root = Supports<TRootAction>(child)) {
    TReadingProblems::TakePlace(FRootAction, root);
    FRootAction->SetVariableNameSpace(FParameters);
  } else if (auto action = Supports<TMwAction>(child)) {
    const bool isPlain = GetSerializeName(*action) == "action.group";  // of any other only the children would run
    if (FOldRoot || !isPlain || !action->GetHasChildActions())
      TReadingProblems::AddError("An action list holds its actions in a block rootaction; this one would not run");
    FOldRoot = action;
  } else if (auto parameter = Supports<TTargetParameter>(child)) {
    FParameters->AddExistingParameter(parameter);
  } else if (auto parameters = Supports<TTargetParametersCollection>(child)) {
    TReadingProblems::TakePlace(FParameters, parameters);
    SetParameters(parameters);
  } else if (auto dependencies = Supports<TTargetDependencies>(child)) {
    TReadingProblems::TakePlace(FDependencies, dependencies);
  }
}

void TTarget::Loaded() {
  TSerializableObject::Loaded();
  if (auto project = Supports<IMwProject>(GetRootObject())) SetProject(project);
  FRootAction->SetVariableNameSpace(FParameters);
  if (!FOldRoot) return;
  for (const PAction& child : std::vector(FOldRoot->ChildActions())) child->SetParent(FRootAction);
  FOldRoot = nullptr;
}

void TTarget::SetProject(const PProject& value) {
  TSerializable root = value ? value->AsSerializable() : nullptr;
  SetRootObject(root);
  if (!FRootAction->GetRootObject()) FRootAction->SetRootObject(root);
  FParameters->SetParentNamespace(value ? value->GetVariables() : nullptr);
}

bool TTarget::ValidateActionList(const PApplicationInstance& instance, const std::shared_ptr<TMwActionValidateErrorList>& errorList) {
  return FRootAction->InternalValidate(instance, errorList, true);
}

void TTarget::Reset() {
  FRootAction->ResetBuildStatus();
  if (!FIsIncluded) FRunInstance = 0;
}

PTarget TTarget::Clone(const TSerializable& newRoot, const PVariableNameSpace& variableNameSpace) {
  auto copy = New<TTarget>();
  copy->FProxy = newRoot ? newRoot : FRootAction->GetRootObject();
  Assert(copy->FProxy != nullptr, "An action list can't be copied without a project");
  copy->SetRootObject(copy->FProxy);
  {
    std::lock_guard lock(FCloneLock);
    copy->FRootAction = std::static_pointer_cast<TRootAction>(FRootAction->CloneAction(true, copy->FProxy, true));
    copy->FDependencies = FDependencies->Clone();
    copy->SetParameters(FParameters->Clone());
  }
  copy->FParameters->SetParentNamespace(variableNameSpace);
  copy->FTargetID = FTargetID;
  copy->FName = FName;
  copy->FRootAction->ResetBuildStatus();
  return copy;
}

int TTarget::GetActionCount() const {
  int count = -1;  // the root doesn't count
  FindAction(FRootAction, [&](TMwAction&) { return ++count, false; });
  return count;
}

void TTarget::ReloadAllCustomActionsFromPackageDefs() {
  FindAction(FRootAction, [](TMwAction& action) {
    if (auto custom = dynamic_cast<IMwCustomUserAction*>(&action)) custom->ReloadFromPackageDef();
    return false;
  });
}

// A list that only names others has theirs to run; one whose actions are all disabled has none.
bool TTarget::HasActions() const {
  if (FRootAction->GetFirstExecutableChildAction()) return true;
  const auto& dependencies = FDependencies->GetItems();
  return std::ranges::all_of(FRootAction->ChildActions(), [](const PAction& action) { return action->IsComment(); }) &&
         std::ranges::any_of(dependencies, [](const auto& dependency) { return dependency->GetEnabled(); });
}

PAction TTarget::FindActionByID(const std::string& actionID) const {
  return FindAction(FRootAction, [&](TMwAction& action) { return action.GetObjectID() == actionID; });
}

PAction TTarget::FindActionByOriginalID(const std::string& actionID) const {
  return FindAction(FRootAction, [&](TMwAction& action) { return action.GetOriginalActionID() == actionID; });
}

PAction TTarget::FindActionByDescription(const std::string& description) const {
  return FindAction(FRootAction, [&](TMwAction& action) { return action.GetDescription() == description; });
}

void TTarget::GenerateNewID() { FId = FTargetID = NewGUIDString(); }

// clang-format off
const TClass& TTarget::Class() {
  static const TClass& info = Describe<TTarget, TSerializableObject>("TTarget")
      .StoredAs("target")
      .AlsoReadAs("actionlist")
      .OldClassName("TMwActionList")
      .Published<&TTarget::GetTargetID, &TTarget::SetTargetID>("UniqueID").NotStored()
      .Published<&TTarget::GetTargetID, &TTarget::SetTargetID>("TargetID")
      .Published<&TTarget::GetListName, &TTarget::SetListName>("Name")
      .Public<&TTarget::GetIsIncluded, &TTarget::SetIsIncluded>("IsIncluded");
  return info;
}
// clang-format on

// ---- The lists of a project ------------------------------------------------------------------------------------------------------------

void TTargetCollection::GetChildren(const TSerializeChildProc& proc) {
  for (const TItem& item : FItems) proc(item.Displaced.empty() ? item.Target : item.Displaced.front());
}

void TTargetCollection::AddChildObject(const TSerializable& child) {
  auto target = Supports<TTarget>(child);
  if (!target) throw Exception("Attempting to add " + std::string(child->ClassName()) + " to ActionListCollection");
  PTarget other = GetListByName(target->GetListName());
  if (!Text::Same(target->GetListName(), "Default")) {
    if (other) TReadingProblems::AddWarning("There are two action lists called " + target->GetListName() + ": the first one counts");
    return Add(target);
  }
  RemoveActionList(other);
  if (other && other->HasActions()) TReadingProblems::TakePlace(other, target);
  Insert(target, 0);
  target->SetIsMain(true);
}

int TTargetCollection::IndexOf(const std::string& id) const {
  auto it = std::find_if(FItems.begin(), FItems.end(), [&](const TItem& item) { return Text::Same(item.ID, id); });
  return it == FItems.end() ? -1 : int(it - FItems.begin());
}

void TTargetCollection::PushTarget(const PTarget& target) {
  int index = IndexOf(target->GetTargetID());
  Assert(index >= 0, "A substitute needs an action list whose place it takes");
  TItem& item = FItems[size_t(index)];
  item.Displaced.push_back(std::exchange(item.Target, target));
}

void TTargetCollection::PopTarget(const PTarget& target) {
  int index = IndexOf(target->GetTargetID());
  Assert(index >= 0 && !FItems[size_t(index)].Displaced.empty(), "The action list has no substitute");
  TItem& item = FItems[size_t(index)];
  item.Target = item.Displaced.back();
  item.Displaced.pop_back();
}

PTarget TTargetCollection::AddNewActionList(const std::string& name) {
  if (GetListByName(name)) throw Exception("Action List : [" + name + "] already exists");
  auto target = New<TTarget>();
  target->SetListName(name);
  Add(target);
  return target;
}

void TTargetCollection::Insert(const PTarget& value, int index) {
  if (PProject project = FProject.lock()) value->SetProject(project);
  FItems.insert(FItems.begin() + std::min(index, GetCount()), TItem{value->GetTargetID(), value, {}});
}

void TTargetCollection::RemoveActionList(const PTarget& value) {
  std::erase_if(FItems, [&](const TItem& item) { return item.Target == value; });
}

PTarget TTargetCollection::GetListByName(const std::string& name) const {
  for (const TItem& item : FItems) {
    if (Text::Same(item.Target->GetListName(), name)) return item.Target;
  }
  return nullptr;
}

PTarget TTargetCollection::GetListByTargetID(const std::string& id) const {
  int index = IndexOf(id);
  PTarget target = index >= 0 ? FItems[size_t(index)].Target : nullptr;
  if (target && Text::Same(target->GetTargetID(), id)) return target;
  return id.empty() ? nullptr : GetListByName(id);  // editors write IDs, people names
}

void TTargetCollection::Reset() {
  for (const TItem& item : FItems) item.Target->Clear();
  FItems.clear();
  AddNewActionList("Default")->SetIsMain(true);
}

void TTargetCollection::SetProject(const PProject& value) {
  FProject = value;
  for (const TItem& item : FItems) item.Target->SetProject(value);
}

void TTargetCollection::FixUpIds() {
  for (TItem& item : FItems) item.ID = item.Target->GetTargetID();
}

// clang-format off
const TClass& TTargetCollection::Class() {
  static const TClass& info = Describe<TTargetCollection, TSerializableObject>("TTargetCollection")
      .StoredAs("targets")
      .AlsoReadAs("actionlists")
      .OldClassName("TMwActionListCollection");
  return info;
}
// clang-format on

void TTargetCollection::RegisterTypes() {
  TSerializationRegistry::RegisterClasses<TTarget, TTargetCollection, TTargetParameter, TTargetParametersCollection, TTargetDependencies,
                                          TTargetDependency>();
  TSerializationRegistry::RegisterTypeConversion("TMwActionListParamType", "TTargetParamType",
                                                 [](const std::string& value) { return value; });
}

}  // namespace Brantex
