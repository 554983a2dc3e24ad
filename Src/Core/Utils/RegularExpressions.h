#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/ClassTable.h"
#include "Platform/Regex.h"

// The system's regular expressions. An empty text is never a match. Every position counts UTF-16 units from 1.
namespace Brantex {

enum class RegExOption { None, IgnoreCase, MultiLine, ExplicitCapture, Compiled, SingleLine, IgnorePatternSpace };
CORVANE_ENUM(RegExOption, "None", "IgnoreCase", "MultiLine", "ExplicitCapture", "Compiled", "SingleLine", "IgnorePatternSpace")
using RegExOptions = TSet<RegExOption>;

class TSearchedText;

// A piece of the searched text; it stays valid after the expression and the input are gone.
class TGroup {
 public:
  int64_t Index() const;  // 0 when it took no part
  int64_t Length() const;
  std::string Value() const;
  size_t ByteStart() const { return FSpan.Start; }  // in an input that is valid UTF-8, for a group that took part
  size_t ByteEnd() const { return FSpan.End; }
  // True for every group of a successful match, also for one that took no part.
  bool Success() const { return FSuccess; }

 protected:
  friend class TMatch;
  TGroup(std::shared_ptr<const TSearchedText> text, TRegex::TSpan span, bool success)
      : FText(std::move(text)), FSpan(span), FSuccess(success) {}
  std::shared_ptr<const TSearchedText> FText;
  TRegex::TSpan FSpan;
  bool FSuccess;
};

// What a search found. A search that finds nothing answers a match whose Success is false.
class TMatch : public TGroup {
 public:
  // The whole match, then each group up to the highest that took part; empty for a failed match.
  const std::vector<TGroup>& Groups() const { return FGroups; }
  std::string GroupValue(size_t number) const { return number < FGroups.size() ? FGroups[number].Value() : std::string(); }
  const TGroup* FindGroup(std::string_view name) const;  // null when the pattern has no such group or it lies above the last one

  TMatch NextMatch() const;
  const std::string& Input() const;  // as long as a match of this search lives
  // The replacement text with its escapes expanded: $1 \1 ${12} ${name} \g<name> $& $` $' $+ $_ \\ \$ $$, and \U1 \L1 \F1 \I1 for a group in
  // upper case, in lower case, with a capital first letter, or with one for every word. An unknown sequence stays as written.
  std::string Result(std::string_view replacement) const;

 private:
  friend class TRegularExpression;
  TMatch(std::shared_ptr<const TSearchedText> text, size_t from);
  size_t ExpandEscape(std::string_view escape, std::string& out) const;
  std::string_view Piece(size_t number) const;
  std::vector<TGroup> FGroups;
};

using MatchEvaluator = std::function<std::string(const TMatch&)>;

// A pattern for many searches, also of several threads. Without the option Compiled a bad one fails at the first search.
class TRegularExpression {
 public:
  explicit TRegularExpression(std::string_view pattern, RegExOptions options = {});

  TMatch Match(std::string_view input) const { return Match(input, 1); }
  TMatch Match(std::string_view input, int64_t startat) const;
  // As Match, from a byte on and without a copy of a long text: `TMatch::Input` has it then.
  TMatch MatchWithin(std::string&& input, size_t from = 0) const;
  TMatch Match(std::string_view input, int64_t beginning, int64_t length) const;  // sees only this part of the input
  bool IsMatch(std::string_view input, int64_t startat = 1) const { return Match(input, startat).Success(); }
  std::vector<TMatch> Matches(std::string_view input, int64_t startat = 1) const;
  // At most `count` replacements; all of them when it is below 1. An evaluator's answer is taken literally.
  std::string Replace(std::string_view input, std::string_view replacement, int count = -1) const;
  std::string Replace(std::string_view input, const MatchEvaluator& evaluator, int count = -1) const;
  // At most `count` pieces, or any number when it is below 1. The last group of each match stands between the pieces. With a `startat` the input
  // is not cut before it, and the first piece is not counted.
  std::vector<std::string> Split(std::string_view input, int count = 100, int64_t startat = 1) const;

  std::function<bool()> IsStopped;  // asked while a long text is searched; true ends the search as if nothing more were found

 private:
  const TRegex& Compile() const;
  std::string FPattern;
  RegExOptions FOptions;
  mutable std::shared_ptr<const TRegex> FRegex;
};

// The same operations for a pattern that is used once.
namespace RegEx {
TMatch Match(std::string_view input, std::string_view pattern, RegExOptions options = {});
bool IsMatch(std::string_view input, std::string_view pattern, RegExOptions options = {});
std::vector<TMatch> Matches(std::string_view input, std::string_view pattern, RegExOptions options = {});
std::string Replace(std::string_view input, std::string_view pattern, std::string_view replacement, RegExOptions options = {});
std::string Replace(std::string_view input, std::string_view pattern, const MatchEvaluator& evaluator, RegExOptions options = {});
std::vector<std::string> Split(std::string_view input, std::string_view pattern, RegExOptions options = {});
// Whether the pattern, as MultiLine has it, finds the same in each line by itself as in the whole text. What isn't known for sure doesn't.
bool StaysInLine(std::string_view pattern);
// The text as a pattern that matches itself; with wildcards "*" and "?" stand for any text and any character, each captured.
std::string Escape(std::string_view text, bool useWildCards);
}  // namespace RegEx

}  // namespace Brantex
