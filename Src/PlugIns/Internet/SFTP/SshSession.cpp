#include "PlugIns/Internet/SFTP/SshSession.h"

#include "PlugIns/Internet/SFTP/Ssh/Module.h"
#include "Platform/Module.h"

namespace Brantex {

const std::vector<std::string>& TSshSettings::DefaultKeyExchanges() {
  static const std::vector<std::string> list = {"curve25519-sha256",
                                                "curve25519-sha256@libssh.org",
                                                "ecdh-sha2-nistp256",
                                                "ecdh-sha2-nistp384",
                                                "ecdh-sha2-nistp521",
                                                "diffie-hellman-group-exchange-sha256",
                                                "diffie-hellman-group16-sha512",
                                                "diffie-hellman-group18-sha512",
                                                "diffie-hellman-group14-sha256"};
  return list;
}

const std::vector<std::string>& TSshSettings::Ciphers() {
  static const std::vector<std::string> list = {
      "chacha20-poly1305@openssh.com", "aes256-ctr", "aes192-ctr", "aes128-ctr", "aes256-gcm@openssh.com", "aes128-gcm@openssh.com"};
  return list;
}

const std::vector<std::string>& TSshSettings::Hmacs() {
  static const std::vector<std::string> list = {"hmac-sha2-256-etm@openssh.com", "hmac-sha2-512-etm@openssh.com", "hmac-sha2-256",
                                                "hmac-sha2-512", "hmac-sha1"};
  return list;
}

std::unique_ptr<TSshSession> TSshSession::Create(int stopHandle) { return Module<TSshModule>().NewSession(stopHandle); }

std::unique_ptr<TSshKey> TSshSession::ReadKey(const std::string& fileName, const std::string& passPhrase) {
  return Module<TSshModule>().ReadKey(fileName, passPhrase);
}

}  // namespace Brantex
