#include "Platform/Connection.h"

#include <poll.h>
#include <sys/socket.h>

#include "Platform/Sockets.h"

namespace Brantex {

static TFileHandle Connected(const std::string& host, int port, int timeout, int cancelHandle) {
  try {
    return ConnectToServer(host, port, cancelHandle, DeadlineIn(timeout));
  } catch (const EStopped&) {
    throw EConnectionError("Connecting was stopped");
  } catch (const EConnectionFailed& e) {
    throw EConnectionError(e.Message());
  }
}

TConnection::TConnection(const std::string& host, int port, int connectTimeout, int cancelHandle)
    : FSocket(Connected(host, port, connectTimeout, cancelHandle)), FCancelHandle(cancelHandle) {}

bool TConnection::WaitFor(short event, int milliseconds) {
  pollfd watched[] = {{FSocket.Get(), event, 0}, {FCancelHandle, POLLIN, 0}};
  poll(watched, 2, milliseconds);
  if (watched[1].revents) throw EConnectionError("The connection was stopped");
  return watched[0].revents != 0;
}

void TConnection::Send(std::string_view bytes, int milliseconds) {
  while (!bytes.empty()) {
    if (!WaitFor(POLLOUT, milliseconds)) throw EConnectionError("The server does not answer");
    const ssize_t sent = send(FSocket.Get(), bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (sent > 0) bytes.remove_prefix(size_t(sent));
    else if (errno != EAGAIN && errno != EINTR) throw EConnectionError(SystemMessage(errno));
  }
}

std::string TConnection::Receive(int milliseconds) {
  if (!WaitFor(POLLIN, milliseconds)) return {};
  char block[16384];
  const ssize_t size = recv(FSocket.Get(), block, sizeof block, 0);
  if (size == 0) throw EConnectionError("The server closed the connection");
  if (size > 0) return std::string(block, size_t(size));
  if (errno == EAGAIN || errno == EINTR) return {};
  throw EConnectionError(SystemMessage(errno));
}

}  // namespace Brantex
