#include "Platform/Network/Module.h"

namespace Brantex {

std::unique_ptr<IHttpSession> NewHttpSession();
std::unique_ptr<IMailWire> NewMailWire(const TMailServer& server, const char* protocol);
std::unique_ptr<ITls> NewTls(int socket, const std::string& host, const TTlsSettings& settings, const ITls* resumed);

extern "C" const TNetworkModule CorvaneModule;
const TNetworkModule CorvaneModule{NewHttpSession, NewMailWire, NewTls};

}  // namespace Brantex
