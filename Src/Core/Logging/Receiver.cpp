#include "Core/Logging/Receiver.h"

#include "Core/Messaging/Messages.h"

namespace Brantex {

TMwLogReceiver::TMwLogReceiver(const std::shared_ptr<IMessageChannel>& channel, std::function<bool()> isDisabled)
    : FIsDisabled(std::move(isDisabled)), FChannel(channel), FMessageDispatcher(TMessageDispatcherFactory::CreateDispatcher()) {
  FMessageDispatcher->SetTarget(this);
  FMessageDispatcher->SetChannel(channel);
}

TMwLogReceiver::~TMwLogReceiver() {
  FMessageDispatcher->SetChannel(nullptr);
  FMessageDispatcher->SetTarget(nullptr);
}

void TMwLogReceiver::SetArchive(const std::shared_ptr<TMwLogArchive>& value) {
  std::lock_guard lock(FLock);
  FArchive = value;
}

std::shared_ptr<TMwLogArchive> TMwLogReceiver::GetArchive() {
  std::lock_guard lock(FLock);
  return FArchive;
}

bool TMwLogReceiver::WaitForExportReady() {
  auto channel = FChannel.lock();
  return channel && channel->Flush() && !FFinished && FHasBuild;
}

bool TMwLogReceiver::GetIsIncomplete() {
  auto archive = GetArchive();
  return FWriteToLogFile && archive && archive->GetIsIncomplete();
}

void TMwLogReceiver::HandleMessage(const IMessage& message) {
  if (message.MsgID == TCoreBuildStartMessage::MsgID) return StartBuild(message);
  if (message.MsgID == TCoreBuildEndMessage::MsgID) return EndBuild(message);
  if (FWriteToLogFile) Write(message);
}

// Only a failing database can mean a damaged file, and the archive reports what it did about that. Any other failure, such as a line of
// an unknown action, goes to the channel.
bool TMwLogReceiver::Write(const IMessage& message, bool isSecondTry) {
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

void TMwLogReceiver::StartBuild(const IMessage& message) {
  FFinished = FHasBuild = false;
  FWriteToLogFile = !FIsDisabled();
  FHasBuild = FWriteToLogFile && Write(message);
}

void TMwLogReceiver::EndBuild(const IMessage& message) {
  TFinally finished([this] { FFinished = true; });
  if (FWriteToLogFile) Write(message);
}

}  // namespace Brantex
