#include "PlugIns/Internet/ServerAction.h"

namespace Brantex {

void TServerAction::StartAction(const std::shared_ptr<IMwActionContext>& context) {
  FEnding.Reset();
  FTimedOut = false;
  TMwAction::StartAction(context);
}

void TServerAction::SignalStop() {
  TMwAction::SignalStop();
  FEnding.Cancel();
}

void TServerAction::Terminate() {
  TMwAction::Terminate();
  FEnding.Cancel();
}

const TClass& TServerAction::Class() {
  static const TClass& info = Describe<TServerAction, TMwAction>("TServerAction").Abstract();
  return info;
}

}  // namespace Brantex
