#include "PlugIns/Internet/SFTP/Ssh/PrivateKey.h"

#include <argon2.h>
#include <openssl/crypto.h>
#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/pem.h>

#include "Core/Utils/Base64.h"
#include "Core/Utils/Hash.h"
#include "Core/Utils/TextParts.h"
#include "PlugIns/Internet/SFTP/SshSession.h"
#include "PlugIns/Internet/SFTP/WireFormat.h"
#include "Platform/Files.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

std::string ToLines(const std::string& text) {
  std::string lines;
  for (size_t at = 0; at < text.size(); at += 70) lines += text.substr(at, 70) + "\n";
  return lines;
}

std::string FromHex(std::string_view text) {
  std::string out;
  for (size_t at = 0; at + 1 < text.size(); at += 2) out += char(std::stoi(std::string(text.substr(at, 2)), nullptr, 16));
  return out;
}

std::string Sha1(const std::string& bytes) { return THash::GetDigest(bytes, TFileHashAlgorithm::SHA1); }

std::string Md5(const std::string& bytes) { return THash::GetDigest(bytes, TFileHashAlgorithm::MD5); }

std::string Decipher(const EVP_CIPHER* how, std::string_view bytes, std::string_view key, std::string_view start) {
  auto at = [](const auto& text) { return reinterpret_cast<const unsigned char*>(text.data()); };
  std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
  std::string out(bytes.size() + 16, '\0');
  int size = 0;
  EVP_DecryptInit_ex(cipher.get(), how, nullptr, at(key), at(start));
  EVP_CIPHER_CTX_set_padding(cipher.get(), 0);
  EVP_DecryptUpdate(cipher.get(), reinterpret_cast<unsigned char*>(out.data()), &size, at(bytes), int(bytes.size()));
  out.resize(size_t(size));
  return out;
}

// An OpenSSH key file without a pass phrase. The numbers are the private ones, in its order.
std::string OpenSshKey(const std::string& type, const std::string& open, const std::string& numbers, const std::string& comment) {
  TWireWriter secrets;
  secrets.UInt32(0).UInt32(0).Bytes(type).Raw(numbers).Bytes(comment);  // the first two tell a reader that it has decrypted well
  for (char padding = 1; secrets.Get().size() % 8 != 0; ++padding) secrets.Byte(uint8_t(padding));
  TWireWriter file;
  file.Raw(std::string_view("openssh-key-v1\0", 15)).Bytes("none").Bytes("none").Bytes("").UInt32(1).Bytes(open).Bytes(secrets.Get());
  return "-----BEGIN OPENSSH PRIVATE KEY-----\n" + ToLines(ToBase64(file.Get())) + "-----END OPENSSH PRIVATE KEY-----\n";
}

// A key file of PuTTY: "Name: value" lines, two of which tell how many lines of Base64 follow.
class TPuttyKey {
 public:
  TPuttyKey(std::string_view text, const std::string& passPhrase) {
    const std::vector<std::string> lines = Text::SplitLines(text);
    for (size_t i = 0; i < lines.size(); ++i) {
      const size_t colon = lines[i].find(": ");
      if (colon == std::string::npos) continue;
      const std::string name = lines[i].substr(0, colon), value = lines[i].substr(colon + 2);
      if (!name.ends_with("-Lines")) {
        FFields[name] = value;
        continue;
      }
      for (int left = std::atoi(value.c_str()); left > 0 && i + 1 < lines.size(); --left) FFields[name] += lines[++i];
    }
    FVersion = FFields.contains("PuTTY-User-Key-File-3") ? 3 : 2;
    FType = FFields["PuTTY-User-Key-File-" + std::to_string(FVersion)];
    FPublic = FromBase64(FFields["Public-Lines"]);
    FPrivate = FromBase64(FFields["Private-Lines"]);
    Decrypt(passPhrase);
  }

  const std::string& Comment() { return FFields["Comment"]; }

  std::string ToOpenSsh() {
    TWireWriter numbers;
    AddNumbers(numbers);
    return OpenSshKey(FType, FPublic, numbers.Get(), Comment());
  }

