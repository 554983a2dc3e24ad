#include "Platform/Guid.h"

#include <sys/random.h>

#include <array>
#include <cstring>

namespace Brantex {

namespace {
constexpr size_t kVersion = 15;  // its place in the text: 4 for random ones, 8 for those of another making

std::string ToText(std::string_view bytes, unsigned char version) {
  unsigned char b[16];
  std::memcpy(b, bytes.data(), 16);
  b[6] = (b[6] & 0x0F) | uint8_t(version << 4);
  b[8] = (b[8] & 0x3F) | 0x80;
  static constexpr char digits[] = "0123456789ABCDEF";
  std::string out = "{00000000-0000-0000-0000-000000000000}";
  char* next = out.data() + 1;
  for (unsigned char byte : b) {
    if (*next == '-') ++next;
    *next++ = digits[byte >> 4];
    *next++ = digits[byte & 15];
  }
  return out;
}
}  // namespace

std::string NewGUIDString() {
  thread_local std::array<unsigned char, 4096> pool;
  thread_local size_t used = pool.size();
  if (used == pool.size()) {
    for (size_t got = 0; got < pool.size();) {
      ssize_t n = getrandom(pool.data() + got, pool.size() - got, 0);
      if (n > 0) got += size_t(n);
    }
    used = 0;
  }
  used += 16;
  return ToText({reinterpret_cast<const char*>(pool.data() + used - 16), 16}, 4);
}

std::string MakeGUIDString(std::string_view bytes) { return ToText(bytes, 8); }

std::string MarkedAsMade(std::string guid) {
  guid[kVersion] = '8';
  return guid;
}

bool IsMadeGUIDString(std::string_view text) { return text.size() > kVersion && text[kVersion] == '8' && IsGUIDString(text); }

bool IsGUIDString(std::string_view text) {
  if (text.size() != 38 || text.front() != '{' || text.back() != '}') return false;
  for (size_t i = 1; i < 37; ++i) {
    const bool isDash = i == 9 || i == 14 || i == 19 || i == 24;
    const char digit = text[i], letter = char(digit | 0x20);
    if (isDash ? digit != '-' : !((digit >= '0' && digit <= '9') || (letter >= 'a' && letter <= 'f'))) return false;
  }
  return true;
}

}  // namespace Brantex
