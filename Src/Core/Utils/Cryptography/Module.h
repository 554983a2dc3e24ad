#pragma once
#include "Core/Utils/Crypto.h"
#include "Core/Utils/Hash.h"

namespace Brantex {

// What calls libcrypto and libcrypt.
struct TCryptographyModule {
  static constexpr const char* kName = "Cryptography";
  decltype(&TCryptoUtils::EncryptStringWithKey) Encrypt, Decrypt;
  decltype(&TCryptoUtils::EncryptBytes) EncryptBytes, DecryptBytes, SealBytes, UnsealBytes;
  decltype(&TCryptoUtils::RandomBytes) RandomBytes;
  decltype(&TCryptoUtils::HashPassword) HashPassword;
  decltype(&TCryptoUtils::IsPassword) IsPassword;
  decltype(&THash::GetDigest) GetDigest;
  decltype(&THash::GetHmac) GetHmac;
  std::string (*GetDigestOfFile)(std::string_view fileName, TFileHashAlgorithm algorithm, const std::function<bool()>& isStopped);
};

}  // namespace Brantex
