#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "Core/Scripting/VBScript/Values.h"

namespace Brantex::VB {

struct TPosition {
  int Line = 0, Column = 0;  // from 1; columns count UTF-16 units
};

struct TToken {
  enum TKind { End, LineEnd, Colon, Name, Literal, Symbol };
  TKind Kind = End;
  std::string Text;  // of a name or a symbol, as written
  TVariant Value;    // of a literal
  TPosition Position;
  bool IsBracketed = false;              // [name]: never a keyword
  bool FollowsBlank = false;             // a blank stands before it
  bool Is(std::string_view word) const;  // a keyword or symbol; without case
};

// Cuts the text into tokens; comments and continued lines are gone. Raises EScriptError with its position.
std::vector<TToken> ReadTokens(std::string_view text, int firstLine);

[[noreturn]] void FailAt(TPosition position, int number, std::string_view about = {});

}  // namespace Brantex::VB
