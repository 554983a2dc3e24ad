#pragma once
#include "Platform/Regex.h"
#include "Core/Actions/FileSpec.h"

namespace Brantex {

// The older way to replace a text in a file, line by line, which existing projects hold. New ones use Text Find / Replace.
class TTextReplaceAction : public TMwAction {
 public:
  CORVANE_CLASS(TTextReplaceAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;

  TFileName Filename, NewFileName;  // without a new one the file itself is changed
  std::string SearchText;
  TContentText ReplaceText;
  int DoRepeat = 0;  // the greatest number of replacements; 0: all
  bool DoReplaceText = false, DoReplaceVariables = false;
  bool CaseSensitive = true, WholeWordsOnly = false;
  bool MatchRegularExpression = false;  // over the whole text, without case; the result is UTF-8
  bool FailOnFewReplacements = false;
  int FailMinimumCount = 1;
  bool WriteBOM = true;  // of that result

 private:
  // A text on its way to the new one.
  struct TOutput {
    std::string Source, Text;
    size_t Copied = 0;  // so much of the source is in the text
    std::string Finish() { return Text.append(Source, Copied); }
  };
  bool ReplaceInFile(const TFileSpec& source, const TFileSpec& newFile);
  bool ExpandTexts();
  // Each answers false when a script failed.
  bool ReplaceInLines(std::string& text);
  bool ReplaceInLine(const TRegex& searched, std::string& line);
  bool ReplaceMatches(std::string& text);
  bool ReplaceOne(TOutput& output, size_t start, size_t end, int count);
  bool RunProcessLine(std::string& line);
  std::optional<TRegex::TSpan> FindWord(const TRegex& searched, const std::string& line, size_t from) const;
  void CountReplaced();

  std::string FSearched, FReplacement;  // expanded
  int FFound = 0, FReplaced = 0;
  int FRemaining = 0;  // below 0: any number
};

}  // namespace Brantex
