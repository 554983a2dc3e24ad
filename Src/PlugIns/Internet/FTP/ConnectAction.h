#pragma once
#include "PlugIns/Internet/FTP/ConnectionObject.h"

namespace Brantex {

// The names of these types stand in older project files.
enum class TIdFTPTransferType { ftASCII, ftBinary };
CORVANE_ENUM(TIdFTPTransferType, "ftASCII: ASCII transfer mode", "ftBinary: Binary transfer mode")
enum class TIdFtpProxyType { fpcmNone, fpcmUserSite, fpcmSite, fpcmOpen, fpcmUserPass, fpcmTransparent };
CORVANE_ENUM(TIdFtpProxyType, "fpcmNone: No proxy", "fpcmUserSite: Log in as user@host", "fpcmSite: Send SITE host before the login",
             "fpcmOpen: Send OPEN host before the login", "fpcmUserPass: Both logins in one: user@proxyuser@host",
             "fpcmTransparent: Log in at the proxy, then at the server")
enum class TTLSMode { ImplicitTLS, ExplicitTLS, RequireTLS };
CORVANE_ENUM(TTLSMode, "ImplicitTLS", "ExplicitTLS", "RequireTLS")
enum class TFTPTlsVersion { tlsV1, tlsV1_1, tlsV1_2 };
CORVANE_ENUM(TFTPTlsVersion, "tlsV1", "tlsV1_1", "tlsV1_2")

// Brings a named connection into the project and connects it. The steps find it by its name.
class TFTPConnectionAction : public TConnectionUser {
 public:
  CORVANE_CLASS(TFTPConnectionAction)
  ~TFTPConnectionAction() override { FPlace.UnRegister(); }
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + GetConnectionName() + " ]"; }
  void GetHiddenProperties(TStrings& list) override;
  void Loaded() override;
  void BeforeDeletion() override;
  void ResetBuildStatus() override;
  bool Validate(TMwActionValidationError& error) override;
  bool Execute() override;

  const std::string& GetConnectionName() const { return FPlace.Name(); }
  void SetConnectionName(const std::string& value) { FPlace.SetName(value); }

  // The action's own settings; with UseGlobalOpt those of the machine take their place in a run.
  bool UseGlobalOpt = false;
  std::string FTPHost, UserID;
  TSecretText Password;
  int FTPPort = 21;

  int ConnectTimeoutInSec = 0;
  bool EnableKeepAlives = false, Passive = false, DetailedLogging = false, UseHOST = true, UseEPSV = false;
  TIdFTPTransferType TransferType = TIdFTPTransferType::ftBinary;
  bool UseProxy = false;
  std::string ProxyUsername;
  TSecretText ProxyPassword;
  std::string ProxyServer;
  int ProxyPort = 0;
  TSaid<TIdFtpProxyType> ProxyType = TIdFtpProxyType::fpcmNone;
  bool UseSSL = false, LogSSLNegotiation = false, AllowSelfSignedCertificate = false, EncryptDataChannel = false;
  TSet<TFTPTlsVersion> AllowedTLSVersions = {TFTPTlsVersion::tlsV1, TFTPTlsVersion::tlsV1_1, TFTPTlsVersion::tlsV1_2};
  std::string SSLCipherList;
  TFileName ClientCertificateFile;
  TSecretText ClientCertificatePassword;
  TTLSMode TLSMode = TTLSMode::ExplicitTLS;

 private:
  bool Configure(TFTPConnectObject& connection);
  bool ConfigureServer(TFtpSettings& settings);
  bool ConfigureProxy(TFtpSettings& settings);
  bool ConfigureTls(TFtpSettings& settings);
  bool Connect(TFTPConnectObject& connection);

  TConnectionPlace FPlace{*this, std::make_shared<TFTPConnectObject>()};
};

}  // namespace Brantex
