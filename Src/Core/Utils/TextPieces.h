#pragma once
#include <string>

#include "Core/Utils/TextFile.h"
#include "Platform/FileHandle.h"

namespace Brantex {

// A text that is gone through once. Of a great file a piece at a time is in memory; everything else is one piece.
class TTextPieces {
 public:
  static constexpr size_t kUsualSize = 1 << 16;  // what fits into a processor's nearest memory

  TTextPieces() = default;
  explicit TTextPieces(TTextFile text);
  // Raises EFOpenError. A file of 64 pieces or fewer, one in UTF-16 and one with bytes that are no text are one piece.
  explicit TTextPieces(const std::string& path, size_t size = kUsualSize);

  const TTextFile& Form() const { return FForm; }  // without its text
  bool IsUtf8() const { return FForm.Encoding == TEncoding::UTF8; }
  bool HasReturn() const { return FHasReturn; }                  // a CR somewhere
  const std::string& FirstBreak() const { return FFirstBreak; }  // empty without one

  // Adds the next piece to the text: whole lines, or whole characters when lines may be cut. True for the last one.
  bool Next(std::string& text, bool cutsLines);
  void Rewind();  // a single piece is gone by then

  // Of a great file, with places in it.
  bool IsOne() const { return !FFile.IsOpen(); }
  void BecomeOne();                                               // the text that the file has now, from its start
  bool HasChanged() const;                                        // since it was opened, but for what was added behind it
  bool IsReplaced() const;                                        // another file has its name now
  off_t Position() const { return FRead - off_t(FRest.size()); }  // of the next piece
  off_t Begin() const;                                            // of the first one
  off_t Size() const { return FSize; }
  int Handle() const { return FFile.Get(); }
  // To be called before anything takes the file's place: on a Windows share an open one would be gone. The handle only names it then.
  void StopReading();

 private:
  bool LookThrough();
  void LookAt(std::string_view text, char before);

  TFileHandle FFile;
  size_t FPiece = 0;
  TTextFile FForm;
  bool FHasReturn = false;
  std::string FFirstBreak;
  off_t FSize = 0, FRead = 0;
  timespec FModified{};
  std::string FRest;  // read, and not yet handed out
};

}  // namespace Brantex
