#include "PlugIns/Internet/FTP/ConnectAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/Validation.h"
#include "PlugIns/Internet/FTP/FTPOptions.h"

namespace Brantex {

void TFTPConnectionAction::Loaded() {
  TConnectionUser::Loaded();
  FPlace.Register();
}

void TFTPConnectionAction::BeforeDeletion() {
  TConnectionUser::BeforeDeletion();
  FPlace.UnRegister();
}

void TFTPConnectionAction::ResetBuildStatus() {
  TConnectionUser::ResetBuildStatus();
  if (!FPlace.IsRegistered()) return;
  TAquiredObject<TFTPConnectObject> connection(GetProjectObjectService(), GetConnectionName(), TFTPConnectObject::kCategory);
  if (connection) connection->Disconnect();
}

bool TFTPConnectionAction::Validate(TMwActionValidationError& error) {
  if (FPlace.IsRegistered()) return true;
  error.AddError("FTP Connection Name", GetConnectionName().empty() ? "Please specify a connection name."
                                                                    : "Duplicate FTP connections named " + GetConnectionName() + ".");
  return false;
}

void TFTPConnectionAction::GetHiddenProperties(TStrings& list) {
  TConnectionUser::GetHiddenProperties(list);
  AddLines(list, {"Cookie", "ProxyCookie"});
}

bool TFTPConnectionAction::Execute() {
  TAquiredObject<TFTPConnectObject> connection(FPlace.ServiceOfSteps(), GetConnectionName(), TFTPConnectObject::kCategory);
  if (!connection) return FailWith(*this, {"Connection object not found: " + GetConnectionName()});
  return Configure(*connection.Get()) && Use(connection.Get(), [&] { return Connect(*connection.Get()); });
}

bool TFTPConnectionAction::Configure(TFTPConnectObject& connection) {
  TFtpSettings settings;
  if (!ConfigureServer(settings) || !ConfigureTls(settings) || !ConfigureProxy(settings)) return false;
  settings.UseHostCommand = UseHOST;
  settings.Passive = Passive;
  settings.Extended = UseEPSV;
  settings.Ascii = TransferType == TFTPTransferType::ftASCII;
  settings.KeepAlive = EnableKeepAlives;
  connection.Settings = settings;
  connection.LogTls = LogSSLNegotiation;
  return true;
}

bool TFTPConnectionAction::ConfigureServer(TFtpSettings& settings) {
  const auto options = UseGlobalOpt ? FTPOptions() : nullptr;
  settings.Port = options ? options->FTPPort : FTPPort;
  return TryExpandExpression("Hostname", options ? options->FTPServer : FTPHost, settings.Host, true) &&
         TryExpandExpression("Username", options ? options->FTPUser : UserID, settings.UserName, false) &&
         TryExpandSecret(*this, "Password", options ? options->FTPPassword : Password, settings.Password, false);
}

bool TFTPConnectionAction::ConfigureTls(TFtpSettings& settings) {
  if (!UseSSL) return true;
  settings.Tls = TLSMode == TTLSMode::ImplicitTLS ? TFtpSettings::ImplicitTls : TFtpSettings::ExplicitTls;
  TTlsSettings& tls = settings.TlsSettings;
  tls.Allow1_0 = AllowedTLSVersions.Has(TFTPTlsVersion::tlsV1);
  tls.Allow1_1 = AllowedTLSVersions.Has(TFTPTlsVersion::tlsV1_1);
  tls.Allow1_2 = AllowedTLSVersions.Has(TFTPTlsVersion::tlsV1_2) || (!tls.Allow1_0 && !tls.Allow1_1);
  tls.CipherList = SSLCipherList;
  tls.AllowSelfSigned = AllowSelfSignedCertificate;
  settings.EncryptData = EncryptDataChannel;
  if (!EncryptDataChannel) LogWarning("Files and listings are sent in clear: \"Encrypt Data Channel\" is off.");
  return (ClientCertificateFile.empty() || TryExpandPath(*this, "Client Certificate File", ClientCertificateFile, tls.CertificateFile)) &&
         TryExpandSecret(*this, "Client Certificate Password", ClientCertificatePassword, tls.CertificatePassword, false);
}

bool TFTPConnectionAction::ConfigureProxy(TFtpSettings& settings) {
  if (!UseProxy) return true;
  settings.ProxyType = TFtpProxyType(ProxyType);
  settings.ProxyPort = ProxyPort;
  return TryExpandSecret(*this, "Proxy Password", ProxyPassword, settings.ProxyPassword, false) &&
         TryExpandExpression("Proxy Username", ProxyUsername, settings.ProxyUserName, false) &&
         TryExpandExpression("Proxy Server", ProxyServer, settings.ProxyHost, true);
}

bool TFTPConnectionAction::Connect(TFTPConnectObject& connection) {
  if (DetailedLogging) connection.OnMessage = [this](const std::string& text) { LogInfo(text); };
  TFinally quiet([&] { connection.OnMessage = nullptr; });
  LogInfo("Connection to host : " + connection.Settings.Host);
  try {
    connection.Connect(ConnectTimeoutInSec);
    return true;
  } catch (const Exception& e) {
    return FailWith(*this, {"Error Connecting to : " + connection.Settings.Host, e.Message()});
  }
}

const TClass& TFTPConnectionAction::Class() {
  using T = TFTPConnectionAction;
  static const TClass& info = Describe<T, TConnectionUser>("TFTPConnectionAction")
      .StoredAs("action.ftp.connect")
      .Summary("Logs in to an FTP server. The other FTP actions work over this connection, which they find by its name.")
      .Published<&T::EnableKeepAlives>("EnableKeepAlives").Default(false)
          .Help("So that no firewall closes the connection during a long transfer")
      .Published<&T::GetConnectionName, &T::SetConnectionName>("FTPConnectionName")
          .Help("The FTP actions that work over this connection name it")
      .Published<&T::ConnectTimeoutInSec>("ConnectTimeoutInSec").Default(0).Help("Seconds; 0: as long as the system waits")
      .Published<&T::UseGlobalOpt>("UseGlobalOpt").Default(false).Help("Take the server and the login from the machine's options")
      .Published<&T::FTPHost>("FTPHost")
      .Published<&T::FTPPort>("FTPPort").Default(21)
      .Published<&T::UserID>("UserID")
      .Published<&T::Password>("Cookie").Encrypted("FTPConnect")
      .Published<&T::Passive>("Passive").Default(false)
          .Help("This machine opens the connections for files: behind a firewall the only way")
      .Published<&T::DetailedLogging>("DetailedLogging").Default(false)
      .Published<&T::TransferType>("TransferType").Default(TFTPTransferType::ftBinary)
          .Help("ASCII changes the ends of lines to those of the other system")
      .Published<&T::UseProxy>("UseProxy").Default(false)
      .Published<&T::ProxyUsername>("ProxyUsername")
      .Published<&T::ProxyPassword>("ProxyCookie").Encrypted("FTPConnect")
      .Published<&T::ProxyServer>("ProxyServer")
      .Published<&T::ProxyPort>("ProxyPort").Default(0)
      .Published<&T::ProxyType>("ProxyType").Default(TFTPProxyType::fpcmNone)
      .Published<&T::UseHOST>("UseHOST").Default(true).Help("Name the host to a server that serves several")
      .Published<&T::UseSSL>("UseSSL").Default(false)
      .Published<&T::LogSSLNegotiation>("LogSSLNegotiation").Default(false)
      .Published<&T::AllowedTLSVersions>("AllowedTLSVersions")
      .Published<&T::AllowSelfSignedCertificate>("AllowSelfSignedCertificate").Default(false)
          .Help("Otherwise the certificate must come from an authority that this machine trusts")
      .Published<&T::SSLCipherList>("SSLCipherList").Help("As OpenSSL writes it; empty: the usual ones")
      .Published<&T::TLSMode>("TLSMode").Default(TTLSMode::ExplicitTLS)
          .Help("ImplicitTLS encrypts from the start (mostly port 990), the others after a command")
      .Published<&T::EncryptDataChannel>("EncryptDataChannel").Default(false).Help("Encrypt files and listings, too")
      .Published<&T::ClientCertificateFile>("ClientCertificateFile")
          .Help("A PEM file with the certificate and its key, for servers that ask for one")
      .Published<&T::ClientCertificatePassword>("ClientCertificatePassword").Encrypted("FTPConnect")
      .Published<&T::UseEPSV>("UseEPSV").Default(false).Help("The newer commands for connections for files; needed with IPv6")
      .Public<&T::Password>("Password").ScriptMember()
      .Public<&T::ProxyPassword>("ProxyPassword").ScriptMember();
  return info;
}

}  // namespace Brantex
