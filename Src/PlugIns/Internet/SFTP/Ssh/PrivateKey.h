#pragma once
#include <string>

namespace Brantex {

struct TPrivateKeyText {
  std::string Text;  // in a form that libssh reads
  std::string Comment;
};

// Reads the file of a user's private key. One of PuTTY (versions 2 and 3), one of the form "SSH2 ENCRYPTED PRIVATE KEY" and an Ed25519 key of
// OpenSSL become an OpenSSH key without a pass phrase; all others stay as they are. Raises ESshError.
TPrivateKeyText ReadPrivateKey(const std::string& fileName, const std::string& passPhrase);

}  // namespace Brantex
