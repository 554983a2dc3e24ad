#include "PlugIns/Internet/FTP/WaitForFileAction.h"

#include "Core/ProjectObjects/Service.h"

namespace Brantex {

void TFTPWaitForFileAction::SignalStop() {
  TBaseWaitAction::SignalStop();
  EndWaits();
}

void TFTPWaitForFileAction::Terminate() {
  TBaseWaitAction::Terminate();
  EndWaits();
}

void TFTPWaitForFileAction::EndWaits() {
  std::lock_guard lock(FUseLock);
  if (FConnection && *FConnection) (*FConnection)->SetStopRequested(true);
}

void TFTPWaitForFileAction::InitialiseWaitFunction() {
  TBaseWaitAction::InitialiseWaitFunction();
  try {
    Acquire();
    EnsureConnected();
    LogInfo(GetAim());
    SendProgress(GetAim(), 0);
    if (WaitType == TFTPWaitType::wfFileStoppedChanging) FLast = {-50, 0};  // the first look can't count as the second
    if (WaitType == TFTPWaitType::wfFileChanged) FLast = ReadState("Failed to get initial file details : ");
  } catch (...) {
    FinalizeWaitFunction();
    throw;
  }
}

std::string TFTPWaitForFileAction::GetAim() const {
  static constexpr const char* kAims[] = {"exist.", "not exist.", "change.", "stop changing."};
  return "Waiting for file " + FFile + " to " + kAims[int(WaitType)];
}

void TFTPWaitForFileAction::Acquire() {
  std::string name;
  if (ConnectionName.empty()) throw EWaitException("Error : No FTP connection specified.");
  if (!Expand("Connection Name", ConnectionName, name)) throw EWaitException("Could not expand connection name.");
  if (!Expand("File Name", FileName, FFile)) throw EWaitException("Could not expand file name.");
  auto connection =
      std::make_unique<TUsedConnection>(GetProjectObjectService(), name, TFTPConnectObject::kCategory);  // another branch may use it
  if (!*connection) throw EWaitException("Connection object not found: " + ConnectionName);
  std::lock_guard lock(FUseLock);
  FConnection = std::move(connection);
  (*FConnection)->SetStopRequested(IsEnding());
}

void TFTPWaitForFileAction::EnsureConnected() {
  TFTPConnectObject& connection = *FConnection->Get();
  if (connection.IsConnected()) return;
  if (!AutoReConnect) throw EWaitException("Connection " + ConnectionName + " is not connected.");
  Reconnect(connection);
}

void TFTPWaitForFileAction::Reconnect(TFTPConnectObject& connection) {
  LogInfo("Not Connected, attempting to reconnect.");
  try {
    connection.Reconnect();
  } catch (const Exception& e) {
    throw EWaitException("Error attempting reconnect on  " + ConnectionName + " : " + e.Message());
  }
  LogInfo("Connected OK.");
}

void TFTPWaitForFileAction::FinalizeWaitFunction() {
  std::lock_guard lock(FUseLock);
  FConnection.reset();
}

// Not every server lists a single file. When nothing matches some say 550, some 450, some send an empty list.
bool TFTPWaitForFileAction::Exists() {
  try {
    TFtpClient& client = (*FConnection)->Client();
    return client.SizeOf(FFile) || client.ModifiedTime(FFile) || !Text::Trim(client.ListText(FFile, false)).empty();
  } catch (const EFtpReply& e) {
    if (e.Reply.Code == 550 || e.Reply.Code == 450) return false;
    throw EWaitException("An FTP error occurred : " + e.Message());
  } catch (const Exception& e) {
    throw EWaitException("Could not list directory : " + e.Message());
  }
}

TFTPWaitForFileAction::TState TFTPWaitForFileAction::ReadState(const std::string& failure) {
  try {
    TFtpClient& client = (*FConnection)->Client();
    const auto size = client.SizeOf(FFile), modified = client.ModifiedTime(FFile);
    if (!size && FailIfDoesntExist) throw EWaitException("File not found : " + FFile);
    return {size.value_or(0), modified.value_or(0)};
  } catch (const EWaitException&) {
    throw;
  } catch (const Exception& e) {
    throw EWaitException(failure + e.Message());
  }
}

bool TFTPWaitForFileAction::PollWaitCondition() {
  if (TFTPConnectObject& connection = *FConnection->Get(); !connection.IsConnected())
    Reconnect(connection);  // it hung up between two looks
  if (WaitType == TFTPWaitType::wfFileExists) return Exists();
  if (WaitType == TFTPWaitType::wfFileDoesntExist) return !Exists();
  const TState state = ReadState("Unable to get file details : ");
  if (WaitType == TFTPWaitType::wfFileChanged) {
    if (state == FLast) return false;
    return LogInfo("File has changed."), true;
  }
  const bool isThere = state.Size > 0 || state.Modified > 0;
  if (!isThere || std::exchange(FLast, state) != state) return false;
  return LogInfo("File has stopped changing."), true;
}

// clang-format off
const TClass& TFTPWaitForFileAction::Class() {
  using T = TFTPWaitForFileAction;
  static const TClass& info = Describe<T, TBaseWaitAction>("TFTPWaitForFileAction")
      .Title("FTP Wait For File").HelpPage(5800, "Plugins\\FTPWaitFor.html")
      .StoredAs("action.ftp.waitforfile")
      .Summary("Waits until a file of an FTP server is there, is gone, changes or stops changing. Then it runs its children.")
      .Sample(R"(action.ftp.waitforfile
begin
  connectionname = MyServer
  filename = reports/today.csv
  enabletimeout = true
  timeout = 600
  action.group
  begin
    description = "What to do when it is there"
  end
end)")
      .Published<&T::ConnectionName>("ConnectionName").Category(TFTPConnectObject::kCategory).Caption("Connection")
          .Help("Its name, as the FTP Connect action has it")
      .Published<&T::FileName>("FileName").Caption("File to wait for")
      .Published<&T::WaitType>("WaitType").Default(TFTPWaitType::wfFileExists).Caption("Wait for")
      .Published<&T::FailIfDoesntExist>("FailIfDoesntExist").Default(false).Caption("Fail if the file doesn't exist")
          .Help("Fail when the file isn't there, while waiting for a change or its end")
      .Published<&T::AutoReConnect>("AutoReConnect").Default(false).Caption("Auto reconnect if disconnected")
      .Redeclare("PollInterval").Default(5);
  return info;
}

}  // namespace Brantex
