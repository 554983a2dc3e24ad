#pragma once
#include <string>

#include "Core/Types.h"

// Stored secrets and digests. An encrypted text does not tell its form: whoever stores one records the algorithm beside it.
namespace Brantex {

struct ECryptoError : Exception {
  using Exception::Exception;
};

namespace TCryptoUtils {
// With the algorithm's own key. Empty stays empty.
std::string EncryptString(TCryptoAlgorithm algorithm, const std::string& value);
std::string DecryptString(TCryptoAlgorithm algorithm, const std::string& value);  // raises ECryptoError
// With a key of the caller's; an empty key for a value that is not empty raises.
std::string EncryptStringWithKey(TCryptoAlgorithm algorithm, const std::string& value, const std::string& key);
std::string DecryptStringWithKey(TCryptoAlgorithm algorithm, const std::string& value, const std::string& key);
// A project may have had the other algorithm when it wrote the text: the one that makes a readable text counts. An empty key stands for the
// algorithm's own. Raises ECryptoError when there is none.
std::string DecryptByEither(TCryptoAlgorithm first, const std::string& value, const std::string& key = {});
// Whole files of custom-action packages.
std::string EncryptBytes(const std::string& bytes, const std::string& key);
std::string DecryptBytes(const std::string& bytes, const std::string& key);
// For what stays on this machine: sealed bytes that were changed, or another key, are found out. The key has 32 random bytes.
std::string SealBytes(const std::string& bytes, const std::string& key);
std::string UnsealBytes(const std::string& sealed, const std::string& key);  // raises ECryptoError
std::string RandomBytes(size_t count);
// For a password that is only ever compared. What was stored before in the clear is a password too.
std::string HashPassword(const std::string& password);
bool IsPassword(const std::string& password, const std::string& stored);
// The text of a built-in key by its name, as set for this machine; class tables name keys in Encrypted("..."). Raises for an unknown name.
std::string KeyText(const std::string& keyName);
constexpr const char* cKeyVariables = "CORVANE_KEY_";  // how the environment variables begin that set them
}  // namespace TCryptoUtils

}  // namespace Brantex
