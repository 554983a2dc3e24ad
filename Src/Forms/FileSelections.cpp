#include "Forms/FileSelections.h"

#include <algorithm>
#include <filesystem>
#include <functional>

#include "Core/Utils/FileInfo.h"
#include "Core/Utils/Masks.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/RegularExpressions.h"
#include "Platform/Encoding.h"
#include "Platform/Files.h"

namespace Brantex {

static std::string Quoted(std::string_view field) { return "\"" + Text::Replace(field, "\"", "\"\"") + "\""; }

TFileSelection::TFileSelection(std::string_view record) {
  if (record.empty()) return;
  TStrings fields;
  fields.SetDelimitedText(record);
  if (fields.Count() != 7) throw Exception("Invalid data, expecting 7 strings: \"" + std::string(record) + "\"");
  FIsFolder = fields[0] == "FOLDER";
  FSize = fields[1];
  FPath = fields[2];
  FRegExprPattern = fields[3];
  FRecurse = Text::Same(fields[4], "YES");
  FDestination = fields[5];
  FIsRegExpr = Text::Same(fields[6], "YES");
}

std::string TFileSelection::AsString() const {
  if (!FUnreadable.empty()) return FUnreadable;
  auto yesNo = [](bool value) { return value ? "YES" : "NO"; };
  std::vector<std::string> fields = {
      FIsFolder ? "FOLDER" : "FILE", FSize, FPath, GetRegExprPattern(), yesNo(FRecurse), FDestination, yesNo(FIsRegExpr)};
  std::ranges::transform(fields, fields.begin(), Quoted);
  return Text::Join(fields, ",");
}

std::string TFileSelection::GetRegExprPattern() const { return !FIsFolder ? "" : FRegExprPattern.empty() ? "*.*" : FRegExprPattern; }

std::string TFileSelection::GenerateSelectionString(const std::string& path, const std::string& pattern) {
  return pattern.empty() ? path : path + " <" + pattern + ">";
}

void TFileSelection::ProcessSelection(TStrings& list) const {
  if (FIsFolder) ProcessFolder(list, FPath, GetRegExprPattern(), FRecurse, FIsRegExpr, true);
  else if (std::error_code ignored; std::filesystem::exists(TPathUtils::Native(FPath), ignored)) list.Add(GetSelection());
}

void TFileSelection::ProcessFolder(TStrings& list, const std::string& folder, const std::string& pattern, bool recurse, bool isRegExpr,
                                   bool includeHidden) {
  namespace fs = std::filesystem;
  const TRegularExpression expression(pattern, {RegExOption::IgnoreCase});
  const TWildcard wildcard(pattern);
  auto matches = [&](const std::string& name) { return isRegExpr ? expression.IsMatch(name) : wildcard.Matches(name); };
  std::function<void(const fs::path&)> add = [&](const fs::path& path) {
    std::vector<fs::directory_entry> entries;
    try {
      std::ranges::copy(fs::directory_iterator(path), std::back_inserter(entries));
    } catch (const fs::filesystem_error& e) {
      if (e.code() == std::errc::no_such_file_or_directory || e.code() == std::errc::not_a_directory) return;
      throw EOSError("Unable to read the folder \"" + path.string() + "\": " + e.code().message(), e.code().value());
    }
    std::erase_if(entries,
                  [&](const fs::directory_entry& entry) { return !includeHidden && entry.path().filename().native().starts_with('.'); });
    std::ranges::sort(entries);
    std::error_code ignored;  // an entry that is gone by now
    for (const fs::directory_entry& entry : entries) {
      if (entry.is_regular_file(ignored) && matches(entry.path().filename())) list.Add(entry.path().native());
    }
    for (const fs::directory_entry& entry : entries) {
      if (recurse && entry.is_directory(ignored) && !entry.is_symlink(ignored)) add(entry.path());
    }
  };
  add(TPathUtils::Native(folder));
}

TFileSelectionList::TFileSelectionList(const TStrings& lines) {
  for (const std::string& line : lines) AddSelection(line);
}

TFileSelectionList TFileSelectionList::ForEditor(const TStrings& lines) {
  TFileSelectionList list;
  for (const std::string& line : lines) {
    try {
      list.AddSelection(line);
    } catch (const Exception&) {
      TFileSelection& selection = list.AddSelection({});
      selection.FPath = selection.FUnreadable = line;
    }
  }
  return list;
}

TFileSelectionList::TFileSelectionList(const std::string& fileName) {
  for (const std::string& line : Text::SplitLines(TFileReader::LoadFromFile(fileName))) AddSelection(line);
}

TFileSelection* TFileSelectionList::FindSelection(std::string_view selection, std::string_view destination) {
  auto found = std::ranges::find_if(
      FSelections, [&](const TFileSelection& s) { return s.GetSelection() == selection && s.FDestination == destination; });
  return selection.empty() || found == FSelections.end() ? nullptr : &*found;
}

void TFileSelectionList::DeleteSelection(std::string_view selection, std::string_view destination) {
  if (TFileSelection* found = FindSelection(selection, destination)) FSelections.erase(FSelections.begin() + (found - FSelections.data()));
}

TFileSelection& TFileSelectionList::GetSelectionAtIndex(int index) {
  if (index < 0 || index >= GetSelectionCount()) throw Exception("Index out of bounds");
  return FSelections[size_t(index)];
}

void TFileSelectionList::SaveSelections(TStrings& lines) const {
  lines.Clear();
  for (const TFileSelection& selection : FSelections) lines.Add(selection.AsString());
}

void TFileSelectionList::SaveSelectionsToFile(const std::string& fileName) const {
  TStrings lines;
  SaveSelections(lines);
  SaveFile(TPathUtils::Native(fileName), std::string(TEncoding::UTF16.Preamble()) + TEncoding::UTF16.Encode(lines.GetText()));
}

}  // namespace Brantex
