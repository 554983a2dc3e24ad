#pragma once
#include <string>
#include <string_view>

#include "Platform/Encoding.h"

namespace Brantex {

// The text of a file that is written back as it was read: in its encoding, with or without a byte-order mark, every line with its own
// break.
class TTextFile {
 public:
  static TTextFile Read(const std::string& path);  // raises EFOpenError
  // Puts the text in the place of a file's content, see ReplaceFile. Raises before that for a read-only file, when the encoding lacks a
  // character of the text, and when the file that was read held bytes that it could not give back.
  void Write(const std::string& path, unsigned mode = 0666) const;
  // Adds a text to a file that exists, on a new line and in the file's own encoding; an empty file gets the text alone, in the one given. A
  // failure leaves the file as it was.
  static void Append(const std::string& path, const std::string& text, TEncoding encoding);

  std::string Text;
  TEncoding Encoding = TEncoding::UTF16;
  bool HasMark = false;

 private:
  bool FHoldsAll = true;
};

}  // namespace Brantex
