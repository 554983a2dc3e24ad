#include "Core/Actions/Lists/ListDefineAction.h"

namespace Brantex {

bool TMwListDefineAction::Execute() {
  const std::string& name = GetObjectName();
  auto list = GetListObject();
  const char* error = name.empty()                  ? "List name is blank"
                      : !list                       ? "List object is nil - have you set the list name?"
                      : name.find(' ') != name.npos ? "List names cannot contain spaces."
                                                    : nullptr;
  if (error) {
    LogError(error);
    return false;
  }
  list->ClearList();
  LogInfo((GetIsQueue() ? "Queue [" : "Stack [") + name + "] defined");
  return true;
}

void TMwListDefineAction::SetIsQueue(bool value) {
  if (auto list = GetListObject()) list->SetListType(value ? TMwListType::ltQueue : TMwListType::ltStack);
}

std::string TMwListDefineAction::GetFormattedDescription() {
  if (!GetListObject()) return GetActionName() + " [ " + GetObjectName() + " ]";
  return (GetIsQueue() ? "Define queue [" : "Define stack [") + GetObjectName() + "]";
}

const TClass& TMwListDefineAction::Class() {
  static const TClass& info = Describe<TMwListDefineAction, TObjectDefineAction>("TMwListDefineAction")
      .StoredAs("action.stack-queue.define")
      .Published<&TMwListDefineAction::GetObjectName, &TMwListDefineAction::SetObjectName>("ListName")
      .Published<&TMwListDefineAction::GetIsStack, &TMwListDefineAction::SetIsStack>("IsStack").NotStored()
      .Published<&TMwListDefineAction::GetIsQueue, &TMwListDefineAction::SetIsQueue>("IsQueue").NotStored();
  return info;
}

}  // namespace Brantex
