#pragma once
#include "Platform/Http.h"
#include "Platform/MailSession.h"
#include "Platform/TlsSocket.h"

// What stands behind THttpSession, TMailSession and the secure side of TSocket: a module that calls libcurl and OpenSSL.
namespace Brantex {

class IHttpSession {
 public:
  virtual ~IHttpSession() = default;
  virtual THttpAnswer Send(const THttpCall& call, const THttpSession::TReceiver& receive) = 0;
};

// A connection to a mail server.
class IMailWire {
 public:
  virtual ~IMailWire() = default;
  virtual void LogIn(const char* command) = 0;
  virtual std::vector<TRefusedRecipient> Send(const std::string& sender, const std::vector<std::string>& recipients,
                                              const std::vector<std::string_view>& message, bool isForFirst) = 0;
  virtual bool IsSecure() const = 0;
};

// TLS over an open socket.
class ITls {
 public:
  using TWaits = TSocket::TWaits;
  virtual ~ITls() = default;
  virtual void Connect(const TWaits& waits) = 0;
  virtual size_t Read(char* buffer, size_t size, const TWaits& waits) = 0;
  virtual size_t Write(std::string_view bytes, const TWaits& waits) = 0;  // a part of them
  virtual bool HasInput() const = 0;
  virtual void Finish() = 0;
};

struct TNetworkModule {
  static constexpr const char* kName = "Network";
  std::unique_ptr<IHttpSession> (*NewHttpSession)();
  std::unique_ptr<IMailWire> (*NewMailWire)(const TMailServer& server, const char* protocol);
  std::unique_ptr<ITls> (*NewTls)(int socket, const std::string& host, const TTlsSettings& settings, const ITls* resumed);
};

}  // namespace Brantex
