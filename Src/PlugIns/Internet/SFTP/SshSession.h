#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/Sockets.h"

struct ssh_session_struct;
struct ssh_channel_struct;
struct ssh_key_struct;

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
  // In any form that OpenSSH, OpenSSL or PuTTY write. Raises ESshError.
  TSshKey(const std::string& fileName, const std::string& passPhrase);
  TSshKey(const TSshKey&) = delete;
  TSshKey& operator=(const TSshKey&) = delete;
  ~TSshKey();
  const std::string& Comment() const { return FComment; }
  ssh_key_struct* Get() const { return FKey; }

 private:
  ssh_key_struct* FKey = nullptr;
  std::string FComment;
};

// One connection to an SSH server, used by one thread: Connect, check the server's key, LogIn, StartSubsystem, then bytes in both
// directions. Every wait ends when the descriptor becomes readable that it was made with, by EStopped; other failures are
// ESshError or EConnectionFailed.
class TSshSession {
 public:
  explicit TSshSession(int stopHandle) : FStopHandle(stopHandle) {}
  ~TSshSession() { Disconnect(); }
  TSshSession(const TSshSession&) = delete;
  TSshSession& operator=(const TSshSession&) = delete;

  // Ends where the keys are exchanged; nothing about the user has been sent by then. A server has several keys, and shows one that is
  // accepted when it has it: `accepts` may be asked more than once.
  void Connect(const TSshSettings& settings, const std::function<bool(const TSshFingerprint& key)>& accepts);
  void LogIn(const std::string& userName, const std::string& password, const TSshKey* key);
  void StartSubsystem(const std::string& name);
  void Disconnect();
  bool IsConnected();  // false also when the server has closed the connection meanwhile
  // For a thread that has the session while nobody else does: answers the server, and asks it in turn whether it is there, until the
  // descriptor becomes readable or the connection is lost. A server may close a connection on which nobody answers.
  void Idle(int endHandle, int keepAlivePeriod);

  void Write(std::string_view bytes);
  void Receive(std::string& to);  // waits until something has come and appends it

  std::string Banner() const { return FBanner; }  // what the server says to who logs in
  std::string ServerVersion() const;
  struct TAlgorithms {
    std::string KeyExchange, CipherOut, CipherIn, HmacOut, HmacIn;
  };
  TAlgorithms Algorithms() const;

 private:
  void Open(const TSshSettings& settings, const std::string& hostKeyTypes);
  void SetOptions(const TSshSettings& settings, const std::string& hostKeyTypes);
  int LogInByPassword(const std::string& userName, const std::string& password);
  int Take(std::string& to);
  void Wait();
  void CheckStop() const;
  template <class F>
  int Complete(F step);  // repeats what would block
  [[noreturn]] void Fail(const std::string& what) const;

  int FStopHandle;
  TDeadline FDeadline;
  int FConnectTimeout = 0;
  ssh_session_struct* FSession = nullptr;
  ssh_channel_struct* FChannel = nullptr;
  std::string FBanner;
  std::string FEarly;  // what came while nobody received
};

}  // namespace Brantex
