/*
 * Carries out the step that sets up a list, and describes its properties for project files and
 * help. The child list object alone knows whether it is a stack or a queue, so the code asks and
 * changes that object, and has to cope with an action that has none.
 */
#include "Core/BuiltInActions/Lists/ListDefineAction.h"

namespace Brantex {

bool TMwListDefineAction::Execute() {
  DefineObject();
  const std::string& name = GetObjectName();
  auto list = GetListObject();
  // The first condition that holds picks the message, so a step with neither name nor list object
  // is told about the name.
  const char* error = name.empty()                  ? "List name is blank"
                      : !list                       ? "List object is nil - have you set the list name?"
                      : name.find(' ') != name.npos ? "List names cannot contain spaces."
                                                    : nullptr;
  if (error) {
    LogError(error);
    return false;
  }
  // The checks above guarantee a list here. A define step that runs again, in a loop for instance,
  // empties its list once more.
  list->ClearList();
  LogInfo((GetIsQueue() ? "Queue [" : "Stack [") + name + "] defined");
  return true;
}

void TMwListDefineAction::SetIsQueue(bool value) {
  // Such a file may say isqueue = true without a child list, so one is made while reading. At
  // other times a missing list stays missing and the value is dropped.
  if (!GetListObject() && GetObjectStates().Has(TObjectState::osReading))
    AddChildObject(New<TMwListObject>());  // of a file written by hand
  if (auto list = GetListObject()) list->SetListType(value ? TMwListType::ltQueue : TMwListType::ltStack);
}

std::string TMwListDefineAction::GetFormattedDescription() {
  // Without this line an action that has no list would be described as a stack, because GetIsQueue
  // is false for it.
  if (!GetListObject()) return GetActionName() + " [ " + GetObjectName() + " ]";
  return (GetIsQueue() ? "Define queue [" : "Define stack [") + GetObjectName() + "]";
}

// clang-format off
const TClass& TMwListDefineAction::Class() {
  static const TClass& info = Describe<TMwListDefineAction, TObjectDefineAction>("TMwListDefineAction")
      .StoredAs("action.stack-queue.define")
      .Title("Stack/Queue define").HelpPage(7000, "Plugins\\StackAndQueues.html")
      .Summary("Makes a stack or a queue for the actions that follow.")
      .Sample(R"(action.stack-queue.define
begin
  listname = MyItems
  isqueue = true
end
action.stack-queue.push
begin
  listname = MyItems
  item = "..."
end
action.stack-queue.iterator
begin
  listname = MyItems
  mwvariable = NAME
  action.group
  begin
    description = "What to do with %NAME%"
  end
end)")
      .Published<&TMwListDefineAction::GetObjectName, &TMwListDefineAction::SetObjectName>("ListName")
          .Help("The name by which other actions know it; it has no blanks")
      .Published<&TMwListDefineAction::GetIsStack, &TMwListDefineAction::SetIsStack>("IsStack").NotStored()
          .Help("Whether the last item comes out first")
      .Published<&TMwListDefineAction::GetIsQueue, &TMwListDefineAction::SetIsQueue>("IsQueue").NotStored()
          .Help("Whether the first item comes out first");
  return info;
}

}  // namespace Brantex
