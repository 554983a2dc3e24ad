/*
 * Converts text piece by piece, through iconv or, from UTF-8 to UTF-8, by repairing it. Convert
 * puts the bytes kept in FRest before the new piece, converts what is whole and keeps a cut
 * character for the next call. Pieces must therefore come in order, with Finish after the last.
 */
#include "Platform/TextConverter.h"

#include <iconv.h>

#include "Platform/Exception.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

bool IsUtf8(const std::string& name) { return Text::Same(name, "UTF-8") || Text::Same(name, "UTF8"); }

// An invalid place is skipped by a whole unit, so that the units behind it stay aligned: 2 bytes
// for "UTF-16LE", 1 for a name that matches nothing here.
size_t UnitSize(const std::string& encoding) {
  auto has = [&](const char* part) { return Text::Find(encoding, part) != encoding.npos; };
  return has("UTF-16") || has("UCS-2") ? 2 : has("UTF-32") || has("UCS-4") ? 4 : 1;
}

// The length of `bytes` without the beginning of a character that lacks its end.
size_t WholeUtf8(std::string_view bytes) {
  for (size_t back = 1; back <= 3 && back <= bytes.size(); ++back) {
    auto c = static_cast<unsigned char>(bytes[bytes.size() - back]);
    if (c < 0x80) break;
    // For "a" E2 82 the lead byte is found at `back` 2 but needs 3 bytes, so the result is 1 and
    // both bytes wait.
    if (c >= 0xC0) return (c >= 0xF0 ? 4u : c >= 0xE0 ? 3u : 2u) > back ? bytes.size() - back : bytes.size();
  }
  return bytes.size();
}

}  // namespace

TTextConverter::TTextConverter(const std::string& from, const std::string& to) : FUnit(UnitSize(from)) {
  if (IsUtf8(from) && IsUtf8(to)) return;
  FConversion = iconv_open((to + "//TRANSLIT").c_str(), from.c_str());
  if (FConversion == iconv_t(-1)) throw EConvertError("Unknown text encoding : " + (IsUtf8(from) ? to : from));
  if (!IsUtf8(to)) FReplacement = Convert("?");
}

TTextConverter::~TTextConverter() {
  if (FConversion) iconv_close(FConversion);
}

std::string TTextConverter::Convert(std::string_view bytes) {
  std::string joined;
  // `joined` lives outside the condition because `bytes` goes on pointing into it.
  if (!FRest.empty()) bytes = joined = std::exchange(FRest, {}).append(bytes);
  if (!FConversion) {
    size_t whole = WholeUtf8(bytes);
    FRest = bytes.substr(whole);
    return Text::Repair(bytes.substr(0, whole));
  }
  std::string out;
  char* in = const_cast<char*>(bytes.data());
  size_t left = bytes.size();
  while (left > 0) {
    char buffer[4096];
    char* end = buffer;
    size_t room = sizeof buffer;
    size_t result = iconv(FConversion, &in, &left, &end, &room);
    int error = errno;
    // Output is taken before the error is looked at, since iconv may have converted a good part
    // first. E2BIG only means that the buffer was full.
    out.append(buffer, end);
    if (result != size_t(-1) || error == E2BIG) continue;
    if (error == EINVAL) {
      FRest.assign(in, left);
      break;
    }
    out += FReplacement;
    size_t skipped = std::min(left, FUnit);
    in += skipped;
    left -= skipped;
  }
  return out;
}

// Also empties FRest, so a second call returns nothing.
std::string TTextConverter::Finish() { return std::exchange(FRest, {}).empty() ? std::string() : FReplacement; }

}  // namespace Brantex
