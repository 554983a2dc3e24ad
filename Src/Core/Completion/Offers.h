#pragma once
#include <set>

#include "Core/Completion/Names.h"

// What the answers for expressions and for scripts are made of. Positions in here count bytes.
namespace Brantex {

// The names that fit what somebody has typed so far.
class TNameList {
 public:
  explicit TNameList(std::string_view typed) : FTyped(Text::LowerAll(typed)), FIsAscii(Text::IsAscii(typed)) {}
  // Asked before an offer is made: a large project has thousands. Who looks for a way to warn doesn't know that it is called SendLogMessage: its sentence does.
  bool Fits(std::string_view name, std::string_view sentence = {}) const;
  void Add(TOfferedName name);  // when it fits
  void Expect(int count) {      // so many more may come: moving thousands takes longer than making them
    if (FTyped.empty()) FBegin.reserve(FBegin.size() + size_t(count));
  }
  std::vector<TOfferedName> Take();

 private:
  bool IsWord() const { return FTyped.size() >= 3; }  // fewer letters are in too many names
  size_t PlaceIn(std::string_view text) const { return FIsAscii ? Text::Find(text, FTyped) : Text::LowerAll(text).find(FTyped); }
  std::string FTyped;
  bool FIsAscii;
  std::vector<TOfferedName> FBegin, FHold, FTell;  // that begin with it, have it elsewhere, or only in their sentence
};

// How the text calls what has this name; empty where it can't.
using TInsert = std::function<std::string(TNameKind kind, const std::string& name)>;

// What the project defines, the nearest first: variables without those that a nearer one hides, file sets and property sets. `addOther` comes before what the
// system and the environment have.
void AddNamed(const TNameQuestion& question, TNameList& names, const TInsert& insert, const std::function<void()>& addOther = {});
void AddVariables(const PVariableNameSpace& level, TNameList& names, const TInsert& insert,
                  const std::vector<PVariableNameSpace>& nearer = {});
PVariableNameSpace VariablesOf(const TNameQuestion& question);  // the level that the field sees; may be null

TOfferedNames OfferForExpressions(const TNameQuestion& question, size_t cursor);
TOfferedNames OfferForScripts(const TNameQuestion& question, size_t cursor);

}  // namespace Brantex
