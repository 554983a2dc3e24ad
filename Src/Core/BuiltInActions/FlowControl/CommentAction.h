#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// A line of documentation in the tree. The run passes over it.
class TCustomCommentAction : public TMwAction {
 public:
  CORVANE_CLASS(TCustomCommentAction)
  TCustomCommentAction() { SetActionTextColor(0x808000); }
  bool Execute() override { return true; }
  TMwActionType GetActionType() override { return TMwActionType::atCommentAction; }
  bool IsComment() const override { return true; }
  bool GetCanIgnoreFailure() override { return false; }
  bool GetCanHaveScripts() override { return false; }
};

class TCommentAction : public TCustomCommentAction {
 public:
  CORVANE_CLASS(TCommentAction)
};

}  // namespace Brantex