 private:
  void Decrypt(const std::string& passPhrase) {
    const std::string encryption = FFields["Encryption"];
    std::string key, start(16, '\0'), macKey;
    if (encryption == "aes256-cbc") {
      if (FVersion == 3) {
        const std::string derived = Derive(passPhrase);
        key = derived.substr(0, 32), start = derived.substr(32, 16), macKey = derived.substr(48);
      } else {
        key = Sha1(std::string(4, '\0') + passPhrase) + Sha1(std::string("\0\0\0\1", 4) + passPhrase);
      }
      FPrivate = Decipher(EVP_aes_256_cbc(), FPrivate, key, start);
    } else if (encryption != "none") {
      throw ESshError("its encryption is unknown: " + encryption);
    }
    if (FVersion == 2) macKey = Sha1("putty-private-key-file-mac-key" + (encryption == "none" ? std::string() : passPhrase));
    TWireWriter signedPart;
    signedPart.Bytes(FType).Bytes(encryption).Bytes(Comment()).Bytes(FPublic).Bytes(FPrivate);
    const std::string mac = THash::GetHmac(macKey, signedPart.Get(), FVersion == 3 ? TFileHashAlgorithm::SHA256 : TFileHashAlgorithm::SHA1),
                      stored = FromHex(FFields["Private-MAC"]);
    if (mac.size() == stored.size() && CRYPTO_memcmp(mac.data(), stored.data(), mac.size()) == 0) return;
    throw ESshError(encryption == "none" ? "the file is damaged" : "its password is another one");
  }

  std::string Derive(const std::string& passPhrase) {
    const std::string kind = FFields["Key-Derivation"], salt = FFields["Argon2-Salt"].empty() ? "" : FromHex(FFields["Argon2-Salt"]);
    auto number = [&](const char* name) { return uint32_t(std::atoi(FFields[name].c_str())); };
    std::string out(80, '\0');
    const int error = argon2_hash(number("Argon2-Passes"), number("Argon2-Memory"), number("Argon2-Parallelism"), passPhrase.data(),
                                  passPhrase.size(), salt.data(), salt.size(), out.data(), out.size(), nullptr, 0,
                                  kind == "Argon2i"   ? Argon2_i
                                  : kind == "Argon2d" ? Argon2_d
                                                      : Argon2_id,
                                  ARGON2_VERSION_13);
    if (error != ARGON2_OK) throw ESshError(argon2_error_message(error));
    return out;
  }

  // The same numbers in the other's order.
  void AddNumbers(TWireWriter& to) {
    TWireReader open(FPublic), secret(FPrivate);
    open.Bytes();  // the type again
    if (FType == "ssh-rsa") {
      const auto e = open.Bytes(), n = open.Bytes(), d = secret.Bytes(), p = secret.Bytes(), q = secret.Bytes(), inverse = secret.Bytes();
      to.Bytes(n).Bytes(e).Bytes(d).Bytes(inverse).Bytes(p).Bytes(q);
    } else if (FType == "ssh-ed25519") {
      const std::string point(open.Bytes());
      to.Bytes(point).Bytes(std::string(secret.Bytes()) + point);
    } else if (FType.starts_with("ecdsa-")) {
      const auto curve = open.Bytes(), point = open.Bytes();
      to.Bytes(curve).Bytes(point).Bytes(secret.Bytes());
    } else {
      throw ESshError("keys of the type " + FType + " are not supported");
    }
  }

  std::map<std::string, std::string> FFields;
  int FVersion;
  std::string FType, FPublic, FPrivate;
};

// The same numbers as OpenSSH has them: behind their size in bytes, not in bits, and never with a sign.
std::string TakeNumber(TWireReader& from) {
  const std::string bytes(from.Raw((size_t(from.UInt32()) + 7) / 8));
  return (!bytes.empty() && uint8_t(bytes[0]) > 127 ? std::string(1, '\0') : std::string()) + bytes;
}

std::string OpenSshFromSsh2(std::string_view file, const std::string& passPhrase, const std::string& comment) {
  TWireReader reader(file);
  reader.UInt32(), reader.UInt32();  // a mark and the size of all
  const std::string type(reader.Bytes()), encryption(reader.Bytes());
  std::string secrets(reader.Bytes());
  if (!type.starts_with("if-modn")) throw ESshError("keys of the type " + type + " are not supported");
  if (encryption == "3des-cbc") {
    const std::string half = Md5(passPhrase);
    secrets = Decipher(EVP_des_ede3_cbc(), secrets, half + Md5(passPhrase + half), std::string(8, '\0'));
  } else if (encryption != "none") {
    throw ESshError("its encryption is unknown: " + encryption);
  }
  try {
    TWireReader numbers(TWireReader(secrets).Bytes());
    const std::string e = TakeNumber(numbers), d = TakeNumber(numbers), n = TakeNumber(numbers), inverse = TakeNumber(numbers),
                      q = TakeNumber(numbers), p = TakeNumber(numbers);
    return OpenSshKey("ssh-rsa", TWireWriter().Bytes("ssh-rsa").Bytes(e).Bytes(n).Get(),
                      TWireWriter().Bytes(n).Bytes(e).Bytes(d).Bytes(inverse).Bytes(p).Bytes(q).Get(), comment);
  } catch (const EWireFormat&) {
    throw ESshError(encryption == "none" ? "the file is damaged" : "its password is another one");
  }
}

