#include "Core/Logging/Archive.h"
#include "Core/Messaging/Messages.h"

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
  bool GetIsIncomplete() override {
    auto archive = GetArchive();
    return FWriteToLogFile && archive && archive->GetIsIncomplete();
  }

  void HandleMessage(const IMessage& message) override {
    if (message.MsgID == TCoreBuildStartMessage::MsgID) return StartBuild(message);
    if (message.MsgID == TCoreBuildEndMessage::MsgID) return EndBuild(message);
    if (FWriteToLogFile) Write(message);
  }

 private:
  // Only a failing database can mean a damaged file, and the archive reports what it did about that. Any other failure, such as a line of
  // an unknown action, goes to the channel.
  bool Write(const IMessage& message, bool isSecondTry = false) {
    auto archive = GetArchive();
    if (!archive) return false;
    try {
      archive->Write(message);
      return true;
    } catch (const EDatabaseError& e) {
      try {
        const bool isReplaced = archive->RecoverFromBrokenLogFile(e);
        // A build that only begins goes into the new file. What comes later hangs on rows that are in the damaged one.
        const bool isStart = message.MsgID == TCoreBuildStartMessage::MsgID;
        return isStart && isReplaced && !isSecondTry && Write(message, true);
      } catch (const EDatabaseError&) {
        return false;
      }
    }
  }

  void StartBuild(const IMessage& message) {
    FFinished = FHasBuild = false;
    FWriteToLogFile = !FIsDisabled();
    FHasBuild = FWriteToLogFile && Write(message);
  }

  void EndBuild(const IMessage& message) {
    TFinally finished([this] { FFinished = true; });
    if (FWriteToLogFile) Write(message);
  }

  std::mutex FLock;  // of the pointer; the archive has a lock of its own
  std::shared_ptr<IMwLogArchive> FArchive;
  std::atomic<bool> FFinished = true, FWriteToLogFile = true, FHasBuild = true;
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
