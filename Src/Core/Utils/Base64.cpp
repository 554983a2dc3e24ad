#include "Core/Utils/Base64.h"

#include <openssl/evp.h>

namespace Brantex {
namespace {

const unsigned char* BytesOf(std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); }

}  // namespace

std::string ToBase64(std::string_view bytes) {
  std::string out(4 * ((bytes.size() + 2) / 3) + 1, 0);
  out.resize(size_t(EVP_EncodeBlock(reinterpret_cast<unsigned char*>(out.data()), BytesOf(bytes), int(bytes.size()))));
  return out;
}

std::string FromBase64(std::string_view text) {
  std::string out(text.size() / 4 * 3 + 3, 0);
  const int size =
      text.size() % 4 == 0 ? EVP_DecodeBlock(reinterpret_cast<unsigned char*>(out.data()), BytesOf(text), int(text.size())) : -1;
  if (size < 0) throw EConvertError("This is no Base64 text");
  out.resize(size_t(size) - (text.ends_with("==") ? 2 : text.ends_with('=')));
  return out;
}

}  // namespace Brantex
