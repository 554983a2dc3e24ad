#include "PlugIns/Internet/Secrets/AwsSigV4.h"

#include "Core/Utils/DateTimeFormats.h"
#include "Core/Utils/Hash.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

std::string Sign(const std::string& key, const std::string& text) { return THash::GetHmac(key, text, TFileHashAlgorithm::SHA256); }
std::string Hash(const std::string& text) { return THash::GetHashString(text, TFileHashAlgorithm::SHA256); }

}  // namespace

std::string TAwsSigV4Signer::SignRequest(const TRequest& request, const std::string& amzDate) const {
  std::map<std::string, std::string> headers;
  for (const auto& [name, value] : request.Headers) headers[Text::Lower(Text::Trim(name))] = Text::Trim(value);
  std::string lines, names;
  for (const auto& [name, value] : headers) {
    lines += name + ":" + value + "\n";
    names += (names.empty() ? "" : ";") + name;
  }
  const std::string canonical = request.Method + "\n" + (request.Path.empty() ? "/" : request.Path) + "\n" + request.Query + "\n" + lines +
                                "\n" + names + "\n" + Hash(request.Body);
  const std::string date = amzDate.substr(0, 8), scope = date + "/" + FRegion + "/" + FService + "/aws4_request";
  const std::string key = Sign(Sign(Sign(Sign("AWS4" + FSecretAccessKey, date), FRegion), FService), "aws4_request");
  const std::string signature = THash::ToHex(Sign(key, "AWS4-HMAC-SHA256\n" + amzDate + "\n" + scope + "\n" + Hash(canonical)));
  return "AWS4-HMAC-SHA256 Credential=" + FAccessKeyId + "/" + scope + ", SignedHeaders=" + names + ", Signature=" + signature;
}

std::string TAwsSigV4Signer::GetAmzDate() { return FormatDateTime("yyyymmdd\"T\"hhnnss\"Z\"", TDateTimeUtils::UtcNow()); }

}  // namespace Brantex
