#pragma once
#include "PlugIns/Internet/SFTP/BaseAction.h"

namespace Brantex {

// Brings a named connection into the project and connects it. The steps find it by its name.
class TSFTPConnectAction : public TSFTPConnectionUser {
 public:
  CORVANE_CLASS(TSFTPConnectAction)
  ~TSFTPConnectAction() override;
  std::string GetActionName() const override { return "SFTP Connect"; }
  int GetHelpTopicID() override { return 9650; }
  void Loaded() override;
  void BeforeDeletion() override;
  void ResetBuildStatus() override;
  bool Validate(TMwActionValidationError& error) override;
  bool Execute() override;

  const std::string& GetConnectionName() const { return FConnectionName; }
  void SetConnectionName(const std::string& value);  // "Copy of " goes before a name that is taken; an empty one changes nothing

  std::string Hostname, UserName, Token, PrivateKeyFile, PrivateToken, ServerPublicKey;
  int Port = 22, KeepAlivePeriod = 10000, SocketTimeout = 10000;
  bool CachePublicKey = false, KeepAlive = true, FallbackToHighest = true, DisableCompression = false, ForceCompression = false;
  bool EnableLegacyKeyExchangeAlgorithms = true, VerboseLogging = false;
  TSFTPProtocolVersion ProtocolVersion = TSFTPProtocolVersion::SFTP6;

 private:
  void Register();
  void UnRegister();
  bool IsRegistered() const;
  bool IsUsedHere() const;
  std::shared_ptr<IProjectObjectService> ServiceOfSteps() const;
  bool Configure(TSFTPConnectionObject& connection);
  bool Connect(TSFTPConnectionObject& connection);
  void KeepServerKey(TSFTPConnectionObject& connection);
  std::string KeptKeyName(const TSFTPConnectionObject& connection) const;

  std::string FConnectionName;
  PSFTPConnection FConnection = std::make_shared<TSFTPConnectionObject>();
};

}  // namespace Brantex
