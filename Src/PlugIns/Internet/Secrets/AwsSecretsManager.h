#pragma once
#include "PlugIns/Internet/Secrets/GetSecretAction.h"
#include "Platform/DateTime.h"

namespace Brantex {

struct EAwsSecretsManagerException : Exception {
  using Exception::Exception;
};
struct EAwsAuthenticationException : EAwsSecretsManagerException {
  using EAwsSecretsManagerException::EAwsSecretsManagerException;
};

// Where the services are.
struct TAwsEndpoints {
  std::string Suffix = "amazonaws.com";
  std::string Metadata = "http://169.254.169.254";
};
TAwsEndpoints& AwsEndpoints();

enum class TAwsAuthType { StaticCredentials, EC2InstanceRole, DefaultCredentials };
CORVANE_ENUM(TAwsAuthType, "StaticCredentials: AWS Signature v4", "EC2InstanceRole: IAM Roles for EC2",
             "DefaultCredentials: Default or Profile")

struct TAwsCredentials {
  std::string AccessKeyId, SecretAccessKey, SessionToken;
};

// Reads secrets of one region. Failures are EAwsSecretsManagerException.
class TAwsSecretsManagerClient {
 public:
  // The credentials are for the type StaticCredentials, the profile (of the user's AWS files; empty: the usual one) is for
  // DefaultCredentials.
  TAwsSecretsManagerClient(const TStoreCaller& caller, TAwsAuthType authType, std::string region, TAwsCredentials credentials,
                           std::string profile)
      : FCaller(caller),
        FAuthType(authType),
        FRegion(std::move(region)),
        FCredentials(std::move(credentials)),
        FProfile(std::move(profile)) {}
  std::string GetSecret(const std::string& id, const std::string& versionId, const std::string& versionStage);

 private:
  void FindCredentials();
  void FindRegion(const std::string& profile);
  void FetchInstanceRoleCredentials();
  std::string Ask(const std::string& id, const std::string& body);
  [[noreturn]] void ThrowAnswer(const std::string& id, const TStoreAnswer& answer) const;

  const TStoreCaller& FCaller;
  TAwsAuthType FAuthType;
  std::string FRegion;
  TAwsCredentials FCredentials;
  std::string FProfile;
};

class TAWSGetSecretAction : public TGetSecretAction {
 public:
  CORVANE_CLASS(TAWSGetSecretAction)
  bool Validate(TMwActionValidationError& error) override;
  bool Execute() override;

  TAwsAuthType AuthType = TAwsAuthType::StaticCredentials;
  std::string Region = "us-east-1", Profile, AccessKey, SecretKey, SecretName, SecretVersion, SecretVersionStage;
};

}  // namespace Brantex
