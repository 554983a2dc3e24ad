#include "Core/Actions/FlowControl/CommentAction.h"

namespace Brantex {

void TCustomCommentAction::GetHiddenProperties(TStrings& list) {
  TMwAction::GetHiddenProperties(list);
  for (const char* name : {"IgnoreFailure", "PauseInterval", "Enabled"}) list.Add(name);
}

const TClass& TCustomCommentAction::Class() {
  static const TClass& info = Describe<TCustomCommentAction, TMwAction>("TCustomCommentAction")
      .Abstract()
      .Redeclare("ActionTextColor").Default(0x808000);  // what a new one has
  return info;
}

const TClass& TCommentAction::Class() {
  static const TClass& info = Describe<TCommentAction, TCustomCommentAction>("TCommentAction").StoredAs("action.comment");
  return info;
}

}  // namespace Brantex
