#pragma once
#include <memory>

#include "Core/Utils/TextFile.h"
#include "Platform/FileHandle.h"

namespace Brantex {

// A great text file, of which only a piece at a time is in memory. The pieces together are the text that TTextFile::Read gives.
class TTextPieces {
 public:
  static constexpr size_t kUsualSize = 1 << 16;  // what fits into a processor's nearest memory
  // Looks through the file for its encoding and its line breaks. Null for what is to be read whole: a file of 64 pieces or fewer, one in UTF-16 or with bytes that
  // are no text, and one that can't be opened. Raises EFOpenError.
  static std::unique_ptr<TTextPieces> Of(const std::string& path, size_t size = kUsualSize);

  const TTextFile& Form() const { return FForm; }                // without its text
  bool HasReturn() const { return FHasReturn; }                  // a CR somewhere
  const std::string& FirstBreak() const { return FFirstBreak; }  // empty without one
  bool IsUtf8() const { return FForm.Encoding == TEncoding::UTF8; }

  // Adds the next piece to the text: whole lines, or whole characters when lines may be cut. True for the last one.
  bool Next(std::string& text, bool cutsLines);
  void Rewind();
  off_t Position() const { return FRead - off_t(FRest.size()); }  // in the file, of the next piece
  off_t Begin() const;                                            // of the first one
  off_t Size() const { return FSize; }
  int Handle() const { return FFile.Get(); }
  bool HasChanged() const;  // since it was looked through

 private:
  TTextPieces(const std::string& path, size_t size);
  bool LookThrough();

  TFileHandle FFile;
  const size_t FPiece;
  TTextFile FForm;
  bool FHasReturn = false;
  std::string FFirstBreak;
  off_t FSize = 0, FRead = 0;
  timespec FModified{};
  std::string FRest;  // read, and not yet handed out
};

}  // namespace Brantex
