/*
 * Reads the kind of list from the child object at each call and keeps no copy, so the two can't
 * disagree.
 */
#pragma once
#include "Core/Actions/ObjectDefineAction.h"
#include "Core/ProjectObjects/ListObject.h"

namespace Brantex {

// Brings a stack or a queue into the project, and empties it.
class TMwListDefineAction : public TObjectDefineAction {
 public:
  CORVANE_CLASS(TMwListDefineAction)
  TMwListDefineAction() : TObjectDefineAction(TMwListObject::kCategory) {}
  bool Execute() override;
  std::string GetFormattedDescription() override;

  // Null if there is no object or it isn't a list, so callers must check.
  std::shared_ptr<TMwListObject> GetListObject() const { return std::dynamic_pointer_cast<TMwListObject>(GetObject()); }
  bool GetIsQueue() const { return Is(TMwListType::ltQueue); }
  void SetIsQueue(bool value);
  bool GetIsStack() const { return Is(TMwListType::ltStack); }
  void SetIsStack(bool value) { SetIsQueue(!value); }

 private:
  // False for both types when there is no list; GetIsStack is therefore not simply the opposite of
  // GetIsQueue.
  bool Is(TMwListType type) const {
    auto list = GetListObject();
    return list && list->GetListType() == type;
  }
};

}  // namespace Brantex
