#pragma once
#include <variant>

#include "Core/Options/Interfaces.h"
#include "Platform/DateTime.h"
#include "PlugIns/Internet/Secrets/AzureCertificate.h"
#include "PlugIns/Internet/Secrets/GetSecretAction.h"

namespace Brantex {

struct EAzureKeyVaultException : Exception {
  using Exception::Exception;
};
struct EAzureAuthenticationException : EAzureKeyVaultException {
  using EAzureKeyVaultException::EAzureKeyVaultException;
};

// Where the services are: national clouds have others.
class TAzureOptions : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TAzureOptions)
  TAzureOptions() : TMwOptionsObject({.Name = "Azure Key Vault", .Key = "AzureKeyVault", .Category = "Internet"}) {}

  std::string LoginHost = "login.microsoftonline.com", VaultHost = "vault.azure.net", MetadataHost = "169.254.169.254";
};

// Who asks.
struct TAzureClientSecret {
  std::string Secret;
};
struct TAzureManagedIdentity {};  // of this machine; with a client ID one that a user has assigned to it
using TAzureProof = std::variant<TAzureClientSecret, TAzureCertCredential::PCredential, TAzureManagedIdentity>;

// Reads secrets of one key vault. Failures are EAzureKeyVaultException.
class TAzureKeyVaultClient {
 public:
  TAzureKeyVaultClient(const TStoreCaller& caller, std::string vaultName, std::string tenantId, std::string clientId, TAzureProof proof)
      : FCaller(caller),
        FVaultName(std::move(vaultName)),
        FTenantId(std::move(tenantId)),
        FClientId(std::move(clientId)),
        FProof(std::move(proof)) {}
  std::string GetSecret(const std::string& name, const std::string& version = {});

 private:
  const std::string& GetAccessToken();
  void AcquireToken();
  void AcquireManagedIdentityToken();
  void KeepToken(const TStoreJson& answer, const std::string& source, TDateTime expiry);
  TStoreAnswer Read(const std::string& resource);

  const TStoreCaller& FCaller;
  std::string FVaultName, FTenantId, FClientId;
  TAzureProof FProof;
  std::string FAccessToken;
  TDateTime FTokenExpiry;
};

enum class TAzureAuthType { atClientSecret, atCertFile, atCertStore, atSystemManaged, atUserManaged };
CORVANE_ENUM(TAzureAuthType, "atClientSecret: Client Secret", "atCertFile: Certificate File", "atCertStore: Certificate Store",
             "atSystemManaged: System Assigned Managed Identity", "atUserManaged: User Assigned Managed Identity")

class TAzureKVGetSecretAction : public TGetSecretAction {
 public:
  CORVANE_CLASS(TAzureKVGetSecretAction)
  bool Validate(TMwActionValidationError& error) override;
  bool Execute() override;

  TAzureAuthType AuthType = TAzureAuthType::atClientSecret;
  std::string TenentId, ClientId, ClientSecret;
  TFileName CertificateFile;
  std::string CertificatePassword, CertificateThumbprint, VaultName, SecretName;
  TCertificateStoreLocation CertificateStoreLocation = TCertificateStoreLocation::CurrentUser;
  TCertificateStoreName CertificateStoreName = TCertificateStoreName::My;

 private:
  bool HasTenant() const { return AuthType <= TAzureAuthType::atCertStore; }
  bool HasClient() const { return AuthType != TAzureAuthType::atSystemManaged; }
  bool ExpandProof(std::string& proof, std::string& password);
  TAzureProof Proof(const std::string& proof, const std::string& password) const;
};

}  // namespace Brantex
