/*
 * Runs a loop that uses up a stack or queue. Each Execute takes one item and puts it in the
 * variable, then GetNextActionSource decides whether to come back here or leave. FDone carries
 * that decision from Execute or ExitLoop, and FTaken tells a list that was empty from the start
 * from one that has been used up.
 */
#include "Core/BuiltInActions/Lists/ListTypeIteratorAction.h"

#include "Core/Actions/ActionLog.h"
#include "Core/BuiltInActions/Lists/ListBase.h"
#include "Core/ProjectObjects/Service.h"

namespace Brantex {

bool TStackQueueIteratorAction::Execute() {
  FDone = false;
  for (const std::string& doubt : GetDoubts()) ActionLog().WarnOnce(doubt, doubt);
  std::string error;
  if (ListName.empty()) error = "The Stack/Queue name hasn't been set.";
  else if (MwVariable.empty() && !VariableNotCompulsory) error = "The Variable name hasn't been set.";
  std::optional<TVariableValue> item;
  if (error.empty()) {
    // The list is held for this block only. The children run after Execute has returned, so they
    // and other branches can push to it between two passes.
    TAcquiredObject<TMwListObject> list(GetProjectObjectService(), ListName, TMwListObject::kCategory);
    if (!list) error = "List object not found: " + ListName;
    else {
      // This has to come before the test for emptiness: the item that a failed try took may be the
      // only one to go on with.
      PutBackForAnotherTry(*this, *list.Get());
      if (!list->IsEmpty()) item = TakeItem(*this, *list.Get());
      list->WasIterated = true;
    }
  }
  if (error.empty() && !item) {
    FDone = true;
    LogInfo("Stack/Queue is empty.");
    // After three items FTaken is 3 and the empty list is the normal end; only with 0 is it a
    // failure.
    if (FailIfNoIterations && FTaken == 0) error = "No iterations done and Fail if no Iterations is set.";
  }
  if (!error.empty()) {
    LogError(error);
    // A count left behind would make the next run take an empty list for a finished one.
    Reset();
    return false;
  }
  if (!item) return true;
  ++FTaken;
  FItem = item->Value.Text();
  if (MwVariable.empty()) return true;
  // Only an item with the origin Expression is expanded. Text of another origin keeps its percent
  // signs, so that it can't name variables by itself.
  if (ExpandVariables && item->Origin == TOrigin::Expression)
    item = item->Evaluated(Expand<TExpandedText>(TContentText(item->Value.Text()), BestPossible));
  SetVariable(MwVariable, *item);
  return true;
}

void TStackQueueIteratorAction::GetNextActionSource(TMwNextActionSourceState state, TMwNextAction& next) {
  // Tested first, so that ExitLoop ends the loop although the children have just run. Before the
  // children, next stays as the caller set it.
  if (FDone) {
    next = TMwNextAction::naDelegateToParent;
    Reset();
  } else if (state == TMwNextActionSourceState::nsAfterChildren) {
    next = TMwNextAction::naSelf;
  }
}

void TStackQueueIteratorAction::Reset() {
  FDone = false;
  FTaken = 0;
}

std::string TStackQueueIteratorAction::GetFormattedDescription() {
  const std::string type = ListTypeText(*this, ListName);
  return type == "List" ? GetActionName() : "Iterate " + type + " [" + DefinedListName(*this, ListName) + "]";
}

// clang-format off
const TClass& TStackQueueIteratorAction::Class() {
  static const TClass& info = Describe<TStackQueueIteratorAction, TMwAction>("TStackQueueIteratorAction")
      .Title("Stack/Queue Iterator").HelpPage(7080, "Plugins\\StackAndQueues.html")
      .StoredAs("action.stack-queue.iterator")
      .OldClassName("TListIteratorAction").Summary("Runs its children once for each item, and takes the items out of the stack or queue. "
               "It ends with the last one that is there: what another branch brings later, Pop with a waittime takes.")
      .Published<&TStackQueueIteratorAction::ListName>("ListName").Category(TMwListObject::kCategory).Help("The name of the stack or queue")
      .Published<&TStackQueueIteratorAction::ExpandVariables>("ExpandVariables").Help("Whether variables that were left in the items are replaced now; otherwise each time that the variable is read")
      .Published<&TStackQueueIteratorAction::MwVariable>("MwVariable").Help("Gets the item of each pass")
      .Published<&TStackQueueIteratorAction::VariableNotCompulsory>("VariableNotCompulsory").Default(false)
          .Help("Whether it needs no variable")
      .Published<&TStackQueueIteratorAction::FailIfNoIterations>("FailIfNoIterations").Help("Whether an empty list is a failure");
  return info;
}

}  // namespace Brantex
