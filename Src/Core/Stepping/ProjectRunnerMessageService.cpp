#include "Core/Stepping/ProjectRunnerMessageService.h"

namespace Brantex {
namespace {

class TProjectMessageService final : public IProjectRunnerMessageService {
 public:
  bool SubScribe(const std::shared_ptr<IProjectRunnerMessageSubscriber>& subscriber, uint32_t mask) override {
    std::lock_guard lock(FLock);
    return FSubscribers.emplace(subscriber, mask).second;
  }
  void UnSubScribe(const std::shared_ptr<IProjectRunnerMessageSubscriber>& subscriber) override {
    std::lock_guard lock(FLock);
    FSubscribers.erase(subscriber);
  }
  void SendProjectMessage(const IMessage& message) override {
    Assert(message.MsgID > 1280, "Project runner messages have numbers above 1280");
    std::unique_lock lock(FLock);
    const auto subscribers = FSubscribers;  // a subscriber may leave while it is told
    lock.unlock();
    for (const auto& [subscriber, mask] : subscribers) {
      if (mask == 0 || (message.MsgID & mask) == message.MsgID) subscriber->Dispatch(message);
    }
  }

 private:
  std::mutex FLock;
  std::map<std::shared_ptr<IProjectRunnerMessageSubscriber>, uint32_t> FSubscribers;
};

}  // namespace

IProjectRunnerMessageService& ProjectRunnerMessageService() {
  static TProjectMessageService service;
  return service;
}

}  // namespace Brantex
