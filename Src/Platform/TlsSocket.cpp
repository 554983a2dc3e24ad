#include "Platform/TlsSocket.h"

#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <openssl/err.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <poll.h>

#include <arpa/inet.h>

#include <chrono>
#include <cstring>

#include "Platform/Threads.h"

namespace Brantex {
namespace {

[[noreturn]] void Fail(const std::string& what, int code = errno) { throw ESocketError(what + ": " + SystemMessage(code)); }

void WaitFor(int handle, short events, const TSocket::TWaits& waits) {
  if (!WaitForSocket(handle, events, waits.StopHandle, DeadlineIn(waits.Timeout))) {
    throw ESocketError("The server doesn't answer: the time limit is over");
  }
}

socklen_t SizeOf(const sockaddr_storage& address) { return address.ss_family == AF_INET6 ? sizeof(sockaddr_in6) : sizeof(sockaddr_in); }

std::string TlsReason() {
  const unsigned long code = ERR_get_error();
  ERR_clear_error();
  if (code == 0) return "the peer closed the connection";
  const char* reason = ERR_reason_error_string(code);
  return reason ? reason : "error " + std::to_string(code);
}

}  // namespace

// ---- Addresses -------------------------------------------------------------------------------------------------------------------------

namespace SocketAddress {

int Port(const sockaddr_storage& address) {
  return ntohs(address.ss_family == AF_INET6 ? reinterpret_cast<const sockaddr_in6&>(address).sin6_port
                                             : reinterpret_cast<const sockaddr_in&>(address).sin_port);
}

void SetPort(sockaddr_storage& address, int port) {
  (address.ss_family == AF_INET6 ? reinterpret_cast<sockaddr_in6&>(address).sin6_port : reinterpret_cast<sockaddr_in&>(address).sin_port) =
      htons(uint16_t(port));
}

bool IsIPv6(const sockaddr_storage& address) {
  return address.ss_family == AF_INET6 && !IN6_IS_ADDR_V4MAPPED(&reinterpret_cast<const sockaddr_in6&>(address).sin6_addr);
}

std::string Host(const sockaddr_storage& address) {
  char text[INET6_ADDRSTRLEN] = "";
  if (address.ss_family != AF_INET6) {
    inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in&>(address).sin_addr, text, sizeof text);
  } else {
    const in6_addr& bytes = reinterpret_cast<const sockaddr_in6&>(address).sin6_addr;
    if (IsIPv6(address)) inet_ntop(AF_INET6, &bytes, text, sizeof text);
    else inet_ntop(AF_INET, bytes.s6_addr + 12, text, sizeof text);
  }
  return text;
}

}  // namespace SocketAddress

// ---- TSocket ---------------------------------------------------------------------------------------------------------------------------

struct TSocket::TTls {
  ~TTls() {
    SSL_free(Connection);
    SSL_CTX_free(Context);
  }
  SSL_CTX* Context = nullptr;
  SSL* Connection = nullptr;
  TTlsSettings Settings;
};

TSocket::TSocket() = default;
TSocket::~TSocket() = default;
TSocket::TSocket(TSocket&&) noexcept = default;
TSocket& TSocket::operator=(TSocket&&) noexcept = default;

void TSocket::Close() {
  FTls = nullptr;
  FHandle.Close();
}

void TSocket::Wait(short events) { WaitFor(FHandle.Get(), events, FWaits); }

// A peer that keeps up leaves nothing to wait for.
void TSocket::CheckStop() const {
  pollfd stop{FWaits.StopHandle, POLLIN, 0};
  if (stop.fd >= 0 && poll(&stop, 1, 0) > 0) throw EStopped();
}

void TSocket::Connect(const std::string& host, int port, TWaits waits) {
  Close();
  if (host.empty()) throw ESocketError("No host is named");
  if (port < 1 || port > 65535) throw ESocketError("There is no port " + std::to_string(port));
  FHandle = ConnectToServer(host, port, waits.StopHandle, DeadlineIn(waits.Timeout));
  FWaits = waits;
}

sockaddr_storage TSocket::LocalAddress() const {
  sockaddr_storage address{};
  socklen_t size = sizeof address;
  if (getsockname(FHandle.Get(), reinterpret_cast<sockaddr*>(&address), &size) != 0) Fail("The connection has no address");
  return address;
}

sockaddr_storage TSocket::PeerAddress() const {
  sockaddr_storage address{};
  socklen_t size = sizeof address;
  if (getpeername(FHandle.Get(), reinterpret_cast<sockaddr*>(&address), &size) != 0) Fail("The connection is closed");
  return address;
}

void TSocket::Pause(std::chrono::steady_clock::time_point until) { WaitForSocket(-1, 0, FWaits.StopHandle, until); }

bool TSocket::HasInput() {
  if (FTls && SSL_pending(FTls->Connection) > 0) return true;
  pollfd waited{FHandle.Get(), POLLIN, 0};
  return poll(&waited, 1, 0) != 0;
}

