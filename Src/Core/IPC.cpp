#include "Core/IPC.h"

#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include "Platform/Environment.h"
#include "Platform/Guid.h"
#include "Platform/Text.h"
#include "Platform/Threads.h"

namespace Brantex {
namespace {

namespace fs = std::filesystem;

// One socket for each instance in a folder that only its user can enter. Empty when there is no such place.
std::string Folder() {
  std::string base = Environment::Get("XDG_RUNTIME_DIR");
  std::string folder = base.empty() ? fs::temp_directory_path().string() + "/corvane5-" + std::to_string(geteuid()) : base + "/corvane5";
  mkdir(folder.c_str(), 0700);
  struct stat info {};
  bool safe = lstat(folder.c_str(), &info) == 0 && S_ISDIR(info.st_mode) && info.st_uid == geteuid() && (info.st_mode & 077) == 0;
  return safe ? folder : std::string();
}

bool AddressOf(const std::string& path, sockaddr_un& address) {
  address = {};
  address.sun_family = AF_UNIX;
  if (path.size() >= sizeof address.sun_path) return false;
  std::memcpy(address.sun_path, path.c_str(), path.size() + 1);
  return true;
}

void Broadcast(const TInstanceMessage& message) {
  int sender = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
  std::error_code error;
  for (const auto& entry : fs::directory_iterator(Folder(), error)) {
    sockaddr_un address;
    if (!AddressOf(entry.path().string(), address)) continue;
    ssize_t sent = sendto(sender, &message, sizeof message, 0, reinterpret_cast<sockaddr*>(&address), sizeof address);
    if (sent < 0 && errno == ECONNREFUSED) unlink(entry.path().c_str());  // left by an instance that has gone
  }
  close(sender);
}

}  // namespace

uint32_t MwProjectPathHash(const std::string& fileName) {
  uint32_t hash = 0;
  for (char16_t c : Text::ToUtf16(Text::Lower(fs::absolute(fileName).lexically_normal().string()))) {
    hash = (hash << 4) + c;
    uint32_t high = hash & 0xF0000000;
    if (high) hash ^= high >> 24;
    hash &= ~high;
  }
  return hash;
}

void MwSendBroadcastCloseRequest(const std::string& fileName, bool force, uint32_t sender) {
  Broadcast({force ? TInstanceMessage::ForceClose : TInstanceMessage::CloseNicely, sender, MwProjectPathHash(fileName)});
}

void MwSendReloadPackagesMessage() { Broadcast({TInstanceMessage::ReloadPackages, 0, 0}); }

TMwCloseMessageType MwCheckForCloseStonemillRequest(const TInstanceMessage& message, const std::string& fileName, uint32_t ownSender) {
  using enum TMwCloseMessageType;
  bool isClose = message.Kind == TInstanceMessage::CloseNicely || message.Kind == TInstanceMessage::ForceClose;
  if (!isClose || message.Sender == ownSender || message.Project != MwProjectPathHash(fileName)) return mwNotCloseMessage;
  return message.Kind == TInstanceMessage::ForceClose ? mwForceCloseMessage : mwCloseNiceMessage;
}

TInstanceListener::TInstanceListener(std::function<void(const TInstanceMessage&)> handler) {
  std::string folder = Folder();
  sockaddr_un address;
  FPath = folder + "/" + NewGUIDString().substr(1, 8);
  if (folder.empty() || !AddressOf(FPath, address)) return;  // nobody can reach this instance
  FSocket = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
  if (bind(FSocket, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0) return;
  FThread = std::jthread([socket = FSocket, handler = std::move(handler)](std::stop_token stop) {
    SetThreadName("Instances");
    TEvent stopped(TEvent::ManualReset);
    std::stop_callback callback(stop, [&] { stopped.Set(); });
    while (!stop.stop_requested()) {
      pollfd wait[2] = {{socket, POLLIN, 0}, {stopped.Handle(), POLLIN, 0}};
      poll(wait, 2, -1);
      TInstanceMessage message;
      while (recv(socket, &message, sizeof message, 0) == sizeof message) MainThread::Post([handler, message] { handler(message); });
    }
  });
}

TInstanceListener::~TInstanceListener() {
  FThread.request_stop();
  if (FThread.joinable()) FThread.join();
  if (FSocket < 0) return;
  close(FSocket);
  unlink(FPath.c_str());
}

}  // namespace Brantex
