#include "PlugIns/Internet/SFTP/BaseAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/ProjectObjects/Service.h"

namespace Brantex {

bool TSFTPConnectionUser::Use(const PSFTPConnection& connection, const std::function<bool()>& operation) {
  connection->EndIdling();
  connection->BeginRun(GetActionContext()->GetRunningList());  // its branches share it
  connection->OnSendMessage = [this](const std::string& text, TStatusTag tag) { SendMessage(text, tag); };
  TFinally leave([&] {
    connection->OnSendMessage = nullptr;
    connection->BeginIdling();
  });
  return TConnectionUser::Use(connection, operation);
}

const TClass& TSFTPConnectionUser::Class() {
  static const TClass& info =
      Describe<TSFTPConnectionUser, TConnectionUser>("TSFTPConnectionUser").HelpPage(-1, "Plugins\\SFTP.html").Abstract();
  return info;
}

// ---- Steps -----------------------------------------------------------------------------------------------------------------------------

bool TSFTPBaseAction::Execute() {
  if (ConnectionName.empty()) return LogError("Connection name is not set"), false;
  TAcquiredObject<TSFTPConnectionObject> connection(GetProjectObjectService(), ConnectionName, TSFTPConnectionObject::kCategory);
  if (!connection) return LogError("Connection object not found: " + ConnectionName), false;
  return Use(connection.Get(), [&] { return EnsureConnected(*connection.Get()) && DoSFTPOperation(*connection.Get()); });
}

bool TSFTPBaseAction::EnsureConnected(TSFTPConnectionObject& connection) {
  if (connection.IsConnected()) return true;
  if (!AutoReConnect) return FailWith(*this, {"Connection: " + ConnectionName, "Not connected"});
  LogInfo("Not connected, attempting auto reconnect");
  try {
    connection.Connect();
  } catch (const std::exception& e) {
    return LogError(std::string("Error reconnecting : ") + e.what()), false;
  }
  return LogInfo("Connected OK."), true;
}

bool TSFTPBaseAction::Attempt(const std::string& failure, const std::function<void()>& request, TSftpStatus settled, const char* wayOut) {
  try {
    return request(), true;
  } catch (const std::exception& e) {
    const auto* refusal = dynamic_cast<const ESftpError*>(&e);
    return LogError(failure + e.what() + (refusal && refusal->Status == settled ? wayOut : "")), false;
  }
}

// clang-format off
const TClass& TSFTPBaseAction::Class() {
  using T = TSFTPBaseAction;
  static const TClass& info = Describe<T, TSFTPConnectionUser>("TSFTPBaseAction")
      .Abstract()
      .Published<&T::ConnectionName>("ConnectionName").Category(TSFTPConnectionObject::kCategory)
          .Caption("Connection").Help("Its name, as the SFTP Connect action has it")
      .Public<&T::AutoReConnect>("TryReconnect");
  return info;
}

const TClass& TSFTPStepAction::Class() {
  using T = TSFTPStepAction;
  static const TClass& info = Describe<T, TSFTPBaseAction>("TSFTPStepAction")
      .Abstract()
      .Published<&T::AutoReConnect>("AutoReConnect").Default(false).Caption("Reconnect if not connected");
  return info;
}
// clang-format on

// A connection that can't be closed is as good as closed.
bool TSFTPDisconnectAction::DoSFTPOperation(TSFTPConnectionObject& connection) {
  try {
    connection.Disconnect();
    LogInfo("Disconnected");
  } catch (const std::exception& e) {
    LogWarning(e.what());
  }
  return true;
}

// clang-format off
const TClass& TSFTPDisconnectAction::Class() {
  static const TClass& info = Describe<TSFTPDisconnectAction, TSFTPBaseAction>("TSFTPDisconnectAction")
      .StoredAs("action.sftp.disconnect")
      .Title("SFTP Disconnect")
      .Summary("Ends an SFTP connection. It fails when there is none.");
  return info;
}

const TClass& TSFTPCheckIfConnectedAction::Class() {
  using T = TSFTPCheckIfConnectedAction;
  static const TClass& info = Describe<T, TSFTPStepAction>("TSFTPCheckIfConnectedAction")
      .Title("SFTP Check if Connected").HelpPage(9670)
      .StoredAs("action.sftp.checkconnected")
      .Summary("Fails when an SFTP connection was lost, or connects it again.")
      .Public<&T::AutoReConnect>("ReconnectIfNotConnected");
  return info;
}

}  // namespace Brantex
