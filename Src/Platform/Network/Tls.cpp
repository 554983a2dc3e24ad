#include <openssl/err.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <poll.h>

#include <arpa/inet.h>

#include "Platform/Network/Module.h"

namespace Brantex {
namespace {

std::string LastReason() {
  const unsigned long code = ERR_get_error();
  ERR_clear_error();
  if (code == 0) return "the peer closed the connection";
  if (ERR_SYSTEM_ERROR(code)) return std::system_category().message(ERR_GET_REASON(code));
  const char* reason = ERR_reason_error_string(code);
  return reason ? reason : "error " + std::to_string(code);
}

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

// What the connections to one server share: to read all authorities takes longer than to send a small file.
class TContext {
 public:
  explicit TContext(const TTlsSettings& settings) : FSettings(settings), FHandle(SSL_CTX_new(TLS_client_method()), SSL_CTX_free) {
    SSL_CTX* context = FHandle.get();
    SSL_CTX_set_ex_data(context, SettingsIndex(), &FSettings);
    uint64_t refused = SSL_OP_NO_SSLv3 | SSL_OP_NO_RENEGOTIATION;
    if (!FSettings.Allow1_0) refused |= SSL_OP_NO_TLSv1;
    if (!FSettings.Allow1_1) refused |= SSL_OP_NO_TLSv1_1;
    if (!FSettings.Allow1_2) refused |= SSL_OP_NO_TLSv1_2;
    if (!FSettings.Allow1_3) refused |= SSL_OP_NO_TLSv1_3;
    SSL_CTX_set_min_proto_version(context, TLS1_VERSION);  // the system's own settings may refuse what the user has ticked
    SSL_CTX_set_options(context, refused);
    // The oldest versions only work with signatures that are refused otherwise.
    const bool isOld = !FSettings.Allow1_2 && !FSettings.Allow1_3;
    const std::string ciphers = FSettings.CipherList.empty() && isOld ? "DEFAULT" : FSettings.CipherList;
    if (!ciphers.empty() && SSL_CTX_set_cipher_list(context, (ciphers + (isOld ? "@SECLEVEL=0" : "")).c_str()) != 1) {
      throw ESocketError("No cipher of the list can be used: " + FSettings.CipherList);
    }
    SSL_CTX_set_default_verify_paths(context);
    SSL_CTX_set_verify(context, SSL_VERIFY_PEER, FSettings.AllowSelfSigned ? ExcuseSelfSigned : nullptr);
    SSL_CTX_set_verify_depth(context, 2);
    SSL_CTX_set_info_callback(context, TellStatus);
    const std::string& certificate = FSettings.CertificateFile;
    if (certificate.empty()) return;
    SSL_CTX_set_default_passwd_cb(context, GivePassword);
    SSL_CTX_set_default_passwd_cb_userdata(context, &FSettings);
    if (SSL_CTX_use_certificate_chain_file(context, certificate.c_str()) != 1 ||
        SSL_CTX_use_PrivateKey_file(context, certificate.c_str(), SSL_FILETYPE_PEM) != 1) {
      throw ESocketError("The certificate " + certificate + " can't be used: " + LastReason());
    }
  }
  SSL_CTX* Handle() const { return FHandle.get(); }

 private:
  TTlsSettings FSettings;
  std::unique_ptr<SSL_CTX, decltype(&SSL_CTX_free)> FHandle;
};

class TTls : public ITls {
 public:
  TTls(int socket, const std::string& host, const TTlsSettings& settings, const ITls* resumed)
      : FSocket(socket),
        FContext(resumed ? static_cast<const TTls*>(resumed)->FContext : std::make_shared<TContext>(settings)),
        FConnection(SSL_new(FContext->Handle()), SSL_free) {
    SSL* connection = FConnection.get();
    SSL_set_fd(connection, socket);
    in6_addr digits;
    const bool isAddress = inet_pton(AF_INET, host.c_str(), &digits) == 1 || inet_pton(AF_INET6, host.c_str(), &digits) == 1;
    if (!isAddress) SSL_set_tlsext_host_name(connection, host.c_str());
    SSL_set1_host(connection, host.c_str());  // takes addresses as well
    if (!resumed) return;
    SSL_SESSION* session = SSL_get1_session(static_cast<const TTls*>(resumed)->FConnection.get());
    SSL_set_session(connection, session);
    SSL_SESSION_free(session);
  }

  void Connect(const TWaits& waits) override {
    try {
      if (Run(waits, "The secure connection failed", SSL_connect) == 0) throw ESocketError("The server closed the connection");
    } catch (const ESocketError&) {
      const long verdict = SSL_get_verify_result(FConnection.get());
      if (verdict == X509_V_OK) throw;
      throw ESocketError(std::string("The server's certificate is refused: ") + X509_verify_cert_error_string(verdict));
    }
  }

  size_t Read(char* buffer, size_t size, const TWaits& waits) override {
    return size_t(Run(waits, "Reading failed", [&](SSL* c) { return SSL_read(c, buffer, int(std::min(size, kMost))); }));
  }

  size_t Write(std::string_view bytes, const TWaits& waits) override {
    const int count = Run(waits, "Writing failed", [&](SSL* c) { return SSL_write(c, bytes.data(), int(std::min(bytes.size(), kMost))); });
    if (count == 0) throw ESocketError("Writing failed: the peer closed the connection");
    return size_t(count);
  }

  bool HasInput() const override { return SSL_pending(FConnection.get()) > 0; }
  void Finish() override { SSL_shutdown(FConnection.get()); }

 private:
  static constexpr size_t kMost = 1 << 30;

  // Repeats a call until it is through. 0 when the peer closed the connection.
  template <class F>
  int Run(const TWaits& waits, const char* what, const F& call) {
    while (true) {
      ERR_clear_error();
      errno = 0;
      const int result = call(FConnection.get());
      if (result > 0) return result;
      const int systemCode = errno;
      switch (SSL_get_error(FConnection.get(), result)) {
        case SSL_ERROR_WANT_READ: TSocket::WaitFor(FSocket, POLLIN, waits); break;
        case SSL_ERROR_WANT_WRITE: TSocket::WaitFor(FSocket, POLLOUT, waits); break;
        case SSL_ERROR_ZERO_RETURN: return 0;
        case SSL_ERROR_SYSCALL:
          if (systemCode != 0) throw ESocketError(std::string(what) + ": " + SystemMessage(systemCode));
          [[fallthrough]];
        default:
          if (ERR_GET_REASON(ERR_peek_error()) == SSL_R_UNEXPECTED_EOF_WHILE_READING)
            throw ESocketCut(std::string(what) + ": " + LastReason());
          throw ESocketError(std::string(what) + ": " + LastReason());
      }
    }
  }

  const int FSocket;
  const std::shared_ptr<TContext> FContext;
  std::unique_ptr<SSL, decltype(&SSL_free)> FConnection;
};

}  // namespace

std::unique_ptr<ITls> NewTls(int socket, const std::string& host, const TTlsSettings& settings, const ITls* resumed) {
  return std::make_unique<TTls>(socket, host, settings, resumed);
}

}  // namespace Brantex
