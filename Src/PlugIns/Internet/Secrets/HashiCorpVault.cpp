#include "PlugIns/Internet/Secrets/HashiCorpVault.h"

#include "Platform/Format.h"

namespace Brantex {
namespace {

using enum THashiCorpVaultAuthType;

std::string InJson(const std::string& text) { return "\"" + TYAMLCharUtils::EscapeStringForJSON(text) + "\""; }

// The server's own words, when it sends some.
std::string ExtractErrorMessage(const std::string& body) {
  try {
    const auto errors = TStoreJson(body, "").Member("errors");
    if (!errors || !errors->Node()->IsSequence()) return Text::Repair(body);
    std::vector<std::string> texts;
    for (int i = 0; i < errors->Node()->GetCount(); ++i) texts.push_back(errors->Node()->GetChild(i)->AsString());
    return Text::Join(texts, "; ");
  } catch (const Exception&) {
    return Text::Repair(body);
  }
}

}  // namespace

THashiCorpVaultClient::THashiCorpVaultClient(const TStoreCaller& caller, const std::string& address, const std::string& mountPath,
                                             THashiCorpVaultLogin login)
    : FCaller(caller), FAddress(address), FMountPath(mountPath), FLogin(std::move(login)) {
  if (FLogin.AuthType == Token) FToken = FLogin.Secret;
}

// ---- The server ------------------------------------------------------------------------------------------------------------------------

// A node that stands by names the one that works; it is asked once.
TStoreAnswer THashiCorpVaultClient::Call(THttpMethod method, const std::string& resource, const TStoreServer::TPrepare& prepare) {
  const TStoreAnswer answer = TStoreServer(FCaller, FAddress).Send(method, resource, prepare);
  const bool isRedirect = answer.Status == 301 || answer.Status == 302 || answer.Status == 307 || answer.Status == 308;
  const IUri target = isRedirect ? TUriFactory::TryParse(answer.Location) : nullptr;
  if (!target || (Text::StartsWith(FAddress, "https:") && !Text::Same(target->GetScheme(), "https"))) return answer;
  return TStoreServer(FCaller, target->GetBaseUriString()).Send(method, target->GetPathAndQuery(), prepare);
}

const std::string& THashiCorpVaultClient::GetToken() {
  if (FLogin.AuthType != Token && (FToken.empty() || Now() >= FTokenExpiry)) LogIn();
  return FToken;
}

void THashiCorpVaultClient::InvalidateToken() { FToken.clear(); }

void THashiCorpVaultClient::LogIn() {
  const bool isRole = FLogin.AuthType == AppRole;
  const std::string method = isRole ? "AppRole" : FLogin.AuthMountPath;
  const std::string body = isRole ? "{\"role_id\":" + InJson(FLogin.Name) + ",\"secret_id\":" + InJson(FLogin.Secret) + "}"
                                  : "{\"password\":" + InJson(FLogin.Secret) + "}";
  try {
    const std::string resource =
        "/v1/auth/" + EncodePath(FLogin.AuthMountPath, true) + "/login" + (isRole ? "" : "/" + EncodePath(FLogin.Name));
    const TStoreAnswer answer = Call(THttpMethod::POST, resource, [&](TRequest& request) {
      request.WithAccept("application/json")->WithContentType("application/json")->WithBody(body);
    });
    if (answer.Status != 200) {
      throw EHashiCorpVaultAuthException(
          Format("Failed to authenticate with %s. HTTP %d: %s", {method, answer.Status, ExtractErrorMessage(answer.Body)}));
    }
    const auto auth = TStoreJson(answer.Body, "Failed to parse " + method + " login response").Member("auth");
    if (!auth) throw EHashiCorpVaultAuthException("Field \"auth\" not found in login response");
    const auto token = auth->Text("client_token");
    if (!token) throw EHashiCorpVaultAuthException("Field \"auth.client_token\" not found in login response");
    FCaller.KeepSecret(*token);
    FToken = *token;
    const int64_t lease = TryStrToInt(auth->Text("lease_duration").value_or("")).value_or(0);
    FTokenExpiry = IncSecond(Now(), lease > 0 ? lease - 300 : 55 * 60);
  } catch (const EHashiCorpVaultException&) {
    throw;
  } catch (const std::exception& e) {
    throw EHashiCorpVaultAuthException("Error acquiring " + method + " token: " + e.what());
  }
}

TStoreAnswer THashiCorpVaultClient::Read(const std::string& resource) {
  const std::string token = GetToken();
  return Call(THttpMethod::GET, resource,
              [&](TRequest& request) { request.WithHeader("X-Vault-Token", token)->WithAccept("application/json"); });
}

std::string THashiCorpVaultClient::ReadSecretResponse(const std::string& path, int64_t version) {
  const std::string resource = "/v1/" + EncodePath(FMountPath, true) + "/data/" + EncodePath(path, true) +
                               (version > 0 ? "?version=" + std::to_string(version) : "");
  TStoreAnswer answer = Read(resource);
  auto fail = [&](const std::string& message) {
    throw EHashiCorpVaultException(message + Format(" HTTP %d: %s", {answer.Status, ExtractErrorMessage(answer.Body)}));
  };
  if (answer.Status == 403) {  // the token may have been withdrawn; a fixed one can't be had anew
    if (FLogin.AuthType != Token) {
      InvalidateToken();
      answer = Read(resource);
    }
    if (answer.Status != 200) fail("Access denied to secret at path \"" + path + "\" after token refresh.");
  }
  if (answer.Status == 404) fail("Secret not found at path \"" + path + "\" in mount \"" + FMountPath + "\".");
  if (answer.Status != 200) fail("Failed to retrieve secret at path \"" + path + "\".");
  return answer.Body;
}

std::string THashiCorpVaultClient::GetSecret(const std::string& path, const std::string& key, int64_t version) {
  if (path.empty()) throw EHashiCorpVaultException("Secret path cannot be empty");
  if (key.empty()) throw EHashiCorpVaultException("Secret key cannot be empty");
  try {
    const TStoreJson answer(ReadSecretResponse(path, version), "Failed to parse JSON response");
    const auto outer = answer.Member("data");
    if (!outer) throw EHashiCorpVaultException("Field \"data\" not found in response for path \"" + path + "\"");
    const auto data = outer->Member("data");
    if (!data) throw EHashiCorpVaultException("Field \"data.data\" not found in response for path \"" + path + "\"");
    const auto value = data->Text(key);
    if (!value) throw EHashiCorpVaultException("Key \"" + key + "\" not found in secret at path \"" + path + "\"");
    return *value;
  } catch (const EHashiCorpVaultException&) {
    throw;
  } catch (const std::exception& e) {
    throw EHashiCorpVaultException("Error retrieving secret at path \"" + path + "\": " + e.what());
  }
}

// ---- The action ------------------------------------------------------------------------------------------------------------------------

bool THashiCorpVaultGetSecretAction::ExpandLogin(THashiCorpVaultLogin& login) {
  login.AuthType = AuthType;
  switch (AuthType) {
    case Token: return TryExpandAll({{"VaultToken", VaultToken, login.Secret, true}});
    case AppRole:
      login.AuthMountPath = "approle";
      return TryExpandAll({{"RoleId", RoleId, login.Name}, {"SecretId", SecretdId, login.Secret, true}});
    default:
      login.AuthMountPath = AuthType == Ldap ? "ldap" : "userpass";
      return TryExpandAll({{"UserName", UserName, login.Name}, {"Password", Password, login.Secret, true}});
  }
}

bool THashiCorpVaultGetSecretAction::Execute() {
  std::string address, mount, path, key, variable;
  THashiCorpVaultLogin login;
  if (!TryExpandAll({{"VaultAddress", VaultAddress, address},
                     {"MountPath", MountPath, mount},
                     {"SecretPath", SecretPath, path},
                     {"SecretKey", SecretKey, key},
                     {"VariableName", VariableName, variable}}) ||
      !ExpandLogin(login)) {
    return false;
  }
  return Fetch(variable, "Getting secret from Vault : ", "", [&](const TStoreCaller& caller) {
    return THashiCorpVaultClient(caller, address, mount, login).GetSecret(path, key, SecretVersion);
  });
}

bool THashiCorpVaultGetSecretAction::Validate(TMwActionValidationError& error) {
  const bool isValid = RequireAll(error, {{"VaultAddress", VaultAddress, "VaultAddress is required"},
                                          {"MountPath", MountPath, "MountPath is required"},
                                          {"SecretPath", SecretPath, "SecretPath is required"},
                                          {"VariableName", VariableName, "VariableName is required"}});
  if (AuthType == Token) return RequireAll(error, {{"VaultToken", VaultToken, "VaultToken is required"}}) && isValid;
  if (AuthType == AppRole) {
    return RequireAll(error, {{"RoleId", RoleId, "RoleId is required"}, {"SecretdId", SecretdId, "SecretId is required"}}) && isValid;
  }
  return RequireAll(error, {{"UserName", UserName, "UserName is required"}, {"Password", Password, "Password is required"}}) && isValid;
}

// clang-format off
const TClass& THashiCorpVaultGetSecretAction::Class() {
  using T = THashiCorpVaultGetSecretAction;
  static const TClass& info = Describe<T, TGetSecretAction>("THashiCorpVaultGetSecretAction")
      .Title("HashiCorp Vault - Get Secret").HelpPage(50202)
      .StoredAs("action.hashicorp.vault.getsecret")
      .Summary("Reads a secret from a HashiCorp Vault server into a variable.")
      .Sample(R"(action.hashicorp.vault.getsecret
begin
  vaultaddress = "https://vault.example.com:8200"
  secretpath = apps/web
  secretkey = password
  authtype = AppRole
  roleid = "..."
  variablename = NAME
end)", R"(It needs a secret, too: "corvane encrypt Build.cvp5 action.hashicorp.vault.getsecret.secretdid" makes its line.)")
      .Section("Secret")
      .Published<&T::VaultAddress>("VaultAddress").Caption("Vault address")
          .Help("With http:// or https://, such as https://vault.example.com:8200")
      .Published<&T::MountPath>("MountPath").Caption("Mount path").Help("Of the key/value engine, version 2; without / at its end")
      .Published<&T::SecretPath>("SecretPath").Caption("Secret path")
          .Help("Below the mount path, such as apps/web: without / in front and without data/")
      .Published<&T::SecretKey>("SecretKey").Caption("Secret key").Help("The name of the value in the secret, such as password")
      .Published<&T::SecretVersion>("SecretVersion").Default(0).Caption("Secret version").Help("0 is the latest")
      .Published<&T::VariableName>("VariableName").Caption("Save to variable").Help("A password variable, so that nothing shows the secret")
      .Section("Authentication")
      .Published<&T::AuthType>("AuthType").Default(THashiCorpVaultAuthType::Token).Caption("Authentication type")
      .Published<&T::VaultToken>("VaultToken").Encrypted().Caption("Vault token")
      .Published<&T::RoleId>("RoleId").Caption("Role ID").Help("For AppRole")
      .Published<&T::SecretdId>("SecretdId").Encrypted().Caption("Secret ID").Help("For AppRole")
      .Published<&T::UserName>("UserName").Caption("User name").Help("For Ldap and UserPass")
      .Published<&T::Password>("Password").Encrypted().Help("For Ldap and UserPass");
  return info;
}

}  // namespace Brantex
