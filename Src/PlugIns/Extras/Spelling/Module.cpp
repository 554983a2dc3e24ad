#include "PlugIns/Extras/Spelling/Module.h"

#include <hunspell/hunspell.hxx>

namespace Brantex {
namespace {

class TLanguage : public ILanguage {
 public:
  TLanguage(const std::string& affixes, const std::string& dictionary) : FWords(affixes.c_str(), dictionary.c_str()) {}
  std::string Encoding() const override { return FWords.get_dict_encoding(); }
  bool Knows(const std::string& encodedWord) override { return FWords.spell(encodedWord); }

 private:
  Hunspell FWords;
};

}  // namespace

extern "C" const TSpellingModule CorvaneModule;
const TSpellingModule CorvaneModule{[](const std::string& affixes, const std::string& dictionary) -> std::unique_ptr<ILanguage> {
  return std::make_unique<TLanguage>(affixes, dictionary);
}};

}  // namespace Brantex
