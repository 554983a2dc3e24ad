#include "PlugIns/Internet/ServerAction.h"

namespace Brantex {

std::string CheckedHost(const std::string& text) {
  const std::string host(Text::Trim(text));
  if (host.find_first_of("/?#@ \t\r\n") == host.npos) return host;
  throw EFailAction("This is not the name of a server: " + host);
}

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
