#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "Platform/Strings.h"

namespace Brantex {

// A file, or the files of a folder that match a pattern, and the folder on the target that receives them. Stored as one line.
class TFileSelection {
 public:
  TFileSelection() = default;
  explicit TFileSelection(std::string_view record);  // an empty one gives the defaults; raises for one that isn't seven fields

  std::string AsString() const;
  std::string GetRegExprPattern() const;  // empty for a file; "*.*" for a folder that has none
  std::string GetSelection() const { return GenerateSelectionString(FPath, GetRegExprPattern()); }
  static std::string GenerateSelectionString(const std::string& path, const std::string& pattern);

  // Adds the files that it stands for now. A file that doesn't exist adds nothing, a folder that can't be read raises EOSError.
  void ProcessSelection(TStrings& list) const;
  // The files of a folder, then those of its folders, each by name. Links to files count as files, links to folders are not followed.
  static void ProcessFolder(TStrings& list, const std::string& folder, const std::string& pattern, bool recurse, bool isRegExpr,
                            bool includeHidden);

  bool FIsFolder = false;
  std::string FSize;  // as editors show it
  std::string FPath;
  std::string FRegExprPattern;
  bool FRecurse = false;
  std::string FDestination = "\\";
  bool FIsRegExpr = false;
  std::string FUnreadable;  // a line that is no record, as it stands
};

// A selection is found by its text (GetSelection) and its destination.
class TFileSelectionList {
 public:
  TFileSelectionList() = default;
  explicit TFileSelectionList(const TStrings& lines);
  explicit TFileSelectionList(const std::string& fileName);
  static TFileSelectionList ForEditor(const TStrings& lines);  // also shows lines that are no records, so that somebody can mend them

  TFileSelection& AddSelection(std::string_view record) { return FSelections.emplace_back(record); }
  TFileSelection* FindSelection(std::string_view selection, std::string_view destination);  // none for an empty text
  bool DoesSelectionExist(std::string_view selection, std::string_view destination) {
    return FindSelection(selection, destination) != nullptr;
  }
  void DeleteSelection(std::string_view selection, std::string_view destination);
  int GetSelectionCount() const { return int(FSelections.size()); }
  TFileSelection& GetSelectionAtIndex(int index);  // raises "Index out of bounds"

  void SaveSelections(TStrings& lines) const;
  void SaveSelectionsToFile(const std::string& fileName) const;

 private:
  std::vector<TFileSelection> FSelections;
};

}  // namespace Brantex
