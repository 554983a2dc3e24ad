#pragma once
#include <string>
#include <string_view>

#include "Core/Classes/ScriptObject.h"
#include "Platform/Encoding.h"
#include "Platform/FileHandle.h"

namespace Brantex {

// The TextStream of scripts: text that is read or written piece by piece. Counts characters as UTF-16 units.
class TTextStream : public TScriptState {
 public:
  CORVANE_CLASS(TTextStream)
  std::string Read(int count);
  std::string ReadLine();  // raises InputPastEnd, as Read
  std::string ReadAll();
  void Skip(int count) { Read(count); }
  void SkipLine() { ReadLine(); }
  void Write(std::string text);
  void WriteLine(std::vector<TVariant>& arguments);
  void WriteBlankLines(int count);
  virtual void Close() {}
  bool IsAtEnd();
  bool IsAtLineEnd();
  int GetLine() { return FLine; }
  int GetColumn() { return FColumn; }

 protected:
  // For reading: adds what comes next to FText; false at the end.
  virtual bool ReadMore() { return false; }
  // For writing.
  virtual void Put(std::string_view text);
  std::string FBreak = "\r\n";  // of the lines that are written
  std::string FText;            // read, but not yet taken by the script from FStart on
  size_t FStart = 0;

 private:
  std::string_view Rest() const { return std::string_view(FText).substr(FStart); }
  std::string Take(size_t bytes);
  void Count(std::string_view text);
  int FLine = 1, FColumn = 1;
};

// A TextStream over a file. What is written into a file that has a content keeps to its encoding and, where the stream itself ends a line, to
// its line breaks. A new file gets UTF-8, and one that begins with "#!" the line breaks that its interpreter needs.
class TFileStream : public TTextStream {
 public:
  enum TMode { ForReading = 1, ForWriting = 2, ForAppending = 8 };
  // UseDefault: the encoding of the file that is there. True is UTF-16, False is none of that.
  enum TFormat { TristateUseDefault = -2, TristateTrue = -1, TristateFalse = 0 };
  TFileStream(const std::string& path, int mode, bool create, int format, bool mustBeNew = false);
  void Close() override;

 protected:
  void Put(std::string_view text) override;

 private:
  void Load(bool isWide, bool create);
  void LearnFrom(const std::string& path);
  void PutBytes(std::string_view bytes);
  void TurnIntoUtf8();

  std::string FPath;
  TFileHandle FFile;  // only for writing
  TEncoding FEncoding = TEncoding::UTF8;
  bool FHasMark = false;
  bool FIsOwn = false;      // all that the file holds was written here
  bool FIsEmpty = false;    // nothing was written yet
  bool FIsProgram = false;  // it begins with "#!"
};

}  // namespace Brantex
