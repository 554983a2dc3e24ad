#include "Core/BuiltInActions/Lists/ListBase.h"

#include "Core/Actions/ActionLog.h"
#include "Core/Actions/BaseIterator.h"
#include "Core/Actions/Helpers.h"
#include "Core/ProjectObjects/Service.h"
#include "Core/Utils/TextParts.h"

namespace Brantex {

namespace {

std::shared_ptr<TMwListObject> FindList(TMwAction& action, const std::string& name) {
  auto service = action.GetProjectObjectService();
  return service ? Supports<TMwListObject>(service->GetRegisteredObject(name, TMwListObject::kCategory)) : nullptr;
}

}  // namespace

std::string ListTypeText(TMwAction& action, const std::string& listName) {
  auto list = FindList(action, listName);
  if (!list) return "List";
  return list->GetListType() == TMwListType::ltQueue ? "Queue" : "Stack";
}

std::string DefinedListName(TMwAction& action, const std::string& listName) {
  auto list = FindList(action, listName);
  return list ? list->GetName() : listName;
}

// ---- What all have ---------------------------------------------------------------------------------------------------------------------

bool TListBaseAction::Execute() {
  if (ListName.empty()) {
    LogError("List name is not set");
    return false;
  }
  TAcquiredObject<TMwListObject> list(GetProjectObjectService(), ListName, TMwListObject::kCategory);
  if (!list) {
    LogError("List object not found: " + ListName);
    return false;
  }
  PutBackForAnotherTry(*this, *list.Get());
  try {
    return DoListOperation(*list.Get());
  } catch (const Exception& e) {
    return Fail(e);
  }
}

bool TListBaseAction::Fail(const Exception& reason) {
  LogError(GetFailureText());
  LogError(reason.Message());
  return false;
}

bool TListBaseAction::ExpandItem(const char* caption, TVariableValue& item) {
  if (item.Origin != TOrigin::Expression) return true;
  TExpandedText text;
  if (!Expand(caption, TContentText(item.Value.Text()), text, MayBeEmpty)) return false;
  item = item.Evaluated(std::move(text));
  return true;
}

std::string TListBaseAction::GetFormattedDescription() {
  const std::string type = GetTypeText();
  return type == "List" ? GetActionName() : GetActionVerb() + " " + type + " [" + DefinedListName(*this, ListName) + "]";
}

// clang-format off
const TClass& TListBaseAction::Class() {
  static const TClass& info = Describe<TListBaseAction, TMwAction>("TListBaseAction")
      .Abstract()
      .HelpPage(-1, "Plugins\\StackAndQueues.html")
      .Published<&TListBaseAction::ListName>("ListName").Category(TMwListObject::kCategory)
          .Help("The name of the stack or queue, as its Define action has it");
  return info;
}
// clang-format on

// ---- The single actions ----------------------------------------------------------------------------------------------------------------

bool TMwListLogItemsAction::DoListOperation(TMwListObject& list) {
  LogInfo(Text::Join(list.GetListItems()->Lines(), "\r\n"));
  return true;
}

bool TMwListPushAction::DoListOperation(TMwListObject& list) {
  TVariableValue item(Item);
  if (ExpandVars && !ExpandItem("Item to push", item)) return false;
  const std::string& text = item.Value.Text();
  if (text.empty()) return true;
  if (AddMultipleItems) {
    const TStrings items(Text::SplitLines(text));
    list.Push(items, item.Origin);
    LogInfo("Pushed: " + std::to_string(items.Count()) + " items");
    return true;
  }
  list.Push(item);
  std::string shown = MaskPasswords(text);
  if (Text::Length(shown) > 20) shown = Text::SubString(shown, 1, 20) + "...";
  LogInfo("Pushed: " + Text::Replace(Text::Replace(shown, "\r", " "), "\n", ""));
  return true;
}

bool TMwListPopAction::Execute() {
  if (WaitTime == 0 || !GetActionContext()->GetIsAsync()) return TListBaseAction::Execute();
  SetCanTerminate(true);
  TFinally done([this] { SetCanTerminate(false); });
  try {
    return WaitForItem();
  } catch (const Exception& e) {
    return Fail(e);
  }
}

// The list is free between two looks, so that other branches can fill it.
bool TMwListPopAction::WaitForItem() {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(WaitTime);
  while (!GetStopSignalled() && !GetTerminated()) {
    {
      TAcquiredObject<TMwListObject> list(GetProjectObjectService(), ListName, TMwListObject::kCategory);
      if (!list) {
        LogError("List object not found: " + ListName);
        return false;
      }
      PutBackForAnotherTry(*this, *list.Get());
      if (!list->IsEmpty()) return HandOver(TakeItem(*this, *list.Get()));
    }
    if (std::chrono::steady_clock::now() >= end) throw Exception("Timeout occured while waiting on the list");
    Sleep(10);
  }
  return false;
}

bool TMwListPopAction::HandOver(TVariableValue item) {
  if (ExpandVars && !ExpandItem("Popped value", item)) return false;
  LogInfo("Item popped: " + ValueForLog(SaveToVariable, item.Value));
  SetVariable(SaveToVariable, item);
  return true;
}

bool TMwListPeekAction::DoListOperation(TMwListObject& list) {
  TVariableValue item = list.Peek();
  if (ExpandVars && !ExpandItem("Peeked value", item)) return false;
  LogInfo("Item peeked: " + ValueForLog(SaveToVariable, item.Value));
  SetVariable(SaveToVariable, item);
  return true;
}

bool TMwListGetCountAction::DoListOperation(TMwListObject& list) {
  const std::string count = std::to_string(list.GetCount());
  LogInfo("Items in " + GetTypeText() + ": " + count);
  SetVariable(SaveToVariable, count, TOrigin::Text);
  return true;
}

bool TMwListInsertAction::Validate(TMwActionValidationError& error) {
  return Require(error, Index, "Index", "The place of the item has not been set");
}

std::vector<std::string> TMwListInsertAction::GetDoubts() const {
  if (ExpandVars || !HasReference(Item) || LoopsAround(*this).empty()) return {};
  return {
      "The variables in item are replaced when it is used, perhaps by the values of the loop's last pass: expandvars = true takes those of now"};
}

bool TMwListInsertAction::DoListOperation(TMwListObject& list) {
  for (const std::string& doubt : GetDoubts()) ActionLog().WarnOnce(doubt, doubt);
  TVariableValue item(Item);
  std::string index;
  if (ExpandVars && !ExpandItem("Item to insert", item)) return false;
  if (!Expand("Index to insert", Index, index)) return false;
  const auto position = TryStrToInt(index);
  if (!position || *position != int32_t(*position)) {
    LogError("Invalid index: " + Index);
    LogError("'" + index + "' is not a valid integer value");
    return false;
  }
  const std::string& text = item.Value.Text();
  if (text.empty()) return true;
  list.Insert(item, int(*position));
  LogInfo("Added (at index " + index + "): " + text);
  return true;
}

bool TMwListIsEmptyAction::DoListOperation(TMwListObject& list) {
  const bool isEmpty = list.IsEmpty();
  LogInfo(GetTypeText() + (isEmpty ? " is empty" : " is not empty"));
  SetVariable(SaveToVariable, isEmpty, TOrigin::Text);
  if (FailIfCondition == TListEmptyFailCondition::lfDontFail) return true;
  return isEmpty == (FailIfCondition == TListEmptyFailCondition::lfFailIfNotEmpty);
}

bool TMwListClearAction::DoListOperation(TMwListObject& list) {
  list.ClearList();
  LogInfo(GetTypeText() + " cleared");
  return true;
}

std::string TMwListContainsAction::GetFormattedDescription() {
  const std::string type = GetTypeText();
  return type == "List" ? GetActionName() : type + " " + GetActionVerb() + " [" + DefinedListName(*this, ListName) + "]";
}

bool TMwListContainsAction::DoListOperation(TMwListObject& list) {
  const std::string value = Expand(ContainsValue);
  const bool found = list.Contains(std::string(WithoutLastBreaks(value)));
  SetVariable(SaveToVariable, found, TOrigin::Text);
  const bool fails =
      FailIfCondition == (found ? TListContainsFailCondition::lcFailIfContains : TListContainsFailCondition::lcFailIfNotContains);
  SendMessage(GetTypeText() + (found ? " contains : " : " does not contain : ") + value,
              fails ? TStatusTag::Error : TStatusTag::Information);
  return !fails;
}

// ---- What files see of them ------------------------------------------------------------------------------------------------------------

// clang-format off
const TClass& TMwListLogItemsAction::Class() {
  static const TClass& info =
      Describe<TMwListLogItemsAction, TListBaseAction>("TMwListLogItemsAction").StoredAs("action.stack-queue.logitems")
      .Title("Stack/Queue Log Items").HelpPage(7090)
      .Summary("Writes the items of a stack or queue into the log.");
  return info;
}

const TClass& TMwListPushAction::Class() {
  static const TClass& info = Describe<TMwListPushAction, TListBaseAction>("TMwListPushAction")
      .StoredAs("action.stack-queue.push")
      .Title("Stack/Queue Push Item").HelpPage(7010)
      .Summary("Puts an item into a stack or queue.")
      .Published<&TMwListPushAction::Item>("Item").Help("The item")
      .Published<&TMwListPushAction::ExpandVars>("ExpandVars").Help("Whether variables in it are replaced now; otherwise where the item is used, by the values of that moment")
      .Published<&TMwListPushAction::AddMultipleItems>("AddMultipleItems").Help("Whether each line of Item is an item of its own");
  return info;
}

const TClass& TMwListPopAction::Class() {
  static const TClass& info = Describe<TMwListPopAction, TListBaseAction>("TMwListPopAction")
      .StoredAs("action.stack-queue.pop")
      .Title("Stack/Queue Pop").HelpPage(7020)
      .Summary("Takes the next item out of a stack or queue into a variable.")
      .Published<&TMwListPopAction::SaveToVariable>("SaveToVariable").Help("Gets the item")
      .Published<&TMwListPopAction::ExpandVars>("ExpandVars").Help("Whether variables that were left in it are replaced now; otherwise each time that the variable is read")
      .Published<&TMwListPopAction::WaitTime>("WaitTime")
          .Help("In a parallel group: how many seconds to wait for an item when there is none; 0 fails at once");
  return info;
}

const TClass& TMwListPeekAction::Class() {
  static const TClass& info = Describe<TMwListPeekAction, TListBaseAction>("TMwListPeekAction")
      .StoredAs("action.stack-queue.peek")
      .Title("Stack/Queue Peek").HelpPage(7030)
      .Summary("Reads the next item of a stack or queue and leaves it there.")
      .Published<&TMwListPeekAction::SaveToVariable>("SaveToVariable").Help("Gets the item")
      .Published<&TMwListPeekAction::ExpandVars>("ExpandVars").Help("Whether variables that were left in it are replaced now; otherwise each time that the variable is read");
  return info;
}

const TClass& TMwListGetCountAction::Class() {
  static const TClass& info = Describe<TMwListGetCountAction, TListBaseAction>("TMwListGetCountAction")
      .StoredAs("action.stack-queue.count")
      .Title("Stack/Queue get Count").HelpPage(7050)
      .Summary("Counts the items of a stack or queue.")
      .Published<&TMwListGetCountAction::SaveToVariable>("SaveToVariable").Help("Gets the number");
  return info;
}

const TClass& TMwListInsertAction::Class() {
  static const TClass& info = Describe<TMwListInsertAction, TListBaseAction>("TMwListInsertAction")
      .StoredAs("action.stack-queue.insert")
      .Title("Stack/Queue Insert item").HelpPage(7040)
      .Summary("Puts an item at a place of a stack or queue.")
      .Published<&TMwListInsertAction::Item>("Item").Help("The item")
      .Published<&TMwListInsertAction::Index>("Index").Help("Its place: 0 is the item that is taken next. It must be given")
      .Published<&TMwListInsertAction::ExpandVars>("ExpandVars").Help("Whether variables in it are replaced now; otherwise where the item is used, by the values of that moment");
  return info;
}

const TClass& TMwListIsEmptyAction::Class() {
  static const TClass& info = Describe<TMwListIsEmptyAction, TListBaseAction>("TMwListIsEmptyAction")
      .StoredAs("action.stack-queue.isempty")
      .Title("Stack/Queue is Empty").HelpPage(7060)
      .Summary("Fails when a stack or queue is empty, or isn't, or only puts into a variable whether it is.")
      .Published<&TMwListIsEmptyAction::SaveToVariable>("SaveToVariable").Help("Gets True or False")
      .Published<&TMwListIsEmptyAction::FailIfCondition>("FailIfCondition")
          .Help("Which answer is a failure");
  return info;
}

const TClass& TMwListClearAction::Class() {
  static const TClass& info = Describe<TMwListClearAction, TListBaseAction>("TMwListClearAction").StoredAs("action.stack-queue.clear")
      .Title("Stack/Queue Clear").HelpPage(7070)
      .Summary("Takes all items out of a stack or queue.");
  return info;
}

const TClass& TMwListContainsAction::Class() {
  static const TClass& info = Describe<TMwListContainsAction, TListBaseAction>("TMwListContainsAction")
      .StoredAs("action.stack-queue.contains")
      .Title("Stack/Queue Contains")
      .Summary("Fails when a stack or queue has an item, or hasn't, or only puts into a variable whether it has.")
      .Published<&TMwListContainsAction::SaveToVariable>("SaveToVariable").Help("Gets True or False")
      .Published<&TMwListContainsAction::ContainsValue>("ContainsValue")
          .Help("The whole item to look for; capital and small letters count as the same")
      .Published<&TMwListContainsAction::FailIfCondition>("FailIfCondition")
          .Help("Which answer is a failure");
  return info;
}

}  // namespace Brantex
