#include "Core/Utils/Hash.h"

#include <bit>

#include "Core/Utils/Cryptography/Module.h"
#include "Platform/Module.h"

namespace Brantex {
namespace {

// SHA-256 as FIPS 180-4 describes it. Each run names a few locks and actions by it, for which it should not wait for a library.
class TSha256 {
 public:
  static std::string Digest(std::string_view bytes) {
    TSha256 sum;
    const uint64_t bits = uint64_t(bytes.size()) * 8;
    for (; bytes.size() >= kBlock; bytes.remove_prefix(kBlock)) sum.Add(bytes.data());
    std::string rest(bytes);
    rest += '\x80';
    rest.resize((rest.size() + 8 + kBlock - 1) / kBlock * kBlock - 8);
    for (int shift = 56; shift >= 0; shift -= 8) rest += char(bits >> shift);
    for (size_t at = 0; at < rest.size(); at += kBlock) sum.Add(rest.data() + at);
    std::string out;
    for (const uint32_t word : sum.FState) {
      for (int shift = 24; shift >= 0; shift -= 8) out += char(word >> shift);
    }
    return out;
  }

 private:
  static constexpr size_t kBlock = 64;

  void Add(const char* block) {
    uint32_t words[64];
    for (size_t i = 0; i < 16; ++i) {
      auto byte = [&](size_t k) { return uint32_t(static_cast<unsigned char>(block[4 * i + k])); };
      words[i] = byte(0) << 24 | byte(1) << 16 | byte(2) << 8 | byte(3);
    }
    for (size_t i = 16; i < 64; ++i) {
      const uint32_t a = words[i - 15], b = words[i - 2];
      words[i] =
          words[i - 16] + words[i - 7] + (std::rotr(a, 7) ^ std::rotr(a, 18) ^ a >> 3) + (std::rotr(b, 17) ^ std::rotr(b, 19) ^ b >> 10);
    }
    auto [a, b, c, d, e, f, g, h] = FState;
    for (size_t i = 0; i < 64; ++i) {
      const uint32_t first = h + (std::rotr(e, 6) ^ std::rotr(e, 11) ^ std::rotr(e, 25)) + ((e & f) ^ (~e & g)) + kRounds[i] + words[i];
      const uint32_t second = (std::rotr(a, 2) ^ std::rotr(a, 13) ^ std::rotr(a, 22)) + ((a & b) ^ (a & c) ^ (b & c));
      h = g, g = f, f = e, e = d + first, d = c, c = b, b = a, a = first + second;
    }
    const uint32_t added[] = {a, b, c, d, e, f, g, h};
    for (size_t i = 0; i < 8; ++i) FState[i] += added[i];
  }

  std::array<uint32_t, 8> FState = {0x6a09e667, 0xbb67ae85, 0x3c6ef372, 0xa54ff53a, 0x510e527f, 0x9b05688c, 0x1f83d9ab, 0x5be0cd19};
  // clang-format off
  static constexpr uint32_t kRounds[64] = {
      0x428a2f98, 0x71374491, 0xb5c0fbcf, 0xe9b5dba5, 0x3956c25b, 0x59f111f1, 0x923f82a4, 0xab1c5ed5,
      0xd807aa98, 0x12835b01, 0x243185be, 0x550c7dc3, 0x72be5d74, 0x80deb1fe, 0x9bdc06a7, 0xc19bf174,
      0xe49b69c1, 0xefbe4786, 0x0fc19dc6, 0x240ca1cc, 0x2de92c6f, 0x4a7484aa, 0x5cb0a9dc, 0x76f988da,
      0x983e5152, 0xa831c66d, 0xb00327c8, 0xbf597fc7, 0xc6e00bf3, 0xd5a79147, 0x06ca6351, 0x14292967,
      0x27b70a85, 0x2e1b2138, 0x4d2c6dfc, 0x53380d13, 0x650a7354, 0x766a0abb, 0x81c2c92e, 0x92722c85,
      0xa2bfe8a1, 0xa81a664b, 0xc24b8b70, 0xc76c51a3, 0xd192e819, 0xd6990624, 0xf40e3585, 0x106aa070,
      0x19a4c116, 0x1e376c08, 0x2748774c, 0x34b0bcb5, 0x391c0cb3, 0x4ed8aa4a, 0x5b9cca4f, 0x682e6ff3,
      0x748f82ee, 0x78a5636f, 0x84c87814, 0x8cc70208, 0x90befffa, 0xa4506ceb, 0xbef9a3f7, 0xc67178f2,
  };
  // clang-format on
};

const TCryptographyModule& Cryptography() { return Module<TCryptographyModule>(); }

}  // namespace

std::string THash::GetDigest(std::string_view bytes, TFileHashAlgorithm algorithm) {
  // The library is quicker, once it is there: a project with many thousand actions gains by loading it.
  constexpr int kFew = 1000;
  static std::atomic<int> count = 0;
  if (algorithm == TFileHashAlgorithm::SHA256 && count < kFew && bytes.size() < 1024) return ++count, TSha256::Digest(bytes);
  return Cryptography().GetDigest(bytes, algorithm);
}

std::string THash::GetHmac(std::string_view key, std::string_view bytes, TFileHashAlgorithm algorithm) {
  return Cryptography().GetHmac(key, bytes, algorithm);
}

std::string THash::ToHex(std::string_view bytes) {
  std::string text;
  for (unsigned char byte : bytes) text.append({"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]});
  return text;
}

std::string THash::GetHashString(std::string_view text, TFileHashAlgorithm algorithm) { return ToHex(GetDigest(text, algorithm)); }

std::string THash::GetHashStringFromFile(std::string_view fileName, TFileHashAlgorithm algorithm, const std::function<bool()>& isStopped) {
  return ToHex(Cryptography().GetDigestOfFile(fileName, algorithm, isStopped));
}

}  // namespace Brantex
