#pragma once
#include <string>
#include <string_view>

namespace Brantex {

// Converts a text that arrives in pieces from one encoding to another; a character may be cut between two pieces. What is no character becomes U+FFFD
// (or "?" where the target has none). Encodings are named as iconv does; an unknown one raises EConvertError.
class TTextConverter {
 public:
  explicit TTextConverter(const std::string& from, const std::string& to = "UTF-8");
  ~TTextConverter();
  TTextConverter(const TTextConverter&) = delete;
  TTextConverter& operator=(const TTextConverter&) = delete;

  std::string Convert(std::string_view bytes);
  std::string Finish();  // what stands for a character that never became whole

 private:
  void* FConversion = nullptr;  // none: UTF-8 to UTF-8
  size_t FUnit;                 // how many bytes an invalid place is skipped by
  std::string FReplacement = "\uFFFD";
  std::string FRest;
};

}  // namespace Brantex
