#include "PlugIns/FileAndMiscPackage/MwIniFileIterator.h"

#include "Core/Actions/FileSpec.h"
#include "Core/Actions/Validation.h"
#include "Core/Utils/FileOps.h"
#include "Core/Utils/IniFile.h"

namespace Brantex {

using enum TIniIteratorMode;

void TIniFileIterator::Init() {
  TMwBaseIterator::Init();
  VariableNotCompulsory = true;
}

bool TIniFileIterator::BeforeFirstIteration() {
  if (IteratorMode == iiSections && SectionsVar.empty()) throw EIteratorException("Sections Variable not set");
  if (IteratorMode == iiValues && NameVariable.empty() && ValueVariable.empty())
    throw EIteratorException("Name and Value variables not set");
  std::string path;
  if (!Expand("Ini File", IniFilename, path)) return false;
  LogInfo("Searching for items...");
  try {
    ReadItems(path);
  } catch (const EIteratorException&) {
    throw;
  } catch (const Exception& e) {
    throw EIteratorException("Error while searching for items : " + e.Message());
  }
  LogInfo("Found " + std::to_string(FItems.size()) + " Items");
  SetIterationCount(int(FItems.size()));
  return true;
}

void TIniFileIterator::ReadItems(const std::string& path) {
  if (!FileOps::IsFile(path)) {
    const std::string text = "There is no such file: " + path, why = WhyNeverThere(FileOps::FolderOf(path));
    if (!why.empty()) throw EIteratorException(why);
    if (FailIfNoIterations) throw EIteratorException(text);
    LogWarning(text);
  }
  const TBrantexIniFile file(path);
  if (IteratorMode == iiSections) {
    FItems = file.ReadSections();
    return;
  }
  std::string section;
  if (!Expand("Section Name", SectionName, section)) throw EIteratorException("Failed to populate list from Ini file.");
  FItems = file.ReadSectionValues(section);
  const size_t comments = std::erase_if(FItems, [](const std::string& item) { return item.starts_with('#'); });
  if (comments > 0) LogInfo("Passed over " + std::to_string(comments) + (comments == 1 ? " line" : " lines") + " that a # makes a comment");
}

TVariant TIniFileIterator::GetCurrentValue() {
  const std::string& item = FItems.at(size_t(GetCurrentIteration() - 1));
  const size_t mark = std::min(item.find('='), item.size());
  try {
    if (IteratorMode == iiSections) {
      SetVariable(SectionsVar, item);
    } else {
      if (!NameVariable.empty()) SetVariable(NameVariable, item.substr(0, mark));
      if (!ValueVariable.empty()) SetVariable(ValueVariable, item.substr(std::min(mark + 1, item.size())));
    }
  } catch (const Exception& e) {
    throw EIteratorException("Error Setting Variable: " + e.Message());
  }
  return TVariant::Null();
}

bool TIniFileIterator::Validate(TMwActionValidationError& error) {
  const bool hasFile = Require(error, IniFilename, "IniFilename", "An INI file has not been set");
  const bool hasVariable = IteratorMode == iiSections ? Require(error, SectionsVar, "SectionsVar", "The Sections Variable has not been set")
                                                      : Require(error, NameVariable + ValueVariable, "NameVariable",
                                                                "Both Name variable and Values variable has not been set");
  return hasFile && hasVariable;
}

// clang-format off
const TClass& TIniFileIterator::Class() {
  using T = TIniFileIterator;
  static const TClass& info = Describe<T, TMwBaseIterator>("TIniFileIterator")
      .Title("Ini File Iterator").HelpPage(3330, "Plugins\\IniFileIterator.html")
      .StoredAs("tinifileiterator")
      .Summary("Runs its children once for each section of an ini file, or for each entry of one section.")
      .Sample(R"(tinifileiterator
begin
  inifilename = "%PROJECTDIR%/app.ini"
  iteratormode = iiValues
  sectionname = Servers
  namevariable = NAME
  valuevariable = VALUE
  action.group
  begin
    description = "What to do with %NAME% and %VALUE%"
  end
end)")
      .Published<&T::IniFilename>("IniFilename").Help("The ini file")
      .Published<&T::IteratorMode>("IteratorMode").Help("What it goes through")
      .Published<&T::SectionsVar>("SectionsVar").Help("Gets the name of the section, with iiSections")
      .Published<&T::SectionName>("SectionName").Help("The section whose entries to go through, with iiValues")
      .Published<&T::NameVariable>("NameVariable").Help("Gets the name of the entry")
      .Published<&T::ValueVariable>("ValueVariable").Help("Gets its value")
      .Published<&T::GetIterationCount>("ItemCount").NotStored().Hidden()
      .Published<&T::GetCurrentIteration>("ItemIndex").NotStored().Hidden()
      .Redeclare("MwVariable").NotStored().Hidden()
      .Method<&T::Reset>("Reset(): Has the loop begin anew when the run comes to it again");
  return info;
}

}  // namespace Brantex
