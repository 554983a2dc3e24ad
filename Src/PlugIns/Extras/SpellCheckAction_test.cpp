#include "Core/ProjectObjects/Service.h"
#include "PlugIns/Extras/SpellCheckAction.h"

#include "Core/Actions/TestActions.h"
#include "Core/Packages/ActionService.h"
#include "PlugIns/Extras/Speller.h"

namespace Brantex {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

struct TSpellCheckTest : TActionTest {
  TSpellCheckTest() {
    ActionService().RegisterAction<TMwSpellCheckAction>("Misc");
    WriteAll("small.aff", "SET ISO8859-1\nSFX S Y 1\nSFX S 0 s .\n");
    WriteAll("small.dic",
             "4\nhouse/S\ndon't\nstra\xDF"
             "e\nthe\n");
  }
  std::string Check(const std::string& options) {
    const std::string log = Run("action.spellcheck dictionaries=small.dic logunknownwords=true " + options);
    return log.substr(log.find('\n') + 1);
  }
};

TEST_F(TSpellCheckTest, TellsEachUnknownWordOnce) {
  const std::pair<const char*, const char*> cases[] = {
      {"The houses. Don’t! Straße", "Spell check complete - no unknown words found\nok"},
      {"", "Spell check complete - no unknown words found\nok"},
      {"Ths house, ths the THS", "! Unknown word found: \"Ths\"\n! Failing action because 1 unknown words found\nfailed"},
      {"häuser", "! Unknown word found: \"häuser\"\n! Failing action because 1 unknown words found\nfailed"},
  };
  for (const auto& [text, log] : cases) EXPECT_EQ(Check(std::string("source=scText sourcetext=\"") + text + "\""), log);
}

TEST_F(TSpellCheckTest, UnknownWordsGoIntoTheirFileAlsoWhenTheCheckFails) {
  WriteAll("words.txt", "zebra\r\nApple\r\n");
  EXPECT_THAT(Check("source=scText sourcetext=\"apple Ärger house corvane\" writeunknownwordstofile=true unknownwordfile=words.txt "
                    "ignorewordsintext=true ignorewordstext=CORVANE"),
              EndsWith("! Failing action because 2 unknown words found\nAdded unknown words to file words.txt\nfailed"));
  EXPECT_EQ(ReadAll("words.txt"),
            "\xEF\xBB\xBF"
            "Apple\r\nzebra\r\nÄrger\r\n");
  EXPECT_THAT(
      Check("source=scText sourcetext=\"apple ärger\" ignorewordsinfile=true ignorewordsfile=words.txt writeunknownwordstofile=true "
            "unknownwordfile=none.txt"),
      EndsWith("found\nNo unknown words found - file not updated\nok"));
}

TEST_F(TSpellCheckTest, AFileThatCannotBeReadFailsTheCheckAfterTheOthers) {
  WriteAll("good.txt", "house");
  std::filesystem::create_directory("folder");
  TActionTest::Open("action.spellcheck source=scFileSet sourcefileset=Set dictionaries=small.dic");
  Instance->GetProject()->GetProjectObjectService()->RegisterObject(
      std::make_shared<TTestFileSet>(std::vector<std::string>{"folder", "gone.txt", "good.txt"}));
  const std::string log = RunAgain();
  EXPECT_THAT(log, HasSubstr("! Error in ProcessFile : "));
  EXPECT_THAT(log, EndsWith("Spell checking file: good.txt\nfailed"));
  EXPECT_THAT(Check("source=scFileSet sourcefileset=None"), "! File set object not found: None\nfailed");
}

TEST_F(TSpellCheckTest, ADictionaryThatCannotBeUsedFailsTheCheck) {
  WriteAll("lonely.dic", "1\nhouse\n");
  WriteAll("broken.dic", "house\n");
  WriteAll("broken.aff", "SET UTF-8\n");
  WriteAll("old.adm", "x");
  for (const char* file : {"lonely", "broken", "old", "none"}) {
    const std::string log = Run(std::string("action.spellcheck source=scText sourcetext=house dictionaries=") + file +
                                (file == std::string("old") ? ".adm" : ".dic"));
    EXPECT_THAT(log, testing::ContainsRegex(std::string("! .*") + file));
    EXPECT_THAT(log, EndsWith("failed"));
  }
  WriteAll("own.adu", "Corvane\n");
  const std::string log =
      Run("action.spellcheck source=scText sourcetext=\"corvane house\" failifunknownwordsfound=false dictionaries=own.adu");
  EXPECT_THAT(log, EndsWith("? No main dictionary was chosen: every word counts as unknown.\n? 1 unknown words found\nok"));
}

TEST(Words, AreFoundBesideWhatIsIgnored) {
  auto words = [](const char* text, TIgnoredWords ignored) {
    std::vector<std::string> found;
    ForEachWord(text, ignored, [&](const std::string& word) { return found.push_back(word), true; });
    return found;
  };
  const char* text = "<p class='x'>It's ABC&nbsp;b2b, 5 < 6 <!-- no\n--> see www.a.org/b or me@a.org 'end'";
  EXPECT_THAT(words(text, {true, true, true, true}), ElementsAre("It's", "see", "or", "end"));
  EXPECT_THAT(words(text, {true, true, false, false}), ElementsAre("It's", "ABC", "b2b", "5", "6", "see", "or", "end"));
  EXPECT_THAT(words("<b>me@a.org", {}), ElementsAre("b", "me", "a", "org"));
  EXPECT_THAT(words("Gr&ouml;&szlig;e &#228;&#xE4; don&rsquo;t a &lt;b> Caf&eacute; ex&shy;tra", {true}),
              ElementsAre("Größe", "ää", "don’t", "a", "b", "Café", "extra"));
  EXPECT_THAT(words("cafe\u0301 Dvor\u030Ca\u0301k ex\u00ADtra", {}), ElementsAre("café", "Dvořák", "extra"));
  std::string dots;
  for (int i = 0; i < 100000; ++i) dots += "a.";
  const auto begin = std::chrono::steady_clock::now();
  EXPECT_EQ(words(dots.c_str(), {true, true}).size(), 100000u);
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(5));  // many times that when an address is tried at each letter
}

}  // namespace
}  // namespace Brantex
