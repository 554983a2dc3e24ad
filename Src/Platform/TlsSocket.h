#pragma once
#include <sys/socket.h>

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "Platform/Sockets.h"

namespace Brantex {

// A connection that fails, with a text for people.
struct ESocketError : Exception {
  using Exception::Exception;
};
struct ESocketTimeout : ESocketError {
  using ESocketError::ESocketError;
};
// A secure connection that ended without the word that says so: what was to come may be missing.
struct ESocketCut : ESocketError {
  using ESocketError::ESocketError;
};

// How a TLS client proves itself and whom it trusts. The system's authorities are trusted, or those that SSL_CERT_FILE names.
struct TTlsSettings {
  bool Allow1_0 = false, Allow1_1 = false, Allow1_2 = true, Allow1_3 = false;
  std::string CipherList;                                 // OpenSSL's own when empty
  std::string CertificateFile, CertificatePassword;       // PEM, with its key
  bool AllowSelfSigned = false;                           // excuses its unknown signer and the host's name, nothing else
  std::function<void(const std::string& text)> OnStatus;  // told of each step of a handshake
};

class ITls;

// One connection, perhaps a secure one, used by one thread. Reading, writing and every wait end when the stop handle becomes readable, with
// EStopped, and each wait after the time limit, with an ESocketError.
class TSocket {
 public:
  struct TWaits {
    int StopHandle = -1;
    int Timeout = -1;  // in milliseconds, for each single wait; -1: no limit
  };
  static void WaitFor(int handle, short events, const TWaits& waits);  // the events are those of poll

  TSocket();
  ~TSocket();
  TSocket(TSocket&&) noexcept;
  TSocket& operator=(TSocket&&) noexcept;

  void Connect(const std::string& host, int port, TWaits waits);
  void Close();  // at once
  bool IsOpen() const { return FHandle.IsOpen(); }
  int Handle() const { return FHandle.Get(); }
  void SetWaits(TWaits waits) { FWaits = waits; }
  sockaddr_storage LocalAddress() const;
  sockaddr_storage PeerAddress() const;

  // The name is checked against the server's certificate. With `resumed` the session of another connection is taken up, which servers ask
  // for, and its settings.
  void StartTls(const std::string& host, const TTlsSettings& settings, const TSocket* resumed = nullptr);

  size_t Read(char* buffer, size_t size);  // what is there, at least one byte; 0 at the end
  void Write(std::string_view bytes);      // all of them
  void Finish();                           // says that no more is written, and waits a moment for the peer to close too
  bool HasInput();                         // or an end, or an error: a read would not wait

 private:
  friend class TSocketListener;
  void Wait(short events);
  void CheckStop() const;

  TFileHandle FHandle;
  TWaits FWaits;
  std::unique_ptr<ITls> FTls;
};

// Waits for one connection on the address that another connection has here.
class TSocketListener {
 public:
  explicit TSocketListener(const TSocket& beside);
  sockaddr_storage Address() const;
  TSocket Accept(const sockaddr_storage& from, TSocket::TWaits waits);  // others are sent away

 private:
  TFileHandle FHandle;
};

namespace SocketAddress {
int Port(const sockaddr_storage& address);
void SetPort(sockaddr_storage& address, int port);
std::string Host(const sockaddr_storage& address);  // in digits; an IPv4 address within IPv6 as the former
bool IsIPv6(const sockaddr_storage& address);       // false for one that only wraps an IPv4 address
}  // namespace SocketAddress

}  // namespace Brantex
