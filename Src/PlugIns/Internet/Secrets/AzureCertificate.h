#pragma once
#include <openssl/types.h>

#include <memory>
#include <string>

#include "Platform/ClassTable.h"
#include "Platform/Exception.h"

namespace Brantex {

struct EAzureCertificateException : Exception {
  using Exception::Exception;
};
struct EAzureJWTException : Exception {
  using Exception::Exception;
};

enum class TCertificateStoreLocation { CurrentUser, LocalMachine };
CORVANE_ENUM(TCertificateStoreLocation, "CurrentUser", "LocalMachine")
enum class TCertificateStoreName { My, Root, CertificateAuthority, TrustedPeople, TrustedPublisher, AddressBook, AuthRoot, Disallowed };
CORVANE_ENUM(TCertificateStoreName, "My", "Root", "CertificateAuthority", "TrustedPeople", "TrustedPublisher", "AddressBook", "AuthRoot",
             "Disallowed")
std::string ToDisplayString(TCertificateStoreName name);

// Where the certificates of a store lie: PEM files, each with a certificate and its private key.
std::string FolderOfCertificateStore(TCertificateStoreLocation location, TCertificateStoreName name);

std::string HexToBytes(const std::string& text);  // blanks don't count; raises Exception

// A certificate with its private key. Failures are EAzureCertificateException.
class TAzureCertCredential {
 public:
  static TAzureCertCredential CreateFromPfxFile(const std::string& fileName, const std::string& password);
  static TAzureCertCredential CreateFromStore(const std::string& thumbprint, TCertificateStoreLocation location,
                                              TCertificateStoreName store);

  std::string Thumbprint() const;  // 20 bytes: the SHA-1 digest
  std::string SignRS256(const std::string& text) const;

 private:
  template <class T>
  using TOwned = std::unique_ptr<T, void (*)(T*)>;
  TAzureCertCredential();
  bool ReadPem(const std::string& fileName);

  TOwned<OSSL_LIB_CTX> FContext;  // goes last
  TOwned<X509> FCertificate;
  TOwned<EVP_PKEY> FKey;
};

// The token with which a client proves to `endpoint`, for ten minutes, that it has the certificate's key.
std::string BuildClientAssertion(const TAzureCertCredential& credential, const std::string& clientId, const std::string& endpoint);

}  // namespace Brantex
