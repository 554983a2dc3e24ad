#include "Core/Logging/Archive.h"
#include "Core/Messaging/Channel.h"

namespace Brantex {
namespace {

class TMwLogReceiver : public IMwLogReceiver, public IMessageTarget {
 public:
  TMwLogReceiver(const std::shared_ptr<IMessageChannel>& channel, std::function<bool()> isDisabled)
      : FIsDisabled(std::move(isDisabled)), FChannel(channel), FMessageDispatcher(TMessageDispatcherFactory::CreateDispatcher()) {
    FMessageDispatcher->SetTarget(this);
    FMessageDispatcher->SetChannel(channel);
  }
  ~TMwLogReceiver() override {
    FMessageDispatcher->SetChannel(nullptr);
    FMessageDispatcher->SetTarget(nullptr);
  }

  void SetArchive(const std::shared_ptr<IMwLogArchive>& value) override {
    std::lock_guard lock(FLock);
    FArchive = value;
  }
  std::shared_ptr<IMwLogArchive> GetArchive() override {
    std::lock_guard lock(FLock);
    return FArchive;
  }
  bool GetFinished() override { return FFinished; }

  bool WaitForExportReady() override {
    auto channel = FChannel.lock();
    return channel && channel->Flush() && !FFinished && FHasBuild;
  }
  bool GetHasBuild() override { return FHasBuild; }
  bool GetIsIncomplete() override { return FIsIncomplete; }

  void HandleMessage(const IMessage& message) override {
    if (auto m = message.As<TCoreBuildStartMessage>()) return StartBuild(*m);
    if (auto m = message.As<TCoreBuildEndMessage>()) return EndBuild(*m);
    if (!FWriteToLogFile) return;
    using A = IMwLogArchive;
    WriteAs(message, &A::Receiver_LogMessage, &A::Receiver_StartAction, &A::Receiver_EndAction, &A::Receiver_ActionChildrenDone,
            &A::Receiver_StartMessageGroup, &A::Receiver_EndMessageGroup, &A::Receiver_StartActionList, &A::Receiver_EndActionList,
            &A::Receiver_LogTargetMessage, &A::Receiver_SetActionLogTitle, &A::Receiver_SetLogTitle);
  }

 private:
  // By the one operation that takes a record of its kind; the archive keeps nothing of the other kinds.
  template <class... T>
  void WriteAs(const IMessage& message, void (IMwLogArchive::*... operations)(const T&)) {
    ((message.MsgID == T::MsgID && (Write(*message.As<T>(), operations), true)) || ...);
  }

  // Only a failing database can mean a damaged file, and the archive reports what it did about that. Any other failure, such as a line of
  // an unknown action, goes to the channel.
  template <class T>
  bool Write(const T& record, void (IMwLogArchive::*operation)(const T&), bool isSecondTry = false) {
    auto archive = GetArchive();
    if (!archive) return false;
    try {
      ((*archive).*operation)(record);
      return true;
    } catch (const EDatabaseError& e) {
      try {
        const bool isReplaced = archive->RecoverFromBrokenLogFile(e);
        // A build that only begins goes into the new file. What comes later hangs on rows that are in the damaged one.
        const bool isStart = std::is_same_v<T, TCoreBuildStartMessage>;
        return isStart && isReplaced && !isSecondTry && Write(record, operation, true);
      } catch (const EDatabaseError&) {
        FIsIncomplete = true;
        return false;
      }
    }
  }

  void StartBuild(const TCoreBuildStartMessage& message) {
    FFinished = FHasBuild = FIsIncomplete = false;
    FWriteToLogFile = !FIsDisabled();
    FHasBuild = FWriteToLogFile && Write(message, &IMwLogArchive::Receiver_StartBuild);
  }

  void EndBuild(const TCoreBuildEndMessage& message) {
    TFinally finished([this] { FFinished = true; });
    if (FWriteToLogFile) Write(message, &IMwLogArchive::Receiver_EndBuild);
  }

  std::mutex FLock;  // of the pointer; the archive has a lock of its own
  std::shared_ptr<IMwLogArchive> FArchive;
  std::atomic<bool> FFinished = true, FWriteToLogFile = true, FHasBuild = true, FIsIncomplete = false;
  std::function<bool()> FIsDisabled;
  std::weak_ptr<IMessageChannel> FChannel;
  std::shared_ptr<TMessageDispatcher> FMessageDispatcher;
};

}  // namespace

std::shared_ptr<IMwLogReceiver> NewLogReceiver(const std::shared_ptr<IMessageChannel>& channel, std::function<bool()> isDisabled) {
  return std::make_shared<TMwLogReceiver>(channel, std::move(isDisabled));
}

std::shared_ptr<IMwLogReceiver> NewLogReceiver(const PApplicationInstance& instance) {
  return NewLogReceiver(instance->GetActionMessageChannel(), [weak = std::weak_ptr(instance)] {
    auto owner = weak.lock();
    return owner && owner->GetDisableSaveLogtoArchive();
  });
}

}  // namespace Brantex
