#include "Platform/Sockets.h"

#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>

#include <climits>
#include <vector>

#include "Platform/Threads.h"

namespace Brantex {
namespace {

constexpr int kNoTimeout = -1;

int Remaining(TDeadline deadline) {
  if (!deadline) return kNoTimeout;
  auto left = std::chrono::ceil<std::chrono::milliseconds>(*deadline - std::chrono::steady_clock::now()).count();
  return int(std::clamp<int64_t>(left, 0, INT_MAX));
}

// A name that is being resolved. The system can't be told to give up, so a thread of its own waits for the answer, whoever still wants it.
struct TLookup {
  ~TLookup() {
    if (Addresses) freeaddrinfo(Addresses);
  }
  TEvent Done{TEvent::ManualReset};
  std::atomic<int> Error = 0;  // is written last
  addrinfo* Addresses = nullptr;
};

std::shared_ptr<TLookup> Resolve(const std::string& name, int port, int stopHandle, TDeadline deadline) {
  const bool isBracketed = name.starts_with('[') && name.ends_with(']');  // as an IPv6 address stands in a URL
  const std::string host = isBracketed ? name.substr(1, name.size() - 2) : name;
  auto lookup = std::make_shared<TLookup>();
  addrinfo digits{};
  digits.ai_socktype = SOCK_STREAM;
  digits.ai_flags = AI_NUMERICHOST;
  if (getaddrinfo(host.c_str(), std::to_string(port).c_str(), &digits, &lookup->Addresses) == 0) return lookup;  // nobody needs to be asked
  std::thread([lookup, host, port] {
    const TServerNames names;
    addrinfo wanted{};
    wanted.ai_socktype = SOCK_STREAM;
    wanted.ai_flags = AI_IDN;
    lookup->Error = getaddrinfo(host.c_str(), std::to_string(port).c_str(), &wanted, &lookup->Addresses);
    lookup->Done.Set();
  }).detach();
  if (!WaitForSocket(lookup->Done.Handle(), POLLIN, stopHandle, deadline))
    throw EConnectionFailed("Timed out looking for the server " + host);
  if (lookup->Error != 0) throw EConnectionFailed("The server " + host + " was not found: " + gai_strerror(lookup->Error));
  return lookup;
}

// The reason why there is no connection, or 0.
int ErrorOf(int socket) {
  int error = 0;
  socklen_t size = sizeof error;
  getsockopt(socket, SOL_SOCKET, SO_ERROR, &error, &size);
  return error;
}

void SetOption(int socket, int level, int option, int value) { setsockopt(socket, level, option, &value, sizeof value); }

}  // namespace

static locale_t Utf8Locale() {
  static const locale_t locale = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  return locale;  // null, which changes nothing, where there is none
}
TServerNames::TServerNames() : FBefore(uselocale(Utf8Locale())) {}

TDeadline DeadlineIn(int milliseconds) {
  if (milliseconds <= 0) return {};
  return std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
}

bool WaitForSocket(int handle, short events, int stopHandle, TDeadline deadline) {
  for (;;) {
    pollfd polled[2] = {{handle, events, 0}, {stopHandle, POLLIN, 0}};
    const int ready = poll(polled, 2, Remaining(deadline));
    if (polled[1].revents) throw EStopped();
    if (ready > 0) return true;
    if (ready == 0) return false;
    if (errno != EINTR) throw EOSError(errno);
  }
}

TFileHandle ConnectToFirst(const addrinfo* addresses, int stopHandle, TDeadline deadline) {
  constexpr int kHeadStart = 300;  // milliseconds
  std::vector<TFileHandle> sockets;
  int error = 0;
  for (const addrinfo* next = addresses; next || !sockets.empty();) {
    if (next) {
      TFileHandle socket(::socket(next->ai_family, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
      if (socket.IsOpen() && connect(socket.Get(), next->ai_addr, next->ai_addrlen) == 0) return socket;
      if (socket.IsOpen() && errno == EINPROGRESS) sockets.push_back(std::move(socket));
      else error = errno;
      next = next->ai_next;
      if (sockets.empty()) continue;
    }
    std::vector<pollfd> polled{{stopHandle, POLLIN, 0}};
    for (const TFileHandle& socket : sockets) polled.push_back({socket.Get(), POLLOUT, 0});
    const int left = Remaining(deadline);
    const int ready = poll(polled.data(), polled.size(), next && (left < 0 || left > kHeadStart) ? kHeadStart : left);
    if (polled[0].revents) throw EStopped();
    if (ready < 0 && errno != EINTR) throw EOSError(errno);
    if (Remaining(deadline) == 0 && ready == 0) throw EConnectionFailed(SystemMessage(ETIMEDOUT));
    for (size_t i = sockets.size(); i-- > 0;) {
      if (!polled[i + 1].revents) continue;
      error = ErrorOf(sockets[i].Get());
      if (error == 0) return std::move(sockets[i]);
      sockets.erase(sockets.begin() + ptrdiff_t(i));
    }
  }
  throw EConnectionFailed(SystemMessage(error));
}

TFileHandle ConnectToServer(const std::string& host, int port, int stopHandle, TDeadline deadline) {
  const auto lookup = Resolve(host, port, stopHandle, deadline);
  try {
    TFileHandle socket = ConnectToFirst(lookup->Addresses, stopHandle, deadline);
    SetOption(socket.Get(), IPPROTO_TCP, TCP_NODELAY, 1);
    return socket;
  } catch (const EConnectionFailed& e) {
    throw EConnectionFailed("Could not connect to " + host + " on port " + std::to_string(port) + ": " + e.Message());
  }
}

void KeepSocketAlive(int socket, int milliseconds) {
  constexpr int kQuestions = 6;
  const int seconds = std::max(1, milliseconds / 1000);
  SetOption(socket, SOL_SOCKET, SO_KEEPALIVE, 1);
  SetOption(socket, IPPROTO_TCP, TCP_KEEPIDLE, seconds);
  SetOption(socket, IPPROTO_TCP, TCP_KEEPINTVL, seconds);
  SetOption(socket, IPPROTO_TCP, TCP_KEEPCNT, kQuestions);
}

}  // namespace Brantex
