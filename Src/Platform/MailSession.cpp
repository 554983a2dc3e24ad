#include "Platform/MailSession.h"

#include "Platform/Module.h"
#include "Platform/Network/Module.h"

namespace Brantex {

TMailSession::TMailSession(const TMailServer& server) : FWire(Module<TNetworkModule>().NewMailWire(server, "smtp")) {}
TMailSession::~TMailSession() = default;
void TMailSession::Connect() { FWire->LogIn("NOOP"); }
bool TMailSession::IsSecure() const { return FWire->IsSecure(); }

std::vector<TRefusedRecipient> TMailSession::Send(const std::string& sender, const std::vector<std::string>& recipients,
                                                  const std::vector<std::string_view>& message, bool isForFirst) {
  return FWire->Send(sender, recipients, message, isForFirst);
}

void TMailSession::LogInToPop3(const TMailServer& server) { Module<TNetworkModule>().NewMailWire(server, "pop3")->LogIn("NOOP"); }

}  // namespace Brantex
