#pragma once
#include "Core/Logging/Archive.h"

namespace Brantex {

// Writes the messages of an instance's action channel into an archive.
class TMwLogReceiver : public IMessageTarget {
 public:
  // `isDisabled` is asked at each build's start; true keeps that build out of the archive.
  TMwLogReceiver(const std::shared_ptr<IMessageChannel>& channel, std::function<bool()> isDisabled);
  ~TMwLogReceiver() override;

  void SetArchive(const std::shared_ptr<TMwLogArchive>& value);
  std::shared_ptr<TMwLogArchive> GetArchive();
  bool GetFinished() { return FFinished; }  // false from a build's start until its end is written
  // Waits until all that was logged so far is written; an export of the running build calls it first. False when no build is being written.
  bool WaitForExportReady();
  bool GetIsIncomplete();                   // something of the last run could not be written
  bool GetHasBuild() { return FHasBuild; }  // false when nothing of the last run was written: the archive's latest build is an earlier one

  void HandleMessage(const IMessage& message) override;

 private:
  bool Write(const IMessage& message, bool isSecondTry = false);
  void StartBuild(const IMessage& message);
  void EndBuild(const IMessage& message);

  std::mutex FLock;  // of the pointer; the archive has a lock of its own
  std::shared_ptr<TMwLogArchive> FArchive;
  std::atomic<bool> FFinished = true, FWriteToLogFile = true, FHasBuild = true;
  std::function<bool()> FIsDisabled;
  std::weak_ptr<IMessageChannel> FChannel;
  std::shared_ptr<TMessageDispatcher> FMessageDispatcher;
};

}  // namespace Brantex
