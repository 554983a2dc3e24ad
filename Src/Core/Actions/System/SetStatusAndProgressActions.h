#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Shows a message as the state of the run, where the host has a place for it, and records it as a metric.
class TMwSetBuildStatusMessage : public TMwAction {
 public:
  CORVANE_CLASS(TMwSetBuildStatusMessage)
  bool Execute() override;
  std::string GetActionName() const override { return "Set Run Status Message"; }
  std::string GetFormattedDescription() override { return GetActionName() + " to \"" + StatusMessage + "\""; }
  std::string GetQuickHelpFilename() override { return "Plugins\\SetRunStatusMessage.html"; }
  int GetHelpTopicID() override { return 6910; }

  std::string StatusMessage;
  bool SetBold = false, IsBold = false, SetColour = false;
  int TheColour = 0;
};

// Tells the host how many steps its progress display counts to.
class TMwSetEstimatedProgressTotalAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwSetEstimatedProgressTotalAction)
  bool Execute() override;
  std::string GetActionName() const override { return "Set Estimated Progress Total (Deprecated)"; }
  std::string GetFormattedDescription() override { return GetActionName() + " to " + EstimatedProgressTotal; }
  std::string GetQuickHelpFilename() override { return "Plugins\\SetEstimatedProgressTotal.html"; }
  int GetHelpTopicID() override { return 6920; }

  std::string EstimatedProgressTotal = "100";
};

}  // namespace Brantex
