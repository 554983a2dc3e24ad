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
  std::string GetFormattedDescription() override;
  bool Validate(TMwActionValidationError& error) override;

  uint32_t Delay = 1000;  // milliseconds

 private:
  bool IsNegative() const { return int32_t(Delay) < 0; }  // a file may hold -1
  bool WaitSlice(int milliseconds);
};

}  // namespace Brantex
