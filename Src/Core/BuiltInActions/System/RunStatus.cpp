#include "Core/BuiltInActions/System/RunStatus.h"

#include "Core/Application.h"
#include "Core/Messaging/Channel.h"
#include "Core/Scripting/HostMethods.h"

namespace Brantex {

void WatchRunStatus(const PApplicationInstance& instance) {
  TScriptHostMethods& methods = ScriptHostMethods();
  methods.SetBuildStatusMethod = {};
  methods.SetBuildStatusMethodEx = {};
  methods.SetEstimatedProgressTotalMethod = {};
  if (!instance) return;
  const auto send = [channel = instance->GetActionMessageChannel(), secrets = instance->GetVariableNameSpace()->GetSecrets()](
                        const std::string& text, int colour, bool isBold) {
    channel->Send(TRunStatusMessage{.Text = secrets->Mask(text), .Colour = colour, .IsBold = isBold});
  };
  methods.SetBuildStatusMethod = [send](const std::string& text) { send(text, -1, false); };
  methods.SetBuildStatusMethodEx = [send](const std::string& text, bool setColour, int colour, bool setBold, bool isBold) {
    send(text, setColour ? colour & 0xFFFFFF : -1, setBold && isBold);
  };
  methods.SetEstimatedProgressTotalMethod = [channel = instance->GetActionMessageChannel()](int steps) {
    channel->Send(TRunTotalMessage{.Steps = steps});
  };
}

}  // namespace Brantex
