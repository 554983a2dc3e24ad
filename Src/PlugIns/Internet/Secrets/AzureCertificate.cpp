#include "PlugIns/Internet/Secrets/AzureCertificate.h"

#include "Core/Libraries/YAML/Utils.h"
#include "Core/Utils/Base64.h"
#include "Core/Utils/ProductFiles.h"
#include "PlugIns/Internet/Secrets/Certificate/Module.h"
#include "Platform/Format.h"
#include "Platform/Guid.h"
#include "Platform/Module.h"
#include "Platform/Text.h"

namespace Brantex {

std::string ToDisplayString(TCertificateStoreName name) {
  static constexpr const char* kNames[] = {"Personal (My)",
                                           "Trusted Root Certification Authorities (Root)",
                                           "Intermediate Certification Authorities (CertificateAuthority)",
                                           "Trusted People (TrustedPeople)",
                                           "Trusted Publishers (TrustedPublisher)",
                                           "Other People (AddressBook)",
                                           "Third-Party Root Certification Authorities (AuthRoot)",
                                           "Untrusted Certificates (Disallowed)"};
  if (size_t(name) >= std::size(kNames)) throw Exception("Invalid TCertificateStoreName value");
  return kNames[size_t(name)];
}

std::string FolderOfCertificateStore(TCertificateStoreLocation location, TCertificateStoreName name) {
  const bool isUser = location == TCertificateStoreLocation::CurrentUser;
  return (isUser ? GetUserCertificatesFolder() : GetMachineCertificatesFolder()) + EnumName(name);
}

std::string HexToBytes(const std::string& text) {
  const std::string digits = Text::Replace(text, " ", "");
  if (digits.size() % 2 != 0) throw Exception("Invalid hex string: odd number of characters");
  std::string bytes;
  for (size_t i = 0; i < digits.size(); i += 2) {
    const std::string pair = digits.substr(i, 2);
    if (pair.find_first_not_of("0123456789abcdefABCDEF") != pair.npos) throw EConvertError("'" + pair + "' is not a hexadecimal number");
    bytes += char(std::stoi(pair, nullptr, 16));
  }
  return bytes;
}

TAzureCertCredential::PCredential TAzureCertCredential::CreateFromPfxFile(const std::string& fileName, const std::string& password) {
  return Module<TCertificateModule>().CreateFromPfxFile(fileName, password);
}

TAzureCertCredential::PCredential TAzureCertCredential::CreateFromStore(const std::string& thumbprint, TCertificateStoreLocation location,
                                                                        TCertificateStoreName store) {
  return Module<TCertificateModule>().CreateFromStore(thumbprint, location, store);
}

// ---- The token -------------------------------------------------------------------------------------------------------------------------

static std::string Base64UrlEncode(std::string_view bytes) {
  std::string text = ToBase64(bytes);
  text.erase(std::min(text.find('='), text.size()));
  for (char& c : text) c = c == '+' ? '-' : c == '/' ? '_' : c;
  return text;
}

std::string BuildClientAssertion(const TAzureCertCredential& credential, const std::string& clientId, const std::string& endpoint) {
  const std::string header = R"({"alg":"RS256","typ":"JWT","x5t":")" + Base64UrlEncode(credential.Thumbprint()) + "\"}";
  const std::string client = TYAMLCharUtils::EscapeStringForJSON(clientId);
  const int64_t now = std::llround(std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count());
  const std::string payload =
      Format(R"({"aud":"%s","iss":"%s","sub":"%s","jti":"%s","nbf":%d,"exp":%d})",
             {TYAMLCharUtils::EscapeStringForJSON(endpoint), client, client, NewGUIDString().substr(1, 36), now, now + 600});
  const std::string text = Base64UrlEncode(header) + "." + Base64UrlEncode(payload);
  return text + "." + Base64UrlEncode(credential.SignRS256(text));
}

}  // namespace Brantex