// ---- TLS -------------------------------------------------------------------------------------------------------------------------------

namespace {

int SettingsIndex() {
  static const int index = SSL_CTX_get_ex_new_index(0, nullptr, nullptr, nullptr, nullptr);
  return index;
}

int ExcuseSelfSigned(int isGood, X509_STORE_CTX* store) {
  if (isGood) return 1;
  const int verdict = X509_STORE_CTX_get_error(store);
  const bool isExcused = verdict == X509_V_ERR_DEPTH_ZERO_SELF_SIGNED_CERT || verdict == X509_V_ERR_SELF_SIGNED_CERT_IN_CHAIN ||
                         verdict == X509_V_ERR_HOSTNAME_MISMATCH || verdict == X509_V_ERR_IP_ADDRESS_MISMATCH;
  if (isExcused) X509_STORE_CTX_set_error(store, X509_V_OK);
  return isExcused;
}

int GivePassword(char* buffer, int size, int, void* settings) {
  const std::string& password = static_cast<TTlsSettings*>(settings)->CertificatePassword;
  const size_t length = std::min(password.size(), size_t(size));
  std::memcpy(buffer, password.data(), length);
  return int(length);
}

void TellStatus(const SSL* connection, int where, int) {
  auto* settings = static_cast<TTlsSettings*>(SSL_CTX_get_ex_data(SSL_get_SSL_CTX(connection), SettingsIndex()));
  if (!settings->OnStatus || !(where & (SSL_CB_LOOP | SSL_CB_HANDSHAKE_DONE))) return;
  std::string text = SSL_state_string_long(connection);
  if (where & SSL_CB_HANDSHAKE_DONE) text += std::string(": ") + SSL_get_version(connection) + ", " + SSL_get_cipher(connection);
  settings->OnStatus(text);
}

}  // namespace

template <class F>
int TSocket::RunTls(const F& call, const char* what) {
  SSL* connection = FTls->Connection;
  while (true) {
    ERR_clear_error();
    errno = 0;
    const int result = call(connection);
    if (result > 0) return result;
    const int systemCode = errno;
    switch (SSL_get_error(connection, result)) {
      case SSL_ERROR_WANT_READ: Wait(POLLIN); break;
      case SSL_ERROR_WANT_WRITE: Wait(POLLOUT); break;
      case SSL_ERROR_ZERO_RETURN: return 0;
      case SSL_ERROR_SYSCALL:
        if (systemCode != 0) Fail(what, systemCode);
        [[fallthrough]];
      default: throw ESocketError(std::string(what) + ": " + TlsReason());
    }
  }
}

void TSocket::StartTls(const std::string& host, const TTlsSettings& settings, const TSocket* resumed) {
  auto tls = std::make_unique<TTls>();
  tls->Settings = settings;
  tls->Context = SSL_CTX_new(TLS_client_method());
  SSL_CTX* context = tls->Context;
  SSL_CTX_set_ex_data(context, SettingsIndex(), &tls->Settings);
  uint64_t refused = SSL_OP_NO_SSLv3 | SSL_OP_NO_RENEGOTIATION;
  if (!settings.Allow1_0) refused |= SSL_OP_NO_TLSv1;
  if (!settings.Allow1_1) refused |= SSL_OP_NO_TLSv1_1;
  if (!settings.Allow1_2) refused |= SSL_OP_NO_TLSv1_2;
  if (!settings.Allow1_3) refused |= SSL_OP_NO_TLSv1_3;
  SSL_CTX_set_min_proto_version(context, TLS1_VERSION);  // the system's own settings may refuse what the user has ticked
  SSL_CTX_set_options(context, refused);
  // The oldest versions only work with signatures that are refused otherwise.
  const bool isOld = !settings.Allow1_2 && !settings.Allow1_3;
  const std::string ciphers = settings.CipherList.empty() && isOld ? "DEFAULT" : settings.CipherList;
  if (!ciphers.empty() && SSL_CTX_set_cipher_list(context, (ciphers + (isOld ? "@SECLEVEL=0" : "")).c_str()) != 1) {
    throw ESocketError("No cipher of the list can be used: " + settings.CipherList);
  }
  SSL_CTX_set_default_verify_paths(context);
  SSL_CTX_set_verify(context, SSL_VERIFY_PEER, settings.AllowSelfSigned ? ExcuseSelfSigned : nullptr);
  SSL_CTX_set_verify_depth(context, 2);
  if (!settings.CertificateFile.empty()) {
    SSL_CTX_set_default_passwd_cb(context, GivePassword);
    SSL_CTX_set_default_passwd_cb_userdata(context, &tls->Settings);
    if (SSL_CTX_use_certificate_chain_file(context, settings.CertificateFile.c_str()) != 1 ||
        SSL_CTX_use_PrivateKey_file(context, settings.CertificateFile.c_str(), SSL_FILETYPE_PEM) != 1) {
      throw ESocketError("The certificate " + settings.CertificateFile + " can't be used: " + TlsReason());
    }
  }
  SSL_CTX_set_info_callback(context, TellStatus);

  tls->Connection = SSL_new(context);
  SSL_set_fd(tls->Connection, FHandle.Get());
  in6_addr digits;
  const bool isAddress = inet_pton(AF_INET, host.c_str(), &digits) == 1 || inet_pton(AF_INET6, host.c_str(), &digits) == 1;
  if (!isAddress) SSL_set_tlsext_host_name(tls->Connection, host.c_str());
  SSL_set1_host(tls->Connection, host.c_str());  // takes addresses as well
  if (resumed && resumed->FTls) {
    SSL_SESSION* session = SSL_get1_session(resumed->FTls->Connection);
    SSL_set_session(tls->Connection, session);
    SSL_SESSION_free(session);
  }
  FTls = std::move(tls);
  try {
    if (RunTls([](SSL* c) { return SSL_connect(c); }, "The secure connection failed") == 0)
      throw ESocketError("The server closed the connection");
  } catch (const ESocketError& e) {
    const long verdict = SSL_get_verify_result(FTls->Connection);
    if (verdict != X509_V_OK) {
      throw ESocketError(std::string("The server's certificate is refused: ") + X509_verify_cert_error_string(verdict));
    }
    throw;
  }
}

