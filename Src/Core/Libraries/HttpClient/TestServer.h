#pragma once
#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include <vector>

#include "Platform/Environment.h"
#include "Platform/Process.h"
#include "Platform/Text.h"

namespace Brantex::Test {

// A server of the tests' own, written in Python, that lives as long as the object. The script writes its port as its first line.
class TTestServer {
 public:
  explicit TTestServer(const std::string& script, std::vector<std::string> arguments = {}) {
    for (std::string name : {"http_proxy", "https_proxy", "all_proxy", "no_proxy"}) {
      Environment::Remove(name);
      Environment::Remove(Text::Upper(name));
    }
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) throw EOSError(errno);
    TFileHandle output(ends[0]), input(ends[1]);
    arguments.insert(arguments.begin(), {"/usr/bin/python3", script});
    FChild.emplace(TStartInfo{.Arguments = arguments, .Environment = Environment::All(), .Output = input.Get()});
    input.Close();
    for (char c; read(output.Get(), &c, 1) == 1 && c != '\n';) FPort += c;
    if (FPort.empty()) throw Exception("The server did not start: " + script);
  }
  ~TTestServer() {
    FChild->Kill();
    pollfd ended{FChild->Handle(), POLLIN, 0};
    poll(&ended, 1, 10000);
  }

  const std::string& Port() const { return FPort; }
  std::string Address(const std::string& scheme = "http") const { return scheme + "://127.0.0.1:" + FPort; }

 private:
  std::optional<TChild> FChild;
  std::string FPort;
};

}  // namespace Brantex::Test
