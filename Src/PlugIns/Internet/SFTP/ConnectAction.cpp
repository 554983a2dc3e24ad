#include "PlugIns/Internet/SFTP/ConnectAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/Actions/Validation.h"
#include "Core/ProjectObjects/Info.h"
#include "PlugIns/Internet/ServerAction.h"

namespace Brantex {

void TSFTPConnectAction::Loaded() {
  TSFTPConnectionUser::Loaded();
  FPlace.Register();
}

void TSFTPConnectAction::BeforeDeletion() {
  TSFTPConnectionUser::BeforeDeletion();
  FPlace.UnRegister();
}

void TSFTPConnectAction::ResetBuildStatus() {
  TSFTPConnectionUser::ResetBuildStatus();
  FPlace.Disconnect<TSFTPConnectionObject>();
}

bool TSFTPConnectAction::Validate(TMwActionValidationError& error) {
  if (!GetConnectionName().empty()) return true;
  error.AddError("ConnectionName", "Please specify a connection name.");
  return false;
}

bool TSFTPConnectAction::Execute() {
  return FPlace.With<TSFTPConnectionObject>([this](const std::shared_ptr<TSFTPConnectionObject>& connection) {
    return Configure(*connection) && Use(connection, [&] { return Connect(*connection); });
  });
}

bool TSFTPConnectAction::Configure(TSFTPConnectionObject& connection) {
  std::string host, user, password, keyFile, keyPassword, serverKey;
  if (!Expand("Hostname", Hostname, host) || !Expand("UserName", UserName, user) || !Expand("Password", Token, password, MayBeEmpty) ||
      !Expand("PrivateKeyFile", PrivateKeyFile, keyFile, MayBeEmpty) ||
      !Expand("PrivateKeyPassword", PrivateToken, keyPassword, MayBeEmpty) ||
      !Expand("ExpectedServerKey", ServerPublicKey, serverKey, MayBeEmpty)) {
    return false;
  }
  host = Text::Trim(host);
  connection.Port = PortOf(host, Port);
  connection.HostName = host;
  LogInfo("Connecting to " + host + " on port " + std::to_string(connection.Port));
  connection.UserName = Text::Trim(user);
  connection.Password = password;
  connection.PrivateKeyFile = keyFile;
  connection.PrivateKeyPassword = keyPassword;
  connection.ExpectedServerKey = serverKey;
  connection.SocketTimeout = SocketTimeout;
  connection.KeepAlive = KeepAlive;
  connection.KeepAlivePeriod = KeepAlivePeriod;
  connection.DisableCompression = DisableCompression;
  connection.ForceCompression = ForceCompression;
  connection.Verbose = VerboseLogging;
  connection.ProtocolVersion = ProtocolVersion;
  connection.Fallback = FallbackToHighest;
  connection.SetEnableLegacyKeyExchangeAlgorithms(EnableLegacyKeyExchangeAlgorithms);
  const bool isOfAnother = ServerPublicKey == FCachedKey && KeptKeyName(connection) != FCachedPlace;  // the host has changed since
  connection.AcceptNewServerKey = CachePublicKey && (ServerPublicKey.empty() || isOfAnother);
  if (connection.AcceptNewServerKey)
    connection.ExpectedServerKey = GetProject()->GetInfo().ActionRetrieveValue(GetOriginalActionID(), KeptKeyName(connection));
  return true;
}

bool TSFTPConnectAction::Connect(TSFTPConnectionObject& connection) {
  try {
    connection.Connect();
    if (connection.AcceptNewServerKey) KeepServerKey(connection);
    return true;
  } catch (const std::exception& e) {
    LogError(e.what());
    return false;
  }
}

// Whoever connects next must meet the same server: this action, a step that connects again, and the runs to come, which the project's file
// doesn't tell since no run saves it.
void TSFTPConnectAction::KeepServerKey(TSFTPConnectionObject& connection) {
  const std::string key = connection.GetReceivedServerKey();
  if (connection.ExpectedServerKey.empty()) LogInfo("Server public key cached: " + key);
  ServerPublicKey = connection.ExpectedServerKey = FCachedKey = key;
  FCachedPlace = KeptKeyName(connection);
  connection.AcceptNewServerKey = false;
  GetProject()->GetInfo().ActionPersistValue(GetOriginalActionID(), KeptKeyName(connection), key);
}

// The name of an XML attribute.
std::string TSFTPConnectAction::KeptKeyName(const TSFTPConnectionObject& connection) const {
  std::string name = "ServerKey-" + connection.HostName + "-" + std::to_string(connection.Port);
  for (char& c : name) {
    if (!std::isalnum(uint8_t(c)) && c != '-' && c != '.') c = '_';
  }
  return name;
}

// clang-format off
const TClass& TSFTPConnectAction::Class() {
  using T = TSFTPConnectAction;
  static const TClass& info = Describe<T, TSFTPConnectionUser>("TSFTPConnectAction")
      .Title("SFTP Connect", "scp ssh").HelpPage(9650)
      .StoredAs("action.sftp.connect")
      .Summary("Connects to an SFTP server, for the SFTP actions that follow.")
      .Sample(R"(action.sftp.connect
begin
  connectionname = MyServer
  hostname = sftp.example.com
  username = me
  privatekeyfile = "%HOME%/.ssh/id_ed25519"
  serverpublickey = "SHA256:..."
end
action.sftp.file.upload
begin
  connectionname = MyServer
  sourcefile = "%PROJECTDIR%/file.txt"
  destinationfile = "folder/"
end
action.sftp.disconnect
begin
  connectionname = MyServer
end)")
      .Published<&T::GetConnectionName, &T::SetConnectionName>("ConnectionName").Caption("Connection name")
          .Help("A name of your choice, by which the other SFTP actions find the connection")
      .Section("Server")
      .Published<&T::Hostname>("Hostname").Caption("Host name")
      .Published<&T::Port>("Port").Default(22)
      .Published<&T::ServerPublicKey>("ServerPublicKey").Caption("Server public key")
          .Help("The fingerprint of the key that the server must show: 32 digits of MD5, or SHA256:... The log of a first try shows it")
      .Published<&T::CachePublicKey>("CachePublicKey").Caption("Cache public key")
          .Help("While no key is entered, trust the one that the server shows first, and only that one from then on")
      .Section("Authentication")
      .Published<&T::UserName>("UserName").Caption("Username")
      .Published<&T::Token>("Token").Encrypted().Hidden().Caption("Password")
      .Published<&T::PrivateKeyFile>("PrivateKeyFile").Caption("Private key file")
          .Help("In place of the password: a key such as %HOME%/.ssh/id_ed25519, of OpenSSH, OpenSSL or PuTTY or of the form SSH2 (~ isn't known here)")
      .Published<&T::PrivateToken>("PrivateToken").Encrypted().Hidden().Caption("Private key password")
      .Section("Options")
      .Published<&T::SocketTimeout>("SocketTimeout").Default(10000).Caption("Time limit").Help("Milliseconds for connecting; 0 is without limit")
      .Published<&T::KeepAlive>("KeepAlive").Default(true).Caption("Keep connection alive")
      .Published<&T::KeepAlivePeriod>("KeepAlivePeriod").Default(10000).Help("Milliseconds after which the server is asked whether it is still there")
      .Published<&T::ProtocolVersion>("ProtocolVersion").Default(TSFTPProtocolVersion::SFTP6).Caption("SFTP protocol version")
      .Published<&T::FallbackToHighest>("FallbackToHighest").Default(true).Caption("Fallback to highest available")
          .Help("Take the highest version that the server has; most have only SFTP3")
      .Published<&T::DisableCompression>("DisableCompression").Default(false)
      .Published<&T::ForceCompression>("ForceCompression").Default(false).Help("Fail when the server can't compress")
      .Published<&T::EnableLegacyKeyExchangeAlgorithms>("EnableLegacyKeyExchangeAlgorithms").Default(true)
          .Caption("Legacy key exchanges").Help("Offer the Diffie-Hellman ones, which older servers need")
      .Published<&T::VerboseLogging>("VerboseLogging").Default(false).Help("Log what both sides agree on");
  return info;
}

}  // namespace Brantex
