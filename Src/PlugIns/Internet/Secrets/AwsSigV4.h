#pragma once
#include <map>
#include <string>

namespace Brantex {

// Signs requests by Signature Version 4.
class TAwsSigV4Signer {
 public:
  TAwsSigV4Signer(std::string accessKeyId, std::string secretAccessKey, std::string region, std::string service)
      : FAccessKeyId(std::move(accessKeyId)),
        FSecretAccessKey(std::move(secretAccessKey)),
        FRegion(std::move(region)),
        FService(std::move(service)) {}

  struct TRequest {
    std::string Method, Path, Query, Body;
    std::map<std::string, std::string> Headers;  // those to sign, the host among them
  };
  std::string SignRequest(const TRequest& request, const std::string& amzDate) const;  // the value of the "Authorization" header
  static std::string GetAmzDate();                                                     // now: 20240229T123000Z

 private:
  std::string FAccessKeyId, FSecretAccessKey, FRegion, FService;
};

}  // namespace Brantex
