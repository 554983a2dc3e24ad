#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Platform/ClassTable.h"

namespace Brantex {

enum class TBrantexAssemblyInfoLanguage { alPascal, alCSharp, alVB, alCPP, alOther, alJSharp, alFSharp };

// What is code in a source, and what only looks like it: comments, texts and directives of the language.
class TSourceCode {
 public:
  TSourceCode(std::string_view text, TBrantexAssemblyInfoLanguage language);

  // As long as the text, with blanks for comments and "x" for what stands between quotes. Of a directive only its first words are left.
  std::string Code;
  bool IsBroken = false;     // a text or a comment has no end
  bool HasComments = false;  // or directives
  bool IsInComment(size_t at) const;
  size_t LineStart(size_t at) const;
  size_t LineEnd(size_t at) const;                  // before its break
  size_t NextLine(size_t at) const;                 // the end of the text behind the last one
  bool GoesOn(size_t lineEnd) const;                // a statement of VB that the next line continues
  bool HasOnlyCommentBehind(size_t at) const;       // or nothing, in its line
  size_t LineOrPlace(size_t at) const;              // the start of its line, if that is a place for code and no code stands between
  size_t BeforeComments(size_t at) const;           // the same before the lines of comment above it
  size_t SkipBlanks(size_t at) const;               // line breaks too
  size_t FindClose(size_t open) const;              // of a bracket; npos when there is none
  std::vector<std::string> SplitArguments() const;  // of the text as a list

 private:
  bool Is(TBrantexAssemblyInfoLanguage language) const { return FLanguage == language; }
  bool IsAt(std::string_view what) const { return FText.compare(FAt, what.size(), what) == 0; }
  bool BeginsLine() const;
  void Fill(size_t end, char with);
  bool SkipDirective();
  void SkipDeadCode();
  bool SkipText();
  size_t FindEndOfText(size_t from, size_t limit, bool hasEscapes) const;
  size_t QuoteAt(size_t at) const;  // its length; 0 when there is none
  bool SkipLineComment();
  bool SkipBlockComment();
  bool SkipCharacter();
  bool SkipContinuation();

  const std::string FText;
  const TBrantexAssemblyInfoLanguage FLanguage;
  const char FQuote;
  const bool FHasEscapes;  // with a backslash; else a quote is doubled
  size_t FAt = 0;
  std::vector<std::pair<size_t, size_t>> FComments;
  std::vector<size_t> FContinuations;
};

}  // namespace Brantex
