#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Waits some time. A stop or a terminate ends the wait at once.
class TMwDelayAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwDelayAction)
  TMwDelayAction() { SetCanTerminate(true); }
  bool Execute() override;
  void SignalStop() override;
  std::string GetActionName() const override { return "Delay"; }
  std::string GetActionKeywords() const override { return "Wait Pause Sleep"; }
  std::string GetFormattedDescription() override;
  std::string GetQuickHelpFilename() override { return "Delay.html"; }
  int GetHelpTopicID() override { return 2930; }

  uint32_t Delay = 1000;  // milliseconds

 private:
  bool WaitSlice(int milliseconds);
};

}  // namespace Brantex
