#pragma once
#include "PlugIns/Internet/Secrets/AzureCertificate.h"

namespace Brantex {

// What calls OpenSSL for certificates.
struct TCertificateModule {
  static constexpr const char* kName = "Certificate";
  decltype(&TAzureCertCredential::CreateFromPfxFile) CreateFromPfxFile;
  decltype(&TAzureCertCredential::CreateFromStore) CreateFromStore;
};

}  // namespace Brantex
