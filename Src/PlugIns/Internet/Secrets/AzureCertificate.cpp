#include "PlugIns/Internet/Secrets/AzureCertificate.h"

#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/pkcs12.h>
#include <openssl/provider.h>
#include <openssl/x509.h>

#include "Core/Libraries/YAML/Utils.h"
#include "Core/Utils/Base64.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/ProductFiles.h"
#include "Platform/Files.h"
#include "Platform/Format.h"
#include "Platform/Guid.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

std::string LastError() {
  const unsigned long code = ERR_peek_last_error();
  ERR_clear_error();
  const char* reason = ERR_reason_error_string(code);
  return reason ? reason : "unknown";
}

std::string Base64UrlEncode(std::string_view bytes) {
  std::string text = ToBase64(bytes);
  text.erase(std::min(text.find('='), text.size()));
  for (char& c : text) c = c == '+' ? '-' : c == '/' ? '_' : c;
  return text;
}

}  // namespace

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

// ---- The certificate -------------------------------------------------------------------------------------------------------------------

TAzureCertCredential::TAzureCertCredential()
    : FContext(OSSL_LIB_CTX_new(), OSSL_LIB_CTX_free), FCertificate(nullptr, X509_free), FKey(nullptr, EVP_PKEY_free) {}

TAzureCertCredential TAzureCertCredential::CreateFromPfxFile(const std::string& fileName, const std::string& password) {
  if (!TPathUtils::FileExists(fileName)) throw EAzureCertificateException("PFX file not found: " + fileName);
  const std::string bytes = ReadFile(TPathUtils::Native(fileName));
  TAzureCertCredential credential;
  // Older machines write files with ciphers that only a provider of their own still knows. Nothing else shall use them, hence the context.
  for (const char* provider : {"default", "legacy"}) OSSL_PROVIDER_load(credential.FContext.get(), provider);
  PKCS12* read = PKCS12_init_ex(NID_pkcs7_data, credential.FContext.get(), nullptr);
  auto at = reinterpret_cast<const unsigned char*>(bytes.data());
  const bool isRead = d2i_PKCS12(&read, &at, long(bytes.size())) != nullptr;
  TOwned<PKCS12> file(isRead ? read : nullptr, PKCS12_free);
  EVP_PKEY* key = nullptr;
  X509* certificate = nullptr;
  if (!file || !PKCS12_parse(file.get(), password.c_str(), &key, &certificate, nullptr)) {
    throw EAzureCertificateException("Failed to import PFX file. Error: " + LastError());
  }
  credential.FKey.reset(key);
  credential.FCertificate.reset(certificate);
  if (!key || !certificate) throw EAzureCertificateException("No certificate with a private key found in the PFX file");
  return credential;
}

bool TAzureCertCredential::ReadPem(const std::string& fileName) {
  const std::string text = ReadFile(fileName);
  const TOwned<BIO> certificate(BIO_new_mem_buf(text.data(), int(text.size())), BIO_free_all),
      key(BIO_new_mem_buf(text.data(), int(text.size())), BIO_free_all);
  FCertificate.reset(PEM_read_bio_X509(certificate.get(), nullptr, nullptr, nullptr));
  char noPassword[] = "";  // else it would be asked for at the terminal
  FKey.reset(PEM_read_bio_PrivateKey(key.get(), nullptr, nullptr, noPassword));
  return FCertificate != nullptr;
}

TAzureCertCredential TAzureCertCredential::CreateFromStore(const std::string& thumbprint, TCertificateStoreLocation location,
                                                           TCertificateStoreName store) {
  const std::string wanted = HexToBytes(thumbprint);
  if (wanted.size() != 20) {
    throw EAzureCertificateException(Format("Invalid SHA-1 thumbprint: expected 40 hex characters, got %d", {int(thumbprint.size())}));
  }
  const std::string name = ToDisplayString(store);
  std::error_code error;
  const std::filesystem::directory_iterator folder(FolderOfCertificateStore(location, store), error);
  if (error) throw EAzureCertificateException("Failed to open certificate store \"" + name + "\". Error: " + SystemMessage(error.value()));
  for (const auto& entry : folder) {
    TAzureCertCredential credential;
    if (!entry.is_regular_file() || !credential.ReadPem(entry.path()) || credential.Thumbprint() != wanted) continue;
    if (!credential.FKey) throw EAzureCertificateException("Failed to acquire private key from certificate. Error: " + LastError());
    return credential;
  }
  throw EAzureCertificateException("Certificate with thumbprint \"" + thumbprint + "\" not found in store \"" + name + "\"");
}

std::string TAzureCertCredential::Thumbprint() const {
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned size = 0;
  if (!X509_digest(FCertificate.get(), EVP_sha1(), digest, &size)) {
    throw EAzureCertificateException("Failed to compute certificate thumbprint. Error: " + LastError());
  }
  return {reinterpret_cast<const char*>(digest), size};
}

std::string TAzureCertCredential::SignRS256(const std::string& text) const {
  if (!EVP_PKEY_is_a(FKey.get(), "RSA")) throw EAzureJWTException("The certificate's key is no RSA key, which this login needs");
  const TOwned<EVP_MD_CTX> signer(EVP_MD_CTX_new(), EVP_MD_CTX_free);
  std::string out(size_t(EVP_PKEY_get_size(FKey.get())), '\0');
  size_t size = out.size();
  const bool isSigned = EVP_DigestSignInit_ex(signer.get(), nullptr, "SHA256", FContext.get(), nullptr, FKey.get(), nullptr) == 1 &&
                        EVP_DigestSign(signer.get(), reinterpret_cast<unsigned char*>(out.data()), &size,
                                       reinterpret_cast<const unsigned char*>(text.data()), text.size()) == 1;
  if (!isSigned) throw EAzureJWTException("The token could not be signed: " + LastError());
  out.resize(size);
  return out;
}

// ---- The token -------------------------------------------------------------------------------------------------------------------------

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
