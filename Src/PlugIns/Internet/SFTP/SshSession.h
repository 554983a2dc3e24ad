#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/Sockets.h"

namespace Brantex {

struct ESshError : Exception {
  using Exception::Exception;
};

enum class TSshCompression { None, Allowed, Required };

struct TSshSettings {
  std::string HostName;
  int Port = 22;
  int ConnectTimeout = 0;   // in milliseconds, for finding and greeting the server and again for the login; 0 is without limit
  int KeepAlivePeriod = 0;  // in milliseconds; 0 asks nothing
  TSshCompression Compression = TSshCompression::Allowed;
  std::vector<std::string> KeyExchanges = DefaultKeyExchanges();

  static const std::vector<std::string>& DefaultKeyExchanges();
  static const std::vector<std::string>& Ciphers();
  static const std::vector<std::string>& Hmacs();
};

// A key that a server has shown.
struct TSshFingerprint {
  std::string Md5;     // 32 hexadecimal digits
  std::string Sha256;  // "SHA256:..." as other programs write it
};

// The user's own key.
class TSshKey {
 public:
  virtual ~TSshKey() = default;
  virtual const std::string& Comment() const = 0;
};

// One connection to an SSH server, used by one thread: Connect, check the server's key, LogIn, StartSubsystem, then bytes in both
// directions. Every wait ends when the descriptor becomes readable that it was made with, by EStopped; other failures are
// ESshError or EConnectionFailed.
class TSshSession {
 public:
  static std::unique_ptr<TSshSession> Create(int stopHandle);
  // In any form that OpenSSH, OpenSSL or PuTTY write. Raises ESshError.
  static std::unique_ptr<TSshKey> ReadKey(const std::string& fileName, const std::string& passPhrase);
  virtual ~TSshSession() = default;

  // Ends where the keys are exchanged; nothing about the user has been sent by then. A server has several keys, and shows one that is
  // accepted when it has it: `accepts` may be asked more than once.
  virtual void Connect(const TSshSettings& settings, const std::function<bool(const TSshFingerprint& key)>& accepts) = 0;
  virtual void LogIn(const std::string& userName, const std::string& password, const TSshKey* key) = 0;
  virtual void StartSubsystem(const std::string& name) = 0;
  virtual void Disconnect() = 0;
  virtual bool IsConnected() = 0;  // false also when the server has closed the connection meanwhile
  // For a thread that has the session while nobody else does: answers the server, and asks it in turn whether it is there, until the
  // descriptor becomes readable or the connection is lost. A server may close a connection on which nobody answers.
  virtual void Idle(int endHandle, int keepAlivePeriod) = 0;

  virtual void Conclude(const std::function<void()>& work) = 0;  // after a stop too, if the server answers within two seconds

  virtual void Write(std::string_view bytes) = 0;
  virtual void Receive(std::string& to) = 0;  // waits until something has come and appends it

  virtual std::string Banner() const = 0;  // what the server says to who logs in
  virtual std::string ServerVersion() const = 0;
  struct TAlgorithms {
    std::string KeyExchange, CipherOut, CipherIn, HmacOut, HmacIn;
  };
  virtual TAlgorithms Algorithms() const = 0;
};

}  // namespace Brantex
