#pragma once
#include "Core/Actions/BaseWaitAction.h"
#include "PlugIns/Internet/FTP/ConnectionObject.h"

namespace Brantex {

enum class TFTPWaitType { wfFileExists, wfFileDoesntExist, wfFileChanged, wfFileStoppedChanging };
CORVANE_ENUM(TFTPWaitType, "wfFileExists: Wait for file to exist", "wfFileDoesntExist: Wait for file to not exist",
             "wfFileChanged: Wait for file to change", "wfFileStoppedChanging: Wait for file to stop changing")

// Waits until a file on the server is there, is gone, changes or stops changing.
class TFTPWaitForFileAction : public TBaseWaitAction {
 public:
  CORVANE_CLASS(TFTPWaitForFileAction)
  TFTPWaitForFileAction() { PollInterval = 5; }
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + ConnectionName + " ] [ " + FileName + " ]"; }
  void SignalStop() override;
  void Terminate() override;

  TConnectionName ConnectionName;
  std::string FileName;
  TFTPWaitType WaitType = TFTPWaitType::wfFileExists;
  bool FailIfDoesntExist = false, AutoReConnect = false;

 protected:
  std::string GetAim() const override;
  void InitialiseWaitFunction() override;
  bool PollWaitCondition() override;
  void FinalizeWaitFunction() override;

 private:
  struct TState {
    int64_t Size = 0, Modified = 0;
    bool operator==(const TState&) const = default;
  };
  void Acquire();
  void EnsureConnected();
  void Reconnect(TFTPConnectObject& connection);
  bool Exists();
  TState ReadState(const std::string& failure);
  void EndWaits();

  std::mutex FUseLock;
  using TUsedConnection = TAcquiredObject<TFTPConnectObject>;
  std::unique_ptr<const TUsedConnection> FConnection;
  std::string FFile;
  TState FLast;
};

}  // namespace Brantex
