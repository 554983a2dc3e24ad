#include "Platform/Connection.h"

#include <poll.h>
#include <sys/socket.h>

#include <climits>

#include "Platform/Curl.h"

namespace Brantex {

TConnection::TConnection(const std::string& host, int port, int connectTimeout, int cancelHandle)
    : FCurl(std::make_unique<TCurlHandle>()), FCancelHandle(cancelHandle) {
  FCurl->SetServer("http", host, port);
  FCurl->Set(CURLOPT_NOSIGNAL, 1L);
  FCurl->Set(CURLOPT_QUICK_EXIT, 1L);
  FCurl->Set(CURLOPT_CONNECTTIMEOUT_MS, long(connectTimeout > 0 ? connectTimeout : INT_MAX));
  char message[CURL_ERROR_SIZE] = "";
  FCurl->Set(CURLOPT_ERRORBUFFER, message);
  const auto result = FCurl->Connect(cancelHandle);
  FCurl->Set(CURLOPT_ERRORBUFFER, static_cast<char*>(nullptr));
  if (!result) throw EConnectionError("Connecting was stopped");
  if (*result != CURLE_OK) throw EConnectionError(*message ? message : curl_easy_strerror(*result));
  FSocket = int(FCurl->Get<curl_socket_t>(CURLINFO_ACTIVESOCKET));
}

TConnection::~TConnection() = default;

bool TConnection::WaitFor(short event, int milliseconds) {
  pollfd watched[] = {{FSocket, event, 0}, {FCancelHandle, POLLIN, 0}};
  poll(watched, 2, milliseconds);
  if (watched[1].revents) throw EConnectionError("The connection was stopped");
  return watched[0].revents != 0;
}

void TConnection::Send(std::string_view bytes) {
  while (!bytes.empty()) {
    WaitFor(POLLOUT, -1);
    const ssize_t sent = send(FSocket, bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (sent > 0) bytes.remove_prefix(size_t(sent));
    else if (errno != EAGAIN && errno != EINTR) throw EConnectionError(SystemMessage(errno));
  }
}

std::string TConnection::Receive(int milliseconds) {
  if (!WaitFor(POLLIN, milliseconds)) return {};
  char block[16384];
  const ssize_t size = recv(FSocket, block, sizeof block, 0);
  if (size == 0) throw EConnectionError("The server closed the connection");
  if (size > 0) return std::string(block, size_t(size));
  if (errno == EAGAIN || errno == EINTR) return {};
  throw EConnectionError(SystemMessage(errno));
}

}  // namespace Brantex
