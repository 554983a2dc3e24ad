#pragma once
#include <locale.h>

#include <chrono>
#include <optional>
#include <string>

#include "Platform/Exception.h"
#include "Platform/FileHandle.h"
#include "Platform/StopScope.h"

// Connections to servers whose every wait ends on a time limit and when a descriptor becomes readable: that of the event that stops the
// caller.
struct addrinfo;

namespace Brantex {

struct EConnectionFailed : Exception {
  using Exception::Exception;
};

// The system's libraries take the names of servers in the encoding of the thread's locale. Ours are UTF-8, so that "müller.de" is found.
class TServerNames {
 public:
  TServerNames();
  ~TServerNames() { uselocale(FBefore); }
  TServerNames(const TServerNames&) = delete;
  TServerNames& operator=(const TServerNames&) = delete;

 private:
  const locale_t FBefore;
};

using TDeadline = std::optional<std::chrono::steady_clock::time_point>;  // none: without limit
TDeadline DeadlineIn(int milliseconds);                                  // 0 and less: without limit

// Waits for any of the poll events of a descriptor. False when the time is over; raises EStopped.
bool WaitForSocket(int handle, short events, int stopHandle, TDeadline deadline = {});

// The socket doesn't block and sends small packets at once. Raises EConnectionFailed and EStopped.
TFileHandle ConnectToServer(const std::string& host, int port, int stopHandle, TDeadline deadline = {});

// To the address of the list that answers first. Each has a short head start before the next one: those that never answer, as IPv6 often does
// where it is set up badly, must not use up the time of the others.
TFileHandle ConnectToFirst(const addrinfo* addresses, int stopHandle, TDeadline deadline = {});

// Finds out about a server that has gone while nothing is sent; `milliseconds` pass between two questions.
void KeepSocketAlive(int socket, int milliseconds);

}  // namespace Brantex
