#include "Core/Utils/Hash.h"

#include <fcntl.h>
#include <openssl/evp.h>
#include <unistd.h>

#include "Core/Utils/Path.h"
#include "Platform/Files.h"
#include "Platform/Threads.h"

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
  auto fail = [&](int error) { throw EFOpenError("Cannot read file \"" + std::string(fileName) + "\". " + SystemMessage(error), error); };
  TDigest digest(algorithm);
  const int file = open(TPathUtils::Native(fileName).c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) fail(errno);
  TFinally closing([&] { close(file); });
  std::vector<char> block(1 << 18);
  while (ssize_t count = read(file, block.data(), block.size())) {
    if (count < 0 && errno != EINTR) fail(errno);
    if (isStopped && isStopped()) fail(ECANCELED);
    if (count > 0) digest.Add(block.data(), size_t(count));
  }
  return digest.Finish();
}

}  // namespace Brantex
