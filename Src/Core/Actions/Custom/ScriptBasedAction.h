#pragma once
#include "Core/Actions/Custom/BaseUserAction.h"

namespace Brantex {

// A custom action whose work its package's scripts do.
class TMwScriptBasedAction : public TMwBaseUserAction {
 public:
  CORVANE_CLASS(TMwScriptBasedAction)

 protected:
  std::shared_ptr<TObject> GetWorkObject() override;
  void ActionDefChanged() override { FScripts = nullptr; }
  bool ValidatesInRuns() const override { return true; }

 private:
  std::shared_ptr<TObject> FScripts;
};

}  // namespace Brantex
