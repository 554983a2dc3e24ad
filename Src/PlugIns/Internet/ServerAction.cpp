#include "PlugIns/Internet/ServerAction.h"

namespace Brantex {

std::string CheckedHost(const std::string& text) {
  const std::string host(Text::Trim(text));
  if (host.find_first_of("/?#@ \t\r\n") == host.npos) return host;
  throw EFailAction("This is not the name of a server: " + host);
}

int PortOf(std::string& host, int port) {
  const size_t colon = host.rfind(':');
  const bool isBehindName = colon != host.npos && colon > 0 && (host.find(':') == colon || host[colon - 1] == ']');  // else an IPv6 address
  const auto written = isBehindName ? TryStrToInt(host.substr(colon + 1)) : std::nullopt;
  if (!written || *written < 1 || *written > 65535) return port;
  host.resize(colon);
  return int(*written);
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
