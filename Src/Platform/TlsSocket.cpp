/*
 * Carries bytes over a TCP connection, plain or through TLS. Connect opens the handle, and
 * StartTls may then lay FTls over it, after which Read and Write go through that layer. The plain
 * path tries recv or send first and polls only when the call would block, under the stop handle
 * and time limit kept in FWaits. A listener binds beside an existing connection and hands the
 * accepted handle and its waits to a new TSocket.
 */
#include "Platform/TlsSocket.h"

#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>

#include <arpa/inet.h>

#include <chrono>
#include <cstring>

#include "Platform/Module.h"
#include "Platform/Network/Module.h"
#include "Platform/Threads.h"

namespace Brantex {
namespace {

// The default argument takes errno at the call, before building the message can change it.
[[noreturn]] void Fail(const std::string& what, int code = errno) { throw ESocketError(what + ": " + SystemMessage(code)); }

// bind gets the length of the family's own structure, not that of the larger storage.
socklen_t SizeOf(const sockaddr_storage& address) { return address.ss_family == AF_INET6 ? sizeof(sockaddr_in6) : sizeof(sockaddr_in); }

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
    // A mapped address keeps its IPv4 part in the last 4 of 16 bytes. Printing just these gives
    // the same text as a plain IPv4 address, which Accept relies on when it compares hosts.
    if (IsIPv6(address)) inet_ntop(AF_INET6, &bytes, text, sizeof text);
    else inet_ntop(AF_INET, bytes.s6_addr + 12, text, sizeof text);
  }
  return text;
}

}  // namespace SocketAddress

// ---- TSocket ---------------------------------------------------------------------------------------------------------------------------

TSocket::TSocket() = default;
// The header only declares ITls, and unique_ptr can destroy it only where the type is complete. So
// the destructor and the moves are defined here.
TSocket::~TSocket() = default;
TSocket::TSocket(TSocket&&) noexcept = default;
TSocket& TSocket::operator=(TSocket&&) noexcept = default;

void TSocket::Close() {
  // The TLS layer was made for this handle's number, so it goes before the number is given back to
  // the system.
  FTls = nullptr;
  FHandle.Close();
}

void TSocket::WaitFor(int handle, short events, const TWaits& waits) {
  // The deadline is reckoned anew for each wait: with a limit of 5000 ms, a peer that sends one
  // byte every 4 seconds never runs into it.
  if (!WaitForSocket(handle, events, waits.StopHandle, DeadlineIn(waits.Timeout))) {
    throw ESocketTimeout("The server doesn't answer: the time limit is over");
  }
}

void TSocket::Wait(short events) { WaitFor(FHandle.Get(), events, FWaits); }

// A peer that keeps up leaves nothing to wait for.
void TSocket::CheckStop() const {
  // A timeout of 0 only looks. The stop handle isn't read, so it stays readable and the next check
  // throws too.
  pollfd stop{FWaits.StopHandle, POLLIN, 0};
  if (stop.fd >= 0 && poll(&stop, 1, 0) > 0) throw EStopped();
}

void TSocket::Connect(const std::string& host, int port, TWaits waits) {
  // Closing comes first, so after any failure below the socket is closed and not still on its
  // former connection.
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

bool TSocket::HasInput() {
  // Poll sees only the socket, so the TLS layer is asked first for input of its own.
  if (FTls && FTls->HasInput()) return true;
  pollfd waited{FHandle.Get(), POLLIN, 0};
  // An error of poll, -1, counts as input too: the next read will report it.
  return poll(&waited, 1, 0) != 0;
}

// ---- TLS -------------------------------------------------------------------------------------------------------------------------------

void TSocket::StartTls(const std::string& host, const TTlsSettings& settings, const TSocket* resumed) {
  // The layer is in place before its handshake. If that fails, Read and Write still go to it and
  // don't fall back to plain text.
  FTls = Module<TNetworkModule>().NewTls(FHandle.Get(), host, settings, resumed ? resumed->FTls.get() : nullptr);
  FTls->Connect(FWaits);
}

// ---- Bytes -----------------------------------------------------------------------------------------------------------------------------

size_t TSocket::Read(char* buffer, size_t size) {
  if (!IsOpen()) throw ESocketError("The connection is closed");
  CheckStop();
  if (FTls) return FTls->Read(buffer, size, FWaits);
  while (true) {
    const ssize_t count = recv(FHandle.Get(), buffer, size, 0);
    // With a size of 0 recv returns 0 as well, which callers would take for the end.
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
      count = ssize_t(FTls->Write(bytes, FWaits));
    } else if ((count = send(FHandle.Get(), bytes.data(), bytes.size(), MSG_NOSIGNAL)) < 0) {
      if (errno == EAGAIN) Wait(POLLOUT);
      else if (errno != EINTR) Fail("Writing failed");
      continue;
    }
    // One call may take only a part: when 4 of 10 bytes went out, the loop goes on with the other
    // 6. An exception can therefore leave a part sent.
    bytes.remove_prefix(size_t(count));
  }
}

void TSocket::Finish() {
  if (!IsOpen()) return;
  // From here on no stop handle cuts the farewell short, and each single wait is limited to 2
  // seconds.
  FWaits = {-1, 2000};
  try {
    if (FTls) FTls->Finish();
    // TLS says its goodbye first, since nothing can be sent after this.
    shutdown(FHandle.Get(), SHUT_WR);
    char rest[4096];
    // Closing with unread bytes can make TCP reset the connection, and the peer may then lose data
    // still on its way. So the rest is read and dropped.
    while (Read(rest, sizeof rest) > 0) {
    }
  } catch (const ESocketError&) {  // the peer has gone without a word
  }
  Close();
}

// ---- TSocketListener -------------------------------------------------------------------------------------------------------------------

TSocketListener::TSocketListener(const TSocket& beside) {
  sockaddr_storage address = beside.LocalAddress();
  // Port 0 lets the system choose a free one, which Address then tells.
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
    // Each round has the full time limit again, so a stranger who connects prolongs the wait.
    TSocket::WaitFor(FHandle.Get(), POLLIN, waits);
    sockaddr_storage peer{};
    socklen_t size = sizeof peer;
    TFileHandle handle(accept4(FHandle.Get(), reinterpret_cast<sockaddr*>(&peer), &size, SOCK_CLOEXEC | SOCK_NONBLOCK));
    // The connection may be gone between poll and accept, which leaves no open handle. Only hosts
    // are compared, as the peer may connect from another port.
    if (!handle.IsOpen() || SocketAddress::Host(peer) != SocketAddress::Host(from)) continue;
    TSocket socket;
    socket.FHandle = std::move(handle);
    socket.FWaits = waits;
    return socket;
  }
}

}  // namespace Brantex
