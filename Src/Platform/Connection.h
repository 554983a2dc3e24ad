#pragma once
#include <string>
#include <string_view>

#include "Platform/Exception.h"
#include "Platform/FileHandle.h"

namespace Brantex {

struct EConnectionError : Exception {
  using Exception::Exception;
};

// A plain connection to a server. All waits end with an EConnectionError when the descriptor `cancelHandle` becomes readable.
class TConnection {
 public:
  TConnection(const std::string& host, int port, int connectTimeout, int cancelHandle);  // in milliseconds; 0 is without limit

  // The time is for the server to take some of it, again and again; -1 is without limit.
  void Send(std::string_view bytes, int milliseconds = -1);
  // What comes within the time; empty when nothing did. The end of the connection is an error too, once all has been read.
  std::string Receive(int milliseconds);

 private:
  bool WaitFor(short event, int milliseconds);

  TFileHandle FSocket;
  const int FCancelHandle;
};

}  // namespace Brantex
