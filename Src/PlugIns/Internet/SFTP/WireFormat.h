#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "Platform/Exception.h"

// Numbers and texts as SSH sends them: big-endian, a text behind its length.
namespace Brantex {

struct EWireFormat : Exception {
  using Exception::Exception;
};

class TWireWriter {
 public:
  TWireWriter& Byte(uint8_t value) { return FText += char(value), *this; }
  TWireWriter& UInt32(uint32_t value) { return Number(value, 4); }
  TWireWriter& UInt64(uint64_t value) { return Number(value, 8); }
  TWireWriter& Bytes(std::string_view value) { return UInt32(uint32_t(value.size())).Raw(value); }
  TWireWriter& Raw(std::string_view value) { return FText += value, *this; }
  const std::string& Get() const { return FText; }

 private:
  TWireWriter& Number(uint64_t value, int size) {
    while (size-- > 0) FText += char(value >> (8 * size));
    return *this;
  }
  std::string FText;
};

// Views into the text that it reads. Raises EWireFormat where the text ends too early.
class TWireReader {
 public:
  explicit TWireReader(std::string_view text) : FText(text) {}
  uint8_t Byte() { return uint8_t(Raw(1)[0]); }
  uint16_t UInt16() { return uint16_t(Number(2)); }
  uint32_t UInt32() { return uint32_t(Number(4)); }
  uint64_t UInt64() { return Number(8); }
  std::string_view Bytes() { return Raw(UInt32()); }
  std::string_view Raw(size_t size) {
    if (size > FText.size()) throw EWireFormat("The data ends too early");
    const std::string_view out = FText.substr(0, size);
    FText.remove_prefix(size);
    return out;
  }
  bool AtEnd() const { return FText.empty(); }

 private:
  uint64_t Number(int size) {
    uint64_t out = 0;
    for (char c : Raw(size_t(size))) out = out << 8 | uint8_t(c);
    return out;
  }
  std::string_view FText;
};

}  // namespace Brantex
