#include "Core/Stepping/ProjectRunnerMessageService.h"

namespace Brantex {

bool TProjectRunnerMessageService::SubScribe(const std::shared_ptr<IProjectRunnerMessageSubscriber>& subscriber, uint32_t mask) {
  std::lock_guard lock(FLock);
  return FSubscribers.emplace(subscriber, mask).second;
}

void TProjectRunnerMessageService::UnSubScribe(const std::shared_ptr<IProjectRunnerMessageSubscriber>& subscriber) {
  std::lock_guard lock(FLock);
  FSubscribers.erase(subscriber);
}

void TProjectRunnerMessageService::SendProjectMessage(const IMessage& message) {
  Assert(message.MsgID > 1280, "Project runner messages have numbers above 1280");
  std::unique_lock lock(FLock);
  const auto subscribers = FSubscribers;  // a subscriber may leave while it is told
  lock.unlock();
  for (const auto& [subscriber, mask] : subscribers) {
    if (mask == 0 || (message.MsgID & mask) == message.MsgID) subscriber->Dispatch(message);
  }
}

TProjectRunnerMessageService& ProjectRunnerMessageService() {
  static TProjectRunnerMessageService service;
  return service;
}

}  // namespace Brantex
