#include "PlugIns/Extras/SpellCheckAction.h"

#include "Core/Actions/FileSpec.h"
#include "Core/Actions/FileTurn.h"
#include "Core/Utils/FileInfo.h"
#include "PlugIns/Extras/Speller.h"

namespace Brantex {
namespace {

using enum TSpellCheckSource;

void AddWords(std::map<std::string, std::string>& words, const std::string& lines) {
  for (const std::string& line : Text::SplitLines(lines)) {
    const std::string word(Text::Trim(line));
    if (!word.empty()) words.emplace(WordKey(word), word);
  }
}

}  // namespace

struct TMwSpellCheckAction::TCheck {
  std::vector<std::string> Files;
  std::string Text, UnknownWordFile;
  TSpeller Speller;
  TWords Ignored, Unknown;
};

bool TMwSpellCheckAction::Validate(TMwActionValidationError& error) {
  return Source == scFile      ? Require(error, SourceFile, "SourceFile", "The file to check has not been set")
         : Source == scFileSet ? Require(error, SourceFileSet, "SourceFileSet", "The file set to check has not been set")
                               : true;
}

bool TMwSpellCheckAction::Execute() {
  TCheck check;
  if (!Prepare(check)) return false;
  bool isChecked = true;
  for (const std::string& file : check.Files) isChecked = CheckFile(check, file) && isChecked;
  if (Source == scText) isChecked = CheckText(check, check.Text);
  if (!isChecked || IsEnding()) return false;
  const bool result = Report(check.Unknown);
  if (WriteUnknownWordsToFile && check.Unknown.empty()) LogInfo("No unknown words found - file not updated");
  if (WriteUnknownWordsToFile && !check.Unknown.empty()) MergeIntoFile(check.UnknownWordFile, std::move(check.Unknown));
  return result;
}

// ---- What is checked against what ------------------------------------------------------------------------------------------------------

bool TMwSpellCheckAction::Prepare(TCheck& check) {
  return PrepareSource(check) && (!WriteUnknownWordsToFile || Expand("Unknown word file", UnknownWordFile, check.UnknownWordFile)) &&
         AddDictionaries(check.Speller) && PrepareIgnoredWords(check.Ignored);
}

bool TMwSpellCheckAction::PrepareSource(TCheck& check) {
  if (Source == scText) return Expand("Source Text", SourceText, check.Text, MayBeEmpty);
  if (Source == scFile) {
    std::string file;
    if (!Expand("Source File", SourceFile, file)) return false;
    if (!FileOps::IsFile(file)) return FailWith(*this, {"Source file not found: " + file});
    check.Files = {file};
    return true;
  }
  if (SourceFileSet.empty()) return FailWith(*this, {"FileSet name not set"});
  auto files = FilesOfFileSet(*this, SourceFileSet);
  if (!files) return FailWith(*this, {"File set object not found: " + SourceFileSet});
  std::erase_if(*files, FileOps::IsFolder);
  check.Files = std::move(*files);
  return true;
}

bool TMwSpellCheckAction::AddDictionaries(TSpeller& speller) {
  for (const std::string& entry : *Dictionaries) {
    std::string file;
    if (Text::IsBlank(entry)) continue;
    if (!Expand("Ignore Words Dictionary", TFileName(entry), file)) return false;
    if (!FileOps::IsFile(file)) return FailWith(*this, {"Unable to find Dictionary file: " + file});
    try {
      speller.AddDictionary(file);
    } catch (const Exception& e) {
      return FailWith(*this, {e.what()});
    }
  }
  if (!speller.HasLanguage()) LogWarning("No main dictionary was chosen: every word counts as unknown.");
  return true;
}

bool TMwSpellCheckAction::PrepareIgnoredWords(TWords& ignored) {
  std::string text, file;
  if (IgnoreWordsInText) {
    if (!Expand("Ignore Words In Text", IgnoreWordsText, text, MayBeEmpty)) return false;
    AddWords(ignored, text);
  }
  if (IgnoreWordsInFile) {
    if (!Expand("Ignore Words File", IgnoreWordsFile, file)) return false;
    if (!FileOps::IsFile(file)) return FailWith(*this, {"Unable to find Ignore Words file: " + file});
    AddWords(ignored, TFileReader::LoadFromFile(file));
  }
  return true;
}

// ---- The check -------------------------------------------------------------------------------------------------------------------------

bool TMwSpellCheckAction::CheckFile(TCheck& check, const std::string& file) {
  if (IsEnding()) return false;
  LogInfo("Spell checking file: " + file);
  std::string text;
  try {
    text = TFileReader::LoadFromFile(file);
  } catch (const Exception& e) {
    return FailWith(*this, {std::string("Error in ProcessFile : ") + e.what()});
  }
  return CheckText(check, text);
}

bool TMwSpellCheckAction::CheckText(TCheck& check, const std::string& text) {
  const TIgnoredWords ignored{.Markup = IgnoreHTML, .Addresses = IgnoreURL, .WithDigits = IgnoreNumbers, .InCapitals = IgnoreUppercase};
  try {
    ForEachWord(text, ignored, [&](const std::string& word) {
      if (check.Speller.Knows(word) || check.Ignored.contains(WordKey(word))) return !IsEnding();
      const bool isNew = check.Unknown.emplace(WordKey(word), word).second;
      if (isNew && LogUnknownWords) LogError("Unknown word found: " + Quoted(word));
      return !IsEnding();
    });
    return true;
  } catch (const Exception& e) {
    return FailWith(*this, {std::string("Error in ProcessText : ") + e.what()});
  }
}

bool TMwSpellCheckAction::Report(const TWords& unknown) {
  const std::string count = std::to_string(unknown.size());
  if (unknown.empty()) LogSuccess("Spell check complete - no unknown words found");
  else if (FailIfUnknownWordsFound) return FailWith(*this, {"Failing action because " + count + " unknown words found"});
  else LogWarning(count + " unknown words found");
  return true;
}

void TMwSpellCheckAction::MergeIntoFile(const std::string& file, TWords unknown) {
  TFileTurn turn(*this, file);
  TWords words;
  if (FileOps::IsFile(file)) AddWords(words, TFileReader::LoadFromFile(file));
  words.merge(unknown);
  std::string lines;
  const std::string lineBreak = BreaksFor(*this, file, {});
  for (const auto& [key, word] : words) lines += word + lineBreak;
  TFileWriter::SaveToFile(file, lines, true, TEncoding::UTF8);
  LogSuccess("Added unknown words to file " + file);
}

// clang-format off
const TClass& TMwSpellCheckAction::Class() {
  using T = TMwSpellCheckAction;
  static const TClass& info = Describe<T, TMwAction>("TMwSpellCheckAction")
      .Title("Spelling Check").HelpPage(7940, "Plugins\\SpellCheck.html")
      .StoredAs("action.spellcheck")
      .Summary("Looks for words that no dictionary knows in a file, a file set or a text. Without a dictionary every word is unknown.")
      .Sample(R"(action.spellcheck
begin
  sourcefile = "%PROJECTDIR%/letter.txt"
  dictionaries = "/usr/share/hunspell/en_US.dic"
  logunknownwords = true
end)")
      .Published<&T::Source>("Source").Default(scFile).Help("What is checked")
      .Published<&T::SourceFile>("SourceFile")
      .Published<&T::SourceFileSet>("SourceFileSet")
      .Published<&T::SourceText>("SourceText")
      .Published<&T::FailIfUnknownWordsFound>("FailIfUnknownWordsFound").Default(true).Help("Whether an unknown word is a failure")
      .Published<&T::WriteUnknownWordsToFile>("WriteUnknownWordsToFile").Default(false)
          .Help("Whether the unknown words are added to unknownwordfile")
      .Published<&T::UnknownWordFile>("UnknownWordFile")
          .Help("The file that gets the unknown words, one on each line; what it has stays").Needs("writeunknownwordstofile")
      .Published<&T::IgnoreWordsInFile>("IgnoreWordsInFile").Default(false).Help("Whether the words in ignorewordsfile count as known")
      .Published<&T::IgnoreWordsFile>("IgnoreWordsFile").Help("One word on each line").Needs("ignorewordsinfile")
      .Published<&T::IgnoreWordsInText>("IgnoreWordsInText").Default(false).Help("Whether the words in ignorewordstext count as known")
      .Published<&T::IgnoreWordsText>("IgnoreWordsText").Help("One word on each line").Needs("ignorewordsintext")
      .Published<&T::LogUnknownWords>("LogUnknownWords").Default(false)
          .Help("Whether the log names each unknown word and not only their number")
      .Published<&T::IgnoreHTML>("IgnoreHTML").Default(true).Help("Whether HTML tags are passed over")
      .Published<&T::IgnoreURL>("IgnoreURL").Default(true).Help("Whether web and mail addresses are passed over")
      .Published<&T::IgnoreNumbers>("IgnoreNumbers").Default(true).Help("Whether words with digits are passed over")
      .Published<&T::IgnoreUppercase>("IgnoreUppercase").Default(false).Help("Whether words in capital letters are passed over")
      .Published<&T::Dictionaries>("Dictionaries")
          .Help("One file on each line: dictionaries of hunspell, as /usr/share/hunspell/en_US.dic, or lists of own words");
  return info;
}

}  // namespace Brantex
