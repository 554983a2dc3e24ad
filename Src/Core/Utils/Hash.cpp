#include "Core/Utils/Hash.h"

#include <openssl/evp.h>

#include "Core/Utils/Path.h"
#include "Platform/Files.h"

namespace Brantex {
namespace {

class TDigest {
 public:
  explicit TDigest(TFileHashAlgorithm algorithm) : FContext(EVP_MD_CTX_new(), EVP_MD_CTX_free) {
    const std::string name = EnumName(algorithm);
    if (!FContext || !EVP_DigestInit_ex(FContext.get(), EVP_get_digestbyname(name.c_str()), nullptr))
      throw Exception("The machine has no " + name);
  }
  void Add(const char* bytes, size_t count) { EVP_DigestUpdate(FContext.get(), bytes, count); }
  std::string Finish() {
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    EVP_DigestFinal_ex(FContext.get(), digest, &size);
    std::string text;
    for (unsigned i = 0; i < size; ++i) {
      for (int half : {digest[i] >> 4, digest[i] & 15}) text += "0123456789abcdef"[half];
    }
    return text;
  }

 private:
  std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> FContext;
};

}  // namespace

std::string THash::GetHashString(std::string_view text, TFileHashAlgorithm algorithm) {
  TDigest digest(algorithm);
  digest.Add(text.data(), text.size());
  return digest.Finish();
}

std::string THash::GetHashStringFromFile(std::string_view fileName, TFileHashAlgorithm algorithm, const std::function<bool()>& isStopped) {
  TDigest digest(algorithm);
  ReadBlocks(TPathUtils::Native(fileName), isStopped, [&](std::string_view block) { digest.Add(block.data(), block.size()); });
  return digest.Finish();
}

}  // namespace Brantex