// "Name: value" lines, each of which goes on behind a "\" at its end, and Base64.
TPrivateKeyText ReadSsh2Key(std::string_view text, const std::string& passPhrase) {
  const std::vector<std::string> lines = Text::SplitLines(text);
  std::string comment, base64;
  for (size_t i = 0; i < lines.size(); ++i) {
    std::string line = lines[i];
    while (line.ends_with('\\') && i + 1 < lines.size()) line.pop_back(), line += lines[++i];
    if (line.starts_with("Comment: ")) comment = StripQuotes(line.substr(9));
    if (!line.starts_with("----") && line.find(':') == line.npos) base64 += line;
  }
  return {OpenSshFromSsh2(FromBase64(base64), passPhrase, comment), comment};
}

// The library knows Ed25519 keys only as OpenSSH writes them. Empty for all other keys.
std::string Ed25519FromPem(const std::string& text, const std::string& passPhrase) {
  std::unique_ptr<BIO, decltype(&BIO_free)> source(BIO_new_mem_buf(text.data(), int(text.size())), BIO_free);
  const auto password = [](char* buffer, int size, int, void* phrase) {
    return int(static_cast<const std::string*>(phrase)->copy(buffer, size_t(size)));
  };
  std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
      PEM_read_bio_PrivateKey(source.get(), nullptr, password, const_cast<std::string*>(&passPhrase)), EVP_PKEY_free);
  ERR_clear_error();
  if (!key || EVP_PKEY_id(key.get()) != EVP_PKEY_ED25519) return {};
  const auto read = [&](auto get) {
    std::string bytes(32, '\0');
    size_t size = bytes.size();
    get(key.get(), reinterpret_cast<unsigned char*>(bytes.data()), &size);
    return bytes;
  };
  const std::string secret = read(EVP_PKEY_get_raw_private_key), point = read(EVP_PKEY_get_raw_public_key), type = "ssh-ed25519";
  return OpenSshKey(type, TWireWriter().Bytes(type).Bytes(point).Get(), TWireWriter().Bytes(point).Bytes(secret + point).Get(), "");
}

// OpenSSH keeps the comment behind the key's numbers, where only a key without a pass phrase shows it.
std::string CommentOfOpenSsh(std::string_view text) {
  const std::vector<std::string> lines = Text::SplitLines(text);
  std::string base64;
  for (const std::string& line : lines) {
    if (!line.starts_with("-----")) base64 += Text::Trim(line);
  }
  const std::string file = FromBase64(base64);
  TWireReader reader(std::string_view(file).substr(std::min<size_t>(15, file.size())));
  if (reader.Bytes() != "none") return {};
  reader.Bytes(), reader.Bytes(), reader.UInt32(), reader.Bytes();
  TWireReader secrets(reader.Bytes());
  secrets.UInt32(), secrets.UInt32();
  const std::string_view type = secrets.Bytes();
  const int numbers = type == "ssh-rsa" ? 6 : type == "ssh-ed25519" ? 2 : type == "ssh-dss" ? 5 : 3;
  for (int i = 0; i < numbers; ++i) secrets.Bytes();
  return Text::Repair(secrets.Bytes());
}

}  // namespace

TPrivateKeyText ReadPrivateKey(const std::string& fileName, const std::string& passPhrase) {
  const std::string text = ReadFile(fileName);
  try {
    if (text.starts_with("PuTTY-User-Key-File-")) {
      TPuttyKey key(text, passPhrase);
      return {key.ToOpenSsh(), key.Comment()};
    }
    if (text.find("BEGIN SSH2 ENCRYPTED PRIVATE KEY") != text.npos) return ReadSsh2Key(text, passPhrase);
    if (text.find("PRIVATE KEY-----") != text.npos && text.find("BEGIN OPENSSH") == text.npos) {
      if (const std::string key = Ed25519FromPem(text, passPhrase); !key.empty()) return {key, ""};
    }
    return {text, text.find("BEGIN OPENSSH PRIVATE KEY") != text.npos ? CommentOfOpenSsh(text) : ""};
  } catch (const std::exception& e) {
    throw ESshError("The private key file " + fileName + " could not be read: " + e.what());
  }
}

}  // namespace Brantex
