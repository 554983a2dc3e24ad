#include "Platform/Sockets.h"

#include <gtest/gtest.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>

namespace Brantex {
namespace {

// A port of this machine. With a backlog of 0 and a connection in it, it answers nobody else.
struct TPort {
  explicit TPort(int backlog) : Socket(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
    Address.sin_family = AF_INET;
    Address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof Address;
    bind(Socket.Get(), reinterpret_cast<sockaddr*>(&Address), size);
    getsockname(Socket.Get(), reinterpret_cast<sockaddr*>(&Address), &size);
    listen(Socket.Get(), backlog);
    Info.ai_family = AF_INET;
    Info.ai_addr = reinterpret_cast<sockaddr*>(&Address);
    Info.ai_addrlen = size;
  }
  TFileHandle Socket;
  sockaddr_in Address{};
  addrinfo Info{};
};

TEST(Sockets, AnAddressThatNeverAnswersDoesNotHinderTheNext) {
  TPort silent(0), ready(5);
  std::vector<TFileHandle> waiting;
  for (int i = 0; i < 3; ++i) {
    waiting.emplace_back(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
    static_cast<void>(connect(waiting.back().Get(), silent.Info.ai_addr, silent.Info.ai_addrlen));
  }
  EXPECT_THROW(ConnectToFirst(&silent.Info, -1, DeadlineIn(50)), EConnectionFailed);
  silent.Info.ai_next = &ready.Info;
  const TFileHandle socket = ConnectToFirst(&silent.Info, -1, DeadlineIn(10'000));
  sockaddr_in peer{};
  socklen_t size = sizeof peer;
  getpeername(socket.Get(), reinterpret_cast<sockaddr*>(&peer), &size);
  EXPECT_EQ(peer.sin_port, ready.Address.sin_port);
}

TEST(Sockets, TheLastFailureIsTold) {
  TPort closed(1);
  const int port = ntohs(closed.Address.sin_port);
  closed.Socket = TFileHandle();
  try {
    ConnectToServer("[127.0.0.1]", port, -1);
    ADD_FAILURE();
  } catch (const EConnectionFailed& e) {
    EXPECT_EQ(e.Message(), "Could not connect to [127.0.0.1] on port " + std::to_string(port) + ": Connection refused");
  }
}

}  // namespace
}  // namespace Brantex
