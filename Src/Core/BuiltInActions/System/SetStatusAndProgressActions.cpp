#include "Core/BuiltInActions/System/SetStatusAndProgressActions.h"

#include "Core/Scripting/HostMethods.h"

namespace Brantex {

bool TMwSetBuildStatusMessage::Execute() {
  std::string message;
  if (!Expand("Status Message", StatusMessage, message, MayBeEmpty)) return false;
  message = MaskPasswords(message);  // everybody sees it
  if (auto& show = ScriptHostMethods().SetBuildStatusMethodEx) {
    show(message, SetColour, TheColour, SetBold, IsBold);
    LogInfo("Set status message to " + message);
  }
  SendMetricString("Build_Info", "Build_Status", message, true);
  return true;
}

bool TMwSetEstimatedProgressTotalAction::Execute() {
  std::string text;
  if (!Expand("Estimated Progress Total", EstimatedProgressTotal, text)) return false;
  const auto total = TryStrToInt(text);
  if (!total || *total != int32_t(*total)) {
    LogError("Unable to convert new progress to integer: " + text);
    return false;
  }
  if (*total < 1) {
    LogError("The new progress total must be greater than zero");
    return false;
  }
  if (auto& show = ScriptHostMethods().SetEstimatedProgressTotalMethod) {
    show(int(*total));
    LogInfo("Set estimated progress total to " + std::to_string(*total));
  }
  return true;
}

// clang-format off
const TClass& TMwSetBuildStatusMessage::Class() {
  static const TClass& info = Describe<TMwSetBuildStatusMessage, TMwAction>("TMwSetBuildStatusMessage")
      .StoredAs("action.setstatus")
      .Title("Set Run Status Message", "progress status message").HelpPage(6910, "Plugins\\SetRunStatusMessage.html")
      .Summary("Shows a message as the state of the run, in the editor and in a terminal")
      .Sample(R"(action.setstatus
begin
  statusmessage = "Half of it is done"
end)")
      .Published<&TMwSetBuildStatusMessage::StatusMessage>("StatusMessage")
      .Published<&TMwSetBuildStatusMessage::SetBold>("SetBold")
      .Published<&TMwSetBuildStatusMessage::IsBold>("IsBold")
      .Published<&TMwSetBuildStatusMessage::SetColour>("SetColour")
      .Published<&TMwSetBuildStatusMessage::TheColour>("TheColour");
  return info;
}

const TClass& TMwSetEstimatedProgressTotalAction::Class() {
  static const TClass& info = Describe<TMwSetEstimatedProgressTotalAction, TMwAction>("TMwSetEstimatedProgressTotalAction")
      .StoredAs("action.setprogress")
      .Title("Set Estimated Progress Total (Deprecated)").HelpPage(6920, "Plugins\\SetEstimatedProgressTotal.html")
      .Summary("Says how many steps the run will take, so that the editor and a terminal can show how far it is")
      .Published<&TMwSetEstimatedProgressTotalAction::EstimatedProgressTotal>("EstimatedProgressTotal").Help("The number of steps");
  return info;
}

}  // namespace Brantex
