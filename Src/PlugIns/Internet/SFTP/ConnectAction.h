#pragma once
#include "Core/Actions/KeepsByID.h"
#include "PlugIns/Internet/SFTP/BaseAction.h"

namespace Brantex {

// Brings a named connection into the project and connects it. The steps find it by its name.
class TSFTPConnectAction : public TSFTPConnectionUser, public IKeepsByID {
 public:
  CORVANE_CLASS(TSFTPConnectAction)
  ~TSFTPConnectAction() override { FPlace.UnRegister(); }
  void Loaded() override;
  void BeforeDeletion() override;
  void ResetBuildStatus() override;
  bool Validate(TMwActionValidationError& error) override;
  bool Execute() override;

  const std::string& GetConnectionName() const { return FPlace.Name(); }
  void SetConnectionName(const std::string& value) { FPlace.SetName(value); }

  std::string Hostname, UserName;
  TSecretText Token;
  TFileName PrivateKeyFile;
  TSecretText PrivateToken;
  std::string ServerPublicKey;
  int Port = 22, KeepAlivePeriod = 10000, SocketTimeout = 10000;
  bool CachePublicKey = false, KeepAlive = true, FallbackToHighest = true, DisableCompression = false, ForceCompression = false;
  bool EnableLegacyKeyExchangeAlgorithms = true, VerboseLogging = false;
  TSFTPProtocolVersion ProtocolVersion = TSFTPProtocolVersion::SFTP6;

 private:
  bool Configure(TSFTPConnectionObject& connection);
  bool Connect(TSFTPConnectionObject& connection);
  void KeepServerKey(TSFTPConnectionObject& connection);
  std::string KeptKeyName(const TSFTPConnectionObject& connection) const;

  std::string FCachedKey, FCachedPlace;  // the key that was shown in this run, and by which server
  TConnectionPlace FPlace{*this, std::make_shared<TSFTPConnectionObject>()};
};

}  // namespace Brantex
