#pragma once
#include <memory>
#include <string>

namespace Brantex {

// The words of one language.
class ILanguage {
 public:
  virtual ~ILanguage() = default;
  virtual std::string Encoding() const = 0;  // of its words, as its files name it
  virtual bool Knows(const std::string& encodedWord) = 0;
};

// What calls hunspell.
struct TSpellingModule {
  static constexpr const char* kName = "Spelling";
  std::unique_ptr<ILanguage> (*Open)(const std::string& affixes, const std::string& dictionary);
};

}  // namespace Brantex
