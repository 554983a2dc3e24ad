#pragma once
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
CORVANE_ENUM(TCertificateStoreLocation, "CurrentUser: Current User", "LocalMachine: Local Machine")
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
  using PCredential = std::unique_ptr<TAzureCertCredential>;
  static PCredential CreateFromPfxFile(const std::string& fileName, const std::string& password);
  static PCredential CreateFromStore(const std::string& thumbprint, TCertificateStoreLocation location, TCertificateStoreName store);
  virtual ~TAzureCertCredential() = default;

  virtual std::string Thumbprint() const = 0;  // 20 bytes: the SHA-1 digest
  virtual std::string SignRS256(const std::string& text) const = 0;
};

// The token with which a client proves to `endpoint`, for ten minutes, that it has the certificate's key.
std::string BuildClientAssertion(const TAzureCertCredential& credential, const std::string& clientId, const std::string& endpoint);

}  // namespace Brantex
