#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "Core/Completion/ScriptNames.h"

namespace Brantex {

struct TScriptToken {
  enum TKind { Name, Number, Text, Sign, LineEnd } Kind;
  size_t Start, End;
};

// The tokens of a script as far as it is written, whatever is still missing.
class TScriptText {
 public:
  TScriptText(std::string_view text, TScriptLanguage language);
  const std::vector<TScriptToken>& Tokens() const { return FTokens; }
  std::string_view At(int i) const;  // the token's text; empty when there is none
  TScriptToken::TKind KindAt(int i) const { return i < 0 || i >= Count() ? TScriptToken::LineEnd : FTokens[size_t(i)].Kind; }
  int Count() const { return int(FTokens.size()); }
  bool Is(int i, std::string_view word) const;  // a name or sign, in the letters that count in this language
  bool EndsInComment() const { return FEnd == InComment; }
  bool EndsInText() const { return FEnd == InText; }
  int Opening(int closing) const;  // of a bracket; -1 when there is none

 private:
  enum TEnd { InCode, InComment, InText };
  void Read();
  bool Take(std::string_view beginning);  // true when it stands here
  void ReadToLineEnd();
  void ReadText(std::string_view quote, bool hasEscapes, bool ofManyLines);
  bool MayBeRegex() const;
  void Add(TScriptToken::TKind kind, size_t start) { FTokens.push_back({kind, start, FAt}); }

  const std::string_view FText;
  const TScriptLanguage FLanguage;
  const std::string FComment;  // what begins one
  std::vector<TScriptToken> FTokens;
  size_t FAt = 0;
  TEnd FEnd = InCode;
};

// The functions that a script declares, each with the comment above it.
std::vector<TScriptName> FunctionsIn(std::string_view text, TScriptLanguage language);

}  // namespace Brantex
