#include "PlugIns/Internet/Secrets/Certificate/Module.h"

#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/pkcs12.h>
#include <openssl/provider.h>
#include <openssl/x509.h>

#include "Core/Utils/Path.h"
#include "Platform/Files.h"
#include "Platform/Format.h"

namespace Brantex {
namespace {

template <class T>
using TOwned = std::unique_ptr<T, void (*)(T*)>;

std::string LastError() {
  const unsigned long code = ERR_peek_last_error();
  ERR_clear_error();
  const char* reason = ERR_reason_error_string(code);
  return reason ? reason : "unknown";
}

struct TCredential : TAzureCertCredential {
  bool ReadPem(const std::string& fileName);
  std::string Thumbprint() const override;
  std::string SignRS256(const std::string& text) const override;

  TOwned<OSSL_LIB_CTX> Context{OSSL_LIB_CTX_new(), OSSL_LIB_CTX_free};  // goes last
  std::vector<TOwned<OSSL_PROVIDER>> Providers;
  TOwned<X509> Certificate{nullptr, X509_free};
  TOwned<EVP_PKEY> Key{nullptr, EVP_PKEY_free};
};

TAzureCertCredential::PCredential CreateFromPfxFile(const std::string& fileName, const std::string& password) {
  if (!TPathUtils::FileExists(fileName)) throw EAzureCertificateException("PFX file not found: " + fileName);
  const std::string bytes = ReadFile(TPathUtils::Native(fileName));
  auto credential = std::make_unique<TCredential>();
  // Older machines write files with ciphers that only a provider of their own still knows. Nothing else shall use them, hence the context.
  for (const char* provider : {"default", "legacy"}) {
    credential->Providers.emplace_back(OSSL_PROVIDER_load(credential->Context.get(), provider),
                                       [](OSSL_PROVIDER* loaded) { OSSL_PROVIDER_unload(loaded); });
  }
  PKCS12* read = PKCS12_init_ex(NID_pkcs7_data, credential->Context.get(), nullptr);
  auto at = reinterpret_cast<const unsigned char*>(bytes.data());
  const bool isRead = d2i_PKCS12(&read, &at, long(bytes.size())) != nullptr;
  TOwned<PKCS12> file(isRead ? read : nullptr, PKCS12_free);
  EVP_PKEY* key = nullptr;
  X509* certificate = nullptr;
  if (!file || !PKCS12_parse(file.get(), password.c_str(), &key, &certificate, nullptr)) {
    throw EAzureCertificateException("Failed to import PFX file. Error: " + LastError());
  }
  credential->Key.reset(key);
  credential->Certificate.reset(certificate);
  if (!key || !certificate) throw EAzureCertificateException("No certificate with a private key found in the PFX file");
  return credential;
}

bool TCredential::ReadPem(const std::string& fileName) {
  const std::string text = ReadFile(fileName);
  const TOwned<BIO> certificate(BIO_new_mem_buf(text.data(), int(text.size())), BIO_free_all),
      key(BIO_new_mem_buf(text.data(), int(text.size())), BIO_free_all);
  Certificate.reset(PEM_read_bio_X509(certificate.get(), nullptr, nullptr, nullptr));
  char noPassword[] = "";  // else it would be asked for at the terminal
  Key.reset(PEM_read_bio_PrivateKey(key.get(), nullptr, nullptr, noPassword));
  return Certificate != nullptr;
}

TAzureCertCredential::PCredential CreateFromStore(const std::string& thumbprint, TCertificateStoreLocation location,
                                                  TCertificateStoreName store) {
  const std::string wanted = HexToBytes(thumbprint);
  if (wanted.size() != 20) {
    throw EAzureCertificateException(Format("Invalid SHA-1 thumbprint: expected 40 hex characters, got %d", {int(thumbprint.size())}));
  }
  const std::string path = FolderOfCertificateStore(location, store), name = ToDisplayString(store) + "\" (PEM files in " + path + ")";
  std::error_code error;
  const std::filesystem::directory_iterator folder(path, error);
  if (error) throw EAzureCertificateException("Failed to open certificate store \"" + name + ". Error: " + SystemMessage(error.value()));
  for (const auto& entry : folder) {
    auto credential = std::make_unique<TCredential>();
    if (!entry.is_regular_file() || !credential->ReadPem(entry.path()) || credential->Thumbprint() != wanted) continue;
    if (!credential->Key) throw EAzureCertificateException("Failed to acquire private key from certificate. Error: " + LastError());
    return credential;
  }
  throw EAzureCertificateException("Certificate with thumbprint \"" + thumbprint + "\" not found in store \"" + name);
}

std::string TCredential::Thumbprint() const {
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned size = 0;
  if (!X509_digest(Certificate.get(), EVP_sha1(), digest, &size)) {
    throw EAzureCertificateException("Failed to compute certificate thumbprint. Error: " + LastError());
  }
  return {reinterpret_cast<const char*>(digest), size};
}

std::string TCredential::SignRS256(const std::string& text) const {
  if (!EVP_PKEY_is_a(Key.get(), "RSA")) throw EAzureJWTException("The certificate's key is no RSA key, which this login needs");
  const TOwned<EVP_MD_CTX> signer(EVP_MD_CTX_new(), EVP_MD_CTX_free);
  std::string out(size_t(EVP_PKEY_get_size(Key.get())), '\0');
  size_t size = out.size();
  const bool isSigned = EVP_DigestSignInit_ex(signer.get(), nullptr, "SHA256", Context.get(), nullptr, Key.get(), nullptr) == 1 &&
                        EVP_DigestSign(signer.get(), reinterpret_cast<unsigned char*>(out.data()), &size,
                                       reinterpret_cast<const unsigned char*>(text.data()), text.size()) == 1;
  if (!isSigned) throw EAzureJWTException("The token could not be signed: " + LastError());
  out.resize(size);
  return out;
}

}  // namespace

extern "C" const TCertificateModule CorvaneModule;
const TCertificateModule CorvaneModule{CreateFromPfxFile, CreateFromStore};

}  // namespace Brantex
