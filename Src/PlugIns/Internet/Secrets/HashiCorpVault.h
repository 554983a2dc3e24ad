#pragma once
#include "PlugIns/Internet/Secrets/GetSecretAction.h"
#include "Platform/DateTime.h"

namespace Brantex {

struct EHashiCorpVaultException : Exception {
  using Exception::Exception;
};
struct EHashiCorpVaultAuthException : EHashiCorpVaultException {
  using EHashiCorpVaultException::EHashiCorpVaultException;
};

enum class THashiCorpVaultAuthType { Token, AppRole, Ldap, UserPass };
CORVANE_ENUM(THashiCorpVaultAuthType, "Token", "AppRole", "Ldap", "UserPass")

struct THashiCorpVaultLogin {
  THashiCorpVaultAuthType AuthType = THashiCorpVaultAuthType::Token;
  std::string Name;           // role ID or user
  std::string Secret;         // token, secret ID or password
  std::string AuthMountPath;  // where the server has the method of the login
};

// Reads secrets of a key/value engine, version 2. Failures are EHashiCorpVaultException.
class THashiCorpVaultClient {
 public:
  THashiCorpVaultClient(const TStoreCaller& caller, const std::string& address, const std::string& mountPath, THashiCorpVaultLogin login);
  std::string GetSecret(const std::string& path, const std::string& key, int64_t version);  // version 0: the latest

 private:
  const std::string& GetToken();
  void LogIn();
  void InvalidateToken();
  TStoreAnswer Call(THttpMethod method, const std::string& resource, const TStoreServer::TPrepare& prepare);
  TStoreAnswer Read(const std::string& resource);
  std::string ReadSecretResponse(const std::string& path, int64_t version);

  const TStoreCaller& FCaller;
  std::string FAddress, FMountPath, FToken;
  THashiCorpVaultLogin FLogin;
  TDateTime FTokenExpiry;
};

class THashiCorpVaultGetSecretAction : public TGetSecretAction {
 public:
  CORVANE_CLASS(THashiCorpVaultGetSecretAction)
  bool Validate(TMwActionValidationError& error) override;
  bool Execute() override;

  THashiCorpVaultAuthType AuthType = THashiCorpVaultAuthType::Token;
  std::string VaultAddress, VaultToken, MountPath = "secret", SecretPath, SecretKey, RoleId, SecretdId, UserName, Password;
  int64_t SecretVersion = 0;

 private:
  bool ExpandLogin(THashiCorpVaultLogin& login);
};

}  // namespace Brantex
