#pragma once
#include <map>
#include <memory>
#include <mutex>

#include "Core/Interfaces.h"
#include "Core/Messaging/Channel.h"

// Tells any part of the process that a run of a project has started or completed.
namespace Brantex {

enum class TProjectStartMode { smRun, smRunSelectedAction, smRunSelectedActionAndChildren, smStartFromAction, smContinue };

struct TProjectStartedMessage {
  static constexpr uint32_t MsgID = 1281;
  PProject Project;
  TProjectStartMode StartMode = TProjectStartMode::smRun;
  bool IsIncludedProject = false;
};
struct TProjectCompletedMessage {
  static constexpr uint32_t MsgID = 1282;
  PProject Project;
  bool Result = false;
  bool IsIncludedProject = false;
};

class IProjectRunnerMessageSubscriber {
 public:
  virtual ~IProjectRunnerMessageSubscriber() = default;
  virtual void Dispatch(const IMessage& message) = 0;  // on the thread that sends
};

class TProjectRunnerMessageService {
 public:
  // A mask of 0 takes every message, another one those whose number has no bit outside it. False: subscribed already; the old mask stays.
  bool SubScribe(const std::shared_ptr<IProjectRunnerMessageSubscriber>& subscriber, uint32_t mask);
  void UnSubScribe(const std::shared_ptr<IProjectRunnerMessageSubscriber>& subscriber);
  void SendProjectMessage(const IMessage& message);  // numbers up to 1280 are reserved

 private:
  std::mutex FLock;
  std::map<std::shared_ptr<IProjectRunnerMessageSubscriber>, uint32_t> FSubscribers;
};
TProjectRunnerMessageService& ProjectRunnerMessageService();

}  // namespace Brantex
