#pragma once
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "Core/Libraries/YAML/IO.h"
#include "Core/Libraries/YAML/Options.h"

namespace Brantex {

enum class TYAMLTokenKind : uint8_t {
  EndOfFile,
  Value,
  SequenceItem,
  Colon,
  Comma,
  LBracket,
  RBracket,
  LBrace,
  RBrace,
  QuotedString,
  Literal,
  Folded,
  Directive,
  DocStart,
  DocEnd,
  Anchor,
  Alias,
  Tag,
  Comment,
  SetItem,
};
std::string NameOf(TYAMLTokenKind kind);  // as messages show it

struct TYAMLToken {
  TYAMLTokenKind Kind = TYAMLTokenKind::EndOfFile;
  std::string Value;    // the text without its quotes or marks; a tag keeps its "!"
  size_t Position = 0;  // in the reader
  int Column = 0;       // from 0: the indentation of what begins here
  bool FirstInLine = false;
  bool InFlow = false;  // between brackets, where indentation means nothing
  bool IsKey = false;   // a plain or quoted text with a colon behind it; the colon is no token then
};

// Cuts a YAML or JSON text into tokens. In JSON mode it refuses what JSON does not know.
class TYAMLLexer {
 public:
  TYAMLLexer(TInputReader reader, const TYAMLParserOptions& options);
  void Next(TYAMLToken& token);
  [[noreturn]] void Fail(const std::string& message, size_t position) const;

 private:
  [[noreturn]] void Fail(const std::string& message) const { Fail(message, FReader.Position()); }
  bool InFlow() const { return !FBrackets.empty(); }
  bool SkipWhiteSpace();
  void StartLine();
  void CheckIndentation();
  TYAMLTokenKind Read(TYAMLToken& token);
  TYAMLTokenKind Take(TYAMLTokenKind kind, size_t length = 1);
  bool IsItemMark() const;
  bool IsMarkerLine(std::string_view marker) const;
  bool IsBlockScalar() const;
  std::string RestOfLine();
  std::string ReadName(const char* error);
  TYAMLTokenKind ReadPlain(TYAMLToken& token);
  bool ReadNextLine(std::string& text);
  bool EndsKey(size_t start);
  bool KeyGoesOn();
  bool TakeColon();
  void CheckJSONNumber(std::string_view text) const;
  void ReadDoubleQuoted(std::string& out);
  void ReadSingleQuoted(std::string& out);
  bool SkipEscapedLineBreak();
  void ReadEscape(std::string& out);
  char32_t ReadHex(int digits, const char* error);
  void ReadBlockScalar(std::string& out);
  void SkipLineBreak();

  TInputReader FReader;
  bool FJSONMode;
  std::string FBrackets;  // those that are open
  std::vector<int> FIndentStack{0};
  size_t FLineStart = 0;
  bool FAtLineStart = true;
  bool FInValueContext = false;  // behind the colon of a key: further colons are text
  bool FInItem = false;          // behind a dash: only a colon with a blank behind it makes a key
  size_t FKeyEnd = 0;            // colons before it are part of the key
  int FLeadColumn = -1;          // of the tag, anchor or marker before the present token, on its line
  int FOwnerColumn = -1;         // the key or dash that the next value belongs to
  bool FAwaitsValue = false;     // it has none yet
};

}  // namespace Brantex
