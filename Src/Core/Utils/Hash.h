#pragma once
#include <string>
#include <string_view>

#include "Platform/ClassTable.h"

namespace Brantex {

enum class TFileHashAlgorithm { MD5, SHA1, SHA256, SHA384, SHA512 };
CORVANE_ENUM(TFileHashAlgorithm, "MD5", "SHA1", "SHA256", "SHA384", "SHA512")

// Digests as lower-case hexadecimal text.
namespace THash {
std::string GetHashString(std::string_view text, TFileHashAlgorithm algorithm);
std::string GetHashStringFromFile(std::string_view fileName, TFileHashAlgorithm algorithm);  // raises EFOpenError
}

}  // namespace Brantex