// ---- Bytes -----------------------------------------------------------------------------------------------------------------------------

size_t TSocket::Read(char* buffer, size_t size) {
  if (!IsOpen()) throw ESocketError("The connection is closed");
  CheckStop();
  if (FTls) return size_t(RunTls([&](SSL* c) { return SSL_read(c, buffer, int(std::min(size, size_t(1) << 30))); }, "Reading failed"));
  while (true) {
    const ssize_t count = recv(FHandle.Get(), buffer, size, 0);
    if (count >= 0) return size_t(count);
    if (errno == EAGAIN) Wait(POLLIN);
    else if (errno != EINTR) Fail("Reading failed");
  }
}

void TSocket::Write(std::string_view bytes) {
  if (!IsOpen()) throw ESocketError("The connection is closed");
  CheckStop();
  while (!bytes.empty()) {
    ssize_t count;
    if (FTls) {
      count = RunTls([&](SSL* c) { return SSL_write(c, bytes.data(), int(std::min(bytes.size(), size_t(1) << 30))); }, "Writing failed");
      if (count == 0) throw ESocketError("Writing failed: the peer closed the connection");
    } else if ((count = send(FHandle.Get(), bytes.data(), bytes.size(), MSG_NOSIGNAL)) < 0) {
      if (errno == EAGAIN) Wait(POLLOUT);
      else if (errno != EINTR) Fail("Writing failed");
      continue;
    }
    bytes.remove_prefix(size_t(count));
  }
}

void TSocket::Finish() {
  if (!IsOpen()) return;
  FWaits = {-1, 2000};
  try {
    if (FTls) SSL_shutdown(FTls->Connection);
    shutdown(FHandle.Get(), SHUT_WR);
    char rest[4096];
    while (Read(rest, sizeof rest) > 0) {
    }
  } catch (const ESocketError&) {  // the peer has gone without a word
  }
  Close();
}

// ---- TSocketListener -------------------------------------------------------------------------------------------------------------------

TSocketListener::TSocketListener(const TSocket& beside) {
  sockaddr_storage address = beside.LocalAddress();
  SocketAddress::SetPort(address, 0);
  FHandle = TFileHandle(socket(address.ss_family, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
  if (bind(FHandle.Get(), reinterpret_cast<sockaddr*>(&address), SizeOf(address)) != 0 || listen(FHandle.Get(), 4) != 0) {
    Fail("Can't wait for connections");
  }
}

sockaddr_storage TSocketListener::Address() const {
  sockaddr_storage address{};
  socklen_t size = sizeof address;
  if (getsockname(FHandle.Get(), reinterpret_cast<sockaddr*>(&address), &size) != 0) Fail("Can't wait for connections");
  return address;
}

TSocket TSocketListener::Accept(const sockaddr_storage& from, TSocket::TWaits waits) {
  while (true) {
    WaitFor(FHandle.Get(), POLLIN, waits);
    sockaddr_storage peer{};
    socklen_t size = sizeof peer;
    TFileHandle handle(accept4(FHandle.Get(), reinterpret_cast<sockaddr*>(&peer), &size, SOCK_CLOEXEC | SOCK_NONBLOCK));
    if (!handle.IsOpen() || SocketAddress::Host(peer) != SocketAddress::Host(from)) continue;
    TSocket socket;
    socket.FHandle = std::move(handle);
    socket.FWaits = waits;
    return socket;
  }
}

}  // namespace Brantex
