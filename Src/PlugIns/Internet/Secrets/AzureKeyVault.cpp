#include "PlugIns/Internet/Secrets/AzureKeyVault.h"

#include "Core/Options/Service.h"
#include "Platform/Environment.h"
#include "Platform/Format.h"
#include "PlugIns/Internet/ServerAction.h"

namespace Brantex {
namespace {

using enum TAzureAuthType;

std::string HostOf(std::string TAzureOptions::*setting, const char* name) {
  const auto options = OptionsService().Find<TAzureOptions>();
  options->Require({name});
  const std::string text(Text::Trim((*options).*setting));  // some write the whole address
  const size_t begin = text.find("://") == text.npos ? 0 : text.find("://") + 3;
  return CheckedHost(text.substr(begin, text.find('/', begin) - begin));
}

std::string VaultHost() { return HostOf(&TAzureOptions::VaultHost, "VaultHost"); }
std::string ResourceId() { return "https://" + VaultHost(); }

}  // namespace

// clang-format off
const TClass& TAzureOptions::Class() {
  using T = TAzureOptions;
  static const TClass& info = Describe<T, TMwOptionsObject>("TAzureOptions")
      .Published<&T::LoginHost>("LoginHost").Caption("Login server")
          .Help("login.microsoftonline.com; national clouds have one of their own")
      .Published<&T::VaultHost>("VaultHost").Caption("Key vaults end with")
          .Help("What follows the name of a vault in its address: vault.azure.net; national clouds have one of their own")
      .Published<&T::MetadataHost>("MetadataHost").Caption("Metadata server")
          .Help("Where a machine of the cloud asks for its managed identity");
  return info;
}
// clang-format on

// ---- Tokens ----------------------------------------------------------------------------------------------------------------------------

const std::string& TAzureKeyVaultClient::GetAccessToken() {
  if (!FAccessToken.empty() && Now() < FTokenExpiry) return FAccessToken;
  const bool isManaged = std::holds_alternative<TAzureManagedIdentity>(FProof);
  try {
    isManaged ? AcquireManagedIdentityToken() : AcquireToken();
  } catch (const EAzureAuthenticationException&) {
    throw;
  } catch (const std::exception& e) {
    throw EAzureAuthenticationException(
        std::string(isManaged ? "Error acquiring managed identity token: " : "Error acquiring access token: ") + e.what());
  }
  return FAccessToken;
}

void TAzureKeyVaultClient::AcquireToken() {
  const std::string endpoint =
      "https://" + HostOf(&TAzureOptions::LoginHost, "LoginHost") + "/" + EncodePath(FTenantId) + "/oauth2/v2.0/token";
  const TStoreAnswer answer = TStoreServer(FCaller, endpoint).Send(THttpMethod::POST, "", [&](TRequest& request) {
    request.WithAccept("application/json")->WithContentType("application/x-www-form-urlencoded");
    request.WithParameter("grant_type", "client_credentials")
        ->WithParameter("client_id", FClientId)
        ->WithParameter("scope", ResourceId() + "/.default");
    if (const auto* secret = std::get_if<TAzureClientSecret>(&FProof)) {
      request.WithParameter("client_secret", secret->Secret);
    } else {
      const std::string assertion = BuildClientAssertion(*std::get<TAzureCertCredential::PCredential>(FProof), FClientId, endpoint);
      FCaller.KeepSecret(assertion);
      request.WithParameter("client_assertion_type", "urn:ietf:params:oauth:client-assertion-type:jwt-bearer")
          ->WithParameter("client_assertion", assertion);
    }
  });
  if (answer.Status != 200) {
    throw EAzureAuthenticationException(Format("Failed to acquire access token. HTTP %d: %s", {answer.Status, Text::Repair(answer.Body)}));
  }
  const TStoreJson token(answer.Body, "Failed to parse token response");
  const auto lifetime = TryStrToInt(token.Text("expires_in").value_or(""));
  KeepToken(token, "token", IncSecond(Now(), lifetime ? *lifetime - 300 : 55 * 60));
}

void TAzureKeyVaultClient::AcquireManagedIdentityToken() {
  const std::string endpoint = Environment::Get("IDENTITY_ENDPOINT"), header = Environment::Get("IDENTITY_HEADER");
  const bool isAppService = !endpoint.empty() && !header.empty();
  std::string resource = isAppService ? "?api-version=2019-08-01" : "/metadata/identity/oauth2/token?api-version=2018-02-01";
  resource += "&resource=" + UrlEncode(ResourceId());
  if (!FClientId.empty()) resource += "&client_id=" + UrlEncode(FClientId);
  if (isAppService) FCaller.KeepSecret(header);
  const TStoreAnswer answer =
      TStoreServer(FCaller, isAppService ? endpoint : "http://" + HostOf(&TAzureOptions::MetadataHost, "MetadataHost"))
          .WithoutProxy()
          .GetPatiently(resource, [&](TRequest& request) {
            request.WithAccept("application/json")
                ->WithHeader(isAppService ? "X-IDENTITY-HEADER" : "Metadata", isAppService ? header : "true");
          });
  if (answer.Status != 200) {
    throw EAzureAuthenticationException(
        Format("Failed to acquire managed identity token. HTTP %d: %s", {answer.Status, Text::Repair(answer.Body)}));
  }
  const TStoreJson token(answer.Body, "Failed to parse managed identity token response");
  const int64_t expiry = TryStrToInt(token.Text("expires_on").value_or("")).value_or(0);
  KeepToken(token, "managed identity", expiry > 0 ? IncSecond(FromUnixTime(double(expiry)), -300) : IncSecond(Now(), 55 * 60));
}

void TAzureKeyVaultClient::KeepToken(const TStoreJson& answer, const std::string& source, TDateTime expiry) {
  const auto token = answer.Text("access_token");
  if (!token) throw EAzureAuthenticationException("access_token not found in " + source + " response");
  FCaller.KeepSecret(*token);
  FAccessToken = *token;
  FTokenExpiry = expiry;
}

// ---- Secrets ---------------------------------------------------------------------------------------------------------------------------

TStoreAnswer TAzureKeyVaultClient::Read(const std::string& resource) {
  const std::string token = GetAccessToken();
  return TStoreServer(FCaller, "https://" + HostLabel(FVaultName) + "." + VaultHost())
      .Send(THttpMethod::GET, resource,
            [&](TRequest& request) { request.WithHeader("Authorization", "Bearer " + token)->WithAccept("application/json"); });
}

std::string TAzureKeyVaultClient::GetSecret(const std::string& name, const std::string& version) {
  if (name.empty()) throw EAzureKeyVaultException("Secret name cannot be empty");
  try {
    const std::string resource = "/secrets/" + EncodePath(name) + (version.empty() ? "" : "/" + EncodePath(version)) + "?api-version=7.4";
    TStoreAnswer answer = Read(resource);
    auto fail = [&](const std::string& message) {
      throw EAzureKeyVaultException(message + Format(" HTTP %d: %s", {answer.Status, Text::Repair(answer.Body)}));
    };
    if (answer.Status == 401) {  // the token may have been withdrawn
      FAccessToken.clear();
      answer = Read(resource);
      if (answer.Status != 200) fail("Failed to retrieve secret \"" + name + "\" after token refresh.");
    }
    if (answer.Status == 403)
      fail("Access denied to secret \"" + name + "\". Ensure the application has \"Get\" secret permission on the Key Vault.");
    if (answer.Status == 404) fail("Secret \"" + name + "\" not found in vault \"" + FVaultName + "\".");
    if (answer.Status != 200) fail("Failed to retrieve secret \"" + name + "\".");
    const auto value = TStoreJson(answer.Body, "Failed to parse JSON response").Text("value");
    if (!value) throw EAzureKeyVaultException("Field \"value\" not found in JSON response");
    return *value;
  } catch (const EAzureKeyVaultException&) {
    throw;
  } catch (const std::exception& e) {
    throw EAzureKeyVaultException("Error retrieving secret \"" + name + "\": " + e.what());
  }
}

// ---- The action ------------------------------------------------------------------------------------------------------------------------

bool TAzureKVGetSecretAction::ExpandProof(std::string& proof, std::string& password) {
  switch (AuthType) {
    case atClientSecret: return TryExpandAll({{"ClientSecret", ClientSecret, proof, true}});
    case atCertFile:
      return TryExpandAll({{"CertificateFile", CertificateFile, proof}, {"CertificatePassword", CertificatePassword, password, true}});
    case atCertStore: return TryExpandAll({{"CertificateThumbprint", CertificateThumbprint, proof}});
    default: return true;
  }
}

TAzureProof TAzureKVGetSecretAction::Proof(const std::string& proof, const std::string& password) const {
  switch (AuthType) {
    case atClientSecret: return TAzureClientSecret{proof};
    case atCertFile: return TAzureCertCredential::CreateFromPfxFile(proof, password);
    case atCertStore: return TAzureCertCredential::CreateFromStore(proof, CertificateStoreLocation, CertificateStoreName);
    default: return TAzureManagedIdentity{};
  }
}

bool TAzureKVGetSecretAction::Execute() {
  std::string tenant, client, proof, password, vault, name, variable;
  if ((HasTenant() && !TryExpandAll({{"TenentId", TenentId, tenant}})) ||
      (HasClient() && !TryExpandAll({{"ClientId", ClientId, client}})) || !ExpandProof(proof, password) ||
      !TryExpandAll({{"VaultName", VaultName, vault}, {"SecretName", SecretName, name}, {"VariableName", VariableName, variable}})) {
    return false;
  }
  return Fetch(variable, "Getting secret from keyvault : " + vault, "Error retrieving secret : ", [&](const TStoreCaller& caller) {
    return TAzureKeyVaultClient(caller, vault, tenant, client, Proof(proof, password)).GetSecret(name);
  });
}

bool TAzureKVGetSecretAction::Validate(TMwActionValidationError& error) {
  bool isValid = RequireAll(error, {{"VaultName", VaultName, "Vault Name is required"},
                                    {"SecretName", SecretName, "Secret Name is required"},
                                    {"VariableName", VariableName, "Variable is required"}});
  if (HasTenant()) isValid &= RequireAll(error, {{"TenentId", TenentId, "TenentId is required"}});
  if (HasClient()) isValid &= RequireAll(error, {{"ClientId", ClientId, "ClientId is required"}});
  if (AuthType == atClientSecret) isValid &= RequireAll(error, {{"ClientSecret", ClientSecret, "ClientSecret is required"}});
  if (AuthType == atCertFile) isValid &= RequireAll(error, {{"CertificateFile", CertificateFile, "CertificateFile is required"}});
  if (AuthType == atCertStore)
    isValid &= RequireAll(error, {{"CertificateThumbprint", CertificateThumbprint, "CertificateThumbprint is required"}});
  return isValid;
}

// clang-format off
const TClass& TAzureKVGetSecretAction::Class() {
  using T = TAzureKVGetSecretAction;
  static const TClass& info = Describe<T, TGetSecretAction>("TAzureKVGetSecretAction")
      .Title("Azure Key Vault - Get Secret").HelpPage(50200)
      .StoredAs("action.azure.kv.getsecret")
      .Summary("Reads a secret from an Azure key vault into a variable.")
      .Sample(R"(action.azure.kv.getsecret
begin
  vaultname = team
  secretname = "database"
  authtype = atSystemManaged
  variablename = NAME
end)")
      .Section("Secret")
      .Published<&T::VaultName>("VaultName").Caption("Vault name")
          .Help("The first part of the vault's address: team for https://team.vault.azure.net. Where the others end otherwise, the "
                "options say so")
      .Published<&T::SecretName>("SecretName").Caption("Secret name")
      .Published<&T::VariableName>("VariableName").Caption("Save to variable").Help("A password variable, so that nothing shows the secret")
      .Section("Authentication")
      .Published<&T::AuthType>("AuthType").Default(TAzureAuthType::atClientSecret).Caption("Authentication type")
      .Published<&T::TenentId>("TenentId").Caption("Tenant ID").Help("Not for a managed identity")
      .Published<&T::ClientId>("ClientId").Caption("Client ID").Help("Of the application, or of the identity that a user has assigned")
      .Published<&T::ClientSecret>("ClientSecret").Encrypted().Caption("Client secret")
      .Published<&T::CertificateFile>("CertificateFile").Caption("Certificate file").Help("A PFX file with its key")
      .Published<&T::CertificatePassword>("CertificatePassword").Encrypted().Caption("Certificate password")
      .Published<&T::CertificateThumbprint>("CertificateThumbprint").Caption("Certificate thumbprint")
          .Help("SHA-1, in 40 hexadecimal digits: of a certificate in the store")
      .Published<&T::CertificateStoreLocation>("CertificateStoreLocation").Default(TCertificateStoreLocation::CurrentUser)
          .Caption("Certificate store")
      .Published<&T::CertificateStoreName>("CertificateStoreName").Default(TCertificateStoreName::My).Caption("Store name");
  return info;
}

}  // namespace Brantex
