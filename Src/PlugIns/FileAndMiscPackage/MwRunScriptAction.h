#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Does what its script "OnExecute" does, which also decides the result.
class TMwCustomScriptAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwCustomScriptAction)
  bool Execute() override;
};

class TMwScriptAction : public TMwCustomScriptAction {
 public:
  CORVANE_CLASS(TMwScriptAction)
};

}  // namespace Brantex
