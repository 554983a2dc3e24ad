#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Shows a message as the state of the run, where the host has a place for it, and records it as a metric.
class TMwSetBuildStatusMessage : public TMwAction {
 public:
  CORVANE_CLASS(TMwSetBuildStatusMessage)
  bool Execute() override;
  std::string GetFormattedDescription() override { return GetActionName() + " to \"" + StatusMessage + "\""; }

  std::string StatusMessage;
  bool SetBold = false, IsBold = false, SetColour = false;
  int TheColour = 0;
};

// Tells the host how many steps its progress display counts to.
class TMwSetEstimatedProgressTotalAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwSetEstimatedProgressTotalAction)
  bool Execute() override;
  std::string GetFormattedDescription() override { return GetActionName() + " to " + EstimatedProgressTotal; }

  std::string EstimatedProgressTotal = "100";
};

}  // namespace Brantex
