#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "Platform/ClassTable.h"

namespace Brantex {

enum class TFileHashAlgorithm { MD5, SHA1, SHA256, SHA384, SHA512 };
CORVANE_ENUM(TFileHashAlgorithm, "MD5", "SHA1", "SHA256", "SHA384", "SHA512")

// Digests as lower-case hexadecimal text. The reading of a large file ends when `isStopped` says so, as a failure.
namespace THash {
std::string GetHashString(std::string_view text, TFileHashAlgorithm algorithm);
std::string GetHashStringFromFile(std::string_view fileName, TFileHashAlgorithm algorithm,
                                  const std::function<bool()>& isStopped = {});  // raises EFOpenError
// The same as bytes, and with a key as a message is signed.
std::string GetDigest(std::string_view bytes, TFileHashAlgorithm algorithm);
std::string GetHmac(std::string_view key, std::string_view bytes, TFileHashAlgorithm algorithm);
std::string ToHex(std::string_view bytes);  // in small letters
}  // namespace THash

}  // namespace Brantex
