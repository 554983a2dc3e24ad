#pragma once
#include "Core/Actions/BreakPoint.h"
#include "Forms/Page.h"

namespace Brantex {

// When a run halts before an action.
class TBreakPointForm : public TForm {
 public:
  explicit TBreakPointForm(const TActionBreakPoint& breakPoint);
  TProblem Validate() override;
  void Store(TActionBreakPoint& breakPoint);
  static std::string Tell(const TActionBreakPoint& breakPoint);  // the same in words

 protected:
  void Rules(const TControl* changed) override;
};

}  // namespace Brantex
