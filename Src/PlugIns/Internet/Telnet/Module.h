#pragma once
#include <memory>
#include <string>

namespace Brantex {

// A connection to a Telnet server that lets the server echo and refuses all other options.
class TTelnetSession {
 public:
  virtual ~TTelnetSession() = default;
  virtual void SendLine(const std::string& line) = 0;
  virtual std::string Receive(int milliseconds) = 0;  // what comes within the time, which may be nothing to read
};

// What calls libtelnet.
struct TTelnetModule {
  static constexpr const char* kName = "Telnet";
  std::unique_ptr<TTelnetSession> (*Connect)(const std::string& host, int port, int cancelHandle);  // raises EConnectionError
};

}  // namespace Brantex
