/*
 * Each action here does one operation on a stack or queue that it finds by ListName. The
 * subclasses supply a verb, an override of DoListOperation and, where the default wording doesn't
 * fit, the text that opens a failure message. The base keeps what they share: the name, the
 * description and the expansion of items. Pop differs in that it also has its own Execute, since
 * it may have to wait before there is an item to take.
 */
#pragma once
#include "Core/Actions/Base.h"
#include "Core/BuiltInActions/Lists/TakenItems.h"

namespace Brantex {

enum class TListEmptyFailCondition { lfFailIfEmpty, lfFailIfNotEmpty, lfDontFail };
// Projects write these values by name, as in failifcondition=lfFailIfNotEmpty, so a renamed value
// no longer matches the projects that use it.
CORVANE_ENUM(TListEmptyFailCondition, "lfFailIfEmpty: Fail if it is empty", "lfFailIfNotEmpty: Fail if it is not empty",
             "lfDontFail: Do not fail")
enum class TListContainsFailCondition { lcFailIfContains, lcFailIfNotContains, lcDontFail };
CORVANE_ENUM(TListContainsFailCondition, "lcFailIfContains: Fail if it has the item",
             "lcFailIfNotContains: Fail if it does not have the item", "lcDontFail: Do not fail")

// "Queue" or "Stack"; "List" for a name that no list of the action's project has.
std::string ListTypeText(TMwAction& action, const std::string& listName);
// Names match whatever their case, so a step with listname=q is described with [Q] if the list was
// defined as Q.
std::string DefinedListName(TMwAction& action, const std::string& listName);  // as the list itself writes it

// Base of the actions that do one thing with a stack or queue. They hold it while they work: parallel branches do so one after another.
class TListBaseAction : public TMwAction {
 public:
  CORVANE_CLASS(TListBaseAction)
  explicit TListBaseAction(const char* verb) : FVerb(verb) {}
  bool Execute() override;
  std::string GetActionVerb() const { return FVerb; }
  std::string GetFormattedDescription() override;

  TObjectName ListName;

 protected:
  // The list is held during this call. An override that waited here for another branch's push
  // would keep that branch out, which is why Pop has a separate WaitForItem.
  virtual bool DoListOperation(TMwListObject& list) = 0;
  virtual std::string GetFailureText() { return GetTypeText() + " operation failed:"; }  // stands before the reason
  std::string GetTypeText() { return ListTypeText(*this, ListName); }
  bool ExpandItem(const char* caption, TVariableValue& item);  // false after it told why not
  bool Fail(const Exception& reason);

 private:
  // Only the pointer is kept, so the text must outlive the action; the constructors here pass
  // string literals.
  const char* FVerb;
};

class TMwListLogItemsAction : public TListBaseAction {
 public:
  CORVANE_CLASS(TMwListLogItemsAction)
  TMwListLogItemsAction() : TListBaseAction("Log items on") {}

 protected:
  bool DoListOperation(TMwListObject& list) override;
  std::string GetFailureText() override { return GetTypeText() + " operation failed"; }
};

class TMwListPushAction : public TListBaseAction {
 public:
  CORVANE_CLASS(TMwListPushAction)
  TMwListPushAction() : TListBaseAction("Push items on") {}

  TContentText Item;
  bool ExpandVars = true;
  // An empty line leaves no item: "one\n\ntwo" puts two items on the list, though the log message
  // counts three lines.
  bool AddMultipleItems = false;  // each line is one

 protected:
  bool DoListOperation(TMwListObject& list) override;
  std::string GetFailureText() override { return "Push operation failed"; }
};

// Takes the next item. In a parallel group it can wait until another branch pushes one.
class TMwListPopAction : public TListBaseAction {
 public:
  CORVANE_CLASS(TMwListPopAction)
  TMwListPopAction() : TListBaseAction("Pop item from") {}
  bool Execute() override;

  TVariableName SaveToVariable;
  // Off by default, so an item stored as %X% arrives in the variable with its percent signs.
  bool ExpandVars = false;
  // It has an effect only in a parallel group. Elsewhere an empty list fails with "No items in the
  // list." even if a time is set.
  uint32_t WaitTime = 0;  // seconds

 protected:
  // The item has left the list before HandOver gets it, so HandOver works on the only copy that
  // this call has.
  bool DoListOperation(TMwListObject& list) override { return HandOver(TakeItem(*this, list)); }
  std::string GetFailureText() override { return "Pop operation failed"; }

 private:
  bool WaitForItem();
  bool HandOver(TVariableValue item);
};

class TMwListPeekAction : public TListBaseAction {
 public:
  CORVANE_CLASS(TMwListPeekAction)
  TMwListPeekAction() : TListBaseAction("Peek item from") {}

  TVariableName SaveToVariable;
  bool ExpandVars = false;

 protected:
  bool DoListOperation(TMwListObject& list) override;
  std::string GetFailureText() override { return "Peek operation failed"; }
};

class TMwListGetCountAction : public TListBaseAction {
 public:
  CORVANE_CLASS(TMwListGetCountAction)
  TMwListGetCountAction() : TListBaseAction("Count items on") {}

  TVariableName SaveToVariable;

 protected:
  bool DoListOperation(TMwListObject& list) override;
  std::string GetFailureText() override { return "Get count operation failed"; }
};

class TMwListInsertAction : public TListBaseAction {
 public:
  CORVANE_CLASS(TMwListInsertAction)
  TMwListInsertAction() : TListBaseAction("Insert item into") {}
  std::vector<std::string> GetDoubts() const override;
  bool Validate(TMwActionValidationError& error) override;

  // Both are text as the user typed it, so an index such as x is found out only when it is
  // converted, and fails as invalid. On an empty list index 1 is already out of bounds.
  std::string Item, Index;  // the index counts from 0, the next item to be taken
  bool ExpandVars = true;

 protected:
  bool DoListOperation(TMwListObject& list) override;
};

class TMwListIsEmptyAction : public TListBaseAction {
 public:
  CORVANE_CLASS(TMwListIsEmptyAction)
  TMwListIsEmptyAction() : TListBaseAction("Check emptiness of") {}

  TVariableName SaveToVariable;
  // By default an empty list makes the step fail. The variable gets its True or False even then.
  TListEmptyFailCondition FailIfCondition = TListEmptyFailCondition::lfFailIfEmpty;

 protected:
  bool DoListOperation(TMwListObject& list) override;
  std::string GetFailureText() override { return GetTypeText() + " is Empty operation failed"; }
};

class TMwListClearAction : public TListBaseAction {
 public:
  CORVANE_CLASS(TMwListClearAction)
  TMwListClearAction() : TListBaseAction("Clear") {}

 protected:
  bool DoListOperation(TMwListObject& list) override;
  std::string GetFailureText() override { return "Clear " + GetTypeText() + " failed"; }
};

class TMwListContainsAction : public TListBaseAction {
 public:
  CORVANE_CLASS(TMwListContainsAction)
  TMwListContainsAction() : TListBaseAction("Contains") {}
  // The verb stands behind the type here, as in "Stack Contains [S]", where the other actions have
  // "Push items on Stack [S]".
  std::string GetFormattedDescription() override;

  TVariableName SaveToVariable;
  // It is compared with whole items and without regard to case: item finds Item, but Ite doesn't.
  std::string ContainsValue;
  TListContainsFailCondition FailIfCondition = TListContainsFailCondition::lcFailIfContains;

 protected:
  bool DoListOperation(TMwListObject& list) override;
  std::string GetFailureText() override { return GetTypeText() + " contains : " + ContainsValue + " failed"; }
};

}  // namespace Brantex
