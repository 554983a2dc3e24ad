#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// The invisible top of an action list's tree; it carries the variables that all actions of the list see first.
class TRootAction : public TMwAction {
 public:
  CORVANE_CLASS(TRootAction)
  PVariableNameSpace GetVariableNameSpace() override;  // the project's variables when none was assigned
  void SetVariableNameSpace(const PVariableNameSpace& value);

 private:
  std::weak_ptr<TVariableNamespace> FNameSpace;
};

}  // namespace Brantex
