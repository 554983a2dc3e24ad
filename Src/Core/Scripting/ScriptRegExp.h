#pragma once
#include <optional>
#include <string>

#include "Core/Classes/ScriptObject.h"
#include "Platform/Regex.h"

namespace Brantex {

// A list that a script reads: Count, Item(index) from 0, For Each.
class TScriptList : public TScriptObject {
 public:
  CORVANE_CLASS(TScriptList)
  explicit TScriptList(std::vector<TVariant> items) : FItems(std::move(items)) {}
  int GetCount() { return int(FItems.size()); }
  TVariant GetItem(int index);
  bool Enumerate(std::vector<TVariant>& items) override { return items = FItems, true; }

 private:
  std::vector<TVariant> FItems;
};

class TScriptMatch : public TScriptObject {
 public:
  CORVANE_CLASS(TScriptMatch)
  std::string Value;
  int FirstIndex = 0;  // from 0
  int Length = 0;
  std::shared_ptr<TScriptList> GetSubMatches() { return SubMatches; }
  std::shared_ptr<TScriptList> SubMatches;
};

// "VBScript.RegExp"
class TScriptRegExp : public TScriptState {
 public:
  CORVANE_CLASS(TScriptRegExp)
  bool Test(std::string text);
  TVariant Execute(std::string text);  // the matches; only the first one unless Global
  // $1 to $99, $&, $` and $' stand for parts of the text, $$ for a dollar sign.
  std::string Replace(std::string text, std::string replacement);
  void SetPattern(std::string value) { FPattern = std::move(value), FRegex.reset(); }
  std::string GetPattern() { return FPattern; }
  void SetIgnoreCase(bool value) { FIgnoreCase = value, FRegex.reset(); }
  bool GetIgnoreCase() { return FIgnoreCase; }
  void SetMultiline(bool value) { FMultiline = value, FRegex.reset(); }
  bool GetMultiline() { return FMultiline; }
  bool Global = false;

 private:
  using TSpans = std::vector<TRegex::TSpan>;
  std::vector<TSpans> FindAll(const std::string& text, bool all);
  std::string FPattern;
  bool FIgnoreCase = false, FMultiline = false;
  std::optional<TRegex> FRegex;
  bool FIsForPath = false;  // "\" in the pattern finds "/", too
};

}  // namespace Brantex
