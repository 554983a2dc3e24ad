#pragma once
#include "Core/Actions/Helpers.h"

namespace Brantex {

enum class TMwSortType { stNatural, stASCII, stASCIICaseSensitive, stRandom };
CORVANE_ENUM(TMwSortType, "stNatural: Natural sort: 2 comes before 10", "stASCII: ASCII sort: 10 comes before 2",
             "stASCIICaseSensitive: ASCII case sensitive sort: B comes before a", "stRandom: Random")

// Sorts the lines of a text, from a file or the action itself, into a variable.
class TMwSortAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwSortAction)
  void Init() override;
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;

  TFileName FileName;
  TContentText SourceText;
  bool UseFile = false, ExpandVars = true;
  TMwSortType SortType = TMwSortType::stNatural;
  bool Ascending = true;
  TVariableName OutVariable;

 private:
  bool ReadLines(std::vector<std::string>& lines, TFileNames& names);
  void Sort(std::vector<std::string>& lines) const;
  std::string SortText() const;
};

}  // namespace Brantex
