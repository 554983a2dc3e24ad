#pragma once
#include <mutex>
#include <optional>
#include <string>
#include <vector>

namespace Brantex {

// What the classes behind the actions of a run tell each other, in its order. Each action reads on from where it was.
class TActionMail {
 public:
  struct TMessage {
    std::string Sender, Name, Text;  // Sender: an action's ID
  };
  void Send(TMessage message) {
    std::lock_guard lock(FLock);
    FMessages.push_back(std::move(message));
  }
  std::optional<TMessage> Get(size_t number) {
    std::lock_guard lock(FLock);
    return number < FMessages.size() ? std::optional(FMessages[number]) : std::nullopt;
  }

 private:
  std::mutex FLock;
  std::vector<TMessage> FMessages;
};

}  // namespace Brantex
