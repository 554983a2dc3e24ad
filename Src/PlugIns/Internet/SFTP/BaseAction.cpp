#include "PlugIns/Internet/SFTP/BaseAction.h"

namespace Brantex {

bool TSFTPConnectionUser::Use(const PSFTPConnection& connection, const std::function<bool()>& operation) {
  connection->EndIdling();
  connection->OnSendMessage = [this](const std::string& text, TStatusTag tag) { SendMessage(text, tag); };
  TFinally leave([&] {
    connection->OnSendMessage = nullptr;
    connection->BeginIdling();
  });
  return TConnectionUser::Use(connection, operation);
}

const TClass& TSFTPConnectionUser::Class() {
  static const TClass& info = Describe<TSFTPConnectionUser, TConnectionUser>("TSFTPConnectionUser").Abstract();
  return info;
}

// ---- Steps -----------------------------------------------------------------------------------------------------------------------------

bool TSFTPBaseAction::Execute() {
  if (ConnectionName.empty()) return LogError("Connection name is not set"), false;
  TAquiredObject<TSFTPConnectionObject> connection(GetProjectObjectService(), ConnectionName, TSFTPConnectionObject::kCategory);
  if (!connection) return LogError("Connection object not found: " + ConnectionName), false;
  return Use(connection.Get(), [&] { return EnsureConnected(*connection.Get()) && DoSFTPOperation(*connection.Get()); });
}

bool TSFTPBaseAction::EnsureConnected(TSFTPConnectionObject& connection) {
  if (connection.GetIsConnected()) return true;
  if (!AutoReConnect) return LogInfo("Not connected"), false;
  LogInfo("Not connected, attempting auto reconnect");
  try {
    connection.Connect();
  } catch (const std::exception& e) {
    return LogInfo(std::string("Error reconnecting : ") + e.what()), false;
  }
  return LogInfo("Connected OK."), true;
}

bool TSFTPBaseAction::Attempt(const std::string& failure, const std::function<void()>& request) {
  try {
    return request(), true;
  } catch (const std::exception& e) {
    return LogError(failure + e.what()), false;
  }
}

void TSFTPBaseAction::Store(const TVariableName& variable, const TVariant& value) {
  if (!IsVariableDefined(variable)) throw Exception("Variable not defined : " + variable);
  SetVariable(variable, value);
}

const TClass& TSFTPBaseAction::Class() {
  using T = TSFTPBaseAction;
  static const TClass& info = Describe<T, TSFTPConnectionUser>("TSFTPBaseAction")
      .Abstract()
      .Published<&T::ConnectionName>("ConnectionName")
          .Names<TConnectionName>().Category(TSFTPConnectionObject::kCategory).Help("As an SFTP Connect action names it")
      .Public<&T::AutoReConnect>("TryReconnect");
  return info;
}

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

const TClass& TSFTPDisconnectAction::Class() {
  static const TClass& info = Describe<TSFTPDisconnectAction, TSFTPBaseAction>("TSFTPDisconnectAction").StoredAs("action.sftp.disconnect")
      .Summary("Closes an SFTP connection.");
  return info;
}

const TClass& TSFTPCheckIfConnectedAction::Class() {
  using T = TSFTPCheckIfConnectedAction;
  static const TClass& info = Describe<T, TSFTPBaseAction>("TSFTPCheckIfConnectedAction")
      .StoredAs("action.sftp.checkconnected")
      .Summary("Looks whether an SFTP connection is still there. It can make a lost one again.")
      .Published<&T::AutoReConnect>("AutoReConnect").Default(false)
      .Public<&T::AutoReConnect>("ReconnectIfNotConnected");
  return info;
}

}  // namespace Brantex
