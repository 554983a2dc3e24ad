#include "PlugIns/Internet/FTP/BaseAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/ProjectObjects/Service.h"

namespace Brantex {

bool TFTPBaseAction::Execute() {
  FToldAbort = false;
  if (ConnectionName.empty()) return FailWith(*this, {"Connection name is not set"});
  TAcquiredObject<TFTPConnectObject> found(GetProjectObjectService(), ConnectionName, TFTPConnectObject::kCategory);
  if (!found) return FailWith(*this, {"Connection object not found: " + ConnectionName});
  TFTPConnectObject& connection = *found.Get();
  return Use(found.Get(), [&] {
    if (!EnsureConnected(connection)) return false;
    if (DetailedLogging) connection.OnMessage = [this](const std::string& text) { LogInfo(text); };
    FIsWorking = true;
    TFinally leave([&] {
      FIsWorking = false;
      connection.OnMessage = nullptr;
      connection.Progress = {};
    });
    return DoFTPOperation(connection);
  });
}

void TFTPBaseAction::Terminate() {
  if (FIsWorking) LogInfo("Aborting FTP operation...");
  TConnectionUser::Terminate();
}

bool TFTPBaseAction::EnsureConnected(TFTPConnectObject& connection) {
  if (connection.IsConnected()) return true;
  if (!AutoReConnect) return FailWith(*this, {"Connection: " + ConnectionName, "Not connected"});
  LogInfo("Not connected, attempting auto reconnect");
  try {
    connection.Reconnect();
  } catch (const Exception& e) {
    connection.Disconnect();
    return FailWith(*this, {"Error reconnecting : " + e.Message()});
  }
  return LogInfo("Connected OK."), true;
}

bool TFTPBaseAction::IsAborted() {
  if (!IsEnding()) return false;
  if (!FToldAbort.exchange(true)) LogInfo("User aborted operation. Stopping...");
  return true;
}

void TFTPBaseAction::EndAtTimeLimit() {
  FToldAbort = true;
  Terminate();
}

bool TFTPBaseAction::Attempt(const std::string& failure, const std::function<void()>& request, const std::string& file) {
  try {
    return request(), true;
  } catch (const Exception& e) {
    return FailWith(*this, {failure, file + (file.empty() ? "" : ": ") + e.Message()});
  }
}

// clang-format off
const TClass& TFTPBaseAction::Class() {
  using T = TFTPBaseAction;
  static const TClass& info = Describe<T, TConnectionUser>("TFTPBaseAction")
      .HelpPage(5800, "Plugins\\FTPActions.html")
      .Abstract()
      .Published<&T::ConnectionName>("ConnectionName").Category(TFTPConnectObject::kCategory)
          .Caption("Connection").Help("Its name, as the FTP Connect action has it")
      .Published<&T::AutoReConnect>("AutoReConnect").Default(false).Caption("Auto reconnect if disconnected")
      .Published<&T::DetailedLogging>("DetailedLogging").Default(false).Caption("Detailed FTP logging")
          .Help("Log the commands and the answers of the server");
  return info;
}

}  // namespace Brantex
