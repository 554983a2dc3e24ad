#pragma once
#include <functional>
#include <string>
#include <thread>

namespace Brantex {

// What one running program of the system asks of the others of the same user: to close a project, or to load its packages again.
struct TInstanceMessage {
  enum TKind : uint32_t { CloseNicely = 1, ForceClose, ReloadPackages };
  uint32_t Kind = 0;
  uint32_t Sender = 0;   // chosen by the sender, so that it can tell its own message
  uint32_t Project = 0;  // the hash of the project's path
};

enum class TMwCloseMessageType { mwNotCloseMessage, mwCloseNiceMessage, mwForceCloseMessage };

// Each is sent to every running instance and waits for none of them.
void MwSendBroadcastCloseRequest(const std::string& fileName, bool force, uint32_t sender);
void MwSendReloadPackagesMessage();

// What a message means for the instance that has this project open and sends under this number.
TMwCloseMessageType MwCheckForCloseStonemillRequest(const TInstanceMessage& message, const std::string& fileName, uint32_t ownSender);
inline bool MwMessageIsPackageReloadRequest(const TInstanceMessage& message) { return message.Kind == TInstanceMessage::ReloadPackages; }
uint32_t MwProjectPathHash(const std::string& fileName);  // of the absolute path, without case

// Receives the messages of other instances, on the host's thread while it pumps.
class TInstanceListener {
 public:
  explicit TInstanceListener(std::function<void(const TInstanceMessage&)> handler);
  ~TInstanceListener();
  TInstanceListener(const TInstanceListener&) = delete;
  TInstanceListener& operator=(const TInstanceListener&) = delete;

 private:
  int FSocket = -1;
  std::string FPath;
  std::jthread FThread;
};

}  // namespace Brantex
