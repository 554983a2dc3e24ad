#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace Brantex {

class ILanguage;

// Knows the words of dictionaries: those of languages, as hunspell has them (a ".dic" file with its ".aff" beside it), and lists of own
// words, one a line.
class TSpeller {
 public:
  TSpeller();
  ~TSpeller();
  void AddDictionary(const std::string& path);  // raises for one that can't be used: a broken one would only know no word
  bool HasLanguage() const { return !FLanguages.empty(); }
  bool Knows(const std::string& word);

 private:
  bool IsKnownToLanguage(const std::string& word) const;

  std::vector<std::unique_ptr<ILanguage>> FLanguages;
  std::unordered_set<std::string> FOwnWords;  // in small letters
  std::unordered_map<std::string, bool> FAnswers;
};

struct TIgnoredWords {
  bool Markup = false, Addresses = false, WithDigits = false, InCapitals = false;
};
// Hands the words of a text over, one after the other, until `use` answers false. An apostrophe inside a word belongs to it.
void ForEachWord(const std::string& text, const TIgnoredWords& ignored, const std::function<bool(const std::string& word)>& use);

// What makes two spellings the same word: neither case nor the form of an apostrophe counts.
std::string WordKey(std::string_view word);

}  // namespace Brantex
