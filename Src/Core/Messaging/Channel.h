#pragma once
#include <functional>
#include <memory>
#include <stop_token>
#include <string>
#include <vector>

#include "Core/Messaging/MessageMemory.h"
#include "Platform/Object.h"
#include "Platform/Threads.h"

// Build-event channels: whoever runs something sends records to a channel; each subscribed dispatcher queues them and hands them, in order and
// one at a time, to its target on a thread of its own or on the host's thread.
namespace Brantex {

// One posted record; shared by all dispatchers that deliver it.
class IMessage {
 public:
  virtual ~IMessage() = default;
  const uint32_t MsgID;
  // The record when it is of this kind, else null.
  template <class T>
  const T* As() const;

 protected:
  explicit IMessage(uint32_t id) : MsgID(id) {}
};

template <class T>
class TMessageWrapper final : public IMessage {
 public:
  explicit TMessageWrapper(T&& data) : IMessage(T::MsgID), Data(std::move(data)) {}
  const T Data;
};

template <class T>
const T* IMessage::As() const {
  return MsgID == T::MsgID ? &static_cast<const TMessageWrapper<T>*>(this)->Data : nullptr;
}

// Where messages end. A record that the target does not know is ignored by it; an exception reaches the channel's OnError, except one on the host's
// thread, which is lost.
class IMessageTarget {
 public:
  virtual ~IMessageTarget() = default;
  virtual void HandleMessage(const IMessage& message) = 0;
  virtual void HandleRest() {}  // no further message is waiting: time to do what is better done for many at once
};

class TMessageDispatcher;

class IMessageChannel {
 public:
  using TOnErrorMethod = std::function<void(const std::string& errorMessage)>;
  virtual ~IMessageChannel() = default;
  virtual bool GetEnabled() const = 0;
  virtual void SetEnabled(bool value) = 0;
  virtual std::string GetOwnerID() const = 0;
  virtual void SetOwnerID(const std::string& value) = 0;
  virtual TOnErrorMethod GetOnError() const = 0;
  virtual void SetOnError(TOnErrorMethod value) = 0;
  virtual bool GetIncludeParentID() const = 0;
  virtual void SetIncludeParentID(bool value) = 0;
  virtual void Subscribe(const std::shared_ptr<TMessageDispatcher>& value) = 0;
  virtual void UnSubscribe(const std::shared_ptr<TMessageDispatcher>& value) = 0;
  virtual void HandleError(const std::string& errorMessage) = 0;
  virtual bool HasListeners() const = 0;  // without any there is no need to make a record
  // Dropped when the channel is disabled. Waits while too much is queued, except on the host's thread and on a dispatcher's.
  virtual void PostMessage(std::shared_ptr<const IMessage> message) = 0;
  // Waits until every message posted before has been handled; pumps on the host's thread. False when stopped or the time is over.
  virtual bool Flush(const std::stop_token& stop = {}, int milliseconds = kForever) = 0;

  template <class T>
  void Send(T record) {
    PostMessage(std::allocate_shared<TMessageWrapper<T>>(TMessageMemory<TMessageWrapper<T>>(), std::move(record)));
  }
};

// Stands for the channel of an including project, under an owner ID of its own.
std::shared_ptr<IMessageChannel> CreateChannelProxy(const std::shared_ptr<IMessageChannel>& actual);

namespace TMessageChannelFactory {
std::shared_ptr<IMessageChannel> CreateChannel();
}

// Set the target, then the channel. The target must outlive the dispatcher or be taken away first (SetTarget(nullptr) waits for a running handler).
class TMessageDispatcher : public std::enable_shared_from_this<TMessageDispatcher> {
 public:
  enum TDelivery { OwnThread, HostThread };
  explicit TMessageDispatcher(TDelivery delivery);
  ~TMessageDispatcher();

  void SetChannel(const std::shared_ptr<IMessageChannel>& value);
  std::shared_ptr<IMessageChannel> GetChannel() const;
  void SetTarget(IMessageTarget* value);
  bool GetEnabled() const;
  void SetEnabled(bool value);

  // `spent` gets messages that are done with. The poster frees them, once it holds no lock: memory that another thread gives back costs both one.
  using TMessages = std::vector<std::shared_ptr<const IMessage>>;
  void PostMessage(const std::shared_ptr<const IMessage>& message, TMessages& spent);
  uint64_t Accepted() const;  // how many messages ever were
  // Waits until `count` messages are done with.
  bool WaitDelivered(uint64_t count, const std::stop_token& stop, int milliseconds);

 private:
  struct TState;
  std::shared_ptr<TState> FState;
  std::jthread FThread;
};

namespace TMessageDispatcherFactory {
std::shared_ptr<TMessageDispatcher> CreateDispatcher();
std::shared_ptr<TMessageDispatcher> CreateUIDispatcher();
}  // namespace TMessageDispatcherFactory

// The process-wide brake: a poster waits from 1,000 queued messages on until they are down to 500, for 600,000 ms at most.
namespace TMessagingControl {
int GetGlobalQueueDepth();  // queued or being handled; 0: everything was delivered
void PushbackIfNeeded();
}  // namespace TMessagingControl

}  // namespace Brantex
